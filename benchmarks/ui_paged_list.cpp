// A paged list of a thousand rows: what painting a page takes, and a frame while it is swiped.
#include <string>

#include "device/clock.h"
#include "measure.h"
#include "panel.h"
#include "ui/lists/paged_list.h"

using namespace ktv;

namespace {

void DrawRow(const WindowRecord&, Canvas& canvas, int place, int index) {
  // Two columns, filled row by row: place 5 is in the right column of the third row, at x = 639
  // and y = 322.
  const int x = 639 * (place % 2), y = 202 + 60 * (place / 2);
  canvas.Write(x + 40, y, "第" + std::to_string(index) + "种没有名字的饮料", {2, 20});
  canvas.Write(x + 350, y, "128.00/瓶", {2, 20});
  canvas.WriteCentred(x + 560, y, "12", {2, 22});
}

constexpr ListKey kKeys[] = {{.id = 0x35000, .isOfRecord = true}};
// The cells' step of 639 by 60 has to agree with the positions that DrawRow works out, or the text
// would leave its cells.
constexpr PagedList kList = {.perPage = 12,
                             .keys = kKeys,
                             .cells = {0x11335001, 50, {11, 110, 631, 170}, 2, {639, 60}},
                             .DrawCell = DrawRow,
                             .background = PageBackground::kAsItIs,
                             .pen = ListPen::kSwipes,
                             .strip = {0, 180, 1280, 535}};

}  // namespace

int main() {
  benchmarks::OpenPanel();
  WindowRecord page;
  page.rcWindow = {0, 80, 1280, 610};
  gpCurClientView = &page;
  SetUpPagedList(page, kList, {});
  // At 12 a page a thousand rows make 84 pages, so the 50 turns below never come to the end.
  page.lDBTotal = 1000;

  constexpr int kPages = 50, kFrames = 100;
  const double turns = benchmarks::SecondsOf([&] {
    for (int i = 0; i < kPages; ++i) TurnToNextPage(page);
  });
  page.LBtnDown(GetTickCount(), 1200, 300);
  const double drag = benchmarks::SecondsOf([&] {
    // The pen moves 7 pixels a frame, from 1150 down to 457, and so stays on the panel for all 100
    // frames.
    for (int i = 0; i < kFrames; ++i) page.MouseMove(GetTickCount(), 1150 - 7 * i, 300);
  });
  // Both times were taken over many rounds, so each is divided by its count to give one page or
  // one frame.
  bool good = benchmarks::Report("a page of a paged list is painted", 1, turns / kPages, 0.03);
  // With &= the second line is reported even when the first has failed.
  good &= benchmarks::Report("a frame of its swipe", 1, drag / kFrames, 0.016);
  benchmarks::End(good);
}
