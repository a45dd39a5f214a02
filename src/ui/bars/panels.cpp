/*
 * Loads the skins of the bars, composes their buttons over the background and brings the result
 * onto the screen. Buttons are drawn into a shared picture without background, from which
 * ComposePanel builds the flat view and UpdatePiece feeds the 3-D frame. Because a draw thread
 * works on the same frame, pieces are updated under FrameLock, and a page is shown only if
 * gDrawDCMutex is free. A pen-down stops that thread first.
 */
#include "ui/bars/panels.h"

#include <algorithm>
#include <string>

#include "device/command_line.h"
#include "device/lock.h"
#include "device/log.h"
#include "gfx3d/display.h"
#include "gfx3d/object.h"
#include "ktv/confession.h"
#include "ktv/net/http_services.h"
#include "ktv/net/servers.h"
#include "ktv/template.h"
#include "ui/window/background.h"
#include "ui/window/draw_proc.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt nDownToStop{0}, giUpdateConfessStarlistThreadExit{0};
HDC ghScrMemBackgroundDCForConfessForStarPic;

namespace {

constexpr char kSource[] = "ui/panels";

bool LoadFromTemplate(const char* file, const std::string& folder, WindowRecord& panel) {
  char* bytes = nullptr;
  int32_t size = 0;
  std::string url = CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), folder.c_str(), file);
  const int loaded = GetFileFromApache(&bytes, url.c_str(), &size);
  // Takes the buffer before the checks, so that the early returns need no release of their own.
  HeapBlock<char> owner(bytes);
  if (!loaded || size <= 0) {
    DebugLog(kSource, __LINE__, "Get %s of GetFileFromApache error!", file);
    return false;
  }
  if (ParsePngHotspotFromHst(bytes, size, panel, 1)) return true;
  DebugLog(kSource, __LINE__, "%s parse Error ......", file);
  return false;
}

}  // namespace

bool LoadPanelSkin(const char* file, WindowRecord& panel) {
  WindowRecord fresh;  // the panel keeps its buttons unless there are new ones
  fresh.rcWindow = panel.rcWindow;
  const std::string folder = TemplateFolder();
  // The order matters: an empty folder with a theme chosen counts as loaded and leaves fresh
  // without buttons; otherwise the template is tried, and the local skin only if that fails.
  const bool loaded = (folder.empty() && gnThemeSelectID > 0) || LoadFromTemplate(file, folder, fresh) ||
                      LoadHotspots(file, fresh, 0);
  if (loaded || !panel.pHotspot) panel.pHotspot = fresh.pHotspot;
  panel.hBGBitmap = BorrowedPicture(ghScrMemBackgroundDC);
  return loaded;
}

void ComposePanel(HDC to, const WindowRecord& panel, const KRRect& area) {
  LayOver(to, ghScrWithOutBGMemDC, panel.hBGBitmap.get(), area);
}

// The frames lie below one another in the bitmap: for a button 100 high, frame 2 starts at row
// 200.
void DrawButtonFrame(const WindowRecord& panel, const Hotspot& button, int frame) {
  const KRRect place = PlaceOf(panel, button.rcHotspot);
  const int height = place.bottom - place.top;
  KRBitBlt(ghScrWithOutBGMemDC, place.left, place.top, place.right - place.left, height, button.hBitmap.get(),
           0, frame * height);
}

void UpdatePiece(int slot, const KRRect& area) {
  FrameLock frame;  // the draw thread may be in the middle of one
  GFX3D_Image_Update(gh3DImage[slot], ghScrWithOutBGMemDC, area.left, area.top, area.right - area.left,
                     area.bottom - area.top);
  GFX3D_Object_Move(gh3DObject[slot], 0, float(area.left), float(area.top), 0);
}

void ShowPageAgain() {
  if (gpCurTopMenu) {
    Set2DIsDisplay();  // the pop-up lies over the flat picture of the page
    return;
  }
  if (!gpCurClientView || SomethingMoves()) return;  // its next frame shows the panels
  // The lock is only tried, never waited for. If it is taken, the whole function runs again on the
  // message thread and checks the pop-up and the page afresh.
  if (TryLockGuard drawing(gDrawDCMutex); drawing)
    gpCurClientView->Show();
  else
    CallOnMessageThread(ShowPageAgain);  // whoever has the lock may not draw a frame at all
}

void RefreshPanel(WindowRecord& panel) {
  panel.Draw();
  panel.Show();
}

// The pressed state alone is not enough, as it can be left over from a release that never came.
bool IsUnderFinger(const WindowRecord& panel, const Hotspot& button) {
  return button.wState == kPressed && GetCurLButtonDownView() == &panel;
}

void StopPageForPanel(WindowRecord& panel) {
  if (nPauseDrawThread == 1) StopDrawThread();
  // The pause lasts beyond this call; the playback bar ends it with ResumeThreadLock on pen-up.
  PauseThreadLock();
  // A release that never came must not take the next one's place.
  for (Hotspot& button : panel.Hotspots()) {
    if (button.wState == kPressed) button.wState = kNormal;
  }
}

bool IsConfessionPage() {
  return ModuleOf(gpCurClientView) == MODULE_CLIENTVIEW_COURTSHIPCONFESS &&
         TopOf(gpCurClientView) == MODULE_CONFESS_HOME;
}

// Blocks if either the playing page is open or the confessing flag is set. With ask 0 the caller
// gets the same answer without a message.
bool InThisViewsDoNothingBreakNow(int ask) {
  if (TopOf(gpCurClientView) != MODULE_CONFESS_PLAYING && !GetConfessingFlag()) return false;
  if (ask) KRMessageBox("正在表白中，请稍等 !!", kFailure);
  return true;
}

}  // namespace ktv
