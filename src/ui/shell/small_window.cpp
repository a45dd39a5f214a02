/*
 * Moves the panel between full-screen video and the pages, and repaints what the video had
 * covered. SetSmallWindowToFullScreen raises gbPicIsShow and gbIsFullScreen and cuts the screen
 * open; SwitchVideo goes back through RedrawWindow, which chooses a repaint from those flags,
 * gbUsePic and the top menu, then clears them. Repaints composed here are built in ghScrMemDC1 and
 * reach ghDC in one copy.
 */
#include "ui/window/small_window.h"

#include "device/clock.h"
#include "device/log.h"
#include "gfx3d/display.h"
#include "ktv/room/room_state.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/window.h"
#include "widget/decoder_windows.h"
#include "widget/krdc.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gbPicIsShow{0}, gbIsFullScreen{0}, gbUsePic{0}, gnStaffTime{0};

namespace {

constexpr char kSource[] = "ui/small_window";
constexpr KRRect kScreen = {0, 0, kPanelWidth, kPanelHeight};
constexpr int kPresentMs = 20;

// Whole seconds, rounded down: 12999 ms is stored as 12.
void NoteActivity() { gdwTCount = int(MonotonicMs() / 1000); }

// Mode 1 without weights leaves nothing of a picture: the video behind it is seen.
void CutHole(HDC picture, const KRRect& area) {
  const int w = area.right - area.left, h = area.bottom - area.top;
  KRBitBltEx(picture, area.left, area.top, w, h, 1, picture, area.left, area.top, w, h, picture, area.left,
             area.top, w, h, 0, 0);
}

// The selected songs keep the playing video in a window of their own.
void ShowSelectedSongs(const WindowRecord& menu) {
  const KRRect window = PlaceOf(menu, {93, 120, 93 + 580, 120 + 400});
  CopyArea(ghScrMemDC1, ghScrMemDC, kScreen);
  DrawBackdrop(ghScrMemDC1, menu, menu.rcWindow);
  LayOver(ghScrMemDC1, ghScrMemDC2, ghScrMemDC1, menu.rcWindow);
  SetMasterWindow(window.left, window.top, window.right - window.left, window.bottom - window.top, 1, 1);
  // Cut after the drawing, which would fill the hole again, and before the copy, so that picture
  // and hole reach the screen together.
  CutHole(ghScrMemDC1, window);
  CopyArea(ghDC, ghScrMemDC1, kScreen);
}

void ShowPage(WindowRecord& page) {
  if (page.dwModuleID == kRecordingsPage || page.dwModuleID == kWorksPage) {
    gnDouble = 0;
    page.Draw();
  }
  page.Show();
  SleepMs(kPresentMs);
  SetMasterWindow(0, 0, kPanelWidth, kPanelHeight, 0, 1);
  ResumeThreadLock();
}

void ShowWithoutVideo() {
  CopyArea(ghScrMemDC1, ghScrMemDC, kScreen);
  CopyArea(ghDC, ghScrMemDC1, kScreen);
  SleepMs(kPresentMs);
  Set2DIsDisplay();
}

void RedrawWindow() {
  // Both can hold: with gbUsePic 0, gnIsDrawPic 1 and no full screen, the two branches below run
  // one after the other. Full screen alone rules out the second.
  const bool wasVideo = !gbUsePic || gbIsFullScreen,
             wasPictures = (gbUsePic || gnIsDrawPic) && !gbIsFullScreen;
  DebugLog(kSource, __LINE__, "PIC:%d,ISFULL:%d", gbUsePic.load(), gbIsFullScreen.load());
  if (wasVideo && gpCurClientView) {
    if (ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_SELECTED)
      ShowSelectedSongs(*gpCurTopMenu);
    else if (gbIsFullScreen)
      ShowPage(*gpCurClientView);
    else
      ShowWithoutVideo();
  }
  if (wasPictures && gpCurClientView) {
    gpCurClientView->Show();
    if (gpCurClientView->dwModuleID == kMainPage) ResumeThreadLock();
  }
  gbPicIsShow = gbIsFullScreen = 0;
}

}  // namespace

void UncoverVideo() { CutHole(ghDC, kScreen); }

// The result 1 doesn't prove a switch: a box other than kMainBox also gets it, with nothing
// changed but the activity time.
int SetSmallWindowToFullScreen(int) {
  NoteActivity();
  if (gRoom.RestsPaused()) return 0;
  if (gBoxType != kMainBox) return 1;
  gbPicIsShow = gbIsFullScreen = 1;
  gnDouble = kFullScreenVideo;
  SetMasterWindow(0, 0, kPanelWidth, kPanelHeight, 1, 0);
  UncoverVideo();
  if (!gpCurTopMenu) MultiPointPicShow(0);
  return 1;
}

// The video keeps its offset within the page: a page at 0, 0 puts it at 519, 50, reaching to 1239,
// 420.
void PlacePageVideo(bool isSeen) {
  const uint32_t page = TopOf(gpCurClientView);
  if (page != kFilmsAndBroadcastsPage && page != kBroadcastPage) return;
  const KRRect& place = gpCurClientView->rcWindow;
  SetSlaveWindow(place.left + 519, place.top + 50, 720, 370, isSeen, 1);
}

void SwitchVideo() {
  NoteActivity();
  if (IsFullScreenVideo()) {
    RedrawWindow();
    // Comes after RedrawWindow, whose repaint may have set the master window anew.
    if (!gpCurTopMenu) PlacePageVideo(true);
  }
  gnDouble = gnStaffTime = 0;
}

}  // namespace ktv
