#include "app/window_proc.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <memory>

#include "app/effect_commands.h"
#include "app/error_screens.h"
#include "app/idle_screen.h"
#include "app/keys.h"
#include "app/overlay_commands.h"
#include "app/pen_input.h"
#include "app/phone_messages.h"
#include "app/phone_videos.h"
#include "app/room/cards.h"
#include "app/room/confession_commands.h"
#include "app/room/gestures.h"
#include "app/room/room_changes.h"
#include "app/room/serial_panel.h"
#include "app/room/service_commands.h"
#include "app/room/time_prompts.h"
#include "app/room/user_commands.h"
#include "app/song_commands.h"
#include "device/box.h"
#include "device/lock.h"
#include "device/log.h"
#include "ktv/message_codes.h"
#include "ktv/queue/playlist.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_commands.h"
#include "ktv/room/room_state.h"
#include "ui/services/live/live.h"
#include "ui/services/lottery/lottery.h"
#include "ui/services/partner/partner.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/window.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/screens.h"

namespace ktv {

namespace {

// What wParam is. The frame frees owned texts after the handler, on every path.
enum Payload : uint8_t {
  kNumbers,   // also texts that belong to their poster
  kText,      // a heap text, or 0
  kRoomText,  // the same, sent by a phone or a box of the room
  kCall,      // a MessageCall
};

// In which room a main box takes a command of a phone or another box.
enum Taken : uint8_t {
  kNoCommand,
  kAlways,
  kUnlessTimeIsUp,
  kFromGuests,  // while it serves some, and their time is not up
};

struct MessageRow {
  int32_t code;
  Payload payload;
  void (&handler)(intptr_t wParam, intptr_t lParam);  // no row goes without: a function, or Ignore
  Taken taken = kNoCommand;
  void (*refuse)() = nullptr;  // in a room without guests
};

void Ignore(intptr_t, intptr_t) {}  // a number that senders may use and that means nothing to the box

// A phone asks what it wants to know.
void AddReceiver(intptr_t text, intptr_t lParam) {
  const char* fields = text ? strchr(reinterpret_cast<const char*>(text), ':') : nullptr;
  const Registration registration = fields ? AddNoticeReceiver(fields) : Registration();
  if (!registration.box.empty()) return TellAgain(registration);
  if (registration.isNew) SendRoomState(text, lParam);
}

void RemoveReceiver(intptr_t text, intptr_t) {
  if (const char* fields = text ? strchr(reinterpret_cast<const char*>(text), ':') : nullptr) {
    RemoveNoticeReceiver(fields);
  }
}

void RunCall(intptr_t wParam, intptr_t) {
  const auto& call = *reinterpret_cast<const MessageCall*>(wParam);
  if (call.window == 0 || IsWindowOpen(call.window)) call.function();
}

void ShowMessage(intptr_t text, intptr_t kind) {
  if (text) KRSecondaryMessageBox(reinterpret_cast<const char*>(text), int(kind));
}

constexpr MessageRow kMessages[] = {
    {MSG_LBUTTONDOWN, kNumbers, PenDown},
    {MSG_LBUTTONUP, kNumbers, PenUp},
    {MSG_MOUSEMOVE, kNumbers, PenMove},
    {KM_MSG_KEYDOWN, kNumbers, HandleKeyDown},
    {MSG_KEYUP, kNumbers, HandleKeyUp},
    {MSG_SERIAL, kNumbers, HandleSerialByte},
    {MSG_MICKEY, kNumbers, HandleMicrophoneKey},
    {MSG_KRCALLBACK, kNumbers, ShowSongChange},
    {WM_REDRAWCURRENTVIEW, kNumbers, ShowCurrentViewAgain},
    {WM_CLOSEROOM, kNumbers, CloseRoom},
    {WM_TIMEPROMPT, kNumbers, TakeTimePrompt},
    {WM_SERVERAPPENDMEDIA, kText, AppendFromServer},
    {WM_CLIENTAPPENDMEDIA, kText, AppendFromClientBox},
    {WM_CLEANROOM, kNumbers, CleanRoom},
    {WM_CHANGEROOM, kNumbers, ChangeRoom},
    {WM_FIREALARM, kNumbers, HandleFireAlarm},
    {WM_OPENROOM, kNumbers, OpenRoom},
    {WM_REDRAWBROADCASTVIEW, kNumbers, ShowBroadcastViewAgain},
    {WM_REDRAWSELECTVIEW, kNumbers, ShowQueueAgain},
    {WM_UDP_APPENDMEDIA, kRoomText, AppendFromPhone, kFromGuests, AskAboutRoom},
    {WM_UDP_GETLIST, kRoomText, SendRoomState, kAlways},
    {WM_UDP_GETPLAYING, kRoomText, SendPlayingSong, kUnlessTimeIsUp},
    {WM_UDP_INSERTMEDIA, kRoomText, MoveSong, kFromGuests},
    {WM_UDP_DELETEMEDIA, kRoomText, DeleteSong, kFromGuests},
    {WM_UDP_NEXTMEDIA, kRoomText, PlayNext, kFromGuests},
    {WM_UDP_REPLAY, kRoomText, PlayAgain, kFromGuests},
    {WM_UDP_PAUSE, kRoomText, TogglePause, kFromGuests},
    {WM_UDP_RESERVED8, kRoomText, Ignore, kFromGuests},
    {WM_UDP_AUDIOSWITCH, kRoomText, SwitchVoice, kFromGuests},
    {WM_UDP_RESERVED10, kRoomText, Ignore, kFromGuests},
    {WM_UDP_MUTE, kRoomText, ToggleMute, kFromGuests},
    {WM_UDP_RESERVED12, kRoomText, Ignore, kFromGuests},
    {WM_UDP_VOLUME, kRoomText, ChangeVolume, kFromGuests},
    {WM_UDP_RESERVED14, kRoomText, Ignore, kFromGuests},
    {WM_UDP_TONE, kRoomText, ChangeKey, kFromGuests},
    {WM_UDP_RESERVED16, kRoomText, Ignore, kFromGuests},
    {WM_UDP_RESERVED17, kRoomText, Ignore, kFromGuests},
    {WM_UDP_CALLWAITER, kRoomText, TakeStaffCall, kAlways},
    {WM_UDP_MICRADDSUB, kRoomText, ChangeMicrophone, kFromGuests},
    {WM_UDP_RESERVED20, kRoomText, Ignore, kFromGuests},
    {WM_UDP_RESERVED21, kRoomText, Ignore, kFromGuests},
    {WM_UDP_HUNYIN, kRoomText, PlaySceneSound, kFromGuests},
    {WM_UDP_XIAOGUO, kRoomText, ChangeLightOrSound, kFromGuests},
    {WM_UDP_AWOKE1, kRoomText, FollowReminder, kUnlessTimeIsUp},
    {WM_UDP_AWOKE2, kRoomText, FollowTimeUp, kUnlessTimeIsUp},
    {WM_UDP_AWOKE3, kRoomText, FollowCleaning, kUnlessTimeIsUp},
    {WM_UDP_BROADCAST, kRoomText, SwitchBroadcast, kFromGuests},
    {WM_UDP_RECORD, kRoomText, ControlRecording, kFromGuests},
    {WM_UDP_MEMBERSERIAL, kRoomText, TakeMemberCard, kUnlessTimeIsUp},
    {WM_UDP_CLOSEROOMCMD, kRoomText, FollowClosing, kUnlessTimeIsUp},
    {WM_CARDID, kRoomText, TakeCard, kUnlessTimeIsUp},
    {WM_UDP_FIREALARM, kRoomText, TakeFireAlarm, kAlways},
    {WM_UDP_RESERVED37, kRoomText, Ignore, kFromGuests},
    {WM_UDP_RESERVED38, kRoomText, Ignore, kFromGuests},
    {WM_CANCLECLEANCLIENT, kRoomText, EndClearing, kUnlessTimeIsUp},
    {WM_UDP_ADDVERSIONIP, kRoomText, AddReceiver, kAlways},
    {WM_UDP_REMOVEVERSIONIP, kRoomText, RemoveReceiver, kAlways},
    {WM_UDP_AUTOLOADING, kRoomText, LogInFromPhone, kFromGuests},
    {WM_UDP_GREETINGS, kRoomText, ShowGreeting, kFromGuests},
    {WM_UDP_GREETINGOSD, kRoomText, ShowGreetingAsCaption, kFromGuests},
    {WM_UDP_OPENROOMCMD, kRoomText, FollowOpening, kUnlessTimeIsUp},
    {WM_UDP_GETUNPLAYED, kRoomText, SendSungSongs, kUnlessTimeIsUp},
    {WM_CLEANCLIENT, kRoomText, ClearRoom, kUnlessTimeIsUp},
    {WM_SURVEY, kRoomText, AskForSurvey, kFromGuests},
    {WM_UDP_MOBIMIC, kRoomText, ConnectPhoneMicrophone, kFromGuests},
    {WM_PAYSUCCESS, kNumbers, TakePayment},
    {WM_UDP_PAYCLOSE, kRoomText, TakePayClose, kAlways},
    {WM_TRANSLYRIC, kRoomText, SwitchTransliteration, kFromGuests},
    {WM_DRAW_MESSAGEBOX, kText, ShowMessage},
    {WM_UDP_USER_USERINFO, kRoomText, TakeUserInfo, kFromGuests},
    {WM_UDP_USER_COMMENTS, kRoomText, QueueComment, kFromGuests},
    {WM_UDP_USER_RANKING, kRoomText, QueueRanking, kFromGuests},
    {WM_UDP_USER_MESSAGE, kRoomText, QueueGiftText, kFromGuests},
    {WM_UDP_SCOREMSG, kRoomText, TakeScoreMessage, kFromGuests},
    {WM_UDP_USER_SCORE_RANKING, kRoomText, ShowScoreRanking, kFromGuests},
    {WM_PHONEMSG, kRoomText, TakePhoneMessage, kFromGuests},
    {WM_UDP_PHONEFILES, kRoomText, ShowPhoneFiles, kFromGuests},
    {WM_UDP_PHONEMV, kRoomText, QueuePhoneMV, kFromGuests, AskAboutRoom},
    {WM_UDP_LOTTERYINFORM, kRoomText, TakeLotteryIssue, kUnlessTimeIsUp},
    {WM_UDP_LOTTERYRESULT, kRoomText, TakeLotteryResult, kUnlessTimeIsUp},
    {WM_UDP_LOTTERYHISTORY, kRoomText, TakeLotteryDraw, kUnlessTimeIsUp},
    {WM_UDP_APPENDMOVIE, kRoomText, OrderFilm, kFromGuests, RefuseFilm},
    {WM_UDP_GIFT, kRoomText, QueueGift, kFromGuests},
    {WM_UDP_REDPACKET, kRoomText, ShowRedPacket, kFromGuests},
    {WM_UDP_SCORESWITCH, kRoomText, SwitchScore, kFromGuests},
    {WM_UDP_CONFESS, kRoomText, TakeConfession, kFromGuests},
    {MSG_FIVESWIPERIGHT, kNumbers, SwipeToNextSong},
    {MSG_FIVESWIPEUP, kNumbers, SwipeLastSongAhead},
    {MSG_TWOFINGERSWIPERIGHT, kNumbers, SwipeToOwnPage},
    {MSG_GRABSCREEN, kNumbers, GrabForFirstPage},
    {MSG_FIVESWIPELEFT, kNumbers, SwipeToReplay},
    {MSG_FIVESWIPEDOWN, kNumbers, SwipeToSelectedSongs},
    {WM_REDRAWNETSPORTLIVEVIEW, kText, SportRelayHasEnded},
    {WM_TOVELCARDID, kNumbers, TakeTovelCard},
    {WM_TCP_GETSONGLIST, kRoomText, ReceiveSongList, kUnlessTimeIsUp},
    {WM_TCP_GETMOVIELIST, kRoomText, TakeFilmRequest, kFromGuests, AskAboutRoom},
    {WM_TCP_GETCHUANSHAOSONGLIST, kRoomText, TakeMedley, kFromGuests, AskAboutRoom},
    {WM_IPHONEVOICE_MSG, kRoomText, TakeMessageNotice, kFromGuests},
    {WM_LOGINUSER, kRoomText, ReloadRoomUsers, kUnlessTimeIsUp},
    {WM_SONGCLIMAXB, kRoomText, JumpToClimax, kFromGuests},
    {WM_CONFESS, kRoomText, FollowEndOfConfession, kUnlessTimeIsUp},
    {WM_CURRENTVIDEOPLAYTYPE, kRoomText, FollowVideoType, kUnlessTimeIsUp},
    {WM_CURRENTAUDIOPLAYTYPEBYTCP, kRoomText, FollowAudioType, kUnlessTimeIsUp},
    {kMsgTuneChanged, kNumbers, ShowTuneAgain},
    {kMsgSecondVideoOpened, kNumbers, MakeRoomForSecondVideo},
    {kMsgSceneSoundEnded, kNumbers, EndSceneSound},
    {kMsgLiveShowType, kNumbers, RefreshLiveSharing},
    {kMsgCall, kCall, RunCall},
    {kMsgPieceEnded, kNumbers, ShowPieceEnd},
};
static_assert(std::is_sorted(std::begin(kMessages), std::end(kMessages),
                             [](const MessageRow& a, const MessageRow& b) { return a.code < b.code; }));
static_assert(std::all_of(std::begin(kMessages), std::end(kMessages), [](const MessageRow& row) {
  return (row.payload == kRoomText) == (row.taken != kNoCommand);
}));

const MessageRow* FindRow(int code) {
  const MessageRow* row = std::lower_bound(std::begin(kMessages), std::end(kMessages), code,
                                           [](const MessageRow& r, int wanted) { return r.code < wanted; });
  return row != std::end(kMessages) && row->code == code ? row : nullptr;
}

bool IsTaken(const MessageRow& row) {
  if (row.taken == kFromGuests && !gRoom.ServesGuests()) return false;
  return row.taken == kAlways || !gRoom.IsTimeUp();
}

void Refuse(const MessageRow& row) {
  DebugLog("app/window_proc", __LINE__, "the room does not take command %d now",
           row.code - kFirstRoomCommand);
  if (row.refuse && !gRoom.ServesGuests()) row.refuse();
}

// They stand behind the commands that are forgotten, until those have gone by. Of the message thread.
std::weak_ptr<void> gBehindCommands, gBehindOrders;

// What guests have asked for before they left, or before the queue was emptied. Of what a main box tells with
// each song, all but the last word.
bool IsOutdated(const MessageRow& row, intptr_t lParam) {
  if (lParam == kSentToMainBox && row.taken == kFromGuests)
    return !gBehindCommands.expired() || (row.refuse && !gBehindOrders.expired());
  const bool comesWithSongs =
      row.code == WM_UDP_PAUSE || row.code == WM_UDP_AUDIOSWITCH || row.code == WM_TCP_GETSONGLIST;
  return gBoxType == kClientBox && comesWithSongs && KM_PatientIsWaiting(row.code);
}

void Handle(const MessageRow& row, intptr_t wParam, intptr_t lParam) {
  if (IsOutdated(row, lParam)) return;
  if (row.payload != kRoomText || lParam != kSentToMainBox) return row.handler(wParam, lParam);
  IsTaken(row) ? row.handler(wParam, 0) : Refuse(row);
}

void FreePayload(Payload payload, intptr_t wParam) {
  if (payload == kText || payload == kRoomText) free(reinterpret_cast<void*>(wParam));
  if (payload == kCall) delete reinterpret_cast<MessageCall*>(wParam);
}

}  // namespace

int WndProc(void*, int code, intptr_t wParam, intptr_t lParam) {
  DebugLog("app/window_proc", __LINE__, "In WndProc msg = %d", code);
  const MessageRow* row = FindRow(code);
  if (!row) return 0;
  // While an error picture or the fire alarm is up nothing is handled.
  if (gbKTVError == 0) Handle(*row, wParam, lParam);
  FreePayload(row->payload, wParam);
  TakeStock();
  return 0;
}

int SendMessage(void* hwnd, int code, intptr_t wParam, intptr_t lParam) {
  LockGuard hold(gDCMutex);
  KM_SendMessage(hwnd, code, wParam, lParam);
  return 0;
}

int RoomCommandMessage(int number) {
  const MessageRow* row = number >= 0 ? FindRow(number + kFirstRoomCommand) : nullptr;
  return row && row->payload == kRoomText ? row->code : 0;
}

static void ForgetWhatWaits(std::weak_ptr<void>& behind) {
  const auto end = std::make_shared<char>();
  behind = end;
  CallOnMessageThread([end] {}, 0, KM_SendPatientMessage);
}

void ForgetRoomCommands() { ForgetWhatWaits(gBehindCommands); }

void ForgetOrders() { ForgetWhatWaits(gBehindOrders); }

bool TakesRoomCommand(int number) {
  return RoomCommandMessage(number) && IsTaken(*FindRow(number + kFirstRoomCommand));
}

}  // namespace ktv
