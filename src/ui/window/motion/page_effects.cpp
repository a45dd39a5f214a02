/*
 * Draws the short animations of pages, buttons and words, and prepares the blurred picture behind
 * a pop-up. Most of the flat effects compose a frame in a work surface and then copy it to ghDC,
 * so half-drawn states stay off the screen. ghScrMemDC serves as the copy of the screen at rest:
 * the pressed looks leave it untouched, and the release of a word restores from it. The blur goes
 * through ghBlurDC2 and ghBlurDC, where its corners are cut afterwards. The loops run on the
 * calling thread until their last frame.
 */
#include "ui/window/motion/page_effects.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "device/clock.h"
#include "device/log.h"
#include "gfx3d/blur.h"
#include "gfx3d/display.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/surroundings.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int kWidth = 1280, kHeight = 720;

void CopyFromScreenCopy(const KRRect& area) { CopyArea(ghDC, ghScrMemDC, area); }

// ---- Pages

// Three stretches, each slowing down: the next begins where the last step of the one before it ended.
void GlideIn(ViewEffectFunc effect) {
  constexpr float kReadable = 60;
  float offset = 0;
  // `from` has to be a copy: the later calls pass `offset` itself, which the loop overwrites.
  auto stretch = [&](float from, int steps, int first, int last) {
    for (int i = first; i <= last; ++i) {
      const float before = offset;
      offset = from / float(steps * steps) * float(steps - i) * float(steps - i);
      // True in a single frame, the one that crosses the limit. With these numbers it is i = 28 of
      // the last stretch, where the offset falls from about 65 to 59.5.
      if (before >= kReadable && offset < kReadable) gpCurClientView->since = MonotonicMs();
      effect(offset, 1, 0);
    }
  };
  // Runs from 1280 to about 627; the next stretch goes on to about 307 and the last one to 0.
  stretch(kWidth, 30, 0, 9);
  // Starts at 1, since step 0 would show the previous offset a second time.
  stretch(offset, 30, 1, 9);
  stretch(offset, 50, 1, 50);
}

void FadeIntoDepth(ViewEffectFunc effect) {
  constexpr int kLast = 15;
  // Sixteen frames; the last has opacity 0 and depth 1, so the page is gone when the loop ends.
  for (int i = 0; i <= kLast; ++i) effect(0, 1 - float(i) / kLast, float(i) / kLast);
}

}  // namespace

void ClientViewInitEffects(ViewEffectFunc effect, ViewDefaultShowFunc defaultShow) {
  if (gpCurTopMenu) return;
  if (!effect || !defaultShow) {
    KRDebugFunction("test/ClientView", 7200, "xViewEffectFunc == NULL || xViewDefaultShowFunc == NULL");
    return;
  }
  // Also guards GlideIn, which writes to gpCurClientView without a check of its own.
  if (!gpCurClientView || gpCurClientView->lDBTotal <= 0) return defaultShow();
  if (gnEffectState == 0) return GlideIn(effect);
  if (gnEffectState != 5) return defaultShow();
  // A set gnLabelViewEffect skips the fade once. Both words are then reset, so the next call finds
  // state 0 and glides in, unless something sets the state again.
  if (!gnLabelViewEffect) FadeIntoDepth(effect);
  gnLabelViewEffect = 0;
  gnEffectState = 0;
}

// ---- Pop-ups

// Pixel by pixel: a blit would leave the mask's white wherever the picture itself is transparent.
void CutByMask(HDC picture, int left, int top, HDC mask) {
  // Limits the loops to where mask and picture overlap. With left = -3 the columns start at 3,
  // which is column 0 of the picture.
  const int endRow = std::min(HeightOf(mask), HeightOf(picture) - top),
            endColumn = std::min(WidthOf(mask), WidthOf(picture) - left);
  for (int row = std::max(0, -top); row < endRow; ++row) {
    uint32_t* pixels = PixelsOf(picture, left, top + row);
    const uint32_t* shades = PixelsOf(mask, 0, row);
    for (int column = std::max(0, -left); column < endColumn; ++column) {
      uint32_t& pixel = pixels[column];
      // The two alphas multiply: 200 under a mask of 128 leaves 100. The colour bits stay as they
      // are unless the alpha falls to 0, when the whole pixel is cleared.
      const uint32_t alpha = (pixel >> 24) * (shades[column] >> 24) / 255;
      pixel = alpha ? alpha << 24 | (pixel & 0xFFFFFF) : 0;
    }
  }
}

