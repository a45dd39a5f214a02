// Every movement here is a row of frames in which the shown page stands a little further from its place and
// the other page fills the gap.

#include "ui/window/motion/page_slides.h"

#include <algorithm>
#include <cstdlib>

#include "device/clock.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/window.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

SharedInt gnSaveFrame2{23}, gnSaveFrame3{15}, gnSavePauseDrawThread{0};

namespace {

enum Axis { kSideways, kUpright };
enum Behind { kPageBackground, kPopUp };  // what shows through the pages

struct Place {
  HDC hdc;
  int x, y;
};

struct Pages {
  Axis axis;
  Behind behind;
  HDC work;
  Place shown, other;
  KRRect area;  // on the screen

  int Size() const { return axis == kSideways ? area.right - area.left : area.bottom - area.top; }
};

Pages On(Behind behind, Axis axis, const TwoPages& p) {
  return {
      axis, behind, p.work, {p.first, p.x, p.y}, {p.second, p.x2, p.y2}, {p.x, p.y, p.x + p.w, p.y + p.h}};
}

Pages Swapped(Pages pages) {
  std::swap(pages.shown, pages.other);
  return pages;
}

void DrawBehind(const Pages& pages) {
  const KRRect& area = pages.area;
  if (pages.behind == kPopUp && gpCurTopMenu) return DrawBackdrop(pages.work, *gpCurTopMenu, area);
  KRBitBlt(pages.work, area.left, area.top, area.right - area.left, area.bottom - area.top,
           ghScrMemBackgroundDC, area.left, area.top);
}

// `length` pixels of a page, from its pixel `from` on, go to pixel `to` of the frame.
void LayPart(const Pages& pages, const Place& page, int from, int to, int length) {
  if (length <= 0) return;
  const KRRect& area = pages.area;
  const bool sideways = pages.axis == kSideways;
  const int w = sideways ? length : area.right - area.left, h = sideways ? area.bottom - area.top : length;
  const int x = area.left + (sideways ? to : 0), y = area.top + (sideways ? 0 : to);
  KRBitBltEx(pages.work, x, y, w, h, 49, page.hdc, page.x + (sideways ? from : 0),
             page.y + (sideways ? 0 : from), w, h, pages.work, x, y, w, h, 0, 255);
}

void ShowFrame(const Pages& pages) {
  const KRRect& area = pages.area;
  KRBitBlt(ghDC, area.left, area.top, area.right - area.left, area.bottom - area.top, pages.work, area.left,
           area.top);
}

// The shown page `moved` pixels to the right or down, or to the left or up when negative.
void ShowMoved(const Pages& pages, int moved) {
  const int size = pages.Size();
  moved = std::clamp(moved, -size, size);
  DrawBehind(pages);
  if (moved >= 0) {
    LayPart(pages, pages.other, size - moved, 0, moved);
    LayPart(pages, pages.shown, 0, moved, size - moved);
  } else {
    LayPart(pages, pages.shown, -moved, 0, size + moved);
    LayPart(pages, pages.other, 0, size + moved, -moved);
  }
  ShowFrame(pages);
}

// ---- Slides

// What is left of the way, in the frame that is `frame` frames before the end.
float Eased(int frame, int frames, int size) {
  return float(frame) + float(frame * frame) * float(size - frames) / float(frames * frames);
}

int Moved(int direction, int size, float left) {
  return direction * std::clamp(direction > 0 ? size - int(left) : int(float(size) - left), 1, size - 1);
}

// The other page comes in while the shown one leaves in `direction` (1: right). A frame takes 3 ms more than
// the one before it.
void SlideAway(const Pages& pages, int direction, int firstFrame, int gateAfterwards) {
  constexpr int kFrames = 16;
  const int size = pages.Size();
  for (int frame = firstFrame; frame > 0; --frame) {
    ShowMoved(pages, Moved(direction, size, Eased(frame, kFrames, size)));
    if (frame > 1) SleepMs((kFrames - frame) * 3);
  }
  gnSavePauseDrawThread = gateAfterwards;
  gnSaveFrame3 = 15;
}

// The same, 60 pixels too far and back. A touch stops it; the next call goes on from there.
void SlideTooFar(const Pages& pages, int direction) {
  constexpr int kFrames = 24, kTooFar = 60, kGate = 3;
  const int size = pages.Size();
  for (int frame = std::min<int>(gnSaveFrame2, kFrames - 1); frame > 0; --frame) {
    if (nPauseDrawThread != kGate) return;
    const float left = Eased(frame, kFrames, size) - 2 * kTooFar;
    if (left > 0) {
      ShowMoved(pages, Moved(direction, size, left));
    } else {
      const int beyond = int(-left < kTooFar ? -left : 2 * kTooFar + left);
      ShowMoved(Swapped(pages), direction * std::max(beyond, 1));
    }
    if (nPauseDrawThread == kGate && frame > 1) SleepMs((kFrames - frame) * 3);
    if (nPauseDrawThread != kGate) {
      gnSavePauseDrawThread = kGate;
      gnSaveFrame2 = frame;
      return;
    }
  }
  gnSavePauseDrawThread = kGate;
  gnSaveFrame2 = kFrames - 1;
}

// In equal steps; `until` pixels of the way stay for the caller's own last frame.
void SlideEvenly(const Pages& pages, int direction, int steps, int until, int pause) {
  const int size = pages.Size(), step = std::max(size / steps, 1);
  for (int moved = step; moved < size - until; moved += step) {
    ShowMoved(pages, direction * moved);
    SleepMs(pause);
  }
}

void SlideQuickly(const Pages& pages, int direction) {
  const int size = pages.Size(), step = std::max(size / 5, 1);
  int frame = 23;
  for (int moved = step; moved < size && nPauseDrawThread == 1; moved += step, --frame) {
    ShowMoved(pages, direction * moved);
    SleepMs(1);
    if (nPauseDrawThread != 1) {
      gnSavePauseDrawThread = 3;
      gnSaveFrame2 = frame;
      return;
    }
  }
  gnSavePauseDrawThread = 3;
  gnSaveFrame2 = 23;
}

// ---- After a drag

// To the place `end`: 0 the shown page's own, or a whole page away.
void GlideTo(const Pages& pages, int moved, int end, int steps, int pause) {
  const int step = std::max(pages.Size() / steps, 1) * (end > moved ? 1 : -1);
  for (; std::abs(end - moved) > std::abs(step); moved += step) {
    ShowMoved(pages, moved);
    SleepMs(pause);
  }
  ShowMoved(pages, end);
}

int AwayFromHere(const Pages& pages, int moved, int enough) {
  if (std::abs(moved) <= enough) return 0;
  return moved > 0 ? pages.Size() : -pages.Size();
}

constexpr int EvenUp(int offset) { return offset % 2 ? offset + 1 : offset; }
// Narrow lists stand at the right.
constexpr int EnoughToTurn(int x) { return x > 799 ? 320 : 640; }

}  // namespace

