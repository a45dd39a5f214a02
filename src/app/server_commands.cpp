/*
 * Carries out commands that arrive by name with one text. KRKTVCommandCallback finds the name in
 * kCommands, checks whether this box has to act, and calls the entry's function. Most of these
 * functions post a window message, with a fixed number or with a copy of the text, so that the
 * work happens in the message handlers. A few act at once, such as the fire alarm and the service
 * light.
 */
#include "app/server_commands.h"

#include <cstdlib>
#include <cstring>

#include "app/captions.h"
#include "app/error_screens.h"
#include "app/room/screen.h"
#include "app/room/service_commands.h"
#include "app/room/time_prompts.h"
#include "app/startup.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/lock.h"
#include "device/log.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/venue_link.h"
#include "ktv/play_state.h"
#include "ktv/queue/selected_singers.h"
#include "ktv/room/room_state.h"
#include "ui/services/payments/code_payment.h"
#include "ui/window/cover.h"
#include "ui/window/small_window.h"
#include "widget/messages.h"

namespace ktv {

SharedInt gnProcessRoom{0};

namespace {

constexpr char kSource[] = "app/server_commands";

// Ignores the text, but takes it so that it fits Command::act and can stand in the table.
template <int code, int wParam = 0>
void PostMessage(const std::string&) {
  KM_SendNotifyMessage(nullptr, code, wParam, 0);
}

// The window procedure frees the copy.
template <int code>
void PostText(const std::string& text) {
  // The message is handled after this call, when the caller's text may be gone. The copy comes
  // from malloc, so use this only with codes whose handler frees it.
  KM_SendNotifyMessage(nullptr, code, reinterpret_cast<intptr_t>(strdup(text.c_str())), 0);
}

// Only the exact text "TRUE" raises the alarm.
void TakeAlarm(const std::string& text) {
  if (text == "TRUE") RaiseFireAlarm();
}

void TimePromptCommand(const std::string& text) {
  if (gRoom.IsCleaned()) return;
  // The number is minutes | state << 16, as TakeTimePrompt splits it: 327680 is 5 << 16, time is
  // up with 0 minutes. A text without a number gives 0, which reads as kPromptEnds.
  const long value = atol(text.c_str());
  // Behind the lock picture no handler would take the pause back.
  if (value >> 16 == kTimeIsUp && !gnIsLockScreen) gRoom.TimeIsUp();
  KM_SendNotifyMessage(nullptr, WM_TIMEPROMPT, value, 0);
}

void PaySuccess(const std::string& text) {
  // Without details, or with just this room's address, the payment is passed on with no order
  // number.
  if (text.empty() || text == m_szMyIP) return PostPayment("");
  const Json payment = Json::ParseGbk(text.c_str());
  const std::string order(OrderNumberIn(payment["OrderNo"].Text()));
  DebugLog(kSource, __LINE__, "PAYSUCCESS %s", order.c_str());
  PostPayment(order, payment["MsgEx"].Text());
}

void UnifiedVideo(const std::string& text) {
  // "VideoName:a.ts BeginPlayTime:0 Pause:1" gives the name "a.ts" and pause 1. When either key is
  // missing, the command is dropped.
  const char* begin = strstr(text.c_str(), "VideoName:");
  const char* end = begin ? strstr(begin, " BeginPlayTime:") : nullptr;
  if (!end) return;
  std::string name(begin + strlen("VideoName:"), end);
  // The address becomes one field of a message whose fields are separated by spaces, so a name
  // with a space in it can't be used.
  if (name.empty() || name.find(' ') != std::string::npos) return;
  int start = 0, pause = 0;
  // Reads from the space in front of BeginPlayTime on. Without a Pause field, pause stays 0 and
  // the video goes the way of a phone message.
  sscanf(end, " BeginPlayTime:%d Pause:%d", &start, &pause);
  const std::string address = ServerAddress(kUnifiedVideoPath, name);
  if (pause) {
    // A song change reads it with the engine's lock held, and nobody may wait for that lock here.
    CallOnMessageThread([address] {
      LockGuard engine(gKtv.mKtvLock);
      gbk::Copy(gszCountDownVideoAddr, address);
    });
    PostMessage<WM_UDP_NEXTMEDIA>("");
  } else {
    PostText<WM_PHONEMSG>("MsgType:1 Type:4 Addr:" + address +
                          " TextInfo: UserName: UserPic: UserId: Appid: AppPic: MsgTime: Type1:0 Addr1:");
  }
}

void EnergySaving(const std::string& text) {
  const size_t mode = text.find("Mode:");
  if (mode == text.npos) return;
  // Mode 0 passes true, any other number false. "Mode:" without a number counts as 0.
  SwitchScreens(atoi(text.c_str() + mode + strlen("Mode:")) == 0);
}

void AppendActor(const std::string& text) {
  std::string singer;
  if (KRKtvGetValueFromResponse(text, singer, "songer") && !singer.empty())
    InsertActors2Chain(singer.c_str());
}

void CleanRoomCommand(const std::string&) {
  // Set before the message goes out, so that its handler already finds the request.
  gnProcessRoom = 1;
  PostMessage<WM_CLEANROOM>("");
}

void ChangeRoomCommand(const std::string&) {
  gnProcessRoom = 2;
  PostMessage<WM_CHANGEROOM>("");
}

template <int code>
void AppendSong(const std::string& text) {
  // Songs sent while a broadcast runs are dropped, not kept for later.
  if (!KRGetInBroadcast()) PostText<code>(text);
}

// Who acts on a command.
enum Condition : uint8_t { kAlways = 0, kMine = 1, kMainOnly = 2 };  // mine: the text is this room's address

// The bits of `condition` add up: kMine | kMainOnly acts only on the main box, and only when the
// text is its address.
struct Command {
  std::string_view name;
  uint8_t condition;
  void (*act)(const std::string& text);
};

constexpr Command kCommands[] = {
    {"FireAlarm", kAlways, TakeAlarm},
    {"ClearRoomInfo", kMine, PostMessage<WM_CLOSEROOM>},
    {"OpenRoom", kMine, PostMessage<WM_OPENROOM>},
    {"CanSelectSong", kAlways, PostMessage<WM_OPENROOM>},
    {"Continued", kAlways, PostMessage<WM_OPENROOM, 1>},
    {"DeleteSongList", kMine, PostMessage<WM_CLOSEROOM, 1>},
    {"PAYSUCCESS", kAlways, PaySuccess},
    {"video", kAlways, PostMessage<WM_UDP_NEXTMEDIA>},
    {"SERVERAPPENDMEDIA", kMainOnly, AppendSong<WM_SERVERAPPENDMEDIA>},
    {"caption", kAlways, [](const std::string& text) { ShowVenueCaption(text, false); }},
    {"newcaption", kAlways, [](const std::string& text) { ShowVenueCaption(text, true); }},
    {"TimePrompt", kAlways, TimePromptCommand},
    {"CLEANROOM", kMine | kMainOnly, CleanRoomCommand},
    {"ChangeRoomInfo", kMainOnly, ChangeRoomCommand},
    {"SHUTDOWN", kMine, [](const std::string&) { KRDebugFunction(kSource, __LINE__, "Recv SHUTDOWN"); }},
    {"qingke", kMine | kMainOnly, PostMessage<WM_CLEANCLIENT>},
    {"quxiaoqingke", kMine | kMainOnly, PostMessage<WM_CANCLECLEANCLIENT>},
    {"Survey", kMine | kMainOnly, PostMessage<WM_SURVEY>},
    {"EnergySavingMode", kAlways, EnergySaving},
    {"UnifiedVideo", kAlways, UnifiedVideo},
    // Of client boxes.
    {"APPENDMEDIA", kMainOnly, AppendSong<WM_CLIENTAPPENDMEDIA>},
    {"APPENDACTOR", kAlways, AppendActor},
    {"CLIENTCALLWAITER", kMainOnly, [](const std::string&) { set_leds(gnServiceLightControl[2] & 0xFF); }},
};

}  // namespace

void KRKTVCommandCallback(void*, std::string_view name, const std::string& text) {
  if (gbIsRevCallBackMsg == 0 && name != "FireAlarm")  // the alarm does not wait for the start
    return KRDebugFunction(kSource, __LINE__, "gbIsRevCallBackMsg == FALSE");
  // The log wants a terminated string, which a view does not promise.
  KRDebugFunction(kSource, __LINE__, std::string(name).c_str());
  for (const Command& command : kCommands) {
    if (command.name != name) continue;
    if ((command.condition & kMainOnly) && gBoxType != kMainBox) return;
    // The whole text must equal the address, so a command marked kMine can't carry anything else.
    if ((command.condition & kMine) && text != m_szMyIP)
      return KRDebugFunction(kSource, __LINE__, "page != m_szMyIP");
    return command.act(text);
  }
}

}  // namespace ktv
