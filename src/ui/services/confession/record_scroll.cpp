/*
 * Draws past confessions as a column of rows and moves it up from a worker. StartRecordScroll
 * hands over the texts and starts the worker, whose steps set first and step and then draw through
 * DrawRecordScroll, as the page's own repaint does. The worker is stopped before the texts change.
 */
#include "ui/services/confession/record_scroll.h"

#include <algorithm>

#include "device/worker.h"
#include "ui/lists/flat_page.h"
#include "ui/services/confession/pages.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/krdc.h"

namespace ktv {

namespace {

constexpr KRRect kWindow = {110, 132, 530, 327};
constexpr int kWidth = kWindow.right - kWindow.left, kHeight = kWindow.bottom - kWindow.top;
constexpr int kFirstTop = 18, kPitch = 36, kTextSize = 18, kRowsAtRest = 5;
// Seven steps of 6 make 42, one step more than the pitch of 36. The second row thus ends at 18 +
// 36 - 42 = 12, just where step 1 of the next round puts it as the first row: 18 - 6 = 12.
constexpr int kSteps = 7, kStep = 6, kStepMs = 25, kRestMs = 2500;

// With gDCMutex held.
struct {
  std::vector<std::string> texts;
  size_t first = 0;
  int step = 0;  // 0: it has not moved yet
} scroll;

Worker mover;

// False: not now.
bool ShowStep(size_t first, int step) {
  const TryWindows windows;
  if (!windows || MotionsStandStill()) return false;
  scroll.first = first;
  scroll.step = step;
  DrawRecordScroll(ghScrWithOutBGMemDC);
  ShowFlatArea(kWindow);
  return true;
}

void Move(Worker& self) {
  for (size_t first = 0;; ++first) {
    // A refused step adds 0 and is tried again after kStepMs.
    for (int step = 1; step <= kSteps; step += ShowStep(first, step)) {
      if (!self.Wait(kStepMs)) return;
    }
    if (!self.Wait(kRestMs)) return;
  }
}

}  // namespace

void StartRecordScroll(std::vector<std::string> texts) {
  StopRecordScroll();
  scroll.texts = std::move(texts);
  if (!scroll.texts.empty()) mover.Start("past confessions", Move);
}

void StopRecordScroll() {
  mover.Stop();
  scroll = {};
}

// While it moves, a sixth row comes in from below and the highlight is one row further down.
void DrawRecordScroll(HDC to) {
  if (scroll.texts.empty()) return;
  const MemoryDC sheet(CreateCompatibleDCEx(nullptr, kWidth, kHeight + kSteps * kStep));
  if (!sheet) return;
  Canvas canvas(sheet.get());
  const int rows = kRowsAtRest + (scroll.step > 0);
  for (int row = 0; row < rows; ++row) {
    const std::string& text = scroll.texts[(scroll.first + size_t(row)) % scroll.texts.size()];
    // Two bytes count as one character 18 wide: 20 bytes make 180 pixels and start at (420 - 180)
    // / 2 = 120, while 50 bytes make 450 and start at 0.
    canvas.Write(std::max(0, (kWidth - int(text.size()) / 2 * kTextSize) / 2), kFirstTop + row * kPitch, text,
                 {LanguageFont(1), kTextSize, row == rows / 2 ? 0xffff6ca3 : 0xffffffff}, kWidth);
  }
  KRBitBlt(to, kWindow.left, kWindow.top, kWidth, kHeight, sheet.get(), 0, scroll.step * kStep);
}

}  // namespace ktv
