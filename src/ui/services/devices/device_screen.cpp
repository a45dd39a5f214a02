/*
 * Opens a controller's page over the whole screen and closes it again. OpenDeviceScreen fills the
 * window's slots, lets the caller add its keys and enters the window in its holder; after that a
 * key goes to runKey, and the back key destroys the window and brings the main frame back. The
 * DeviceScreen is kept by address in llUserData, so it must live as long as the window. Opening
 * pauses the thread lock and Destroy resumes it, so the two have to come in pairs.
 */
#include "ui/services/devices/device_screen.h"

#include "gfx3d/display.h"
#include "ui/services/boards/board.h"
#include "ui/services/devices/pictures.h"
#include "ui/window/background.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr KRRect kScreen = {0, 0, 1280, 720};
constexpr uint32_t kGround = 0xFF1B2036;

const DeviceScreen& WhatOf(const WindowRecord& screen) {
  return *reinterpret_cast<const DeviceScreen*>(screen.llUserData);
}

int Draw(WindowRecord& screen, int) {
  ClearArea(ghScrMemDC2, kScreen, kGround);
  MemoryDC keys(CreateCompatibleDCEx(ghDC, kScreen.right, kScreen.bottom));
  ShowTopModuleHotspot(keys.get(), screen);
  LayOver(ghScrMemDC2, keys.get(), ghScrMemDC2, kScreen);
  Canvas canvas(ghScrMemDC2);
  canvas.Write(60, 36, WhatOf(screen).title, PageText(32));
  if (WhatOf(screen).drawValues) WhatOf(screen).drawValues(canvas);
  return 1;
}

void Show(WindowRecord& screen, Hotspot*, int32_t) {
  screen.Draw();
  CopyArea(ghDC, ghScrMemDC2, kScreen);
  Set2DIsDisplay();
}

// The window does not remember its holder, so both candidates are compared; null when it is in
// neither.
WindowRecord** HolderOf(WindowRecord& screen) {
  return gpReverbMainView == &screen           ? &gpReverbMainView
         : gpCurLightControllerView == &screen ? &gpCurLightControllerView
                                               : nullptr;
}

void Destroy(WindowRecord& screen) {
  if (WindowRecord** place = HolderOf(screen)) *place = nullptr;
  if (gpCurLButtonDownView == &screen) gpCurLButtonDownView = nullptr;
  screen.pHotspot.reset();
  if (auto closed = WhatOf(screen).closed) closed();
  ResumeThreadLock();
}

int RunCommand(WindowRecord& screen, uint32_t command) {
  if (command != kDeviceScreenBack) {
    WhatOf(screen).runKey(command);
    // The key may have changed the values, so the page is drawn again.
    screen.Show();
    return 1;
  }
  screen.Destroy();
  gMainFrame.Draw();
  if (gpCurClientView) gpCurClientView->Appear();
  return 1;
}

}  // namespace

void OpenDeviceScreen(WindowRecord& screen, WindowRecord*& place, const DeviceScreen& what) {
  StopDrawThread();
  CloseTopMenu();
  // Wipes what an earlier opening left in the window.
  screen = {};
  screen.rcWindow = kScreen;
  screen.llUserData = reinterpret_cast<intptr_t>(&what);
  screen.on = {.Destroy = Destroy,
               .LBtnUp = ViewLBtnUpNormal,
               .LBtnDown = ViewLBtnDownNormal,
               .HandleLBtnUp = RunCommand,
               .Draw = Draw,
               .Show = Show,
               .Counts = what.counts};
  what.addKeys(screen);
  AddKey(screen, kDeviceScreenBack, {1080, 28, 1220, 84}, "返回");
  PauseThreadLock();
  place = &screen;
  screen.Appear();
}

}  // namespace ktv
