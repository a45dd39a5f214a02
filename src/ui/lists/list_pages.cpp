/*
 * Moves pages and rows of the current pop-up, in three layers. The drawing functions compose
 * single frames or short films from pictures that must already be in their DCs. PagesPen turns
 * presses, moves and the release into a drag, a flick to the neighbouring page, or, if the list
 * was already moving, a draw message. ThrowList, SettleList and ResumeList carry out those
 * messages by changing lCurData and drawing again. Pen and messages meet in nPauseDrawThread,
 * which lets a throw run while it is 1, and in gnISSelectViewEffect, which is cleared when the
 * movement ends.
 */
#include "ui/lists/list_pages.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "device/lock.h"
#include "ktv/draw_codes.h"
#include "ui/window/draw_proc.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/screen_state.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/screens.h"

namespace ktv {

namespace {

// ---- Pages

// Of the first page what stands below its row `cut`, and the second page's first rows in the room that this
// leaves.
void DrawPages(const TwoPages& pages, HDC upper, HDC lower, int cut) {
  const KRRect band = {pages.x, pages.y, pages.x + pages.w, pages.y + pages.h};
  ClearArea(pages.work, band);
  // With a height of 400 and a cut of 100, rows 100 to 399 of the upper page stand at the top and
  // rows 0 to 99 of the lower one fill the last 100.
  CopyRows(pages.work, band.top, upper, {band.left, band.top + cut, band.right, band.bottom});
  CopyRows(pages.work, band.bottom - cut, lower, {band.left, band.top, band.right, band.top + cut});
  ShowContent(*gpCurTopMenu, pages.work, band);
}

constexpr int kFlipSteps = 10, kFlipPause = 6000;

}  // namespace

void KM_MOVEPAGE_SELECTED(const TwoPages& pages, int offset) {
  if (offset == 0 || !gpCurTopMenu) return;
  // Keeps the cut between 0 and the page height, so no rows outside the band are read. At height
  // 400, an offset of 100 shows the last 100 rows of the second page above the first; -100 shows
  // its first 100 rows below.
  offset = std::clamp(offset, -pages.h, pages.h);
  if (offset > 0)
    DrawPages(pages, pages.second, pages.first, pages.h - offset);
  else
    DrawPages(pages, pages.first, pages.second, -offset);
}

void KM_UPTOBOTTOM_SELECTED(const TwoPages& pages) {
  // At least 1, or a band lower than 10 pixels would never end the loop.
  const int step = std::max(pages.h / kFlipSteps, 1);
  // The pop-up is looked up again for each frame, as it may close during a pause. Height 400 gives
  // the cuts 360 down to 40; the finished page is left to the caller, as FlickPage does with Draw
  // and Show.
  for (int cut = pages.h - step; gpCurTopMenu && cut > 0; cut -= step) {
    DrawPages(pages, pages.first, pages.second, cut);
    GlidePause(kFlipPause);
  }
}

void KM_BOTTOMTOUP_SELECTED(const TwoPages& pages) {
  const int step = std::max(pages.h / kFlipSteps, 1);
  for (int cut = step; gpCurTopMenu && cut < pages.h - 30; cut += step) {
    DrawPages(pages, pages.first, pages.second, cut);
    GlidePause(kFlipPause);
  }
}

// ---- Rows of the selected songs

namespace {

constexpr int kRowHeight = 87, kFirstRow = 190, kRows = 5, kListWidth = 662, kDraggedWidth = 660,
              kListEnd = 598;
constexpr int kRowPause = 20000;

// Row 3 begins at 190 + 2 * 87 = 364, counted from the pop-up's top.
int RowTop(int row) { return kFirstRow + kRowHeight * (row - 1); }  // rows count from 1

// A place of the list in the pop-up, on the screen
KRRect Rows(const WindowRecord& menu, int top, int height, int width = kListWidth) {
  return PlaceOf(menu, {0, top, width, top + height});
}

}  // namespace

void SongSelectedViewSinglePageDelShow(HDC newPage, HDC oldPage, HDC work, int y) {
  if (!gpCurTopMenu) return;
  const WindowRecord& menu = *gpCurTopMenu;
  const KRRect row = Rows(menu, y, kRowHeight);
  for (int i = 0; i <= 10; ++i) {
    CopyArea(work, newPage, menu.rcWindow);
    CopyArea(work, oldPage, Rows(menu, 0, y));
    // What stood below comes up.
    const int risen = kRowHeight / 10 * i;
    ClearArea(work, Rows(menu, y, kListEnd - y));
    // In the new page the next row already stands at y; it is shown at its old place, less what it
    // has risen. For y = 190 and i = 5 it begins at 277 - 40 = 237 and is 361 high, so the copy
    // still ends at 598.
    CopyRows(work, row.bottom - risen, newPage, Rows(menu, y, kListEnd - y - kRowHeight + risen));
    // The deleted row shrinks by the square of the frames left: 650 by 74 at first, 162 by 18 at i
    // = 5. In the last two frames halfHeight is 0 and the row is gone.
    const int halfWidth = 26 * (10 - i) * (10 - i) >> 3, halfHeight = 3 * (10 - i) * (10 - i) >> 3;
    if (halfWidth && halfHeight) {
      const int w = std::max(2 * halfWidth, 66), h = std::max(2 * halfHeight, 8);
      const int left = std::max(row.left + kListWidth / 2 - w / 2, row.left), top = row.top + 43 - h / 2;
      KRBitBltEx(work, left, top, std::min(w, kListWidth), h, 49, oldPage, row.left, row.top, kListWidth,
                 kRowHeight, work, left, top, std::min(w, kListWidth), h, 0, 255);
    }
    ShowContent(menu, work, menu.rcWindow);
    GlidePause(kRowPause);
  }
}

// The row at y of the old page travels up to the first place, while the rows above it slide down
// to make room.
void SongSelectedViewSinglePageInsertShow(HDC oldPage, HDC work, int y) {
  if (!gpCurTopMenu) return;
  const WindowRecord& menu = *gpCurTopMenu;
  const KRRect list = Rows(menu, 0, menu.Height());
  for (int i = 1; i <= 10; ++i) {
    CopyArea(work, oldPage, list);
    ClearArea(work, Rows(menu, kFirstRow, y + kRowHeight - kFirstRow));
    CopyRows(work, menu.rcWindow.top + kFirstRow + kRowHeight / 10 * i, oldPage,
             Rows(menu, kFirstRow, y - kFirstRow));
    // For y = 364 a step is 17 pixels: the row stands at 343 in the first frame and at exactly 190
    // in the last, whatever the division has dropped.
    const int top = menu.rcWindow.top + kFirstRow + (10 - i) * ((y - kFirstRow) / 10);
    KRBitBltEx(work, list.left, top, kListWidth, kRowHeight, 49, oldPage, list.left, menu.rcWindow.top + y,
               kListWidth, kRowHeight, work, list.left, top, kListWidth, kRowHeight, 0, 255);
    ShowContent(menu, work, list);
    GlidePause(kRowPause);
  }
}

void KRDragMediaForSelectedView(KRPoint pen, int row, int liftedFrom) {
  if (!gpCurTopMenu) return;
  const WindowRecord& menu = *gpCurTopMenu;
  const int y = pen.y - menu.rcWindow.top;
  // The row under the pen: y = 400 gives 210 / 87 + 1 = 3. Beyond either end it is the first or
  // the last row.
  const int target = std::clamp((y - kFirstRow) / kRowHeight + 1, 1, kRows);
  const KRRect list = Rows(menu, kFirstRow, menu.Height() - kFirstRow - 80, kDraggedWidth);
  ClearArea(ghScrMemDC5, list);
  // The rows between its old and its new place make room.
  for (int other = 1; other <= kRows; ++other) {
    if (other == row) continue;
    int place = other;
    // Lifted from row 2 and held over row 4, rows 3 and 4 move up to 2 and 3. The next line is the
    // other direction: from 4 to 2, rows 2 and 3 move down.
    if (other > row && other <= target) --place;
    if (other < row && other >= target) ++place;
    if (place < 1 || place > kRows) continue;
    CopyRows(ghScrMemDC5, menu.rcWindow.top + RowTop(place), ghScrMemDC2,
             Rows(menu, RowTop(other), kRowHeight, kDraggedWidth));
  }
  const KRRect lifted = Rows(menu, RowTop(liftedFrom), kRowHeight, kDraggedWidth);
  // The pen holds the row by its middle, but the row stays between the first place and the fifth.
  const int top = menu.rcWindow.top + std::clamp(y - kRowHeight / 2, kFirstRow, RowTop(kRows));
  KRBitBltEx(ghScrMemDC5, list.left, top, kDraggedWidth, kRowHeight, 49, ghScrMemDC6, lifted.left, lifted.top,
             kDraggedWidth, kRowHeight, ghScrMemDC5, list.left, top, kDraggedWidth, kRowHeight, 0, 0);
  ShowContent(menu, ghScrMemDC5, list);
}

void KM_DragDeleteMediaForSelectedSinglePageView(HDC page, HDC work, KRPoint pen, int row) {
  if (!gpCurTopMenu) return;
  const WindowRecord& menu = *gpCurTopMenu;
  const KRRect& place = menu.rcWindow;
  // Reaches to the left edge of the screen, since the row leaves the pop-up on that side and its
  // old pictures must be cleared there too.
  const KRRect band = {0, place.top, place.right, place.bottom};
  const KRRect slot = Rows(menu, RowTop(row), kRowHeight, menu.Width());
  ClearArea(work, band);
  CopyArea(work, page, place);
  ClearArea(work, slot);
  // No further right than its own place, so the row can only be pulled to the left.
  const int left = std::clamp<int>(pen.x - menu.Width() / 2, 0, place.left);
  const int top = std::clamp<int>(pen.y - kRowHeight / 2, place.top, place.bottom - kRowHeight);
  KRBitBltEx(work, left, top, menu.Width(), kRowHeight, 49, page, slot.left, slot.top, menu.Width(),
             kRowHeight, work, left, top, menu.Width(), kRowHeight, 0, 0);
  ShowContent(menu, work, band);
}

// ---- The pen

namespace {

constexpr double kFlick = 0.2, kShortFlick = 0.06;  // pixels a millisecond

bool Near(KRPoint a, KRPoint b, int range) {
  return std::abs(a.x - b.x) < range && std::abs(a.y - b.y) < range;
}

TwoPages Pages(const KRRect& band, HDC first, HDC second) {
  const int w = band.right - band.left, h = band.bottom - band.top;
  return {ghScrMemDC1, first, band.left, band.top, w, h, second, band.left, band.top, w, h};
}

void ReturnPage(WindowRecord& menu, const TwoPages& pages, int offset) {
  KM_TRAGBUTTONUP_TOPLIST(pages, offset);
  menu.Draw();
  menu.Show();
}

}  // namespace

double PagesPen::Speed() const {
  // Times below 10 ms count as 15, which also rules out a division by 0: 30 pixels in 5 ms give 2.
  // The sign is lost here; callers take the direction from the finger.
  return std::abs(touch_.finger.Speed().y) / double(touch_.time < 10 ? 15 : touch_.time);
}

TwoPages PagesPen::Dragged(const KRRect& band) const {
  // The current page is in ghScrMemDC2, the next one in ghScrMemDC3, the one before in
  // ghScrMemDC4.
  return Pages(band, ghScrMemDC2, touch_.direction > 0 ? ghScrMemDC3 : ghScrMemDC4);
}

void PagesPen::DragPage(const ListPenRules& rules, int y) {
  const int press = Pressed().y;
  // Decided anew at each move: a pen that crosses the place of the press gets the other neighbour.
  if (y < press) touch_.direction = 1;
  if (y > press) touch_.direction = -1;
  if (touch_.direction == 0) return;
  // If the other thread is drawing, this frame is dropped instead of holding up the pen; the next
  // move draws from the full distance again.
  TryLockGuard drawing(gDrawDCMutex);
  if (drawing) KM_MOVEPAGE_SELECTED(Dragged(rules.band), std::clamp(y, rules.band.top, rules.lowest) - press);
}

void PagesPen::FlickPage(WindowRecord& menu, const KRRect& band) {
  const bool up = touch_.finger.Speed().y < 0;
  if (up)
    KM_BOTTOMTOUP_SELECTED(Pages(band, ghScrMemDC2, ghScrMemDC3));
  else
    KM_UPTOBOTTOM_SELECTED(Pages(band, ghScrMemDC4, ghScrMemDC2));
  // May step beyond either end of the list; TakeCount brings such a page back into the ring.
  menu.lCurData += up ? 1 : -1;
  menu.Draw();
  menu.Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
}

int PagesPen::ThrowClass(int distanceX) const {
  // Speed 2.5 gives 1, speed 4 gives 2, speed 7.4 gives 7, which ThrowList limits to 4.
  const double speed = Speed();
  if (speed <= 1.8 || distanceX <= 119) return 0;
  return speed <= 3.3 ? 1 : speed <= 5 ? 2 : int(speed);
}

void PagesPen::PostThrow(int x) const {
  const bool rested = state == kPenRested;
  const bool isFlick = Speed() > kFlick || (touch_.moves <= 4 && Speed() > kShortFlick);
  // Resting has stopped the list, so it gets either a new throw of at least class 1 or a message
  // to resume.
  if (rested) gnISSelectViewEffect = 1;
  if (isFlick) {
    gnISSelectViewEffect = 1;
    nPauseDrawThread = 1;
    const int speed = ThrowClass(std::abs(x - Pressed().x));
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_SELECTMOVE, rested ? std::max(speed, 1) : speed,
                             touch_.finger.Speed().y);
  } else if (rested) {
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_SELECTRESUME, 0, 0);
  }
}

