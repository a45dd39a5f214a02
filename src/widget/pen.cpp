// Pen strokes: a small picture is stamped along the line that the guest draws. Only the half of the picture
// that leads in the direction of the stroke is laid down at each step.

#include "widget/pen.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "device/log.h"
#include "platform/board.h"
#include "widget/classic_drawing.h"
#include "widget/dc.h"
#include "widget/screen_device.h"

namespace ktv {

namespace {

int32_t ppen = 0;
int gnPenWidth = 0, gnPenHeight = 0;

void StampPart(ScreenDevice* psd, int x, int y, const KMRect& part) {
  KMRect to{x, y, part.w, part.h};
  KM_SurfaceBlit(*psd->surface, &to, 49, ppen, &part, *psd->surface, &to, 0, 0);
}

// A step to the right stamps the right half from x on, a step down the lower half from y on, and a
// diagonal step stamps two halves. With a 10 by 10 picture, dx = 1 at (100, 50) puts columns 5 to
// 9 at x 100, y 45. Without a direction the whole picture is laid down.
void linear32_drawpixelwithsurface(ScreenDevice* psd, int dx, int dy, int x, int y) {
  if (ppen == 0 || !ToDrawInto(psd)->surface) return;
  int w = gnPenWidth, h = gnPenHeight, w2 = w >> 1, h2 = h >> 1;
  if (dx > 0) StampPart(psd, x, y - h2, {w2, 0, w2, h});
  if (dx < 0) StampPart(psd, x - w2, y - h2, {0, 0, w2, h});
  if (dy > 0) StampPart(psd, x - w2, y, {0, h2, w, h2});
  if (dy < 0) StampPart(psd, x - w2, y - h2, {0, 0, w, h2});
  if (dx == 0 && dy == 0) StampPart(psd, x - w2, y - h2, {0, 0, w, h});
}

void _dc_set_pixel_noclip(HDC hdc, int dx, int dy, int x, int y, uint32_t) {
  linear32_drawpixelwithsurface(hdc->psd, dx, dy, x, y);
}

}  // namespace

// Takes the top left w by h of the context's surface as the picture. The pen's surface is made
// once and kept; after a failure the handle goes back to 0, so the next call tries again.
int ReFreshSurfacePen(HDC hdc, int w, int h) {
  gnPenWidth = w;
  gnPenHeight = h;
  if (ppen == 0) ppen = KM_CreateSurface(w, h);
  if (!IsValidSurface(ppen)) {
    DebugLog("test/km_sys", __LINE__, "no surface for the pen");  // strokes stay invisible
    ppen = 0;
    return 0;
  }
  KMRect area{0, 0, w, h};
  KM_SurfaceCopy(ppen, &area, SurfaceOf(hdc), &area);
  return 1;
}

// The step comes before the stamp: from 10 to 12 the stamps fall at 11, 12 and 13.
void linear32_drawhorzline(ScreenDevice* psd, int dir, int x1, int x2, int y, uint32_t) {
  if (dir < 0) {
    while (x1 >= x2) linear32_drawpixelwithsurface(psd, dir, 0, --x1, y);
  } else {
    while (x1 <= x2) linear32_drawpixelwithsurface(psd, dir, 0, ++x1, y);
  }
}

void linear32_drawvertline(ScreenDevice* psd, int dir, int x, int y1, int y2, uint32_t) {
  if (dir < 0) {
    while (y1 >= y2) linear32_drawpixelwithsurface(psd, 0, dir, x, --y1);
  } else {
    while (y1 <= y2) linear32_drawpixelwithsurface(psd, 0, dir, x, ++y1);
  }
}

HDC MoveToOnly(HDC hdc, int x, int y) {
  if (!hdc) return nullptr;
  hdc->ptx = x;
  hdc->pty = y;
  return hdc;
}

void MoveTo(HDC hdc, int x, int y) {
  if (MoveToOnly(hdc, x, y)) linear32_drawpixelwithsurface(hdc->psd, 0, 0, x, y);
}

void LineTo(HDC hdc, int x, int y) {
  if (!hdc) return;
  int x0 = hdc->ptx, y0 = hdc->pty;
  // Moved before the clipping, so the next stroke continues from the requested point even if this
  // one is cut.
  MoveToOnly(hdc, x, y);
  if (y == y0) return hdc->psd->driver.DrawHorzLine(hdc->psd, x < x0 ? -1 : 1, x0, x, y, 0xFF000000);
  if (x == x0) return hdc->psd->driver.DrawVertLine(hdc->psd, y < y0 ? -1 : 1, x, y0, y, 0xFF000000);

  KRRect clip;
  SetRect(&clip, x0, y0, x, y);
  NormalizeRect(&clip);
  // Right and bottom don't belong to a rectangle, so without growing, the box around the line
  // would cut off the line's own end.
  InflateRect(&clip, 1, 1);
  if (!LineClipper(&clip, &x0, &y0, &x, &y)) return;
  // LineGenerator leaves out the start, so it is stamped here.
  linear32_drawpixelwithsurface(hdc->psd, 0, 0, x0, y0);
  LineGenerator(hdc, x0, y0, x, y, _dc_set_pixel_noclip);
}

// Bresenham's algorithm: the longer axis moves at each step, the other one when the error reaches
// the longer length. From (0, 0) to (4, 2) the error starts at 2 and the points are (1, 1), (2,
// 1), (3, 2) and (4, 2). Lines parallel to an axis plot nothing; LineTo gives those to the driver.
void LineGenerator(HDC hdc, int x1, int y1, int x2, int y2, LinePlot plot) {
  if (x1 == x2 || y1 == y2) return;
  int adx = std::abs(x2 - x1), ady = std::abs(y2 - y1);
  int sx = x2 > x1 ? 1 : -1, sy = y2 > y1 ? 1 : -1;
  if (adx >= ady) {
    int err = adx >> 1;
    while (x1 != x2) {
      x1 += sx;
      err += ady;
      int dy = err >= adx ? sy : 0;
      if (dy) err -= adx;
      y1 += dy;
      plot(hdc, sx, dy, x1, y1, 0xFF000000);
    }
  } else {
    int err = ady >> 1;
    while (y1 != y2) {
      y1 += sy;
      err += adx;
      int dx = err >= ady ? sx : 0;
      if (dx) err -= ady;
      x1 += dx;
      plot(hdc, dx, sy, x1, y1, 0xFF000000);
    }
  }
}

// ---- Clipping

int FloorDiv(int a, int b) { return a / b - (a % b != 0 && (a < 0) != (b < 0)); }
// Integer division cuts toward zero, so both helpers correct by one where needed: -7 by 2 is -4 in
// FloorDiv and -3 here.
int CeilDiv(int a, int b) { return a / b + (a % b != 0 && (a < 0) == (b < 0)); }

namespace {

enum Edge { kLeft = 1, kRight = 2, kTop = 4, kBottom = 8 };

int OutcodeOf(const KRRect* rect, int x, int y) {
  int code = x < rect->left ? kLeft : x >= rect->right ? kRight : 0;
  return code | (y < rect->top ? kTop : y >= rect->bottom ? kBottom : 0);
}

// An axis-parallel segment: cuts [a, b] to the inside of [first, last]. Nothing is rewritten when it fits.
int ClipSpan(int* a, int* b, int first, int last) {
  // After a cut the ends are in ascending order: 10 to -5 within 0 to 7 becomes 0 to 7.
  int low = std::min(*a, *b), high = std::max(*a, *b);
  if (high < first || low > last) return 0;
  if (low >= first && high <= last) return 1;
  *a = std::max(low, first);
  *b = std::min(high, last);
  return 1;
}

// The other coordinate where the line, which starts at `other` and runs (along, across), meets an edge that
// lies `distance` along it. It is the pixel that LineGenerator would reach on the whole line.
int Crossing(int other, int along, int across, int distance, bool farEdge, bool major) {
  if (major) return other + FloorDiv(along + 2 * across * distance, 2 * along);
  // Along the shorter axis one row can hold several pixels. On the line from (0, 0) to (4, 2), row
  // 1 holds x 1 and 2: as the top edge it gives 1, as the bottom edge 2.
  bool sameSign = (along < 0) == (across < 0);
  if (farEdge) {
    int value = (2 * distance + 1) * across;
    return sameSign ? other + CeilDiv(value, 2 * along) - 1 : other + FloorDiv(value, 2 * along) + 1;
  }
  int value = (2 * distance - 1) * across;
  return other + (sameSign ? CeilDiv(value, 2 * along) : FloorDiv(value, 2 * along));
}

}  // namespace

int LineClipper(const KRRect* rect, int* x1, int* y1, int* x2, int* y2) {
  if (*x1 == *x2 && *y1 == *y2) return PtInRect(rect, *x1, *y1);
  if (*x1 == *x2) {
    return *x1 >= rect->left && *x1 < rect->right && ClipSpan(y1, y2, rect->top, rect->bottom - 1);
  }
  if (*y1 == *y2) {
    return *y1 >= rect->top && *y1 < rect->bottom && ClipSpan(x1, x2, rect->left, rect->right - 1);
  }

  // Crossings are computed from the original start and slope, not from an end already cut, so
  // rounding doesn't add up. Neither dx nor dy is 0 here, which the divisions in Crossing need.
  const int startX = *x1, startY = *y1, dx = *x2 - *x1, dy = *y2 - *y1;
  const bool xMajor = std::abs(dy) < std::abs(dx);
  int points[2][2] = {{*x1, *y1}, {*x2, *y2}};
  int codes[2] = {OutcodeOf(rect, *x1, *y1), OutcodeOf(rect, *x2, *y2)};
  while (codes[0] | codes[1]) {
    // Both ends lie beyond the same edge, so nothing is inside; the caller's points are still
    // untouched.
    if (codes[0] & codes[1]) return 0;
    int which = codes[0] ? 0 : 1, code = codes[which];
    int& x = points[which][0];
    int& y = points[which][1];
    if (code & (kLeft | kRight)) {
      x = code & kLeft ? rect->left : rect->right - 1;
      y = Crossing(startY, dx, dy, x - startX, code & kRight, xMajor);
    } else {
      y = code & kTop ? rect->top : rect->bottom - 1;
      x = Crossing(startX, dy, dx, y - startY, code & kBottom, !xMajor);
    }
    // An end moved to the left edge may still lie above the top, so it is tested again.
    codes[which] = OutcodeOf(rect, x, y);
  }
  *x1 = points[0][0];
  *y1 = points[0][1];
  *x2 = points[1][0];
  *y2 = points[1][1];
  return 1;
}

// ---- Rectangles

void SetRect(KRRect* rect, int left, int top, int right, int bottom) { *rect = {left, top, right, bottom}; }

void InflateRect(KRRect* rect, int dx, int dy) {
  *rect = {rect->left - dx, rect->top - dy, rect->right + dx, rect->bottom + dy};
}

// LineTo needs this because a stroke may run left or up, which gives SetRect its corners in
// reverse.
void NormalizeRect(KRRect* rect) {
  if (rect->left > rect->right) std::swap(rect->left, rect->right);
  if (rect->top > rect->bottom) std::swap(rect->top, rect->bottom);
}

// Right and bottom are outside, as in OutcodeOf.
int PtInRect(const KRRect* rect, int x, int y) {
  return rect->left <= x && x < rect->right && rect->top <= y && y < rect->bottom;
}

}  // namespace ktv
