/*
 * Puts pop-up windows together from layers and copies them to ghDC. DrawBackdrop rebuilds what
 * lies behind a window: the page from ghScrMemDC, ghBlurDC within the shadows, then the window's
 * own background. ShowContent lays the drawn content over that, and ShowPopUp does so for a whole
 * window; ShowButtonFrame treats a single button alike. Both use ghBlurDC2 as scratch space and
 * overwrite what it held.
 */
#include "ui/window/pop_up.h"

#include <algorithm>

#include "gfx3d/display.h"
#include "gfx3d/effects.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

// The part of an area that both contexts have; blits leave out a whole area that reaches past one of them.
KRRect Inside(const KRRect& area, const KRRect& frame) {
  // Areas that don't meet give right below left or bottom below top; CopyRows takes that as empty.
  return {std::max(area.left, frame.left), std::max(area.top, frame.top), std::min(area.right, frame.right),
          std::min(area.bottom, frame.bottom)};
}

constexpr KRRect kScreen = {0, 0, 1280, 720};

void Over(HDC to, const KRRect& area, HDC upper, int upperX, int upperY, HDC lower) {
  const int w = area.right - area.left, h = area.bottom - area.top;
  KRBitBltEx(to, area.left, area.top, w, h, 49, upper, upperX, upperY, w, h, lower, area.left, area.top, w, h,
             0, 255);
}

}  // namespace

// An unknown target gets ghScrMemDC2, the context that ShowPopUp and RaisePopUp read; kButtonsOnly
// gets null, so callers must test for it.
HDC PageContext(int target) {
  switch (target) {
    case kNextPage:
      return ghScrMemDC3;
    case kPreviousPage:
      return ghScrMemDC4;
    case kHighlightedPage:
      return ghScrMemDC5;
    case kButtonsOnly:
      return nullptr;
    default:
      return ghScrMemDC2;
  }
}

KRRect BodyOf(const WindowRecord& menu) {
  return {menu.rcWindow.left + menu.nLeftShadow, menu.rcWindow.top + menu.nTopShadow,
          menu.rcWindow.right - menu.nRightShadow, menu.rcWindow.bottom - menu.nBottomShadow};
}

KRRect PlaceOf(const WindowRecord& menu, const KRRect& inside) {
  return {menu.rcWindow.left + inside.left, menu.rcWindow.top + inside.top, menu.rcWindow.left + inside.right,
          menu.rcWindow.top + inside.bottom};
}

// The records go together with their position and total, so that no count speaks of data that is
// gone.
void ForgetList(WindowRecord& menu) {
  menu.pData.reset();
  menu.lCurData = menu.lDBTotal = 0;
  menu.SetText({});
}

void ClearArea(HDC to, const KRRect& area, uint32_t colour) {
  SetBrushColor(to, colour);
  FillBox(to, area.left, area.top, area.right, area.bottom);
}

void CopyArea(HDC to, HDC from, const KRRect& area) { CopyRows(to, area.top, from, area); }

void CopyRows(HDC to, int y, HDC from, const KRRect& rows) {
  if (rows.right <= rows.left || rows.bottom <= rows.top) return;
  KRBitBlt(to, rows.left, y, rows.right - rows.left, rows.bottom - rows.top, from, rows.left, rows.top);
}

void LayOver(HDC to, HDC upper, HDC lower, const KRRect& area) {
  Over(to, area, upper, area.left, area.top, lower);
}

void DrawBackdrop(HDC to, const WindowRecord& menu, const KRRect& area) {
  const KRRect seen = Inside(area, kScreen);
  CopyArea(to, ghScrMemDC, seen);
  // Needs the page copied first: `to` is both the target and the lower layer here.
  LayOver(to, ghBlurDC, to, Inside(seen, BodyOf(menu)));
  const HDC background = menu.hBGBitmap.get();
  if (!background) return;
  const KRRect& window = menu.rcWindow;
  // Cut to the picture's own size as well, which may be smaller than the window. Source
  // coordinates then count from the window's corner: column 408 of a window at 308 reads column
  // 100.
  const KRRect painted = Inside(seen, {window.left, window.top, window.left + background->psd->xres,
                                       window.top + background->psd->yres});
  Over(to, painted, background, painted.left - window.left, painted.top - window.top, to);
}

void ShowContent(const WindowRecord& menu, HDC content, const KRRect& area) {
  const KRRect seen = Inside(area, kScreen);
  // The layers meet in ghBlurDC2, so that ghDC gets the finished picture in one step and never a
  // bare backdrop.
  DrawBackdrop(ghBlurDC2, menu, seen);
  LayOver(ghDC, content, ghBlurDC2, seen);
}

void ShowPopUp(const WindowRecord& menu, int32_t code) {
  const bool isOpening = (code & 0xFFFF) == kShowWhole;
  // The whole page goes back first, because ShowContent paints no more than the window's
  // rectangle.
  if (isOpening) CopyArea(ghDC, ghScrMemDC, kScreen);
  ShowContent(menu, ghScrMemDC2, menu.rcWindow);
  if (isOpening) Set2DIsDisplay();
}

void RaisePopUp(const WindowRecord& menu) {
  constexpr int kSlot = 288;
  ClearArea(ghScrMemDC1, menu.rcWindow);
  if (HDC background = menu.hBGBitmap.get()) {
    KRBitBlt(ghScrMemDC1, menu.rcWindow.left, menu.rcWindow.top, menu.Width(), menu.Height(), background, 0,
             0);
  }
  // Background and content only, without page or blur. The background must already be there, as
  // ghScrMemDC1 is also the lower layer.
  LayOver(ghScrMemDC1, ghScrMemDC2, ghScrMemDC1, menu.rcWindow);
  GodLight_DOWNTOUP(menu.rcWindow, kSlot,
                    {.fSrcX = 0,
                     .fSrcY = 0,
                     .fSrcZ = 0,
                     .fSrcW = 4,
                     .fSrcH = 4,
                     .fDstX = 1,
                     .fDstY = -1,
                     .fDstZ = 0,
                     .fDstW = 0.2f,
                     .fDstH = 0.3f,
                     .nSteps = 5,
                     .nCols = 1,
                     .nRows = 10,
                     .nReserved = 10,
                     .nTexWidth = 1024,
                     .nTexHeight = 512});
}

// Frames lie one below the other, each as high as the hotspot: with a height of 40, frame 2 begins
// at row 80. The backdrop is renewed first, or the last frame would shine through.
void ShowButtonFrame(const WindowRecord& menu, const Hotspot& button, int frame) {
  if (!button.hBitmap) return;
  const KRRect place = PlaceOf(menu, button.rcHotspot);
  const int w = place.right - place.left, h = place.bottom - place.top;
  DrawBackdrop(ghBlurDC2, menu, place);
  KRBitBltEx(ghDC, place.left, place.top, w, h, 49, button.hBitmap.get(), 0, frame * h, w, h, ghBlurDC2,
             place.left, place.top, w, h, 0, 255);
}

// A bitmap holds frames only for states whose flag is set, so the frame number counts the flagged
// states before this one. With flags for states 0 and 2, state 2 is frame 1; state 1 has none and
// falls back to frame 0.
int FrameOf(const Hotspot& button, int state) {
  int frame = 0;
  for (int other = 0; other < state; ++other) frame += (button.wFlags & (kStateFrame >> other)) != 0;
  return button.wFlags & (kStateFrame >> state) ? frame : 0;
}

}  // namespace ktv