void PhoneAppendMediaQRCircle(HDC hdc, int x, int y, int width, int height, int large) {
  // Must agree with the size of the mask pictures, because it places the right and lower corners
  // while CutByMask goes by the mask's own size.
  const int size = large ? 12 : 4;
  const auto& masks = large ? gCircularBeadDC : gSongPicCircularBeadDC;
  // The masks are ordered top left, bottom left, top right, bottom right: corner / 2 chooses the
  // side and corner % 2 the height. A corner without a mask stays square.
  for (int corner = 0; corner < 4; ++corner) {
    if (masks[corner])
      CutByMask(hdc, x + corner / 2 * (width - size), y + corner % 2 * (height - size), masks[corner]);
  }
}

namespace {

// How much of the blurred picture a pop-up's own look leaves uncovered: the rounded part, as insets from its
// window.
struct Corners {
  uint32_t module;
  int left, top, right, bottom;
};
// The message box must stay first, as BlurBehind takes its insets from entry 0. Entries of zeros
// matter too: they round the whole window instead of the body and keep Decorate from reaching its
// LayOver.
constexpr Corners kRoundedInside[] = {{kMessageBoxPopUp, 82, 90, 90, 82},
                                      {kSongPreviewPopUp, 82, 90, 90, 82},
                                      {kSingerInfoPopUp, 82, 90, 90, 82},
                                      {MODULE_TOPMENU_AWOKE, 82, 90, 90, 82},
                                      {MODULE_TOPMENU_AWOKETIMEOUT, 82, 90, 90, 82},
                                      {kVipPopUp, 82, 90, 90, 82},
                                      {kStaffLoginPopUp, 82, 90, 90, 82},
                                      {kCloudSongsPopUp, 68, 70, 70, 68},
                                      {kTaxiMessagePopUp, 73, 77, 77, 73},
                                      {kDrivingMessagePopUp, 0, 30, 30, 0},
                                      {kSpellDrinksPopUp, 0, 0, 0, 0},
                                      {kHandwritingPopUp, 0, 0, 0, 0},
                                      {kStrokePopUp, 0, 0, 0, 0},
                                      {kWordCountPopUp, 0, 0, 0, 0},
                                      {kLanguagePopUp, 0, 0, 0, 0},
                                      {kSpellSongsPopUp, 0, 0, 0, 0},
                                      {kVipSpellPopUp, 0, 0, 0, 0},
                                      {kSurveySpellPopUp, 0, 0, 0, 0}};

void Round(const KRRect& area) {
  PhoneAppendMediaQRCircle(ghBlurDC, area.left, area.top, area.right - area.left, area.bottom - area.top, 1);
}

KRRect Inset(const KRRect& window, const Corners& by) {
  return {window.left + by.left, window.top + by.top, window.right - by.right, window.bottom - by.bottom};
}

// Cuts an area of the blurred picture to a part of the decoration.
void CutTo(HDC decoration, int fromX, int fromY, int x, int y, int w, int h) {
  KRBitBltEx(ghBlurDC, x, y, w, h, 33, ghBlurDC, x, y, w, h, decoration, fromX, fromY, w, h, 0, 255);
}

// The selected songs have rounder corners, from the four quarters of the decoration.
void CutToCorners(const PicDcInfo& picture, const KRRect& body) {
  // With an odd height the lower quarters take the extra row: 101 gives h = 50 and low = 51.
  const int w = picture.nWidth / 2, h = picture.nHeight / 2, low = picture.nHeight - h;
  CutTo(picture.hDC, 0, 0, body.left, body.top, w, h);
  CutTo(picture.hDC, w, 0, body.right - w, body.top, w, h);
  CutTo(picture.hDC, 0, h, body.left, body.bottom - low, w, low);
  CutTo(picture.hDC, w, h, body.right - w, body.bottom - low, w, low);
}

void Decorate(const WindowRecord& menu, const KRRect& body) {
  const uint32_t module = menu.dwModuleID;
  const PicDcInfo& decoration = gTopMenuShdow;
  const int w = body.right - body.left, h = body.bottom - body.top;
  // A range of module numbers, so the order of these constants matters. It is tested before the
  // table, which therefore has no effect on modules inside the range.
  if (module >= kTunePopUp && module <= MODULE_TOPMENU_DRINK_CALLTYPE) {
    if (decoration.hDC) CutTo(decoration.hDC, 0, 0, body.left, body.top, w, h);
    return;
  }
  if (module == MODULE_TOPMENU_SELECTED) {
    if (decoration.hDC) CutToCorners(decoration, body);
    return;
  }
  for (const Corners& corners : kRoundedInside) {
    if (corners.module == module) return Round(Inset(menu.rcWindow, corners));
  }
  Round(body);
  if (module != kRedPacketPopUp && module != kGameMessagePopUp) LayOver(ghBlurDC, ghBlurDC, ghScrMemDC, body);
}

void Blur(const KRRect& area) {
  GFX3D_DrawBlurAndGetDC(area.left, area.top, area.right - area.left, area.bottom - area.top);
}

void MakeDecoration() {
  const KRImage* picture = gpPngPic[11];
  // Made once and kept. While the picture is not there yet, each call of TopmenuBlur tries again,
  // and Decorate leaves out the cuts that need it.
  if (gTopMenuShdow.hDC || !picture) return;
  gTopMenuShdow = {CreateCompatibleDCExFromImage(ghDC, picture), picture->mWidth, picture->mHeight};
}

// The small film of the film and broadcast page is a hole in the interface: black, as its frame is dark.
void CoverFilm() {
  const uint32_t page = TopOf(gpCurClientView);
  if (page != kFilmsAndBroadcastsPage && page != kBroadcastPage) return;
  const KRRect& view = gpCurClientView->rcWindow;
  ClearArea(ghBlurDC2, {view.left + 519, view.top + 50, view.left + 1239, view.top + 420}, 0xFF000000);
}

void BlurBehind(const WindowRecord& menu, bool isSecondary) {
  const KRRect screen = {0, 0, kWidth, kHeight}, wanted = BodyOf(menu);
  const KRRect body = {std::max(wanted.left, screen.left), std::max(wanted.top, screen.top),
                       std::min(wanted.right, screen.right), std::min(wanted.bottom, screen.bottom)};
  // Nothing of the body is on the screen; ghBlurDC then keeps its earlier content.
  if (body.right <= body.left || body.bottom <= body.top) return;
  // Clears the whole window, not just the body, so that no earlier blur remains around it.
  ClearArea(ghBlurDC, menu.rcWindow);
  CopyArea(ghBlurDC2, ghScrMemDC, body);
  // Has to come between the copy and the first blur, so that the black area is blurred along with
  // its surroundings.
  if (!isSecondary) CoverFilm();
  Blur(body);
  // Feeds the first result back in, so the second pass blurs an already blurred picture.
  CopyArea(ghBlurDC2, ghBlurDC, body);
  Blur(body);
  if (!isSecondary) return Decorate(menu, body);
  Round(menu.dwModuleID == kMessageBoxPopUp ? Inset(menu.rcWindow, kRoundedInside[0]) : body);
}

}  // namespace

