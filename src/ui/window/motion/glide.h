// How a strip, a page or a list goes on moving after the pen has let go, and how it comes back from beyond
// its end. Each runs its frames on the calling thread; a touch closes the gate nPauseDrawThread and so ends
// it.
#pragma once

#include <climits>
#include <cstdint>
#include <functional>

#include "ui/window/window.h"

namespace ktv {

// The direction word of the draw messages.
enum GlideDirection : int {
  kTowardsStart = 1,  // the pen moved right, offsets fall
  kTowardsEnd = 2     // it moved left, offsets rise
};

constexpr int kOverscroll = 100;  // pixels that a strip can be pulled beyond its ends

inline bool GlideMayGoOn() { return nPauseDrawThread == 1; }
void GlidePause(int microseconds);

// ---- A fling that slows down

// Its steps in pixels: n * n / speed, with n counting down from the speed.
class FlingSteps {
 public:
  enum First { kHalfFirst, kWithoutFirst };  // what becomes of the step at full speed
  explicit FlingSteps(int speed, int cap = INT_MAX, First first = kHalfFirst);
  int Next();                                   // 0: at rest
  int Slowness() const { return speed_ - n_; }  // 0 for the step at full speed
  bool InLastQuarter() const { return speed_ / 4 >= n_; }

 private:
  int speed_, n_, next_;
  bool halve_;
};

struct FlingRules {
  int cap = INT_MAX;  // greater speeds count as this one
  FlingSteps::First first = FlingSteps::kHalfFirst;
  int framesPerStep = 1;
  bool longTail = false;   // up to five frames more for each of the slow steps at its end
  bool untilTouch = true;  // some strips run on under the finger
  int pause = 0;           // microseconds after each frame
};

enum class FlingEnd { kAtRest, kTouched, kByFrame };

// frame(step) moves the strip by `step` pixels and shows it; false ends the fling.
template <typename Frame>
FlingEnd RunFling(int speed, const FlingRules& rules, Frame frame) {
  FlingSteps steps(speed, rules.cap, rules.first);
  while (int step = steps.Next()) {
    int frames = rules.framesPerStep;
    if (rules.longTail && steps.InLastQuarter()) frames += steps.Slowness() < 4 ? steps.Slowness() + 1 : 5;
    for (; frames > 0; --frames) {
      if (rules.untilTouch && !GlideMayGoOn()) return FlingEnd::kTouched;
      if (!frame(step)) return FlingEnd::kByFrame;
      if (rules.pause) GlidePause(rules.pause);
    }
  }
  return FlingEnd::kAtRest;
}

// ---- Back from beyond an end

// The steps add up to `distance`, which may be negative: fast at first, then slower. frame(step) moves and
// shows the strip.
template <typename Frame>
void SpringBack(int distance, Frame frame, int frames = 10, int pauseMs = 1) {
  int left = distance;
  for (int n = frames; n > 0; --n) {
    int step = n == 1 ? left : int(double(distance) / (frames * frames) * (2 * n - 1));
    left -= step;
    if (n < frames) GlidePause((frames - n) * pauseMs * 1000);
    frame(step);
  }
}

// ---- Long strips of few objects

// A strip with more pages than objects: whenever one object's width has passed, the objects on one side take
// their places on the other (the ring turns), and now and then a loader paints what comes next.
struct RingStrip {
  SharedInt& offset;           // scrolled by; 0: the first page at rest
  const SharedInt& maxOffset;  // the last page at rest
  SharedInt& inObject;         // the part of it inside one object
  SharedInt& inSpan;           // the part since the last call of a loader
  int objectWidth, spanWidth;
  std::function<bool()> onFirstPage;  // the strip can be pulled beyond its start
  std::function<bool()> onLastPage;   // and beyond its end
  std::function<void(int direction)> turn;
  std::function<void(int direction)> load;  // the objects that come into reach
  int overscroll = kOverscroll;
};

// Moves the strip by `step` pixels without showing it. False: it has met the end of its overscroll, where it
// stands now.
bool MoveRingStrip(const RingStrip& strip, int direction, int step);

// Flings the current page's strip. Its Show gets 0 for each frame, 18 or 19 to spring back. The gate is
// closed at the end.
constexpr FlingRules kColumnsFling = {.cap = 38};
constexpr FlingRules kCardsFling = {.cap = 38, .framesPerStep = 2, .longTail = true};  // twice as far
void FlingRingStrip(const RingStrip& strip, int direction, int speed,
                    const FlingRules& rules = kColumnsFling);

// A fling that comes to rest on a page: a page or two further, or back on the one from which the strip was
// pulled the other way. The pages are as wide as the strip's objects.
struct PageFling {
  int frames = 0;  // the first step has this speed
  int start = 0;   // where inside the page it begins, some pixels from where the pen let go
};
PageFling PlanPageFling(int direction, int speed, int inPage, int width);
void FlingToPage(const RingStrip& strip, int direction, int speed);

}  // namespace ktv
