// The root of the screen: draws the page and the panels, and hands each touch to one window.

#include <utility>

#include "device/log.h"
#include "gfx3d/display.h"
#include "gfx3d/frame.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/right_top_panel.h"
#include "ui/keyboards/greeting_box.h"
#include "ui/services/survey/survey.h"
#include "ui/window/background.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

WindowRecord gMainFrame;
WindowRecord* gpMainFrame = &gMainFrame;
WindowRecord* gpCurLButtonDownView = nullptr;
SharedInt gnScreenTouchEnable{1}, gIsReverbViewOK{0}, gnISSelectViewEffect{0}, gbPreviewIsMove{0};

namespace {

constexpr char kSource[] = "test/MainFrame";
constexpr int kOutside = -1;  // of every window: no button is meant

// The page from which a message has taken the finger. It may be in the middle of a drag, and hears of the
// release once it is seen again.
WindowRecord* interrupted = nullptr;

bool IsPanel(const WindowRecord* window) {
  return window == &gLeftTopPanel || window == &gRightTopPanel || window == &gBottomPanel ||
         window == &gGreetingTopPanel;
}

struct Touch {
  uint32_t tick;
  int x, y;
  bool In(const WindowRecord* window) const { return window && KRPtInRect(&window->rcWindow, {x, y}); }
};

// ---- Who gets a pen-down

void Capture(WindowRecord* window, const Touch& touch) {
  gpCurLButtonDownView = window;
  window->LBtnDown(touch.tick, touch.x, touch.y);
}

// The page and the panels are captured once they have acted: they may have opened another page by then.
void CaptureAfter(WindowRecord* window, const Touch& touch) {
  window->LBtnDown(touch.tick, touch.x, touch.y);
  gpCurLButtonDownView = IsPanel(window) || window == gpCurClientView ? window : nullptr;
}

void ToDispatcher(const Touch& touch) { Capture(gpTotalTopMenu, touch); }
void ToReverb(const Touch& touch) {
  if (gIsReverbViewOK) Capture(gpReverbMainView, touch);
}
void ToLights(const Touch& touch) { Capture(gpCurTopMenu ? gpCurTopMenu : gpCurLightControllerView, touch); }
void ToSurvey(const Touch& touch) {
  if (gpCurTopMenu || gpSurveyOpinionTopPanel)
    ToDispatcher(touch);
  else if (touch.In(gpCurClientView))
    CaptureAfter(gpCurClientView, touch);
  else
    gpCurLButtonDownView = nullptr;
}
void ToPlaybackBar(const Touch& touch) { CaptureAfter(&gBottomPanel, touch); }
void ToRightTopPanel(const Touch& touch) { CaptureAfter(&gRightTopPanel, touch); }
void ToGreetingBox(const Touch& touch) { CaptureAfter(&gGreetingTopPanel, touch); }
void ToLeftTopPanel(const Touch& touch) { CaptureAfter(&gLeftTopPanel, touch); }
void ToPage(const Touch& touch) { CaptureAfter(gpCurClientView, touch); }

bool TopMenuIs(uint32_t module) { return gpCurTopMenu && gpCurTopMenu->dwModuleID == module; }

bool OnCoveringPopUp(const Touch& touch) { return PopUpCoversBars({touch.x, touch.y}); }

// The first rule that fits decides. The panels stay usable beside a pop-up, the tabs and the page do not: a
// tap there closes it.
struct PenRule {
  bool (*fits)(const Touch&);
  void (*act)(const Touch&);
};
constexpr PenRule kRules[] = {
    {[](const Touch&) { return gpReverbMainView != nullptr; }, ToReverb},
    {[](const Touch&) { return gpCurLightControllerView != nullptr; }, ToLights},
    {[](const Touch&) { return ModuleOf(gpCurClientView) == kSurveyPage; }, ToSurvey},
    {[](const Touch&) { return TopMenuIs(MODULE_TOPMENU_STAGEPICSCALE); }, ToDispatcher},
    {[](const Touch& touch) { return touch.In(&gBottomPanel); }, ToPlaybackBar},
    {OnCoveringPopUp, ToDispatcher},
    {[](const Touch& touch) { return touch.In(&gRightTopPanel); }, ToRightTopPanel},
    {[](const Touch& touch) { return touch.In(gpGreetingTopPanel); }, ToGreetingBox},
    {[](const Touch&) { return gpCurTopMenu != nullptr; }, ToDispatcher},
    {[](const Touch& touch) { return touch.In(&gLeftTopPanel); }, ToLeftTopPanel},
    {[](const Touch& touch) { return touch.In(gpCurClientView); }, ToPage},
};

// While a list still glides only what it glides in takes the pen, which stops it.
constexpr PenRule kRulesInMotion[] = {
    {[](const Touch&) { return gpCurTopMenu != nullptr; }, ToDispatcher},
    {[](const Touch&) { return gpReverbMainView != nullptr; },
     [](const Touch& touch) {
       if (!gIsReverbViewOK) gpCurLButtonDownView = nullptr;
       ToReverb(touch);
     }},
    {[](const Touch&) { return gpCurLightControllerView != nullptr; },
     [](const Touch& touch) { Capture(gpCurLightControllerView, touch); }},
    {[](const Touch& touch) { return touch.In(gpCurClientView); },
     [](const Touch& touch) { Capture(gpCurClientView, touch); }},
};

template <size_t N>
bool Route(const PenRule (&rules)[N], const Touch& touch) {
  for (const PenRule& rule : rules) {
    if (!rule.fits(touch)) continue;
    rule.act(touch);
    return true;
  }
  return false;
}

// On these the places of the taps would spell a password or the number of a card. The login goes by its
// record: its id changes with its purpose.
bool TakesSecrets(const WindowRecord* menu) {
  return ModuleOf(menu) == kCommunitySpellPopUp || menu == &gTopMenu[kStaffLoginMenu] ||
         menu == &gTopMenu[kDrinkDigitMenu] || menu == &gTopMenu[kDrinkChangeDiscountMenu];
}

void LogPen(const char* what, int x, int y) {
  if (!TakesSecrets(gpCurTopMenu) && !TakesSecrets(gpCurSecondaryTopMenu))
    DebugLog(kSource, __LINE__, "%s x = %d, y = %d\n", what, x, y);
}

// If one still waits for it: it lets go of what the finger held, a button, a page, a song.
void EndTouchOfPopUp(uint32_t tick) { gpTotalTopMenu->LBtnUp(tick, kOutside, kOutside); }

// A box that waits for a server loses input that comes meanwhile, also the end of a touch. A button that
// stays pressed would take the next one's release.
void EndLostTouch(uint32_t tick) {
  WindowRecord* window = gpCurLButtonDownView;
  ResetCurLButtonDownView();  // a panel lets go itself; a device's page may have gone
  if (window && window == gpCurClientView) ReleaseButtonAt(*window, kOutside, kOutside);
  EndTouchOfPopUp(tick);
}

void MainFrameLBtnDown(WindowRecord&, uint32_t tick, int x, int y) {
  LogPen("MainFrameLBtnDown", x, y);
  const Touch touch = {tick, x, y};
  EndLostTouch(tick);
  if (SomethingMoves()) {
    if (!gnISSelectViewEffect) Route(kRulesInMotion, touch);
  } else if (!Route(kRules, touch)) {
    gpCurLButtonDownView = nullptr;
  }
}

void MainFrameLBtnUp(WindowRecord&, uint32_t tick, int x, int y) {
  LogPen("MainFrameLBtnUp", x, y);
  const bool isOfPage = gpCurLButtonDownView && gpCurLButtonDownView == gpCurClientView;
  if (gpCurLButtonDownView)
    gpCurLButtonDownView->LBtnUp(tick, x, y);
  else
    EndTouchOfPopUp(tick);  // a message has taken the finger
  gpCurLButtonDownView = nullptr;
  if (isOfPage || interrupted != gpCurClientView) interrupted = nullptr;
  if (interrupted && !gpCurTopMenu && !DeviceHasScreen())
    std::exchange(interrupted, nullptr)->LBtnUp(tick, kOutside, kOutside);
}

void MainFrameMouseMove(WindowRecord&, uint32_t tick, int x, int y) {
  if (gpCurLButtonDownView) gpCurLButtonDownView->MouseMove(tick, x, y);
}

// ---- Drawing

void MainFrameDestroy(WindowRecord& frame) {
  ForgetPage(frame);
  if (gpCurClientView) gpCurClientView->Destroy();
  gpCurClientView = nullptr;
  if (gpCurRightCtrlPanel) gpCurRightCtrlPanel->Destroy();
  gLeftTopPanel.Destroy();
  gBottomPanel.Destroy();
  PublishOpenWindows();
}

int MainFrameInitialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  if (gpCurClientView) gpCurClientView->Initialize();
  gLeftTopPanel.Initialize();
  gBottomPanel.Initialize();
  return 1;
}