void TopmenuBlur() {
  MakeDecoration();
  if (gpCurTopMenu) {
    // One pop-up is blurred at a time, and the secondary one goes first. It counts only while
    // gpCurTopMenu is set as well.
    gpCurSecondaryTopMenu ? BlurBehind(*gpCurSecondaryTopMenu, true) : BlurBehind(*gpCurTopMenu, false);
  }
  GFX3D_MakeCurrent_NO();
}

// ---- Buttons

namespace {

KRRect PlaceOnScreen(const WindowRecord& window, const Hotspot& button) {
  return PlaceOf(window, button.rcHotspot);
}

// A frame of the button's picture, smaller than the button by dw and dh, in the middle of its place.
void ShowSmaller(const KRRect& place, const Hotspot& button, int frame, int dw, int dh) {
  const int w = place.right - place.left, h = place.bottom - place.top;
  const int x = place.left + dw / 2, y = place.top + dh / 2;
  // Without this the edge of a larger earlier frame would stay visible around the smaller one.
  ClearArea(ghScrMemDC1, place);
  if (button.hBitmap) {
    // The frames lie one below the other in the bitmap, each as high as the button's place, hence
    // frame * h.
    KRBitBltEx(ghScrMemDC1, x, y, w - dw, h - dh, 17, button.hBitmap.get(), 0, frame * h, w, h, ghScrMemDC1,
               x, y, w - dw, h - dh, 0, 255);
  }
  CopyArea(ghDC, ghScrMemDC1, place);
}

void ShowPerCent(const KRRect& place, const Hotspot& button, int frame, int percent, int more) {
  const int w = place.right - place.left, h = place.bottom - place.top;
  // A button 200 wide at 94 per cent gets dw = 12; `more` makes the picture that many pixels
  // larger than the percentage says.
  ShowSmaller(place, button, frame, w - w * percent / 100 - more, h - h * percent / 100 - more);
}

}  // namespace