int PagesOf(const WindowRecord& menu) {
  // Rounds up: 11 rows at 5 a page make 3 pages. An empty list still has one.
  return menu.lPageSize > 0 ? std::max((menu.lDBTotal + menu.lPageSize - 1) / menu.lPageSize, 1) : 1;
}

void TakeCount(WindowRecord& menu, int rows) {
  // Must be asked before the count changes. With 5 rows a page, page 2 of 11 rows falls back to
  // page 1 when 10 are left; page 3 was already beyond the end, so it turns to 0.
  const bool wasThere = menu.lCurData * menu.lPageSize < menu.lDBTotal;
  menu.lDBTotal = std::max(rows, 0);
  const int last = PagesOf(menu) - 1;
  if (menu.lCurData > last) menu.lCurData = wasThere ? last : 0;
  if (menu.lCurData < 0) menu.lCurData = last;
}

void PrepareNeighbours(WindowRecord& menu) {
  // Also brings a negative page into range: -1 of 3 pages becomes 2.
  const int pages = PagesOf(menu), page = (menu.lCurData % pages + pages) % pages;
  if (pages > 1) {
    // Draw goes by lCurData, so it is set to each neighbour in turn and must be put back before
    // the buttons are drawn.
    menu.lCurData = (page + pages - 1) % pages;
    menu.Draw(kPreviousPage);
    menu.lCurData = (page + 1) % pages;
    menu.Draw(kNextPage);
  }
  menu.lCurData = page;
  menu.Draw(kButtonsOnly);
}

