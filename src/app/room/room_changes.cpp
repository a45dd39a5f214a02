#include "app/room/room_changes.h"

#include "app/idle_screen.h"
#include "app/pen_input.h"
#include "app/room/forgetting.h"
#include "app/room/screen.h"
#include "app/room/time_prompts.h"
#include "app/room_lock.h"
#include "app/server_commands.h"
#include "app/song_commands.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/advertisements.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/confession.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/message_codes.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/playback.h"
#include "ktv/queue/selected_singers.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "ktv/room_slots.h"
#include "osd/singing/recorder.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/room_recordings.h"
#include "ui/home/change_skin.h"
#include "ui/home/status_icons.h"
#include "ui/services/confession/confession.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/reminder/reminder.h"
#include "ui/services/users/users.h"
#include "ui/skin/lock_screen.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/registry.h"
#include "ui/window/small_window.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/room_changes";
enum Notice : int {
  kCleaningBegins = 27,
  kRecording = 29,
  kRoomClosed = 32,
  kRoomOpened = 48,
  kRoomCleared = 51,
  kConfessionEnds = 1006,
};
enum RoomLight : int { kOpenLight = 0, kClosedLight = 1, kCleaningLight = 3 };  // of gnServiceLightControl
enum AdvertisementList : int { kOfOpenRoom = 0, kOfClosedRoom = 1, kWithinSongs = 2 };

bool IsMainBox() { return gBoxType == kMainBox; }

// Guests may be at the panel. Whatever a phone's order has already told the box, they are not while it is
// locked; in a room that is always open they are there though the venue has called it closed.
bool MayHaveGuests() { return gRoom.TakesOrders() && !gnIsLockScreen && !gRoom.IsCleaned(); }
bool HasParty() { return gRoom.IsOpen() && MayHaveGuests(); }

// ---- What plays

// False: none played.
bool EndBroadcast() {
  if (!KRGetInBroadcast() || !KRGetBroadcastStatus()) return false;
  KRKTVCloseBroadcast();
  KRSetInBroadcast(0);
  KRKtvNext();
  return true;
}

// A singing game's without that of its result.
void EndVideo() {
  LeaveSingingGame();
  KRKtvNext();
}

void EndSingingGame() {
  if (SingingGamePlays()) EndVideo();
}

// A song is sung to its end; these would go on for hours, and what is paused for ever.
void EndLongVideo() {
  constexpr int kPaused = 2;
  if (FilmPlays() || ConfessionPlays() || KRGetNetSportEventInLive() || gKtvNetVideo.nType == kPhoneVideos ||
      GetVideoStatus() == kPaused)
    KRKtvNext();
}

// A phone's video gives the place back to the camera, which goes too.
void EndLivePictures() {
  EndVideoBesideSong();
  gRoomSlots.closeCamera();
}

// ---- Closing

void EmptyQueue(bool onlySongs) {
  if (gnVerIsTamsel) return DestroySongListForCloseRoom();
  if (!gRoom.IsOpen() || onlySongs) return DestroySongList();
  GetOnlineAdVideoList(kOfClosedRoom);
  const bool nothingIsSung = GetSongListTotalCount(gbNeedPlayed) == 0;
  DestroySongList();
  if (nothingIsSung) KRKtvNext();
}

void EndPlaying(bool onlySongs) {
  EndPiece(PieceEnd::kWithParty);
  EmptyQueue(onlySongs);
  EndBroadcast();  // no song of the party that leaves may begin now
  DestroyActorsChain();
  SetCleanSign(0);
  SetConfessingFlag(0);
  SetConfessSecVideoFlag(0);
  EndLongVideo();
}

// Pop-ups and the old page go before what they show is forgotten.
void LeaveNothing(RoomEvent event) {
  TimePrompt(0, kPromptEnds);
  RecoverTemplate();
  BackToFirstPage();
  ForgetAt(event);
  UpdateMessageCount();
  RestartPlaybackBar();
}

// The room may open again without a close.
void LeaveCleanedRoom() {
  if (!gnIsLockScreen) return LeaveNothing(kRoomIsCleaned);
  CloseReminder();  // behind the lock picture nothing was left
  ForgetAt(kRoomIsCleaned);
}

// Without a close.
void EmptyRoom() {
  if (IsMainBox()) {
    EndPiece(PieceEnd::kWithParty);
    DestroySongList();
    DestroyActorsChain();
    EndBroadcast();
    STBSendInfo(kRoomCleared, 0);
  }
  LeaveNothing(kRoomIsCleared);
}

