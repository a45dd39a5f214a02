/*
 * Moves a strip's offset frame by frame after the pen has let go, in four manners that differ in
 * what happens at the ends. FlingPage receives the direction and speed and passes them to the
 * page's own Fling or to its column band. The free flings give RunFling a function that applies
 * one step, shows the page and returns false to stop. Where a strip may go beyond an end, the way
 * back is left to Show with a spring code.
 */
#include "ui/lists/strip_flings.h"

#include <algorithm>
#include <climits>

#include "ktv/template.h"
#include "ui/lists/column_band.h"
#include "ui/window/motion/glide.h"

namespace ktv {

namespace {

void Show(int code = 0) { gpCurClientView->Show(nullptr, code); }
int Signed(int direction, int step) { return direction == kTowardsStart ? -step : step; }

// True: the strip has met an end, and stands there.
bool StopAtEnds(const Strip& strip) {
  const int at = strip.offset;
  if (at > 0 && at < strip.end) return false;
  // A strip shorter than the page can have an end below 0; it then stands at 0, and clamp keeps a
  // valid range.
  strip.offset = std::clamp<int>(at, 0, std::max<int>(strip.end, 0));
  return true;
}

// Always to its end: a touch must not leave the strip between two pages.
void TurnPage(const Strip& strip, int direction, int way) {
  constexpr int kFrames = 15;
  const int start = strip.offset;
  const float step = float(way) / kFrames;
  for (int frame = 1; frame <= kFrames; ++frame) {
    // The other frames drop the fraction, so the last one sets the target itself: from 0, a way of
    // 100 moves 6 a frame to 84, then to 100.
    strip.offset = frame == kFrames ? start + Signed(direction, way)
                                    : int(float(strip.offset) + (direction == kTowardsStart ? -step : step));
    if (strip.offset < 0) return Show(kShowSpringStart);
    if (strip.offset > strip.end) return Show(kShowSpringEnd);
    Show();
  }
}

}  // namespace

void FlingFirstPage(const Strip& strip, int direction, int speed) {
  if (gnMainPageMoveStat == 0) return TurnPage(strip, direction, std::max(speed, 0));
  if (gnMainPageMoveStat != 1) return;
  RunFling(std::abs(speed), {.cap = 60, .first = FlingSteps::kWithoutFirst}, [&](int step) {
    strip.offset += Signed(direction, step);
    // A step beyond an end is put back on it and stops the fling without a frame; the Show after
    // RunFling draws that position.
    if (strip.offset < 0 || strip.offset > strip.end) return !StopAtEnds(strip);
    Show();
    return true;
  });
  Show();
}

void FlingThemes(const Strip& strip, int direction, int speed) {
  const FlingRules rules = {.cap = direction == kTowardsStart ? 60 : INT_MAX, .pause = 100};
  RunFling(speed, rules, [&](int step) {
    strip.offset += Signed(direction, step);
    const bool isAtEnd = StopAtEnds(strip);
    Show();
    return !isAtEnd;
  });
}

void FlingAndSpringBack(const Strip& strip, int direction, int speed) {
  bool isSecondFrame = true;
  RunFling(speed, {.framesPerStep = 2}, [&](int step) {
    strip.offset =
        std::clamp<int>(strip.offset + Signed(direction, step), -kOverscroll, strip.end + kOverscroll);
    Show();
    // Two frames belong to a step. The flag starts as true and flips here, so the first frame of a
    // pair goes on and the spring waits for the second.
    isSecondFrame = !isSecondFrame;
    const bool isBeyond = direction == kTowardsStart ? strip.offset < 0 : strip.offset > strip.end;
    if (!isSecondFrame || !isBeyond) return true;
    Show(direction == kTowardsStart ? kShowSpringStart : kShowSpringEnd);
    return false;
  });
}

void FlingColumns(const Strip& strip, int direction, int speed) {
  const FlingRules rules = {.cap = 60, .untilTouch = direction == kTowardsStart};
  RunFling(speed, rules, [&](int step) {
    const int next = strip.offset + Signed(direction, step);
    const bool hasRoom = direction == kTowardsStart ? next >= -kOverscroll || gpCurClientView->lCurObject != 0
                                                    : next <= strip.end + kOverscroll;
    // A step without room is dropped, but the fling goes on. Towards the start, room lasts as long
    // as lCurObject is not 0, whatever the offset.
    if (hasRoom) {
      strip.offset = next;
      if (strip.turn) strip.turn();
      Show();
    }
    // The offset is tested after turn has run. Towards the end the steps run out first, and the
    // spring follows below.
    if (direction == kTowardsEnd || strip.offset >= 0) return true;
    Show(kShowSpringStart);
    return false;
  });
  if (direction == kTowardsEnd && strip.offset > strip.end) Show(kShowSpringEnd);
}

void FlingPage(intptr_t direction, intptr_t speed) {
  WindowRecord* page = gpCurClientView;
  if (!page || (direction != kTowardsStart && direction != kTowardsEnd)) return;
  page->on.Fling ? page->on.Fling(*page, int(direction), int(speed)) : FlingBandOfPage(direction, speed);
}

}  // namespace ktv