int MainFrameDraw(WindowRecord&, int) {
  SetBrushColor(ghScrMemDC, 0);
  FillBox(ghScrMemDC, 0, 0, kPanelWidth, kPanelHeight);
  if (gpCurClientView) gpCurClientView->Draw();
  gRightTopPanel.Initialize();
  gLeftTopPanel.Draw();
  gRightTopPanel.Draw();
  gBottomPanel.Draw();
  return 1;
}

void MainFrameShow(WindowRecord&, Hotspot*, int32_t) {
  if (gpCurClientView) gpCurClientView->Show(nullptr, kShowWhole);
}

void MainFrameIdlePro(WindowRecord&, int) {
  if (gpCurTopMenu) gpCurTopMenu->IdlePro();
  if (gpCurRightCtrlPanel && !gbPreviewIsMove) gpCurRightCtrlPanel->IdlePro();
  if (gpCurClientView && !gpCurTopMenu) gpCurClientView->IdlePro();
}

}  // namespace

bool PopUpCoversBars(KRPoint at) {
  const bool paysLottery =
      TopOf(gpCurTopMenu) == kLotteryPayPopUp || TopOf(gpCurTopMenu) == kLotteryPayNextPopUp;
  const bool covers = TopMenuIs(MODULE_TOPMENU_AWOKETIMEOUT) || TopMenuIs(MODULE_TOPMENU_AWOKE) ||
                      TopMenuIs(MODULE_TOPMENU_SELECTED);
  return paysLottery || (covers && KRPtInRect(&gpCurTopMenu->rcWindow, at));
}

