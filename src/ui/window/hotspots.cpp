/*
 * Tells whether a point lies in a button's outline and paints the buttons of windows into memory
 * contexts. The Show functions differ only in the Painter they hand to Paint: where to draw, what
 * to clear first, whether buttons stand at the window's place, and hooks that change, skip or
 * blend a button. Paint clears the ground and then goes through the buttons in list order, so
 * later ones lie on top. Changes made by a prepare hook stay in the window's record.
 */
#include "ui/window/hotspots.h"

#include <algorithm>

#include "ktv/engine/recorder.h"
#include "ui/window/page_context.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

std::atomic<uint32_t> QingJingYinXiaodwID{0};
SharedInt giOffsetPosition{0};

// ---- Hit tests

namespace {

constexpr int kMostCrossings = 119;

// Where the line through `y` crosses the edge from a to b. An edge holds its upper end and not its lower one.
bool Crosses(KRPoint a, KRPoint b, int y, int* x) {
  // Counting the upper end alone keeps a corner between two edges that run on downwards from
  // counting twice. Level edges never count.
  if (a.y == b.y || y < std::min(a.y, b.y) || y >= std::max(a.y, b.y)) return false;
  if (a.x == b.x || y == a.y) {
    *x = a.x;
  } else {
    const double slope = (double(b.y) - a.y) / (double(b.x) - a.x);
    // Solves the line for x. From (0,0) to (10,20) with y = 10 the slope is 2 and x is 5.
    const double at = (y - (a.y - a.x * slope)) / slope;
    // Keeps the conversion to int in range; written so that a value that is not a number fails
    // too.
    if (!(at > -2e9 && at < 2e9)) return false;
    *x = int(at);
  }
  return *x >= std::min(a.x, b.x) && *x <= std::max(a.x, b.x);
}

}  // namespace

// Collects where the level line through the point meets the outline, sorted from left to right;
// between the first and second crossing, the third and fourth and so on lies the inside. For a
// square from 0 to 10, y = 5 gives 0 and 10, so x = 10 is inside, while y = 10 meets no edge.
int PtInPolygon(const std::vector<KRPoint>& polygon, KRPoint point) {
  if (polygon.size() < 3) return 0;
  int crossings[kMostCrossings], count = 0;
  for (size_t n = 0; n < polygon.size() && count < kMostCrossings; ++n) {
    int x;
    if (!Crosses(polygon[n], polygon[(n + 1) % polygon.size()], point.y, &x)) continue;
    // Inserts in order. The loop stops at 119 crossings, so there is room to shift the larger ones
    // up by one.
    int* place = std::lower_bound(crossings, crossings + count, x);
    std::copy_backward(place, crossings + count, crossings + count + 1);
    *place = x;
    ++count;
  }
  for (int n = 0; n + 1 < count; n += 2) {
    if (crossings[n] <= point.x && point.x <= crossings[n + 1]) return 1;
  }
  return 0;
}

// ---- Painting

