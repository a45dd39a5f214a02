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
#include "ktv/room/room_commands.h"
#include "ui/services/live/live.h"
#include "ui/services/lottery/lottery.h"
#include "ui/services/partner/partner.h"
#include "ui/window/pop_ups/message_box.h"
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

struct MessageRow {
  int32_t code;
  Payload payload;
  void (&handler)(intptr_t wParam, intptr_t lParam);  // no row goes without: a function, or Ignore
};

void Ignore(intptr_t, intptr_t) {}  // a number that senders may use and that means nothing to the box

// A client box does not know that its main box has been started again: its next heartbeat brings it the new
// state.
void AddReceiver(intptr_t text, intptr_t lParam) {
  const char* fields = text ? strchr(reinterpret_cast<const char*>(text), ':') : nullptr;
  const Registration registration = fields ? AddNoticeReceiver(fields) : Registration::kKnown;
  if (registration != Registration::kKnown) TellJoinedBox();
  if (registration == Registration::kNew) SendRoomState(text, lParam);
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
    {WM_UDP_APPENDMEDIA, kRoomText, AppendFromPhone},
    {WM_UDP_GETLIST, kRoomText, SendRoomState},
    {WM_UDP_GETPLAYING, kRoomText, SendPlayingSong},
    {WM_UDP_INSERTMEDIA, kRoomText, MoveSong},
    {WM_UDP_DELETEMEDIA, kRoomText, DeleteSong},
    {WM_UDP_NEXTMEDIA, kRoomText, PlayNext},
    {WM_UDP_REPLAY, kRoomText, PlayAgain},
    {WM_UDP_PAUSE, kRoomText, TogglePause},
    {WM_UDP_RESERVED8, kRoomText, Ignore},
    {WM_UDP_AUDIOSWITCH, kRoomText, SwitchVoice},
    {WM_UDP_RESERVED10, kRoomText, Ignore},
    {WM_UDP_MUTE, kRoomText, ToggleMute},
    {WM_UDP_RESERVED12, kRoomText, Ignore},
    {WM_UDP_VOLUME, kRoomText, ChangeVolume},
    {WM_UDP_RESERVED14, kRoomText, Ignore},
    {WM_UDP_TONE, kRoomText, ChangeKey},
    {WM_UDP_RESERVED16, kRoomText, Ignore},
    {WM_UDP_RESERVED17, kRoomText, Ignore},
    {WM_UDP_CALLWAITER, kRoomText, TakeStaffCall},
    {WM_UDP_MICRADDSUB, kRoomText, ChangeMicrophone},
    {WM_UDP_RESERVED20, kRoomText, Ignore},
    {WM_UDP_RESERVED21, kRoomText, Ignore},
    {WM_UDP_HUNYIN, kRoomText, PlaySceneSound},
    {WM_UDP_XIAOGUO, kRoomText, ChangeLightOrSound},
    {WM_UDP_AWOKE1, kRoomText, FollowReminder},
    {WM_UDP_AWOKE2, kRoomText, FollowTimeUp},
    {WM_UDP_AWOKE3, kRoomText, FollowCleaning},
    {WM_UDP_BROADCAST, kRoomText, SwitchBroadcast},
    {WM_UDP_RECORD, kRoomText, ControlRecording},
    {WM_UDP_MEMBERSERIAL, kRoomText, TakeMemberCard},
    {WM_UDP_CLOSEROOMCMD, kRoomText, FollowClosing},
    {WM_CARDID, kRoomText, TakeCard},
    {WM_UDP_FIREALARM, kRoomText, TakeFireAlarm},
    {WM_UDP_RESERVED37, kRoomText, Ignore},
    {WM_UDP_RESERVED38, kRoomText, Ignore},
    {WM_CANCLECLEANCLIENT, kRoomText, EndClearing},
    {WM_UDP_ADDVERSIONIP, kRoomText, AddReceiver},
    {WM_UDP_REMOVEVERSIONIP, kRoomText, RemoveReceiver},
    {WM_UDP_AUTOLOADING, kRoomText, LogInFromPhone},
    {WM_UDP_GREETINGS, kRoomText, ShowGreeting},
    {WM_UDP_GREETINGOSD, kRoomText, ShowGreetingAsCaption},
    {WM_UDP_OPENROOMCMD, kRoomText, FollowOpening},
    {WM_UDP_GETUNPLAYED, kRoomText, SendSungSongs},
    {WM_CLEANCLIENT, kRoomText, ClearRoom},
    {WM_SURVEY, kRoomText, AskForSurvey},
    {WM_UDP_MOBIMIC, kRoomText, ConnectPhoneMicrophone},
    {WM_PAYSUCCESS, kNumbers, TakePayment},
    {WM_UDP_PAYCLOSE, kRoomText, TakePayClose},
    {WM_TRANSLYRIC, kRoomText, SwitchTransliteration},
    {WM_DRAW_MESSAGEBOX, kText, ShowMessage},
    {WM_UDP_USER_USERINFO, kRoomText, TakeUserInfo},
    {WM_UDP_USER_COMMENTS, kRoomText, QueueComment},
    {WM_UDP_USER_RANKING, kRoomText, QueueRanking},
    {WM_UDP_USER_MESSAGE, kRoomText, QueueGiftText},
    {WM_UDP_SCOREMSG, kRoomText, TakeScoreMessage},
    {WM_UDP_USER_SCORE_RANKING, kRoomText, ShowScoreRanking},
    {WM_PHONEMSG, kRoomText, TakePhoneMessage},
    {WM_UDP_PHONEFILES, kRoomText, ShowPhoneFiles},
    {WM_UDP_PHONEMV, kRoomText, QueuePhoneMV},
    {WM_UDP_LOTTERYINFORM, kRoomText, TakeLotteryIssue},
    {WM_UDP_LOTTERYRESULT, kRoomText, TakeLotteryResult},
    {WM_UDP_LOTTERYHISTORY, kRoomText, TakeLotteryDraw},
    {WM_UDP_APPENDMOVIE, kRoomText, OrderFilm},
    {WM_UDP_GIFT, kRoomText, QueueGift},
    {WM_UDP_REDPACKET, kRoomText, ShowRedPacket},
    {WM_UDP_SCORESWITCH, kRoomText, SwitchScore},
    {WM_UDP_CONFESS, kRoomText, TakeConfession},
    {MSG_FIVESWIPERIGHT, kNumbers, SwipeToNextSong},
    {MSG_FIVESWIPEUP, kNumbers, SwipeLastSongAhead},
    {MSG_TWOFINGERSWIPERIGHT, kNumbers, SwipeToOwnPage},
    {MSG_GRABSCREEN, kNumbers, GrabForFirstPage},
    {MSG_FIVESWIPELEFT, kNumbers, SwipeToReplay},
    {MSG_FIVESWIPEDOWN, kNumbers, SwipeToSelectedSongs},
    {WM_REDRAWNETSPORTLIVEVIEW, kText, SportRelayHasEnded},
    {WM_TOVELCARDID, kNumbers, TakeTovelCard},
    {WM_TCP_GETSONGLIST, kRoomText, ReceiveSongList},
    {WM_TCP_GETMOVIELIST, kRoomText, TakeFilmRequest},
    {WM_TCP_GETCHUANSHAOSONGLIST, kRoomText, TakeMedley},
    {WM_IPHONEVOICE_MSG, kRoomText, TakeMessageNotice},
    {WM_LOGINUSER, kRoomText, ReloadRoomUsers},
    {WM_SONGCLIMAXB, kRoomText, JumpToClimax},
    {WM_CONFESS, kRoomText, FollowEndOfConfession},
    {WM_CURRENTVIDEOPLAYTYPE, kRoomText, FollowVideoType},
    {WM_CURRENTAUDIOPLAYTYPEBYTCP, kRoomText, FollowAudioType},
    {kMsgTuneChanged, kNumbers, ShowTuneAgain},
    {kMsgSecondVideoOpened, kNumbers, MakeRoomForSecondVideo},
    {kMsgSceneSoundEnded, kNumbers, EndSceneSound},
    {kMsgLiveShowType, kNumbers, RefreshLiveSharing},
    {kMsgCall, kCall, RunCall},
    {kMsgPieceEnded, kNumbers, ShowPieceEnd},
};
static_assert(std::is_sorted(std::begin(kMessages), std::end(kMessages),
                             [](const MessageRow& a, const MessageRow& b) { return a.code < b.code; }));

const MessageRow* FindRow(int code) {
  const MessageRow* row = std::lower_bound(std::begin(kMessages), std::end(kMessages), code,
                                           [](const MessageRow& r, int wanted) { return r.code < wanted; });
  return row != std::end(kMessages) && row->code == code ? row : nullptr;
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
  if (gbKTVError == 0) row->handler(wParam, lParam);
  FreePayload(row->payload, wParam);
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

}  // namespace ktv