WindowRecord* GetCurLButtonDownView() { return gpCurLButtonDownView; }

void ResetCurLButtonDownView() {
  WindowRecord* window = std::exchange(gpCurLButtonDownView, nullptr);
  if (window && window == gpCurClientView) interrupted = window;
  if (!IsPanel(window)) return;
  // The panels hold the first page's animation from press to release, which won't come any more.
  ResumeThreadLock();
  ReleaseButtonAt(*window, kOutside, kOutside);
}

void SetUpMainFrame() {
  gMainFrame.on = {};
  gMainFrame.on.Destroy = MainFrameDestroy;
  gMainFrame.on.Initialize = MainFrameInitialize;
  gMainFrame.on.LBtnUp = MainFrameLBtnUp;
  gMainFrame.on.LBtnDown = MainFrameLBtnDown;
  gMainFrame.on.MouseMove = MainFrameMouseMove;
  gMainFrame.on.Draw = MainFrameDraw;
  gMainFrame.on.Show = MainFrameShow;
  gMainFrame.on.IdlePro = MainFrameIdlePro;
}

void SetUpFrames() {
  gFrameSlots.pieces = []() -> uint32_t {
    bool wide = ModuleOf(gpCurClientView) == MODULE_CLIENTVIEW_COURTSHIPCONFESS &&
                TopOf(gpCurClientView) == MODULE_CONFESS_HOME;
    uint32_t ends = TopOf(gpCurClientView) == kStarSlapInPlayPage ? kGameFrame : kTopAndBottom;
    return wide ? ends : ends | kSides;
  };
  gFrameSlots.drawCurrentView = [] {
    if (!gpCurClientView || !gpCurClientView->on.IdlePro) return false;
    gpCurClientView->IdlePro(0);
    return true;
  };
}

void ReloadScreen() {
  SetUpMainFrame();
  gMainFrame.Destroy();

  gpCurClientView = &gClientView[kMainView];
  gpCurClientView->Create();
  PublishOpenWindows();

  LeftTopPanelCreate();
  RightTopPanelCreate();
  GreetingTopPanelCreate();
  SurveyOpinionTopPanelCreate();
  BottomPanelCreate();
}

}  // namespace ktv