bool PagesPen::Press(const ListPenRules& rules, uint32_t tick, int x, int y) {
  const KRRect& grip = rules.grip;
  if (x > grip.left && x < grip.right && y > grip.top && y < grip.bottom) {
    state = kPenDown;
    touch_ = {};
    touch_.finger.Press(tick, {x, y});
    touch_.counted = {x, y};
    touch_.lastTick = tick;
    touch_.moves = 1;
  } else if (state != kPenJumped) {
    state = kPenIdle;  // the end of the last touch may have been lost
  }
  touch_.nearPress = 0;
  if (!SomethingMoves()) return true;
  // A press on the moving list is still remembered, so that Move can stop it and Release can throw
  // it again.
  state = state == kPenDown ? kPenDownWhileBusy : kPenIgnored;
  return false;
}

void PagesPen::Move(WindowRecord& menu, const ListPenRules& rules, uint32_t tick, int x, int y) {
  if (state <= kPenIdle) return;
  const int range = gnRecgRange;
  const KRPoint pen = {x, y}, press = Pressed(), counted = touch_.counted;
  // Half of the earlier time is carried along: moves 20 ms apart give 20, 30, 35. The unsigned
  // difference also survives a wrap of the tick.
  touch_.time = int(tick - touch_.lastTick) + touch_.time / 2;
  touch_.lastTick = tick;
  ++touch_.moves;
  if (touch_.finger.Move(tick, pen, 3 * range - 1) == Finger::kIsLate) return;

  const ListPenState before = state;
  if (before == kPenDownWhileBusy && Near(pen, press, 10 * range)) {
    // The fifth move near the press counts as resting; clearing nPauseDrawThread makes StepList
    // end the throw.
    if (++touch_.nearPress == 5) {
      state = kPenRested;
      nPauseDrawThread = 0;
    }
    return;
  }
  if (before == kPenDownWhileBusy && std::abs(counted.x - x) < 10 * range) return;
  if (before == kPenRested && std::abs(counted.x - x) < range) return;
  if (before == kPenDown && Near(pen, press, 3 * range)) {
    // The handler may change state, for instance to kPenDragsRow; this move ends here, and the
    // next one acts on it.
    if (rules.hold) rules.hold(menu, tick - touch_.finger.Since(), x, y);
    return;
  }
  if (std::abs(counted.x - x) + std::abs(counted.y - y) < range) return;

  touch_.nearPress = 0;
  touch_.counted = pen;
  if (before == kPenDown) {
    // A list that fits on one page has nothing to drag, so the touch ends here.
    state = menu.lDBTotal > menu.lPageSize ? kPenDragsPage : kPenIdle;
    if (state == kPenDragsPage && rules.beforeDrag) rules.beforeDrag(menu);
  }
  if (state == kPenDragsPage) DragPage(rules, y);
  if (before == kPenDownWhileBusy && Speed() >= 1) {  // thrown again while it still turns
    nPauseDrawThread = 1;
    // Only the sign of the last argument matters to the receiver: negative turns forward.
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_SELECTMOVE, 1, touch_.finger.Speed().y < 0 ? -1 : 1);
  }
  if (state == kPenDragsRow && rules.dragRow) rules.dragRow(menu, x, y);
}

