// Hands touches to the open pop-up and closes it by a tap beside it; and the handlers that pop-ups start
// with.

#include "ui/window/pop_ups/pop_ups.h"

#include <utility>

#include "device/clock.h"
#include "ui/window/finger.h"
#include "ui/window/hotspots.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "widget/open_windows.h"

namespace ktv {

WindowRecord gCtrlTopMenu;
WindowRecord* gpTotalTopMenu = &gCtrlTopMenu;

namespace {

WindowRecord* captured = nullptr;  // the pop-up, or the opinion panel, that took the pen-down

// A skin draws its shadow within the window. Ten pixels of it at the top and on the right still count as the
// body.
KRRect BodyOf(const WindowRecord& window) {
  constexpr int kMargin = 10;
  auto inset = [](int shadow) { return shadow >= kMargin ? shadow - kMargin : 0; };
  return {window.rcWindow.left + window.nLeftShadow, window.rcWindow.top + inset(window.nTopShadow),
          window.rcWindow.right - inset(window.nRightShadow), window.rcWindow.bottom - window.nBottomShadow};
}

WindowRecord* OnTop() {
  return gpCurSecondaryTopMenu ? gpCurSecondaryTopMenu
         : gpCurTopMenu        ? gpCurTopMenu
                               : gpSurveyOpinionTopPanel;
}

bool IsOpen(const WindowRecord* window) {
  return window &&
         (window == gpCurSecondaryTopMenu || window == gpCurTopMenu || window == gpSurveyOpinionTopPanel);
}

void DispatcherDown(WindowRecord&, uint32_t tick, int x, int y) {
  WindowRecord* top = OnTop();
  if (!top) return;
  KRRect body = BodyOf(*top);
  captured = KRPtInRect(&body, {x, y}) ? top : nullptr;
  if (captured) captured->LBtnDown(tick, x, y);
}

void DispatcherMove(WindowRecord&, uint32_t tick, int x, int y) {
  if (IsOpen(captured)) captured->MouseMove(tick, x, y);
}

void CloseByTapOutside() {
  if (gpCurSecondaryTopMenu) {
    CloseSecondaryTopMenu();
  } else if (gpCurTopMenu) {
    if (StaysOpen(gpCurTopMenu, kTapOutside)) return;
    CloseTopMenu();
    if (gpGreetingTopPanel) gpGreetingTopPanel->Destroy();
  } else if (gpSurveyOpinionTopPanel) {
    gpSurveyOpinionTopPanel->Destroy();
    gpSurveyOpinionTopPanel = nullptr;
  }
}

void DispatcherUp(WindowRecord&, uint32_t tick, int x, int y) {
  constexpr uint32_t kByDispatcher = 0x80000000;
  WindowRecord* target = std::exchange(captured, nullptr);
  if (IsOpen(target) && target != OnTop() && IsTaken({x, y}))
    LetGoOfButtons(*target);  // what covers it stays as it is
  else if (IsOpen(target))
    target->LBtnUp(tick | kByDispatcher, x, y);
  else if (!target && !IsTaken({x, y}))
    CloseByTapOutside();
}

// ---- Defaults of every pop-up

int TopMenuInit(WindowRecord&, intptr_t, intptr_t, intptr_t) { return 1; }
int TopMenuKeyPress(WindowRecord&, int) { return 1; }

void TopMenuLButtonDown(WindowRecord& menu, uint32_t, int x, int y) { PressButtonAt(menu, x, y); }

void TopMenuLButtonUp(WindowRecord& menu, uint32_t, int x, int y) { ReleaseButtonAt(menu, x, y); }

int TopMenuDrawWindow(WindowRecord& menu, int) {
  ShowTopModuleHotspot(nullptr, menu);
  return 1;
}

}  // namespace

bool StaysOpen(const WindowRecord* menu, Intruder against) {
  if (!menu || !menu->pFrame) return false;
  const uint8_t all = menu->pFrame->look.staysAgainst(*menu);
  constexpr int kReadingMs = 60000;  // perhaps nobody is there who would close it
  if (against == kOtherPage && !(all & kOtherKey) && MonotonicMs() - menu->pFrame->since > kReadingMs)
    return false;
  return all & against;
}

WindowSlots DefaultTopMenuSlots() {
  WindowSlots slots;
  slots.Initialize = TopMenuInit;
  slots.Press = TopMenuKeyPress;
  slots.LBtnDown = TopMenuLButtonDown;
  slots.LBtnUp = TopMenuLButtonUp;
  slots.HandleLBtnUp = TopMenuHandleLBtnUp;
  slots.Draw = TopMenuDrawWindow;
  return slots;
}

void SetUpTopMenuDispatcher() {
  gCtrlTopMenu = {};
  gCtrlTopMenu.dwModuleID = 1;
  gCtrlTopMenu.on.LBtnDown = DispatcherDown;
  gCtrlTopMenu.on.LBtnUp = DispatcherUp;
  gCtrlTopMenu.on.MouseMove = DispatcherMove;
}

}  // namespace ktv
