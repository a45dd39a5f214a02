/*
 * Puts together the picture of an open pop-up, from back to front, and brings it to the panel.
 * DrawBelow lays the page, or the pop-up underneath, and a blur or veil; DrawBackdrop adds the
 * background picture, and DrawWhole the content. A framed secondary pop-up calls DrawWhole for the
 * primary one first, so one call from the top gives the whole stack. The layers meet in ghBlurDC2,
 * a shared scratch context whose pixels last only until the next call that composes there.
 */
#include "ui/window/pop_ups/pop_up.h"

#include <algorithm>
#include <utility>

#include "gfx3d/display.h"
#include "gfx3d/effects.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

namespace {

// The part of an area that both contexts have; blits leave out a whole area that reaches past one of them.
KRRect Inside(const KRRect& area, const KRRect& frame) {
  // Areas that don't overlap come out with nothing between their edges: 0 to 10 and 20 to 30 give
  // left 20, right 10. Over and CopyRows skip these.
  return {std::max(area.left, frame.left), std::max(area.top, frame.top), std::min(area.right, frame.right),
          std::min(area.bottom, frame.bottom)};
}

constexpr KRRect kScreen = {0, 0, 1280, 720};

void Over(HDC to, const KRRect& area, HDC upper, int upperX, int upperY, HDC lower) {
  const int w = area.right - area.left, h = area.bottom - area.top;
  if (w <= 0 || h <= 0) return;
  KRBitBltEx(to, area.left, area.top, w, h, 49, upper, upperX, upperY, w, h, lower, area.left, area.top, w, h,
             0, 255);
}

}  // namespace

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

// The blur ends exactly at the shadow's edge, while the namesake in pop_ups.cpp, which decides
// about touches, keeps up to ten pixels more at the top and on the right.
KRRect BodyOf(const WindowRecord& menu) {
  return {menu.rcWindow.left + menu.nLeftShadow, menu.rcWindow.top + menu.nTopShadow,
          menu.rcWindow.right - menu.nRightShadow, menu.rcWindow.bottom - menu.nBottomShadow};
}

KRRect PlaceOf(const WindowRecord& menu, const KRRect& inside) {
  return {menu.rcWindow.left + inside.left, menu.rcWindow.top + inside.top, menu.rcWindow.left + inside.right,
          menu.rcWindow.top + inside.bottom};
}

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

void LayScaled(HDC to, const KMRect& box, HDC picture) {
  const auto [x, y, w, h] = box;
  if (!picture || w <= 0 || h <= 0) return;
  KRBitBltEx(to, x, y, w, h, 49, picture, 0, 0, WidthOf(picture), HeightOf(picture), to, x, y, w, h, 0, 255);
}

void LayAt(HDC to, int x, int y, HDC picture) {
  if (!picture) return;
  // Cutting also moves the place to read from: a picture at x = -20 is seen from 0, so it is read
  // from its column 20.
  const KRRect seen =
      Inside({x, y, x + WidthOf(picture), y + HeightOf(picture)}, {0, 0, WidthOf(to), HeightOf(to)});
  Over(to, seen, picture, seen.left - x, seen.top - y, to);
}

HDC ContentOf(const WindowRecord& menu) { return &menu == gpCurSecondaryTopMenu ? ghScrMemDC6 : ghScrMemDC2; }

// Only the window's part of the content is laid, because BeginPopUp clears no more than that and
// older pixels may stand around it.
static void DrawWhole(HDC to, const WindowRecord& menu, const KRRect& area) {
  DrawBackdrop(to, menu, area);
  LayOver(to, ContentOf(menu), to, Inside(area, menu.rcWindow));
}

static void DrawBelow(HDC to, const WindowRecord& menu, const KRRect& area) {
  const OpenFrame* frame = menu.pFrame.get();
  if (!frame) {
    CopyArea(to, ghScrMemDC, area);
    return LayOver(to, ghBlurDC, to, Inside(area, BodyOf(menu)));
  }
  // The call back into DrawWhole ends after one round, as the primary record isn't the secondary
  // one; the two pointers must not name the same record.
  if (&menu == gpCurSecondaryTopMenu && gpCurTopMenu)
    DrawWhole(to, *gpCurTopMenu, area);
  else
    CopyArea(to, ghScrMemDC, area);
  if (frame->cover) LayOver(to, frame->cover.get(), to, Inside(area, frame->covered));
}

