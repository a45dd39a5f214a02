#include "app/room/confession_commands.h"

#include <string>
#include <string_view>

#include "app/room/screen.h"
#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "ui/services/confession/confession.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/confession_commands";
constexpr int kConfessionNotice = 94, kEndNotice = 1006;

// Phones send UTF-8, the main box passes it on in GBK.
Json MessageIn(std::string_view text) {
  const size_t begin = text.find('{');
  if (begin == text.npos) return {};
  Json message = gBoxType == kMainBox ? Json::Parse(text.substr(begin)) : Json();
  return message ? std::move(message) : Json::ParseGbk(text.substr(begin));
}

bool MayBegin() {
  return GetConfessNowFlag() && !gKtv.mEmergency && !gFireStatus && !gbKTVError && !gnIsLockScreen &&
         !gRoom.IsTimeUp() && !StaysOpen(gpCurTopMenu, kOtherPage) &&
         !StaysOpen(gpCurSecondaryTopMenu, kOtherPage);
}

void Begin() {
  if (!MayBegin()) return;
  TakeWholeScreen();
  CloseDeviceViews();
  if (gpGreetingTopPanel) gpGreetingTopPanel->Destroy();
  SetConfessNowFlag(0);
  SetConfessingFlag(1);
  SwitchView(kConfessionView, {.top = MODULE_CONFESS_PLAYING, .show = kShowAgain, .blur = true});
}

}  // namespace

void TakeConfession(intptr_t text, intptr_t) {
  if (GetConfessingFlag()) return KRDebugFunction(kSource, __LINE__, "a confession is running");
  const Json message = text ? MessageIn(reinterpret_cast<const char*>(text)) : Json();
  if (!message.IsObject()) return KRDebugFunction(kSource, __LINE__, "ERROR: cJSON_Parse json == NULL\n");
  STBSendInfo(kConfessionNotice, reinterpret_cast<intptr_t>(message.PrintGbk().c_str()));
  SetConfessingData(ReadConfession(message));
  SetConfessNowFlag(1);
}

void DropWaitingConfession() {
  if (gBoxType == kMainBox && GetConfessNowFlag()) STBSendInfo(kEndNotice, 0);  // client boxes show it
  SetConfessNowFlag(0);
}

void FollowEndOfConfession(intptr_t, intptr_t) {
  if (!ShowsPlayingConfession()) return DropWaitingConfession();
  TakeWholeScreen();
  LeaveConfession();
}

// The page before it may ask servers as it goes, which only the message thread may do with the windows held.
bool OfferConfession() {
  LockGuard windows(gDCMutex);
  if (MayBegin()) CallOnMessageThread(Begin);
  return !gnIsLockScreen;
}

}  // namespace ktv