void PagesPen::Release(WindowRecord& menu, const ListPenRules& rules, int x, int y) {
  touch_.finger = touch_.finger.Lift({x, y});
  // Limited as in DragPage, so that the page returns from where the last frame left it.
  const int offset = std::clamp(y, rules.band.top, rules.lowest) - Pressed().y;
  if (state == kPenDragsPage && touch_.direction != 0) {
    if (Speed() > kFlick)
      FlickPage(menu, rules.band);
    else
      ReturnPage(menu, Dragged(rules.band), offset);
  }
  const bool moved = !Near({x, y}, Pressed(), 4);
  if (state == kPenRested || (state == kPenDownWhileBusy && moved)) PostThrow(x);
  // Last, because Speed and Pressed still read the touch above.
  Reset();
}

void PagesPen::Reset() {
  state = kPenIdle;
  touch_ = {};
}

// ---- Thrown lists

namespace {

// The last shows of a throw also put the page number right and prepare the neighbours.
constexpr int32_t kBackward = 4, kForward = 5, kBackwardEnd = int32_t(0xFFFF0012),
                  kForwardEnd = int32_t(0xFFFF0013);

int32_t gSavedShow = 0;  // of the last throw, for one that the guest has stopped

bool StepList(bool forward, bool isLast) {
  WindowRecord* menu = gpCurTopMenu;
  // Asked before each page, so a pen that has cleared nPauseDrawThread stops the throw between two
  // pages.
  if (nPauseDrawThread != 1 || !menu || menu->lDBTotal < menu->lPageSize) {
    gnISSelectViewEffect = 0;
    return false;
  }
  menu->lCurData += forward ? 1 : -1;
  menu->Draw();
  gSavedShow = forward ? kForwardEnd : kBackwardEnd;
  menu->Show(nullptr, isLast ? gSavedShow : forward ? kForward : kBackward);
  return true;
}

}  // namespace

void ThrowList(intptr_t speed, intptr_t distance) {
  gnSavePauseDrawThread = 1;
  // Three pages for each class, and SettleList adds one: class 2 turns 7 pages, class 0 just that
  // one.
  for (intptr_t left = 3 * std::clamp<intptr_t>(speed, 0, 4); left > 0; --left)
    if (!StepList(distance < 0, false)) return;
}

void SettleList(intptr_t, intptr_t distance) {
  // The flag falls only after the last page is shown; if the step fails, StepList has cleared it
  // already.
  if (StepList(distance < 0, true)) gnISSelectViewEffect = 0;
}

void ResumeList(intptr_t, intptr_t) {
  // Takes back the value from before the pen rested, which ThrowList has set to 1.
  nPauseDrawThread = gnSavePauseDrawThread.load();
  if (gpCurTopMenu && gSavedShow) {
    gpCurTopMenu->Draw();
    gpCurTopMenu->Show(nullptr, gSavedShow);
  }
  gnISSelectViewEffect = 0;
}

}  // namespace ktv
