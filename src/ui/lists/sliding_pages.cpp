/*
 * Moves a pane over its pages and builds each frame from three contexts: ghScrMemDC2 holds page
 * lCurData, ghScrMemDC3 the next one, ghScrMemDC4 the one before. ScrollPane changes the position
 * and turns pages, ShowPane copies the visible strips, and RestPane goes to the nearest column and
 * lets the pop-up draw itself. PanePen drives this during a drag; GlideToColumn then posts the
 * remaining way, which SettlePane plays. DrawPages must run before a drag's first ShowPane, or
 * stale pages would slide in.
 */
#include "ui/lists/sliding_pages.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "ui/lists/list_pages.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/screens.h"

namespace ktv {

SharedInt gnGuessILikeOrMyLoveSongMoveLength{0}, gnGuessILikeOrMyLoveSongOffsetLength{0};
SharedInt gnGuessILikeOrMyLoveSongMoveState{0};

namespace {

SharedInt& gPosition = gnGuessILikeOrMyLoveSongMoveLength;
SharedInt& gOffset = gnGuessILikeOrMyLoveSongOffsetLength;

int WidthOf(const SlidingPane& pane) { return pane.place.right - pane.place.left; }

void CopyColumns(int x, HDC from, const KRRect& columns) {
  if (columns.right > columns.left)
    KRBitBlt(ghScrMemDC1, x, columns.top, columns.right - columns.left, columns.bottom - columns.top, from,
             columns.left, columns.top);
}

void DrawNeighbour(WindowRecord& menu, const SlidingPane& pane, int direction) {
  const int page = menu.lCurData + direction;
  if (page < 0 || page >= PagesOf(menu)) return;
  // drawPage draws page lCurData, so the neighbour's number stands there during the call.
  menu.lCurData = page;
  pane.drawPage(menu, direction);
  menu.lCurData = page - direction;
}

// By a page, 1 or -1; false: there is none.
bool TurnPane(WindowRecord& menu, const SlidingPane& pane, int direction) {
  const int page = menu.lCurData + direction;
  if (page < 0 || page >= PagesOf(menu)) return false;
  // The current page is saved as the neighbour behind before the page ahead overwrites it; just
  // one new page is left to draw.
  CopyArea(direction > 0 ? ghScrMemDC4 : ghScrMemDC3, ghScrMemDC2, pane.place);
  CopyArea(ghScrMemDC2, direction > 0 ? ghScrMemDC3 : ghScrMemDC4, pane.place);
  menu.lCurData = page;
  DrawNeighbour(menu, pane, direction);
  return true;
}

void DrawPages(WindowRecord& menu, const SlidingPane& pane) {
  pane.drawPage(menu, kCurrentPage);
  DrawNeighbour(menu, pane, 1);
  DrawNeighbour(menu, pane, -1);
}

}  // namespace

void ResetPane() { gPosition = gOffset = gnGuessILikeOrMyLoveSongMoveState = 0; }

void ScrollPane(WindowRecord& menu, const SlidingPane& pane, int distance) {
  const int width = WidthOf(pane), end = (PagesOf(menu) - 1) * width;
  gPosition = std::clamp(gPosition + distance, 0, end);
  gOffset = gPosition - menu.lCurData * width;
  // Width 400, page 0, position 430: one turn leads to page 1 with offset 30. A turn that fails
  // must end the loop, as the offset would stay too large.
  while (std::abs(gOffset) >= width) {
    const int direction = gOffset > 0 ? 1 : -1;
    if (!TurnPane(menu, pane, direction)) break;
    gOffset -= direction * width;
  }
}

void ScrollToPage(WindowRecord& menu, const SlidingPane& pane, int direction) {
  const int width = WidthOf(pane), position = gPosition;
  // From half-way both directions reach the nearest whole page: with width 400, position 600 goes
  // on to page 2 or back to (600 + 200) / 400 - 1 = 1.
  const int page = direction > 0 ? position / width + 1 : (position + width / 2) / width - 1;
  ScrollPane(menu, pane, page * width - position);
}

static void ShowPane(WindowRecord& menu, const SlidingPane& pane) {
  const KRRect& place = pane.place;
  const int offset = gOffset, gap = std::abs(offset);
  ClearArea(ghScrMemDC1, place);
  // Place 100 to 500, offset 50: columns 150 to 500 of the current page go to 100, columns 100 to
  // 150 of the next one to 450.
  if (offset >= 0) {
    CopyColumns(place.left, ghScrMemDC2, {place.left + gap, place.top, place.right, place.bottom});
    CopyColumns(place.right - gap, ghScrMemDC3, {place.left, place.top, place.left + gap, place.bottom});
  } else {
    CopyColumns(place.left, ghScrMemDC4, {place.right - gap, place.top, place.right, place.bottom});
    CopyColumns(place.left + gap, ghScrMemDC2, {place.left, place.top, place.right - gap, place.bottom});
  }
  ShowContent(menu, ghScrMemDC1, place);
  pane.showCounter(menu);
}

void RestPane(WindowRecord& menu, const SlidingPane& pane) {
  const int column = WidthOf(pane) / 2, past = gPosition % column;
  ScrollPane(menu, pane, past > column / 2 ? column - past : -past);
  menu.Draw();
  menu.Show();
}

bool StopPane(WindowRecord& menu, const SlidingPane& pane) {
  // Read before EndMotions: a glide that ends calls RestPane, after which the pane would seem to
  // have stood still.
  const bool moves = gPosition % (WidthOf(pane) / 2) != 0;
  EndMotions();
  if (moves) RestPane(menu, pane);
  return !moves;
}

void SettlePane(WindowRecord& menu, const SlidingPane& pane, int direction, int distance) {
  if (distance > 0 && (direction == kTowardsStart || direction == kTowardsEnd)) {
    // Fast at first, then slower by a pixel each frame; together they are the distance.
    std::vector<int> steps;
    int sum = 0;
    for (int step = 0; sum <= distance; ++step) {
      steps.push_back(step);
      sum += step;
    }
    // The last step shrinks to the remainder and is played first: for 12, steps 0 to 5 make 15, so
    // the frames move 2, 4, 3, 2, 1, 0.
    steps.back() -= sum - distance;
    for (; !steps.empty() && GlideMayGoOn(); steps.pop_back()) {
      ScrollPane(menu, pane, direction == kTowardsEnd ? steps.back() : -steps.back());
      ShowPane(menu, pane);
    }
  }
  RestPane(menu, pane);  // a touch may have stopped it
  if (nPauseDrawThread == 1) nPauseDrawThread = 0;
}

// ---- The pen

static bool IsInside(const KRRect& grip, int x, int y) {
  return x > grip.left && x < grip.right && y > grip.top && y < grip.bottom;
}

void PanePen::Down(const KRRect& where, uint32_t tick, int x, int y) {
  *this = {};
  grip = where;
  if (IsInside(where, x, y)) finger.Press(tick, {x, y});
}

void PanePen::Move(WindowRecord& menu, const SlidingPane& pane, uint32_t tick, int x, int y) {
  constexpr int kDeadZone = 14;
  if (!finger.IsDown() || !IsInside(grip, x, y)) return;
  const Finger::Does does = finger.Move(tick, {x, y}, kDeadZone);
  // The first step is the whole way since the press, so the dead zone is not lost. A finger going
  // left gives a positive step.
  const int step = drags ? -finger.Step().x : -finger.Way().x;
  if (does == Finger::kRests || does == Finger::kIsLate || PagesOf(menu) == 1 || step == 0) return;
  if (!std::exchange(drags, true)) {
    LetGoOfButtons(menu);  // all pages are drawn with the same ones
    DrawPages(menu, pane);
  }
  direction = step > 0 ? kTowardsEnd : kTowardsStart;
  ScrollPane(menu, pane, step);
  // While another drawing holds the mutex this frame is dropped; the position has moved already,
  // so a later one catches up.
  if (TryLockGuard drawing(gDrawDCMutex); drawing) ShowPane(menu, pane);
}

bool PanePen::GlideToColumn(const SlidingPane& pane, int drawCode) const {
  const int column = WidthOf(pane) / 2, past = gPosition % column;
  if (past == 0) return false;
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, drawCode, direction, direction == kTowardsEnd ? column - past : past);
  return true;
}

}  // namespace ktv
