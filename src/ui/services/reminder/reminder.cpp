// "Only so many minutes are left" or "your time is up", with a button that calls a waiter.

#include "ui/services/reminder/reminder.h"

#include <string>

#include "ktv/cloud/staff_call.h"
#include "ktv/room/room_state.h"
#include "ui/bars/playback_bar.h"
#include "ui/services/staff_call/call_staff.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// The first two are this pop-up's own commands; kCloseMessage is sent on to the message box lying
// over it.
enum Command : uint32_t { kCallWaiter = 0, kClose = 2, kCloseMessage = 0x60100000 };
constexpr int32_t kShowNewMinutes = 38;

// Places in the pop-up
constexpr int kTextLeft = 301, kPitch = 30, kReminderTop = 195, kTimeUpTop = 176;
// A number of two digits starts 6 pixels further left, so it stays centred in the gap of the
// sentence.
constexpr int kOneDigitLeft = 444, kTwoDigitsLeft = 438;
// Measured from this pop-up's corner, not from the message box's.
constexpr KRRect kMessageCloseMark = {581, 141, 599, 159};

constexpr TextStyle kText = {.font = 2, .size = 16}, kMinutes = {.font = 2, .size = 16, .colour = 0xFFF66507};
// The spaces in the first line leave room for the minutes, which Draw writes in their own colour.
constexpr const char* kReminderLines[] = {"您预订的时间只剩    分钟啦!", "如需加时请呼叫服务生。"};
constexpr const char* kTimeUpLines[] = {"抱歉，您预订的时间已到!", "请带好随身物品，感谢您的光临!",
                                        "如需继续欢唱请呼叫服务生。"};

// Both notices share one window and are told apart by its module alone.
bool IsTimeUp(const WindowRecord& menu) { return menu.dwModuleID == MODULE_TOPMENU_AWOKETIMEOUT; }

// ---- Drawing

void WriteLines(Canvas& canvas, const WindowRecord& menu, int top, std::span<const char* const> lines) {
  for (const char* line : lines) {
    canvas.Write(menu.rcWindow.left + kTextLeft, menu.rcWindow.top + top, line, kText);
    top += kPitch;
  }
}

int Draw(WindowRecord& menu, int) {
  Canvas canvas(BeginPopUp(menu));
  if (IsTimeUp(menu)) {
    WriteLines(canvas, menu, kTimeUpTop, kTimeUpLines);
    return 1;
  }
  WriteLines(canvas, menu, kReminderTop, kReminderLines);
  // The number goes onto the first line's height, into the gap left there, and so depends on
  // kReminderTop and the wording together.
  canvas.Write(menu.rcWindow.left + (menu.llUserData > 9 ? kTwoDigitsLeft : kOneDigitLeft),
               menu.rcWindow.top + kReminderTop, std::to_string(menu.llUserData), kMinutes);
  return 1;
}

// ---- The pen. When time is up it gets every touch, also those for a message box over it.

bool isMarkPressed = false;

bool IsOnMark(const WindowRecord& menu, int x, int y) {
  return KRPtInRect(&kMessageCloseMark, {x - menu.rcWindow.left, y - menu.rcWindow.top});
}

void Press(WindowRecord& menu, uint32_t tick, int x, int y) {
  // Noted before the touch is passed on, because Release needs to know that the press began on the
  // mark. Without a message box it becomes false, which also clears an earlier press.
  isMarkPressed = gpCurSecondaryTopMenu && IsOnMark(menu, x, y);
  if (gpCurSecondaryTopMenu) return gpCurSecondaryTopMenu->LBtnDown(tick, x, y);
  const Hotspot* button = ButtonAt(menu, x, y);
  // When time is up the close button does not react, so the guest cannot dismiss the notice with
  // it; the waiter's button still works.
  if (button && !(IsTimeUp(menu) && button->dwID == kClose)) PressButtonAt(menu, x, y);
}

void Release(WindowRecord& menu, uint32_t tick, int x, int y) {
  if (!gpCurSecondaryTopMenu) return void(ReleaseButtonAt(menu, x, y));
  gpCurSecondaryTopMenu->LBtnUp(tick, x, y);
  // The box may have closed itself while handling the release, so the pointer is tested again. The
  // mark counts when both press and release were on it.
  if (gpCurSecondaryTopMenu && isMarkPressed && IsOnMark(menu, x, y))
    gpCurSecondaryTopMenu->HandleLBtnUp(kCloseMessage);
}

// ---- Commands

void CallWaiter() {
  // An earlier message goes first, so a new one or the call's own window does not meet it.
  CloseSecondaryTopMenu();
  const std::vector<CallType> types = StaffCallTypes();
  // The return also guards front() below, which needs at least one type. The first type is the one
  // called.
  if (types.empty()) return KRSecondaryMessageBox("获取呼叫类型失败!", kFailure);
  CallStaff(types.front().id);
}

int RunCommand(WindowRecord&, uint32_t command) {
  if (command == kCallWaiter) CallWaiter();
  if (command == kClose) CloseTopMenu();
  return 1;
}

// The boards lie over the playback bar, which comes back before the page is blurred.
void Open(uint32_t variant, int minutes) {
  CloseTopMenu();
  RefreshPlaybackBar();
  OpenTopMenu(TOPMENUVIEW_AWOKE, {.module = variant, .userData = minutes});
}

}  // namespace

// Sets up both variants. The test in staysAgainst runs on the window it is given, so just the
// time-up notice answers kMessage; the reminder answers 0.
void TopMenuAwokeCreate(WindowRecord& menu) {
  SetUpPopUp(
      menu,
      {.place = {308, 130, 980, 580},
       .shadows = {82, 90, 90, 82},
       .staysAgainst = [](const WindowRecord& window) -> uint8_t { return IsTimeUp(window) ? kMessage : 0; }},
      {.LBtnUp = Release, .LBtnDown = Press, .HandleLBtnUp = RunCommand, .Draw = Draw});
}

void ShowMinutesLeft(int minutes) {
  // Another pop-up, the time-up notice included, is replaced by a new reminder. A reminder that is
  // already open is kept and gets the new number.
  if (ModuleOf(gpCurTopMenu) != MODULE_TOPMENU_AWOKE) return Open(MODULE_TOPMENU_AWOKE, minutes);
  CloseSecondaryTopMenu();
  // Has to precede Draw, which takes the minutes from here.
  gpCurTopMenu->llUserData = minutes;
  gpCurTopMenu->Draw();
  gpCurTopMenu->Show(nullptr, kShowNewMinutes);
}

void ShowTimeIsUp() {
  // A message box is closed in either case, but a notice that is already open is not opened anew,
  // so repeated calls do no harm to it.
  CloseSecondaryTopMenu();
  if (ModuleOf(gpCurTopMenu) != MODULE_TOPMENU_AWOKETIMEOUT) Open(MODULE_TOPMENU_AWOKETIMEOUT, 0);
}

void ShowTimeIsUpAgain() {
  // Asks the room's present state, so the notice does not return once the room has time again.
  if (gRoom.IsTimeUp()) ShowTimeIsUp();
}

}  // namespace ktv
