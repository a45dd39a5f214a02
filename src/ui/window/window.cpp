#include "ui/window/window.h"

#include <algorithm>
#include <utility>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/draw_proc.h"
#include "ui/window/hotspots.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "ui/window/surroundings.h"
#include "widget/messages.h"
#include "widget/open_windows.h"

namespace ktv {

WindowRecord *gpCurClientView, *gpCurTopMenu, *gpCurSecondaryTopMenu;
WindowRecord *gpGreetingTopPanel, *gpSurveyOpinionTopPanel, *gpCurRightCtrlPanel;
WindowRecord *gpReverbMainView, *gpCurLightControllerView;
WindowRecord gLeftTopPanel, gRightTopPanel, gBottomPanel, gGreetingTopPanel, gSurveyOpinionTopPanel,
    gNavigationView;
char gszRoomSNO[16] = {};
int gMovedInMs = 0;

// ---- The record

int WindowRecord::Initialize(intptr_t mode, intptr_t data, intptr_t more) {
  const int done = on.Initialize ? on.Initialize(*this, mode, data, more) : 0;
  ++takes;
  return done;
}

void WindowRecord::Appear(int32_t code) {
  const int64_t begins = since = MonotonicMs();
  TakeStock();
  Show(nullptr, code);
  gMovedInMs = int(MonotonicMs() - since);
  if (since == begins) since = MonotonicMs();  // a page that glides in has said it
}

static uint64_t RecordOf(const WindowRecord& window, const Hotspot& button) {
  if (window.on.RecordOf) return window.on.RecordOf(window, button);
  const bool leadsAway = button.dwID == kBackCommand || button.dwID == kHomeCommand;
  return leadsAway && &window == gpCurClientView ? 0 : window.takes;
}

void WindowRecord::TakeStock() {
  if (!pHotspot) return;
  for (Hotspot& button : *pHotspot) {
    const uint64_t now = button.wFlags & kLive ? 1 + RecordOf(*this, button) : 0;
    if (std::exchange(button.record, now) != now) button.since = MonotonicMs();
  }
}

HotspotList& WindowRecord::Hotspots() {
  if (!pHotspot) pHotspot = std::make_shared<HotspotList>();
  return *pHotspot;
}

Hotspot* WindowRecord::Find(uint32_t command) {
  if (!pHotspot) return nullptr;
  auto at = std::find_if(pHotspot->begin(), pHotspot->end(),
                         [command](const Hotspot& button) { return button.dwID == command; });
  return at == pHotspot->end() ? nullptr : &*at;
}

void WindowRecord::SetText(std::string_view text) { gbk::Copy(czNavigation, text); }

void TakeStock() {
  for (WindowRecord* window : {gpCurClientView, gpCurTopMenu, gpCurSecondaryTopMenu})
    if (window) window->TakeStock();
}

namespace {

constexpr char kSource[] = "ui/window";

// The log tells the way that a guest took, by the places in the registry.
void LogOpen(const WindowRecord* window) {
  if (window >= gClientView && window < gClientView + kClientViews)
    DebugLog(kSource, __LINE__, "page %td is open as %x", window - gClientView, window->dwModuleID);
  else if (window >= gTopMenu && window < gTopMenu + kTopMenus)
    DebugLog(kSource, __LINE__, "pop-up %td is open as %x", window - gTopMenu, window->dwModuleID);
}

void Publish(std::atomic<uint32_t>& id, WindowRecord* window) {
  if (id.exchange(ModuleOf(window)) == ModuleOf(window)) return;
  LogOpen(window);
  if (window) window->since = MonotonicMs();
}

}  // namespace

void PublishOpenWindows() {
  Publish(gCurrentViewID, gpCurClientView);
  Publish(gTopMenuID, gpCurTopMenu);
  Publish(gSecondaryTopMenuID, gpCurSecondaryTopMenu);
}

// ---- Opening and closing

namespace {

// What a window opens while it goes stays open.
void CloseWindow(WindowRecord*& open) {
  WindowRecord* closing = open;
  if (!closing) return;
  const bool clearsItself = closing->pFrame != nullptr;
  closing->Destroy();
  if (!clearsItself && open == closing) open = nullptr;
  PublishOpenWindows();
}

void MakeRoom() {
  CloseTopMenu();
  CloseTopMenu();  // what the first one has left in its place
}

// A window may open another one, or close itself, while it is being made: then its own opening ends there.
WindowRecord* Bring(WindowRecord*& place, WindowRecord& window, uint32_t module, const Opening& how) {
  place = &window;
  window.dwModuleID = how.module ? how.module : module;
  window.dwTopID = how.top;
  if (!how.text.empty()) window.SetText(how.text);
  if (how.userData) window.llUserData = *how.userData;
  PublishOpenWindows();
  auto open = [&] { return place == &window; };

  if (!how.caption.empty()) UpdateLeftTopSurface(how.caption);
  if (how.beforeCreate) how.beforeCreate(window);
  window.Create();
  if (open() && how.afterCreate) how.afterCreate(window);
  if (open()) window.Initialize(how.mode, how.data, how.more);
  if (open() && how.afterInitialize) how.afterInitialize(window);
  PublishOpenWindows();  // a window may change its id
  if (open()) window.Draw(how.draw);
  if (open()) window.Appear(how.show);
  return place;
}

WindowRecord* BringPage(WindowRecord& page, uint32_t module, const Opening& how) {
  EndMotions();
  if (!how.keepPopUp) MakeRoom();
  if (WindowRecord* old = gpCurClientView) {
    if (how.blur) {
      old->IdlePro(1);
      KR3D_UpdateClientBgBlut();
    }
    if (gpCurLButtonDownView == old) ResetCurLButtonDownView();
    gnEffectState = how.effect;
    if (!how.keepPage) old->Destroy();
    if (gnEffectState == 5) gnEffectState = 0;
    gpCurClientView = nullptr;
  }
  return Bring(gpCurClientView, page, module, how);
}

WindowRecord* BringPopUp(WindowRecord& menu, uint32_t module, const Opening& how) {
  EndMotions();
  MakeRoom();
  return Bring(gpCurTopMenu, menu, module, how);
}

WindowRecord* BringSecondary(WindowRecord& menu, uint32_t module, const Opening& how) {
  StopDrawThread();
  CloseSecondaryTopMenu();
  if (gpCurTopMenu == &menu) return nullptr;  // it would lie over itself
  Opening secondary = how;
  if (secondary.show == kShowWhole) secondary.show = kShowAgain;
  return Bring(gpCurSecondaryTopMenu, menu, module, secondary);
}

}  // namespace

WindowRecord* SwitchView(int index, const Opening& how) {
  if (index < 0 || index >= kClientViews) return nullptr;
  return BringPage(gClientView[index], ClientViewID(index), how);
}

WindowRecord* OpenTopMenu(int index, const Opening& how) {
  if (index < 0 || index >= kTopMenus) return nullptr;
  return BringPopUp(gTopMenu[index], TopMenuID(index), how);
}

WindowRecord* OpenSecondaryTopMenu(int index, const Opening& how) {
  if (index < 0 || index >= kTopMenus) return nullptr;
  return BringSecondary(gTopMenu[index], TopMenuID(index), how);
}

WindowRecord* SwitchView(WindowRecord& page, const Opening& how) {
  return BringPage(page, page.dwModuleID, how);
}

WindowRecord* OpenTopMenu(WindowRecord& menu, const Opening& how) {
  return BringPopUp(menu, menu.dwModuleID, how);
}

WindowRecord* OpenSecondaryTopMenu(WindowRecord& menu, const Opening& how) {
  return BringSecondary(menu, menu.dwModuleID, how);
}

void CloseSecondaryTopMenu() { CloseWindow(gpCurSecondaryTopMenu); }

void CloseTopMenu() {
  CloseSecondaryTopMenu();
  if (!gpCurTopMenu) return;
  EndMotions();
  ResetCurLButtonDownView();
  CloseWindow(gpCurTopMenu);
}

// ---- The pen

bool Hits(const Hotspot& button, KRPoint point) {
  return button.pPolygon.empty() ? KRPtInRect(&button.rcHotspot, point) : PtInPolygon(button.pPolygon, point);
}

namespace {

bool IsUsable(const Hotspot& button) { return button.wFlags & kLive && button.wState != kDisabled; }
bool IsPopUp(const WindowRecord& window) {
  return window.pFrame || (&window >= gTopMenu && &window < gTopMenu + kTopMenus);
}
KRPoint Inside(const WindowRecord& window, int x, int y) {
  return {x - window.rcWindow.left, y - window.rcWindow.top};
}

// Buttons leave with their window, and a command may close it: the pressed one is looked up again by its
// place.
bool IsStillThere(const WindowRecord& window, const std::shared_ptr<HotspotList>& list) {
  return window.pHotspot == list;
}

}  // namespace

Hotspot* ButtonAt(WindowRecord& window, int x, int y) {
  if (!window.pHotspot) return nullptr;
  KRPoint point = Inside(window, x, y);
  for (Hotspot& button : *window.pHotspot) {
    if (IsUsable(button) && Hits(button, point)) return &button;
  }
  return nullptr;
}

void PressButtonAt(WindowRecord& window, int x, int y) {
  Hotspot* button = ButtonAt(window, x, y);
  if (!button || (button->wState == kHeld && IsPopUp(window))) return;
  button->wState = kPressed;
  bool hasFrame = button->wFlags & kPressedFrame;
  window.Show(button, !hasFrame ? int32_t(kShowPressed) : button->wFlags & kStateFrame ? 1 : 0);
}

Hotspot* ReleaseButtonAt(WindowRecord& window, int x, int y) {
  std::shared_ptr<HotspotList> list = window.pHotspot;  // lives through the command
  if (!list) return nullptr;
  auto pressed = std::find_if(list->begin(), list->end(), [](const Hotspot& button) {
    return IsUsable(button) && button.wState == kPressed;
  });
  if (pressed == list->end()) return nullptr;
  pressed->wState = kNormal;
  window.Show(&*pressed, IsPopUp(window) && pressed->wFlags & kPressedFrame ? 0 : kShowReleased);
  if (Hits(*pressed, Inside(window, x, y))) window.HandleLBtnUp(pressed->dwID);
  return IsStillThere(window, list) ? &*pressed : nullptr;
}

void LetGoOfButtons(WindowRecord& window) {
  for (Hotspot& button : window.Hotspots())
    if (button.wState == kPressed) button.wState = kNormal;
}

// ---- The draw thread

SharedInt nPauseDrawThread{0};
std::atomic<int> gnEffectState{0};

namespace {
thread_local bool holdsDrawing = false;
}

DrawingLock::DrawingLock() {
  EnterCriticalSection(&gDrawDCMutex);
  holdsDrawing = true;
}

DrawingLock::~DrawingLock() {
  holdsDrawing = false;
  LeaveCriticalSection(&gDrawDCMutex);
}

bool HoldsDrawingLock() { return holdsDrawing; }

TryWindows::TryWindows() : held_(pthread_mutex_trylock(&gDrawDCMutex) == 0) {
  if (!held_) return;
  held_ = pthread_mutex_trylock(&gDCMutex) == 0;
  if (held_)
    holdsDrawing = true;
  else
    LeaveCriticalSection(&gDrawDCMutex);
}

TryWindows::~TryWindows() {
  if (!held_) return;
  LeaveCriticalSection(&gDCMutex);
  holdsDrawing = false;
  LeaveCriticalSection(&gDrawDCMutex);
}

static void CloseGate() {
  int running = 1;
  if (!nPauseDrawThread.compare_exchange_strong(running, 0) && running > 1) nPauseDrawThread = 0;
}

void StopDrawThread() {
  if (holdsDrawing) return;
  CloseGate();
  LockGuard lastFrame(gDrawDCMutex);
}

void EndMotions() {
  if (holdsDrawing) return;
  CloseGate();
  LockGuard lastFrame(gDrawDCMutex);
  KM_DropDrawMessages(IsMotion);
  gnISSelectViewEffect = 0;
}

void LockBothFromDrawThread() {
  while (pthread_mutex_trylock(&gDCMutex) != 0) {
    LeaveCriticalSection(&gDrawDCMutex);
    SleepMs(10);
    EnterCriticalSection(&gDrawDCMutex);
  }
}

// ---- Handlers for windows that need nothing of their own

void ForgetPage(WindowRecord& view) {
  view.pData.reset();
  view.lCurData = view.lDBTotal = 0;
  view.bShow = 1;
  view.dwState = 0;
  view.llUserData = 0;
  view.SetText({});
}

void ViewDestroyNormal(WindowRecord& view) {
  ForgetPage(view);
  view.pHotspot.reset();
  view.hBGBitmap.reset();
  std::fill(std::begin(gszRoomSNO), std::end(gszRoomSNO), 0);
  gnEffectState = 1;
}

int ViewInitializeNormal(WindowRecord&, intptr_t, intptr_t, intptr_t) { return 1; }

int ClientViewPressShell(WindowRecord& view, int keyCode) {
  bool known = false;
  for (const Hotspot& button : view.Hotspots()) {
    if (button.byKeyCode != keyCode) continue;
    if (IsUsable(button)) {
      ViewHandleLBtnUpShell(view, button.dwID);
      return 1;
    }
    known = true;
  }
  return known;
}

void ViewLBtnDownNormal(WindowRecord& view, uint32_t, int x, int y) { PressButtonAt(view, x, y); }
void ViewLBtnUpNormal(WindowRecord& view, uint32_t, int x, int y) { ReleaseButtonAt(view, x, y); }
int ViewHandleLBtnUpShell(WindowRecord&, uint32_t) { return 1; }

int ViewDrawNormal(WindowRecord& view, int) {
  ShowClientViewModuleHotspot(nullptr, view);
  return 1;
}

intptr_t ViewWindowProcNormal(WindowRecord& view, int code, intptr_t, intptr_t lParam) {
  constexpr int kDown = 44, kUp = 46;
  int x = int(lParam & 0xFFFF), y = int(lParam >> 16 & 0xFFFF);
  if (code == kDown) PressButtonAt(view, x, y);
  if (code == kUp) ReleaseButtonAt(view, x, y);
  return 0;
}

}  // namespace ktv