void Close(bool onlySongs, bool tellsClients) {
  const bool partyGoes = !onlySongs || gnVerIsTamsel;  // the customers' edition locks the room with its songs
  // Fetched first: between the old page and the lock picture the first page shows for a moment only.
  const PicturePtr lock = !gRoom.IsAlwaysOpen() && partyGoes ? GetLockScreenBmp() : nullptr;
  TakeWholeScreen();
  CloseDeviceViews();
  if (partyGoes) set_leds(gnServiceLightControl[kClosedLight]);
  if (IsMainBox() && tellsClients && partyGoes) STBSendInfo(kRoomClosed, 0);
  EndLivePictures();
  gnProcessRoom = 0;
  IsMainBox() ? EndPlaying(onlySongs) : EndSingingGame();
  if (!onlySongs || !IsMainBox())
    gRoom.Closes();
  else if (partyGoes)
    gRoom.CleaningEnds(), gRoom.TimeGoesOn();
  LeaveNothing(partyGoes ? kRoomCloses : kSongsDeleted);
  FirstPageHold hold;
  if (lock) return ShowLockPicture(*lock);
  if (gnIsLockScreen) ShowLockPicture();                      // the first page has come over it
  if (gRoom.IsCleaned()) OpenStaffLogin(kLoginForRoomPopUp);  // likewise
}

// ---- Opening

void SetDefaultLight() {
  constexpr int kBeforeFirstScene = 31;
  if (isAutoLightSelected || !DefaultLight()) return;
  giLightEffectFlags = DefaultLight();
  set_leds(kBeforeFirstScene + giLightEffectFlags);
}

// The songs that it brings begin at once.
void WelcomeParty(const StoredSongs& songs) {
  gRoom.IsAlwaysOpen() ? EndMute() : ResetMusic();
  gnCustomVideoIndex = gnCustomVideoPlayTimes = 0;
  gnCustomVideoIsPlay = 1;
  EndSingingGame();
  ReCreateSongList(songs);
  // A quick phone may have begun the party's first song. One that is in no list is the last party's, sung to
  // its end.
  const bool songPlays = SongPlays() && GetPlayingMediaNode();
  // All servers have just been asked for them. A wait beside a phone's video is the last party's.
  const bool songWaits = !songs.empty() && WaitsForServers() && !hKtvVideo && !gKtvNetVideo.video;
  if (!songPlays && songs.empty()) gnOpenRoomFirstPlay = 1;
  if (!songPlays && !songWaits) KRKtvNext();
  ClearAdCaptions();
  GetOnlineAdVideoList(kOfOpenRoom);
  GetOnlineAdVideoList(kWithinSongs);
  nPaPaPaStartTime = int(MonotonicMs() / 1000);
}

// At the box where the staff have sold the room.
void OfferToShareRoomBill() {
  if (gnBillShareType == kRoomPaid) OpenTopMenu(kBillShareMenu);
}

enum class Party { kNew, kMovesIn, kStays };

// A closed client box has nothing left, and the staff may have sold the room there.
bool gWasCleanedUnclosed = false;  // of the message thread

void ReceiveParty(Party party, const StoredSongs& songs = {}) {
  TakeWholeScreen();
  CloseDeviceViews();
  EndLivePictures();
  // Those before may still have been here a moment ago.
  if (party == Party::kMovesIn ? MayHaveGuests() : HasParty()) EmptyRoom();
  // While it was cleaned, only the main box's panel was locked.
  if (IsMainBox() && gRoom.IsCleaned() && gWasCleanedUnclosed) STBSendInfo(kRoomCleared, 0);
  if (IsMainBox()) STBSendInfo(kRoomOpened, 0);
  CloseTopMenu();
  ForgetAt(kRoomOpens);
  SetDefaultLight();
  // A client box may learn late that the party is here; one that moves in may have brought its own.
  if (IsMainBox() && party != Party::kMovesIn) DeleteRecordFile();
  gbIsClearRoom = 0;
  UnlockRoom(0);
  if (IsMainBox() && party != Party::kStays) WelcomeParty(songs);
  OfferToShareRoomBill();
}

// It was cleared, but they are still here.
void ShowPartyAgain() {
  ReloadLoginUsers();
  updateQRCodeInfo();
}

// The box was started again while they sat here. Where nobody has said so, their songs do: a party that has
// left has taken them with it.
bool PartyHasStayed(intptr_t opening) {
  return gRoom.IsUnknown() && (opening != kForParty || GetSongListTotalCount(1) > 0);
}

void GoOn(bool timeIsUp) {
  if (gnIsLockScreen) TakeWholeScreen();
  UnlockRoom(0);
  ReloadLoginUsers();
  if (IsMainBox() && !SongPlays() && !WaitsForServers()) KRKtvNext();  // what an open room plays
  if (timeIsUp) TimePrompt(0, kTimeIsUp);
}

}  // namespace

void OpenRoom(intptr_t opening, intptr_t) {
  if (IsMainBox()) STBSendInfo(kRoomOpened, 0);
  set_leds(gnServiceLightControl[kOpenLight]);
  if (PartyHasStayed(opening)) return GoOn(gRoom.IsTimeUp() && opening == kFoundOpen);
  const bool wasCleared = gRoom.IsCleared();
  if (!HasParty() || (wasCleared && opening != kMoreTime))
    return ReceiveParty(opening == kMoreTime ? Party::kStays : Party::kNew);
  gRoom.Opens();  // or the party has got more time
  if (wasCleared) ShowPartyAgain();
  const uint32_t popUp = ModuleOf(gpCurTopMenu);
  CloseSecondaryTopMenu();
  if (popUp == MODULE_TOPMENU_AWOKE || popUp == MODULE_TOPMENU_AWOKETIMEOUT) CloseTopMenu();
  ResetCurLButtonDownView();
}