namespace {

enum Ground : uint8_t {
  kKept,                // what is in the context stays
  kClearedIfPictured,   // only for a window with a background
  kCleared,             // the window's place
  kClearedFromTopLeft,  // its size, from the context's corner
  kClearedWide          // its place; that of a page reaches past the screen, for contents that scroll
};

struct Painter {
  // Points to the global context; it is read only if the caller passes none.
  HDC* target;
  Ground ground;
  bool atWindow;                                       // buttons stand at the window's place
  void (*prepare)(WindowRecord&, Hotspot&) = nullptr;  // may change the button
  bool (*leavesOut)(const Hotspot&) = nullptr;         // drawn elsewhere
  bool (*liesOver)(const Hotspot&) = nullptr;          // blended with what is there, not copied
};

constexpr int kPageTop = 80, kWider = 400;

// Contexts of windows hold their buttons and texts alone: whoever shows them lays the background below.
void ClearGround(HDC to, const WindowRecord& window, Ground ground) {
  KRRect place = window.rcWindow;
  if (ground == kKept || (ground == kClearedIfPictured && !window.hBGBitmap)) return;
  if (ground == kClearedFromTopLeft) place = {0, 0, window.Width(), window.Height()};
  // A page at top 80 that ends at 1280 is cleared up to 1680.
  if (ground == kClearedWide && place.top == kPageTop) place.right += kWider;
  SetBrushColor(to, 0);
  FillBox(to, place.left, place.top, place.right, place.bottom);
}

// Which frame of its picture shows the button's state; -1: none.
int FrameOf(const Hotspot& button) {
  // The flags hold one bit for each state, from kStateFrame downwards, and the strip holds frames
  // only for states whose bit is set. With bits for states 0, 2 and 3, state 3 is frame 2 and
  // state 1 has none. States over 4 are turned away before the shift.
  if (button.wState > 4 || !(button.wFlags & (kStateFrame >> button.wState))) return -1;
  int frame = 0;
  for (int state = 0; state < button.wState; ++state) frame += (button.wFlags & (kStateFrame >> state)) != 0;
  return frame;
}

void Paint(HDC to, WindowRecord& window, const Painter& how) {
  if (!to) to = *how.target;
  ClearGround(to, window, how.ground);
  const KRPoint origin = how.atWindow ? KRPoint{window.rcWindow.left, window.rcWindow.top} : KRPoint{0, 0};
  for (Hotspot& button : window.Hotspots()) {
    // Comes before FrameOf and the check of kLive, because the hook may change state, flags and
    // place.
    if (how.prepare) how.prepare(window, button);
    const int frame = FrameOf(button);
    if (!(button.wFlags & kLive) || frame < 0 || !button.hBitmap) continue;
    if (how.leavesOut && how.leavesOut(button)) continue;
    const KRRect& place = button.rcHotspot;
    const int width = place.right - place.left, height = place.bottom - place.top;
    const int x = origin.x + place.left, y = origin.y + place.top;
    HDC strip = button.hBitmap.get();
    if (how.liesOver && how.liesOver(button)) {
      // Frames lie below each other in the strip: with a height of 60, frame 2 starts at row 120.
      KRBitBltEx(to, x, y, width, height, 49, strip, 0, frame * height, width, height, to, x, y, width,
                 height, 0, 255);
    } else {
      KRBitBlt(to, x, y, width, height, strip, 0, frame * height);
    }
  }
}

void UseSharedBackground(WindowRecord& window) {
  if (!window.hBGBitmap) window.hBGBitmap = BorrowedPicture(ghScrMemBackgroundDC);
}

void PrepareMenuButton(WindowRecord&, Hotspot& button) {
  constexpr uint32_t kCategoryKey = 0x61100000;
  const uint32_t menu = ModuleOf(gpCurTopMenu);
  if (menu == kTunePopUp && button.dwID == QingJingYinXiaodwID && IsSceneSoundOn()) button.wState = kHeld;
  if (menu == kSpellSongsPopUp && button.dwID == kCategoryKey &&
      (gnCurSongModuleID > 0 || ModuleOf(gpCurClientView) == kThemeSongsPage)) {
    // Without kLive Paint would skip the button; it is to be seen, but in its disabled frame.
    button.wFlags |= kLive;
    button.wState = kDisabled;
  }
}

void PrepareFilmButton(WindowRecord&, Hotspot& button) {
  constexpr uint32_t kBesideTheTitle = 0xF2C03000;
  if (button.dwID != kBesideTheTitle) return;
  // Moves with the end of the name and keeps its width of 140: an offset of 100 gives 629 to 769.
  button.rcHotspot.left = giOffsetPosition + 529;
  button.rcHotspot.right = button.rcHotspot.left + 140;
}

// Looks at bits 12 to 19 alone, so 0x81030002 is a song cell whatever its other digits are.
bool IsSongCell(const Hotspot& button) { return (button.dwID & 0x000FF000) == 0x00030000; }
bool IsSlapButton(const Hotspot& button) { return button.dwID == 0x9F0C0000; }
// Ids from 0x91000300 to 0x910003FF are copied; the other buttons of the bar are blended.
bool IsNoPlainTab(const Hotspot& button) { return (button.dwID & ~0xFFu) != 0x91000300; }
bool IsDrumOrBlackKey(const Hotspot& button) {
  constexpr uint32_t kPiano = 0x99000000, kDrums = 0x9A000000, kKeys = 0x94000000;
  constexpr uint32_t kBlackKeys = 1 << 1 | 1 << 4 | 1 << 6 | 1 << 9 | 1 << 11 | 1 << 13 | 1 << 16 | 1 << 18 |
                                  1 << 21 | 1 << 23 | 1 << 25 | 1 << 28 | 1 << 30;
  // An id below kKeys wraps round to a large number and fails the test for 32, which also keeps
  // the shift in range. On the piano 0x94000004 gives key 4, whose bit is set; on the drums every
  // button is blended.
  const uint32_t page = TopOf(gpCurClientView), key = button.dwID - kKeys;
  return page == kDrums || (page == kPiano && key < 32 && (kBlackKeys >> key & 1));
}

}  // namespace

void ShowTopModuleHotspot(HDC to, WindowRecord& window) {
  Paint(to, window, {&ghScrMemDC2, kClearedIfPictured, true, PrepareMenuButton});
}
void ShowTopMenuMyLibMainModuleHotspot(HDC to, WindowRecord& window) {
  Paint(to, window, {&ghScrMemDC2, kCleared, true});
}
void ShowClientViewModuleHotspot(HDC to, WindowRecord& window) {
  Paint(to, window, {&ghScrWithOutBGMemDC, kClearedFromTopLeft, false, nullptr, IsSongCell});
}
void ShowNoBGModuleHotspot(HDC to, WindowRecord& window) {
  UseSharedBackground(window);
  Paint(to, window, {&ghScrWithOutBGMemDC, kClearedWide, true, PrepareFilmButton});
}
void ShowPaPaPaModuleHotspot(HDC to, WindowRecord& window) {
  UseSharedBackground(window);
  Paint(to, window, {&ghScrWithOutBGMemDC, kClearedWide, true, nullptr, IsSlapButton});
}
void ShowControlBarModuleHotspot(HDC to, WindowRecord& window) {
  UseSharedBackground(window);
  Paint(to, window, {&ghScrWithOutBGMemDC, kCleared, true, nullptr, nullptr, IsNoPlainTab});
}
void ShowMakeMusicModuleHotspot(HDC to, WindowRecord& window) {
  Paint(to, window, {&ghScrWithOutBGMemDC, kKept, true, nullptr, nullptr, IsDrumOrBlackKey});
}
void ShowClientModuleHotspot(HDC to, WindowRecord& window) {
  Paint(to, window, {&ghScrMemDC, kCleared, true});
}

}  // namespace ktv