// ---- Slides

void KM_LEFTTORIGHTORCLIENTVIEW(const TwoPages& p) {
  SlideAway(On(kPageBackground, kSideways, p), -1, 15, 1);
}
void KM_RIGHTTOLEFTORCLIENTVIEW(const TwoPages& p) {
  SlideAway(On(kPageBackground, kSideways, p), 1, gnSaveFrame3, 0);
}
void KM_LEFTTORIGHTLASTPAGENOMAL(const TwoPages& p) {
  SlideAway(On(kPopUp, kSideways, p), 1, gnSaveFrame3, 0);
}
void KM_RIGHTTOLEFTLASTPAGENOMAL(const TwoPages& p) { SlideAway(On(kPopUp, kSideways, p), -1, 15, 1); }
void KM_LEFTTORIGHTLASTPAGE(const TwoPages& p) { SlideTooFar(On(kPopUp, kSideways, p), 1); }
void KM_RIGHTTOLEFTLASTPAGE(const TwoPages& p) { SlideTooFar(On(kPopUp, kSideways, p), -1); }

void KM_LEFTTORIGHT_LYRIC(const TwoPages& p) { SlideEvenly(Swapped(On(kPopUp, kUpright, p)), 1, 10, 0, 3); }
void KM_RIGHTTOLEFT_LYRIC(const TwoPages& p) { SlideEvenly(On(kPopUp, kUpright, p), -1, 10, 30, 3); }
void KM_LEFTTORIGHT_VIP(const TwoPages& p) { SlideEvenly(Swapped(On(kPopUp, kSideways, p)), 1, 10, 0, 3); }
void KM_RIGHTTOLEFT_VIP(const TwoPages& p) { SlideEvenly(On(kPopUp, kSideways, p), -1, 10, 30, 3); }
void KM_LEFTTORIGHT(const TwoPages& p) { SlideQuickly(Swapped(On(kPopUp, kSideways, p)), 1); }
void KM_RIGHTTOLEFT(const TwoPages& p) { SlideQuickly(On(kPopUp, kSideways, p), -1); }

// ---- Drags

void KM_MOVEPAGE_CLIENTVIEW(const TwoPages& p, int offset) {
  const Pages pages = On(kPageBackground, kSideways, p);
  offset = EvenUp(offset);
  offset ? ShowMoved(pages, offset) : ShowFrame(pages);
}

void MoveFlatPageUpright(const TwoPages& p, int offset) {
  ShowMoved(On(kPageBackground, kUpright, p), offset);
}

void KM_MOVEPAGE_TOPLIST(const TwoPages& p, int offset) {
  if (offset) ShowMoved(On(kPopUp, kUpright, p), offset);
}
void KM_MOVEPAGE_LYRIC(const TwoPages& p, int offset) { KM_MOVEPAGE_TOPLIST(p, offset); }
void KM_MOVEPAGE_SONGER(const TwoPages& p, int offset) {
  if (offset) ShowMoved(On(kPopUp, kSideways, p), offset);
}

// ---- After a drag

void KM_TRAGBUTTONUP_TOPLIST(const TwoPages& p, int offset) {
  const Pages pages = On(kPopUp, kUpright, p);
  if (offset) GlideTo(pages, std::clamp(offset, 1 - p.h, p.h - 1), 0, 40, 15);
}

void KM_TRAGBUTTONUP_LYRIC(const TwoPages& p, int offset) {
  const Pages pages = On(kPopUp, kUpright, p);
  const int end =
      offset > 0 ? AwayFromHere(pages, offset, EnoughToTurn(p.x)) : 0;  // pulled up, it always comes back
  GlideTo(pages, offset, end, 40, 30);
}

void KM_TRAGBUTTONUP_SONGER(const TwoPages& p, int offset) {
  const Pages pages = On(kPopUp, kSideways, p);
  GlideTo(pages, offset, AwayFromHere(pages, offset, EnoughToTurn(p.x)), 40, 3);
}

void KM_TRAGBUTTONUP_VIP(const TwoPages& p, int offset, bool quick) {
  const Pages pages = On(kPageBackground, kSideways, p);
  offset = EvenUp(offset);
  GlideTo(pages, offset, AwayFromHere(pages, offset, quick ? 0 : EnoughToTurn(p.x)), quick ? 10 : 40, 3);
}

}  // namespace ktv
