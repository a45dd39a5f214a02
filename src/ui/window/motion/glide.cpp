/*
 * Turns a release speed into shrinking pixel steps and applies them to a ring strip. FlingSteps
 * supplies the steps, RunFling hands them to a lambda, and MoveRingStrip moves the strip's three
 * shared words together before turning or loading objects. FlingToPage first plans its frames
 * backwards from the page border, so that the steps end exactly there.
 */
#include "ui/window/motion/glide.h"

#include <unistd.h>

#include <algorithm>
#include <cstdlib>

namespace ktv {

void GlidePause(int microseconds) {
  // A negative value cast to the unsigned useconds_t would become a very long sleep.
  if (microseconds > 0) usleep(useconds_t(microseconds));
}

FlingSteps::FlingSteps(int speed, int cap, First first)
    : speed_(std::clamp(speed, 0, cap)), n_(speed_), next_(speed_), halve_(first == kHalfFirst) {
  if (first == kWithoutFirst) --next_;
}

int FlingSteps::Next() {
  if (next_ <= 0) return 0;  // a speed of 0 as well
  n_ = next_--;
  // Widened because n_ * n_ can overflow an int when no cap is set. Speed 38 gives 19 (38 halved),
  // 36, 34 and so on; at n = 6, 36 / 38 rounds to 0, which already ends the fling.
  int step = int(int64_t(n_) * n_ / speed_);
  return n_ == speed_ && halve_ ? step / 2 : step;
}

// The part of `word` that lies inside one object or span; true when a border was passed. A strip that
// comes back from further beyond its end than an object is wide passes none.
static bool Fold(SharedInt& word, int width, int direction) {
  if ((direction == kTowardsStart ? -word : +word) < width) return false;
  // Takes off one width at most, so a step must not be longer than an object or span. With width
  // 200, -205 becomes -5.
  word += word < 0 ? width : -width;
  return true;
}

static void MoveWords(const RingStrip& strip, int by) {
  strip.offset += by;
  strip.inObject += by;
  strip.inSpan += by;
}

bool MoveRingStrip(const RingStrip& strip, int direction, int step) {
  if (direction == kTowardsStart && strip.offset - step < -strip.overscroll && strip.onFirstPage()) {
    strip.offset = strip.inObject = strip.inSpan = -strip.overscroll;
    return false;
  }
  if (direction == kTowardsEnd && strip.offset + step > strip.maxOffset && strip.onLastPage()) {
    // With maxOffset 1000, overscroll 100 and offset 1080, room is 20: a step of 30 moves 20 and
    // ends the fling.
    int room = strip.maxOffset + strip.overscroll - strip.offset;
    MoveWords(strip, std::min(step, room));
    return step < room;
  }
  MoveWords(strip, direction == kTowardsStart ? -step : step);
  if (Fold(strip.inObject, strip.objectWidth, direction)) strip.turn(direction);
  if (Fold(strip.inSpan, strip.spanWidth, direction)) strip.load(direction);
  return true;
}

void FlingRingStrip(const RingStrip& strip, int direction, int speed, const FlingRules& rules) {
  if (!gpCurClientView || (direction != kTowardsStart && direction != kTowardsEnd)) return;
  FlingEnd end = RunFling(speed, rules, [&](int step) {
    bool goesOn = MoveRingStrip(strip, direction, step);
    if (goesOn) gpCurClientView->Show(nullptr, 0);
    return goesOn;
  });
  if (end == FlingEnd::kTouched) return;
  // At rest, or stopped by an end: nobody leaves the strip beyond its pages.
  if (strip.offset < 0 && strip.onFirstPage())
    gpCurClientView->Show(nullptr, 19);
  else if (strip.offset > strip.maxOffset && strip.onLastPage())
    gpCurClientView->Show(nullptr, 18);
  else
    gpCurClientView->Show(nullptr, 0);
  // A touch during the last Show may have changed the gate; its value must not be overwritten.
  if (GlideMayGoOn()) nPauseDrawThread = 0;
}

// What a fling with that many frames covers.
static int WayOfFling(int frames) {
  int way = 0;
  for (int n = 1; n < frames; ++n) way += n * n / frames;
  return way;
}

PageFling PlanPageFling(int direction, int speed, int inPage, int width) {
  constexpr int kFastest = 60, kMostFrames = 99;
  const int pulled = std::abs(inPage);
  const bool returns = direction == kTowardsStart ? inPage > 0 : inPage < 0;
  const int target = returns ? 0 : width * (WayOfFling(std::clamp(speed, 0, kFastest)) / width + 1);
  const int way = returns ? pulled : target - pulled;
  // Finds the longest fling that fits the way; the remainder becomes a jump at the start. For
  // speed 4, width 10 and inPage 0, the target is 10; six frames cover 7, so the fling starts at
  // 3.
  int frames = 0;
  while (frames < kMostFrames && WayOfFling(frames + 1) <= way) ++frames;
  const int start = target - WayOfFling(frames);
  return {frames, direction == kTowardsStart ? -start : start};
}

void FlingToPage(const RingStrip& strip, int direction, int speed) {
  if (!gpCurClientView || (direction != kTowardsStart && direction != kTowardsEnd)) return;
  const PageFling plan = PlanPageFling(direction, speed, strip.inObject, strip.objectWidth);
  // Shifts offset and inSpan by the same amount, so the three words stay in step.
  MoveWords(strip, plan.start - strip.inObject);
  FlingEnd end = RunFling(plan.frames, {.first = FlingSteps::kWithoutFirst}, [&](int step) {
    const bool goesOn = MoveRingStrip(strip, direction, step);
    gpCurClientView->Show(nullptr, 0);
    return goesOn;
  });
  if (end != FlingEnd::kTouched) nPauseDrawThread = 0;
}

}  // namespace ktv