void DrawPopUps(HDC to, const KRRect& area) {
  const WindowRecord* top = gpCurSecondaryTopMenu ? gpCurSecondaryTopMenu : gpCurTopMenu;
  top ? DrawWhole(to, *top, area) : CopyArea(to, ghScrMemDC, area);
}

void ShowWithPopUps(const KRRect& area) {
  if (gpCurTopMenu) DrawPopUps(ghBlurDC2, area);
  CopyArea(ghDC, gpCurTopMenu ? ghBlurDC2 : ghScrMemDC, area);
}

void DrawBackdrop(HDC to, const WindowRecord& menu, const KRRect& area) {
  const KRRect seen = Inside(area, kScreen);
  DrawBelow(to, menu, seen);
  const HDC background = menu.hBGBitmap.get();
  if (!background) return;
  const KRRect& window = menu.rcWindow;
  const KRRect painted = Inside(
      seen, {window.left, window.top, window.left + WidthOf(background), window.top + HeightOf(background)});
  Over(to, painted, background, painted.left - window.left, painted.top - window.top, to);
}

void ShowContent(const WindowRecord& menu, HDC content, const KRRect& area) {
  const KRRect seen = Inside(area, kScreen);
  DrawBackdrop(ghBlurDC2, menu, seen);
  LayOver(ghDC, content, ghBlurDC2, seen);
}

static void Raise(const WindowRecord& menu, Entrance from) {
  constexpr int kBarSlot = 288, kCornerSlot = 287;
  ClearArea(ghScrMemDC1, menu.rcWindow);
  if (HDC background = menu.hBGBitmap.get()) {
    KRBitBlt(ghScrMemDC1, menu.rcWindow.left, menu.rcWindow.top, menu.Width(), menu.Height(), background, 0,
             0);
  }
  LayOver(ghScrMemDC1, ghScrMemDC2, ghScrMemDC1, menu.rcWindow);
  if (from == Entrance::kFromBar)
    GodLight_DOWNTOUP(menu.rcWindow, kBarSlot,
                      {0, 0, 0, 4, 4, 1, -1, 0, 0.2f, 0.3f, 5, 1, 10, 10, 1024, 512});
  else
    GodLight_DOWNTOUP(menu.rcWindow, kCornerSlot,
                      {0, 0, 0, 4, 4, -1.7f, 1, 0, 0.3f, 0.3f, 8, 5, 10, 10, 1024, 1024});
}

void ShowPopUp(const WindowRecord& menu, int32_t code) {
  OpenFrame* frame = menu.pFrame.get();
  // The exchange makes this true once for each OpenFrame, so the entrance plays once; a record
  // without a frame is never first.
  const bool isFirst = frame && !std::exchange(frame->wasShown, true);
  if (isFirst && frame->look.entrance != Entrance::kAtOnce) Raise(menu, frame->look.entrance);
  const bool isWhole = isFirst || (code & 0xFFFF) == kShowWhole;
  const KRRect area = Inside(isWhole ? kScreen : menu.rcWindow, kScreen);
  const WindowRecord* over = gpCurSecondaryTopMenu;
  // A primary pop-up shown while a framed secondary one lies over it is drawn through that one,
  // which includes it; drawn alone it would paint over the other on the panel.
  DrawWhole(ghBlurDC2, &menu == gpCurTopMenu && over && over->pFrame ? *over : menu, area);
  CopyArea(ghDC, ghBlurDC2, area);
  if (isWhole) Set2DIsDisplay();
}

void ShowButtonFrame(const WindowRecord& menu, const Hotspot& button, int frame) {
  if (!button.hBitmap) return;
  const KRRect place = PlaceOf(menu, button.rcHotspot);
  const int w = place.right - place.left, h = place.bottom - place.top;
  // The new frame is blended over a fresh backdrop, not over the panel, where the old frame would
  // show through. Frames are as high as the hotspot: at height 60, frame 2 is read from row 120.
  DrawBackdrop(ghBlurDC2, menu, place);
  KRBitBltEx(ghDC, place.left, place.top, w, h, 49, button.hBitmap.get(), 0, frame * h, w, h, ghBlurDC2,
             place.left, place.top, w, h, 0, 255);
}

int FrameOf(const Hotspot& button, int state) {
  int frame = 0;
  // The picture has no gaps for states without a frame, so the flags of the lower states are
  // counted: with flags for states 0 and 2 only, state 2 is frame 1 and state 1 falls back to 0.
  for (int other = 0; other < state; ++other) frame += (button.wFlags & (kStateFrame >> other)) != 0;
  return button.wFlags & (kStateFrame >> state) ? frame : 0;
}

}  // namespace ktv
