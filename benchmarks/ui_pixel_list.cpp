// A thousand rows that scroll by the pixel on a flat page.
#include "device/clock.h"
#include "measure.h"
#include "panel.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/pixel_list.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up.h"

using namespace ktv;

namespace {

// The pane is 400 pixels high, so at a pitch of 67 about six of the thousand rows are in sight.
constexpr int kRows = 1000, kFrames = 200, kWidth = 1100, kPitch = 67;

// Declared ahead, because the list is given this function and the function in turn draws the list.
void ShowList();
PixelList list({.pane = {90, 130, 90 + kWidth, 530}, .pitch = kPitch, .track = {1200, 130, 1202, 530}},
               ShowList);

void ShowList() {
  list.Draw(ghScrWithOutBGMemDC);
  ShowFlatArea(list.Area());
}

void DrawRow(HDC to, int row) {
  // Four pixels of the pitch stay empty as the gap between two rows.
  ClearArea(to, {0, 0, kWidth, kPitch - 4}, 0x30FFFFFF);
  Canvas canvas(to);
  canvas.Write(20, 20, "第" + std::to_string(row) + "位没有名字的客人", {.size = 24, .laidOut = true});
  canvas.WriteRight(kWidth - 20, 22, std::to_string(row * 37) + "分", {.size = 20});
}

}  // namespace

int main() {
  benchmarks::OpenPanel();
  WindowRecord page;
  page.rcWindow = {0, 80, 1280, 610};
  std::vector<double> paintings(9);
  for (double& seconds : paintings) {
    // Filling is timed with the drawing, as a page that opens has to do both.
    seconds = benchmarks::SecondsOf([&] {
      list.Fill(kRows, DrawRow);
      list.Draw(BeginFlatPage(page));
      ShowFlatPage(page);
    });
  }
  bool good =
      benchmarks::Report("a flat page with 1,000 rows is painted", 1, benchmarks::Median(paintings), 0.03);
  good &= benchmarks::Report("a frame of a drag by the pixel", 1,
                             benchmarks::SecondsOf([] {
                               list.PenDown(GetTickCount(), 600, 500);
                               // The pen goes from 460 up to -7500, far out of the pane. These
                               // 8,000 pixels are little against the 67,000 of all rows, so the
                               // list does not reach its end and every frame has something to
                               // move.
                               for (int frame = 1; frame <= kFrames; ++frame)
                                 list.PenMove(GetTickCount(), 500 - 40 * frame);
                             }) / kFrames,
                             0.016);
  benchmarks::End(good);
}