void CloseRoom(intptr_t onlySongs, intptr_t) { Close(onlySongs == 1, true); }

void CleanRoom(intptr_t, intptr_t) {
  if (const int light = gnServiceLightControl[kCleaningLight]) set_leds(light);
  TakeWholeScreen();
  gnProcessRoom = 0;
  if (gRoom.IsCleaned())
    return KRDebugFunction(kSource, __LINE__, "is In CleanRoom,so we will not recv WM_CLEANROOM");
  const bool wasOpen = gWasCleanedUnclosed = gRoom.IsOpen() || gRoom.IsUnknown();
  if (wasOpen) GetOnlineAdVideoList(kOfClosedRoom);
  gRoom.CleaningBegins();
  if (wasOpen) DestroySongList();
  SetConfessSecVideoFlag(0);
  if (!EndBroadcast() && wasOpen) EndVideo();
  EndPiece(PieceEnd::kWithParty);
  STBSendInfo(kCleaningBegins, 0);
  CloseDeviceViews();
  EndLivePictures();
  LeaveCleanedRoom();
  OpenStaffLogin(kLoginForRoomPopUp);
}

void TellFirstState() {
  if (!IsMainBox()) return;
  SendRoomState(0, 0);
  STBSendInfo(kRecording, RECORD_STOPPED);
  STBSendInfo(kConfessionEnds, 0);
  if (gRoom.IsOpen()) STBSendInfo(kRoomOpened, 0);
  if (!gRoom.TakesOrders() && !gRoom.IsUnknown()) STBSendInfo(kRoomClosed, 0);
}

void FollowCleaning(intptr_t, intptr_t) {
  if (IsMainBox()) return gRoom.IsCleaned() ? void() : CloseReminder();  // the staff log in
  TakeWholeScreen();
  CloseDeviceViews();
  gRoom.ClearingBegins();  // the next word is that the room opens
  LeaveCleanedRoom();
}

// A party moves in with its songs. One that sits here already keeps all that it has. Where the venue has
// called an always open room closed, only their songs tell that guests are those of before.
void ChangeRoom(intptr_t, intptr_t) {
  gnProcessRoom = 0;
  set_leds(gnServiceLightControl[kOpenLight]);
  const StoredSongs songs = GetStoredSongs();
  const bool isHere = songs.empty() ? HasParty() : MayHaveGuests() && !AreOthers(songs);
  // Of those who sat here before the start, and have taken them with them.
  if (gRoom.IsUnknown() && (songs.empty() || AreOthers(songs))) DestroySongList();
  if (!isHere || gRoom.IsCleared()) {
    ReceiveParty(Party::kMovesIn, songs);
  } else {
    TakeWholeScreen();
    if (ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_AWOKETIMEOUT) CloseTopMenu();
    if (gRoom.IsTimeUp()) STBSendInfo(kRoomOpened, 0);
    UnlockRoom(0);
    ReCreateSongList(songs);
  }
  RefreshPlaybackBar();
}

void FollowOpening(intptr_t, intptr_t) {
  if (IsMainBox()) return;
  const bool showsOldMinutes = ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_AWOKE;
  const bool waitsForIt =
      !HasParty() || gRoom.IsTimeUp() || gRoom.IsCleared() || gnBillShareType == kRoomPaid || showsOldMinutes;
  if (!waitsForIt) return updateQRCodeInfo();  // it may be said again
  TakeWholeScreen();
  // The main box says it twice: what the first word has offered stays, unless it is more time that comes.
  if (gpCurTopMenu != &gTopMenu[kBillShareMenu] || gRoom.IsTimeUp()) CloseTopMenu();
  if (!gRoom.IsOpen() || gRoom.IsCleared()) ForgetAt(kRoomOpens);
  UnlockRoom(0);
  OfferToShareRoomBill();
}

void FollowClosing(intptr_t, intptr_t) {
  // It may be said twice, and the staff may be at work here by then.
  if (gRoom.TakesOrders() || gRoom.IsCleaned()) Close(false, false);
}

void ClearRoom(intptr_t, intptr_t) {
  TakeWholeScreen();
  CloseDeviceViews();
  EndLivePictures();
  gRoom.ClearingBegins();
  EmptyRoom();
  if (IsMainBox()) EndVideo();
  FirstPageHold hold;
  if (gnIsLockScreen) ShowLockPicture();
  if (gRoom.IsCleaned()) OpenStaffLogin(kLoginForRoomPopUp);  // it has gone with the page
}

void EndClearing(intptr_t, intptr_t) {
  const bool partyStays = gRoom.IsCleared() && MayHaveGuests();
  gRoom.ClearingEnds();
  if (partyStays) {
    ShowPartyAgain();
    STBSendInfo(kRoomOpened, 0);
  }
  gBottomPanel.Initialize();
}

}  // namespace ktv
