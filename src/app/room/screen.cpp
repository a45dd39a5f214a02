/*
 * Clears the panel in steps that the room's changes combine: the touch and motions end first, then
 * pop-ups and device pages go, and the first page is drawn anew.
 */
#include "app/room/screen.h"

#include <utility>

#include "platform/board.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/panels.h"
#include "ui/window/hotspots.h"
#include "ui/window/small_window.h"

namespace ktv {

namespace {

// Its release will not reach the window that it began in.
void ForgetTouch() {
  ResetCurLButtonDownView();
  // Reading and clearing the flag is one step, so a touch is let go of once; without one no window
  // is visited.
  if (!gnTouchState.exchange(0)) return;
  for (WindowRecord* window : {gpCurSecondaryTopMenu, gpCurTopMenu, gpCurClientView})
    if (window) LetGoOfButtons(*window);
}

}  // namespace

void TakeWholeScreen() {
  EndMotions();
  ForgetTouch();
  gnMultiPointPicShowFlag = 0;
  SwitchVideo();
}

void CloseDeviceViews() {
  if (!DeviceHasScreen()) return;
  CloseTopMenu();
  if (gpReverbMainView) gpReverbMainView->Destroy();
  if (gpCurLightControllerView) gpCurLightControllerView->Destroy();
  gMainFrame.Draw();
  if (gpCurClientView) gpCurClientView->Appear();
}

void BackToFirstPage() {
  CloseTopMenu();
  if (gpGreetingTopPanel) gpGreetingTopPanel->Destroy();
  // The global is already null while Destroy runs, so nothing called from there finds the dying
  // view through it.
  if (gpSurveyOpinionTopPanel) std::exchange(gpSurveyOpinionTopPanel, nullptr)->Destroy();
  GoHome();
  gLeftTopPanel.Draw();
  gRightTopPanel.Initialize();
  RefreshPanel(gRightTopPanel);
}

void SwitchScreens(bool on) {
  for (int output : {0, 1}) KM_SetOutputEnable(output, on);
}

}  // namespace ktv
