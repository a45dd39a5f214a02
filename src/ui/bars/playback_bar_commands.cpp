// What the buttons of the playback bar do. Keys, gestures, phones and other windows run them too.

#include <algorithm>
#include <iterator>

#include "device/event.h"
#include "device/log.h"
#include "ktv/actions.h"
#include "ktv/cloud/film_service.h"
#include "ktv/cloud/statistics.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/engine/score_switch.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/external_player.h"
#include "ktv/player/playback.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "osd/caption.h"
#include "osd/singing/game_tools.h"
#include "platform/board.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/panels.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/record_control.h"
#include "ui/bars/right_top_panel.h"
#include "ui/bars/scoring_switch.h"
#include "ui/services/games/game_message.h"
#include "ui/services/staff_call/call_staff.h"
#include "ui/songs/chart_view.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "ui/window/service_slots.h"
#include "widget/open_windows.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gIsClickScoreSwitch{0}, gnPlayCmdFromSerial{0};

namespace {

constexpr char kSource[] = "test/BottomPanel";
constexpr int kPaused = 2, kVocalChannel = 0;

void Log(int line, const char* text) { KRDebugFunction(kSource, line, text); }
void Refuse(int line, const char* why) { Log(line, why); }

bool IsMainBox() { return gBoxType == kMainBox; }

// The room's button panel shows what has been switched elsewhere.
void TellSerialPanel(int code) {
  if (gnJovimarNo2Speed > 0) set_leds(code);
}
// Takes and clears the mark in one exchange, so it silences the echo of a single command; the next
// press at the screen reaches the panel again.
void TellSerialPanelOnce(int code) {
  if (!gnPlayCmdFromSerial.exchange(0)) TellSerialPanel(code);
}

void Redraw(WindowRecord* window, int32_t code = kShowAgain) {
  if (!window) return;
  window->Draw();
  window->Show(nullptr, code);
}

// ---- Pop-ups. The button of an open one closes it; one in which a guest pays stays.

bool MakeRoomFor(uint32_t popUp) {
  // True tells the caller to open its pop-up, with the place already cleared. Whether it was open
  // has to be read before CloseTopMenu, since gpCurTopMenu no longer tells it afterwards. False
  // means that it has just been closed, or that a payment keeps its place.
  CloseSecondaryTopMenu();
  if (PaymentIsOpen()) return false;
  const bool wasOpen = ModuleOf(gpCurTopMenu) == popUp;
  CloseTopMenu();
  return !wasOpen;
}

void ToggleTuneBoard() {
  constexpr int kVolumeHint = 1;
  Log(__LINE__, "BOTTOMPANEL_TIAOYIN");
  // The hint appears only if the board really opened, not when the press closed it.
  if (MakeRoomFor(kTunePopUp) && OpenTopMenu(kTuneBoard, {.top = kTunePopUp})) MultiPointPicShow(kVolumeHint);
}

void ToggleLightBoard() {
  if (!MakeRoomFor(kLightPopUp)) return;
  OpenTopMenu(kLightBoard, {.afterInitialize = [](WindowRecord& menu) { menu.dwTopID = kLightScenesPopUp; }});
}

void CallWaiter() {
  if (PaymentIsOpen()) return;
  Log(__LINE__, "BOTTOMPANEL_WAITER");
  KRCallService();
}

void ShowSelectedSongs() {
  constexpr int kListHint = 5;
  ToggleSelectedSongs();
  if (ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_SELECTED) MultiPointPicShow(kListHint);
}

void OpenPhonePage() {
  CloseSecondaryTopMenu();
  if (PaymentIsOpen()) return;
  CloseTopMenu();
  if (InThisViewsDoNothingBreakNow(1) || gServiceSlots.exitGame(&gBottomPanel, uint32_t(BOTTOMPANEL_PHONE)))
    return;
  // Asked for even when the phone page is already open; only the switch of pages below is skipped
  // then.
  RequestAction(kPhoneSongAdded);
  if (ModuleOf(gpCurClientView) == kPhonePage) return;
  ResumeThreadLock();
  SwitchView(kPhoneView, {.userData = 0x11301001, .beforeCreate = [](WindowRecord&) {
                            gnLabelViewFlag = gnCurLable = 0;
                            UpdateLeftTopSurface("手机点歌");  // with no section marked
                          }});
}

// ---- Playing

void SwitchVoice() {
  // The vocal, accompany and guide buttons all run this one toggle. A client box just sends
  // message 9 and changes nothing itself; the sound, the serial light and the game are the main
  // box's work.
  constexpr int kLight = 12, kVoiceClick = 14;
  if (!IsMainBox()) {
    STBSendInfo(9, 0);
    return;
  }
  if (IsPlayingBack()) return Refuse(__LINE__, "in RECORD_OR_PLAY replay...");
  if (PartnersFilmPlays()) return Refuse(__LINE__, "gnStbMControlState != MCONTROL_NOTHING");
  KRKtvAudioSwitch(0);
  const bool isGame = NowPlays(SONGPLAY_GAME);
  // Read after the switch, so this is the channel now heard: in a game, going to the vocal channel
  // opens a message and costs 1, while leaving it costs nothing.
  if (isGame && AudioChannelStatus() == kVocalChannel) {
    OpenTopMenu(TOPMENUVIEW_GAMEMSG, {.top = kVoiceIsOn});
    KRGameOilDecrease(1);
  }
  TellSerialPanelOnce(kLight);
  if (isGame) gServiceSlots.gameClick(kVoiceClick, 1);
}

void ToggleMute() {
  constexpr int kLight = 13, kShowSoundAgain = 10;
  if (!IsMainBox()) {
    STBSendInfo(11, 0);
    return;
  }
  // Refused during a recording too, not just during playback as in SwitchVoice: KRDoRecord unmutes
  // the song so that it can be heard, and a mute would undo that.
  if (RecordsOrPlaysBack()) return Refuse(__LINE__, "in RECORD_OR_PLAY mute or voice");
  TellSerialPanelOnce(kLight);
  KR_AudioMute(0);
  const uint32_t page = TopOf(gpCurClientView);
  if (page != kDrumsPage && page != kPianoPage) return;
  Redraw(gpCurClientView, kShowSoundAgain);
  Redraw(gpCurTopMenu);
}

void TogglePause() {
  constexpr int kPausedLight = 3, kPlayingLight = 1104;
  Log(__LINE__, "BOTTOMPANEL_PAUSE  _PLAY--PAUSEPLAY");
  if (!IsMainBox()) {
    STBSendInfo(7, 0);
    return;
  }
  if (RecordsOrPlaysBack()) return Refuse(__LINE__, "in RECORD_OR_PLAY play or pause");
  KRKtvPause();
  // The status is read after KRKtvPause has toggled it, so the code stands for the new state: 3
  // once the song is paused, 1104 once it runs again.
  TellSerialPanel(GetVideoStatus() == kPaused ? kPausedLight : kPlayingLight);
}

void Replay() {
  if (!IsMainBox()) {
    STBSendInfo(6, 0);
    return;
  }
  if (NowPlays(VIDEO_RECORDPLAY)) return Refuse(__LINE__, "because is in RECORD_OR_PLAY replay");
  if (PartnersFilmPlays()) return Refuse(__LINE__, "gnStbMControlState != MCONTROL_NOTHING");
  if (KRGetBroadcastStatus()) return Refuse(__LINE__, "because is in Broadcast");
  KRKtvReplay(0);
  RefreshTopPanel();
}

// BroadCastType holds 2 only while the message goes out and is 0 again afterwards, so the order of
// these lines matters.
void TellBroadcastEnds() {
  constexpr int kStop = 2;
  BroadCastType = kStop;
  STBSendInfo(28, nCurrBroadcast);
  BroadCastType = 0;
}

void NextSong() {
  constexpr int kPlayingLight = 1104, kNextLight = 9, kNextClick = 15, kResultClick = 16;
  Log(__LINE__, "BOTTOMPANEL_NEXT");
  gnCustomVideoIsPlay = 0;
  showRankFlag = 1;
  scoreRankShowFlag = 3;
  RequestAction(kNextSongBegins);
  if (TopOf(gpCurClientView) == kBroadcastPage) CloseTopMenu();
  // A client box asks with message 5, then ends its own broadcast state; the serial panel, the
  // game and the queue are not touched from here.
  if (!IsMainBox()) {
    STBSendInfo(5, 0);
    TellBroadcastEnds();
    KRSetInBroadcast(0);
    KRSetBroadcastStatus(0);
    return;
  }
  // The next song runs, so a panel that still shows the pause gets 1104 first and the next-song
  // light after it.
  if (GetVideoStatus() == kPaused) TellSerialPanel(kPlayingLight);
  TellSerialPanel(kNextLight);
  // Kept before KRKtvGuestsNext, because afterwards something else may play and the game calls
  // below would go by the wrong piece.
  const int type = WhatPlays().type;
  if (type == SONGPLAY_GAME) KRGameOilDecrease(12);
  KRKtvGuestsNext();
  TellBroadcastEnds();
  if (type == SONGPLAY_GAME) gServiceSlots.gameClick(kNextClick, 1);
  if (type == VIDEO_GAMERESULT) gServiceSlots.gameClick(kResultClick, 1);
}

// ---- Recording

void StartRecording() {
  // Only playback and an empty queue bring up a message box here; the other refusals are silent
  // for the guest. StartSongRecording reports its own failure, so its result is not needed.
  if (PartnersFilmPlays()) return Refuse(__LINE__, "gnStbMControlState != MCONTROL_NOTHING");
  if (gnDamModleFlag && NowPlays(SONGPLAY_DAMSONG)) return;
  if (IsPlayingBack()) return KRMessageBox("回放时不能录音!", kFailure);
  if (!IsRecorderFree()) return;
  if (GetSongListTotalCount(gbNeedPlayed) <= 0) return KRMessageBox("没有已选歌曲!", kFailure);

  StartSongRecording();
}

void StopRecording() {
  if (!PartnersFilmPlays()) StopSongRecording();
}

// ---- Scores

// Pages that mark songs with scores, and the game's start page, look different now.
void ShowScoreSwitch() {
  const uint32_t page = ModuleOf(gpCurClientView);
  if (page == kAllSongsPage || page == kSingerSongsPage || page == kScoredSongsPage) {
    SetTopLibDrawType();
    CloseTopMenu();
    Redraw(gpCurClientView, int32_t(SHOWNEXTANDPROCPAGE | (page == kScoredSongsPage ? 56 : 64)));
  }
  // Both IDs are equal on the start page alone; pages that merely belong to the same module are
  // left as they are.
  if (page == kStarSlapPage && TopOf(gpCurClientView) == kStarSlapPage) {
    CloseTopMenu();
    Redraw(gpCurClientView);
  }
}

void NoteScoreSwitch(const char* button) {
  ShowScoreSwitch();
  gIsClickScoreSwitch = 1;
  SaveOperateButtonData(1, 1, 1, 0, button);
}

void SwitchScoreOff() {
  if (!SwitchScoringOff()) return;
  // Signalled only after scoring is off, so whoever waits on the event finds the new state. If the
  // switch was refused, nothing is signalled or noted.
  SetEvent(gScoreSwitchEvent);
  NoteScoreSwitch("A100000012");
}

void SwitchScoreOn() {
  if (SwitchScoringOn(true)) NoteScoreSwitch("A100000011");
}

// ---- The table

enum During : uint8_t { kAlways, kNotInConfession };

// BottomPanelHandleLBtnUp applies the rule in "when" before it calls run. With kAlways the matter
// is left to the function: OpenPhonePage makes the same test itself, after closing the pop-ups.
struct BarCommand {
  uint32_t id;
  During when;
  void (*run)();
};
// Pairs such as pause and play share one function that toggles the present state, so it doesn't
// matter which of the two was pressed. Recording and scores have a function for each direction,
// since there the ID decides.
constexpr BarCommand kCommands[] = {
    {BOTTOMPANEL_TIAOYIN, kAlways, ToggleTuneBoard},
    {BOTTOMPANEL_VOCAL, kNotInConfession, SwitchVoice},
    {BOTTOMPANEL_ACCOMPANY, kNotInConfession, SwitchVoice},
    {BOTTOMPANEL_GUIDE, kNotInConfession, SwitchVoice},
    {BOTTOMPANEL_MUTED, kAlways, ToggleMute},
    {BOTTOMPANEL_SOUND, kAlways, ToggleMute},
    {BOTTOMPANEL_PAUSE, kAlways, TogglePause},
    {BOTTOMPANEL_PLAY, kAlways, TogglePause},
    {BOTTOMPANEL_REPLAY, kNotInConfession, Replay},
    {BOTTOMPANEL_NEXT, kNotInConfession, NextSong},
    {BOTTOMPANEL_LIGHT, kAlways, ToggleLightBoard},
    {BOTTOMPANEL_WAITER, kAlways, CallWaiter},
    {BOTTOMPANEL_RECORD, kNotInConfession, StartRecording},
    {BOTTOMPANEL_STOPRECORD, kNotInConfession, StopRecording},
    {BOTTOMPANEL_SELECTED, kNotInConfession, ShowSelectedSongs},
    {BOTTOMPANEL_SELECTED2, kNotInConfession, ShowSelectedSongs},
    {BOTTOMPANEL_PHONE, kAlways, OpenPhonePage},
    {BOTTOMPANEL_SCOREOFF, kNotInConfession, SwitchScoreOff},
    {BOTTOMPANEL_SCOREON, kNotInConfession, SwitchScoreOn},
};

}  // namespace

// 1 means that the press is used up, even if it did nothing: with the reverb view open or the
// screen locked, an unknown ID is swallowed as well. Where gnVerIsTamsel is set, the lock does not
// count.
int BottomPanelHandleLBtnUp(WindowRecord& bar, uint32_t id) {
  if (gpReverbMainView || (!gnVerIsTamsel && gnIsLockScreen)) return 1;
  const BarCommand* command = std::find_if(std::begin(kCommands), std::end(kCommands),
                                           [id](const BarCommand& c) { return c.id == id; });
  if (command == std::end(kCommands)) return 0;
  if (command->when == kAlways || !InThisViewsDoNothingBreakNow(1)) command->run();
  // Reached after a refused command too. The right top panel goes along because its climax button
  // depends on what plays and on recording, and a command may have changed both.
  bar.Initialize();
  RefreshPanel(bar);
  RefreshPanel(gRightTopPanel);
  return 1;
}

}  // namespace ktv