void ShowButtonSized(const WindowRecord& window, const Hotspot& button, int frame, int percent) {
  ShowPerCent(PlaceOnScreen(window, button), button, frame, percent, 0);
}

void KRShowButtonDown(const WindowRecord& window, const Hotspot& button, int frame) {
  const KRRect place = PlaceOnScreen(window, button);
  // Seven frames without a pause between them, so the speed depends on how long drawing takes.
  for (int percent = 94; percent >= 76; percent -= 3) ShowPerCent(place, button, frame, percent, 0);
}

void KRShowButtonUp(const WindowRecord& window, const Hotspot& button, int frame) {
  const KRRect place = PlaceOnScreen(window, button);
  for (int percent = 79; percent <= 97; percent += 3) ShowPerCent(place, button, frame, percent, 2);
  // The loop ends at 97 per cent, so the full size needs a frame of its own.
  ShowSmaller(place, button, frame, 0, 0);
}

void KRShowWordDown(int x1, int y, int x2, int dy) {
  if (!gpCurClientView || x2 <= x1) return;
  const int left = x1 + gpCurClientView->rcWindow.left, top = y + gpCurClientView->rcWindow.top + dy;
  const KRRect bar = {left, top, left + x2 - x1, top + gnDownBodyHeight};
  CopyArea(ghScrMemDC1, ghScrMemDC, bar);
  // Stretches the pressed-look picture to the width of the word. The result goes to ghDC by way of
  // ghScrMemDC1, so ghScrMemDC still holds the unpressed word for KRShowWordUp, which needs the
  // same coordinates to cover the same bar.
  KRBitBltEx(ghScrMemDC1, left, top, x2 - x1, gnDownBodyHeight, 49, ghScrDownBodyMemDC, 0, 0, gnDownBodyWidth,
             gnDownBodyHeight, ghScrMemDC1, left, top, x2 - x1, gnDownBodyHeight, 0, 0);
  CopyArea(ghDC, ghScrMemDC1, bar);
}

void KRShowWordUp(int x1, int y, int x2, int dy) {
  if (!gpCurClientView || x2 <= x1) return;
  const int left = x1 + gpCurClientView->rcWindow.left, top = y + gpCurClientView->rcWindow.top + dy;
  LayOver(ghDC, ghScrMemDC, ghScrMemBackgroundDC, {left, top, left + x2 - x1, top + gnDownBodyHeight});
}

void KRShowWordDown_NewDrink(int left, int top, int right, int bottom) {
  // These are screen coordinates; unlike in KRShowWordDown, the page's window position is not
  // added.
  const KRRect word = {left, top, right, bottom};
  ClearArea(ghScrMemDC1, word, 0x64AE0072);
  LayOver(ghDC, ghScrMemDC1, ghScrMemDC, word);
}

void KRShowWordUp_NewDrink(int left, int top, int right, int bottom) {
  CopyFromScreenCopy({left, top, right, bottom});
}

// ---- Flat pages

namespace {

struct Box {
  int x, y, w, h;
  // Takes the margin off on both sides: 100 by 60 with insets of 10 and 5 becomes 80 by 50.
  Box Inset(int dx, int dy) const { return {x + dx, y + dy, w - 2 * dx, h - 2 * dy}; }
};

void LayScaled(HDC to, const Box& at, HDC from, const Box& part, int opacity = 255) {
  constexpr int kOverWithOpacity = 65;
  if (at.w <= 0 || at.h <= 0 || part.w <= 0 || part.h <= 0) return;
  KRBitBltEx(to, at.x, at.y, at.w, at.h, kOverWithOpacity, from, part.x, part.y, part.w, part.h, to, at.x,
             at.y, at.w, at.h, 0, opacity);
}

struct Zoom {
  const TwoPages& p;
  const Box first{p.x, p.y, p.w, p.h}, second{p.x2, p.y2, p.w2, p.h2};
  // The insets for one of ten steps. For 1280 by 720 they are 59 and 27, so the tenth step leaves
  // 100 by 180 in the middle. These members are computed from p, which must therefore be declared
  // before them.
  const int dx = (p.w - 100) / 20, dy = (p.h - 100 * p.w / std::max(p.h, 1)) / 20;

  // A page, or the middle of one that fills the area, over the background.
  void Frame(HDC page, const Box& part, const Box& at, int opacity, HDC over = nullptr, Box overPart = {},
             Box overAt = {}) {
    KRBitBlt(p.work, first.x, first.y, first.w, first.h, ghScrMemBackgroundDC, first.x, first.y);
    LayScaled(p.work, at, page, part, opacity);
    if (over) LayScaled(p.work, overAt, over, overPart);
    KRBitBlt(ghDC, first.x, first.y, first.w, first.h, p.work, first.x, first.y);
  }
  // Afterwards the first page's surface holds the picture that is now on the screen.
  void End() { KRBitBlt(p.first, first.x, first.y, first.w, first.h, p.second, second.x, second.y); }
};

}  // namespace

void KM_ZoomIn(const TwoPages& pages) {
  Zoom zoom{pages};
  // The whole first page shrinks towards the middle; the next loop enlarges the middle of the
  // second page to fill the area and widens that part until the page is complete.
  for (int i = 1; i <= 10; ++i)
    zoom.Frame(pages.first, zoom.first, zoom.first.Inset(i * zoom.dx, i * zoom.dy), 255);
  for (int i = 1; i <= 10; ++i) {
    const int left = 10 - i;
    // Opacity rises from 30 to 255, and left is 0 in the last frame, so it ends on the whole page
    // at full strength.
    zoom.Frame(pages.second, zoom.second.Inset(left * zoom.dx, left * zoom.dy), zoom.first, 25 * i + 5);
    SleepMs(5);
  }
  zoom.End();
}

void KM_ZoomOut(const TwoPages& pages) {
  Zoom zoom{pages};
  for (int i = 1; i <= 10; ++i) {
    const int left = 10 - i;
    // The first page is magnified while it fades from 225 to 0. The second grows on top of it at
    // full opacity and fills the area at i = 10.
    zoom.Frame(pages.first, zoom.first.Inset(i * zoom.dx, i * zoom.dy), zoom.first, 250 - 25 * i,
               pages.second, zoom.second, zoom.first.Inset(left * zoom.dx, left * zoom.dy));
    SleepMs(5);
  }
  zoom.End();
}

void KM_SongViewShow(HDC work, HDC page, int x, int y, int w, int h, int) {
  constexpr int kTop = 56, kRow = 52, kRows = 8, kBottom = kTop + kRow * kRows, kBeyond = 20;
  auto background = [&](int from, int to) {
    KRBitBlt(work, x, y + from, w, to - from, ghScrMemBackgroundDC, x, y + from);
  };
  auto rows = [&](int from, int to) {
    // The page is read from its own row `from`, without y, but at the same x as on the screen.
    LayScaled(work, {x, y + from, w, to - from}, page, {x, from, w, to - from});
  };
  // The parts above and below the rows stay still, so they are drawn into the work surface once.
  // The lower one is skipped when h does not reach beyond 472.
  for (auto [from, to] : {std::pair{0, kTop}, {kBottom, h}}) {
    if (to <= from) continue;
    background(from, to);
    rows(from, to);
  }
  for (int frame = 24; frame >= 0; --frame) {
    background(kTop, std::min(kBottom, h));
    for (int row = 0; row < kRows; ++row) {
      // Frames left before this row rests. Each row runs one frame behind the one above it: row 0
      // rests from frame 8 on, row 7 from frame 1.
      const int left = std::max(0, frame + row - kRows);
      const double away = 1.3125 * left * left;
      if (away - 0.1 > 336) break;  // this row and those below it come later
      // The absolute value makes the row overshoot and come back: away = 336 gives 316, 21 gives
      // 1, and 0 gives 20, its resting place.
      const int offset = int(std::abs(away - kBeyond)), top = kTop + kRow * row;
      // Far out, the row is cut off 20 pixels before the right edge; from an offset of 60 down it
      // has its full width of w - 80.
      const int width = std::min(w - kBeyond - offset, w - 80);
      LayScaled(work, {x + offset, y + top, width, kRow}, page, {x + kBeyond, top, width, kRow},
                std::max(255 - 15 * left, 0));
    }
    KRBitBlt(ghDC, x, y, w, h, work, x, y);
  }
}

}  // namespace ktv
