// A tap means what stood under the finger when it began, and a double tap is one tap.
//
// Touches wait their turn, and the window that is there by then gets them. Who grows impatient would so tap
// on what he does not know yet, and the second half of a double tap would do again, or undo, what the first
// has done. Such touches do nothing. What a button stands for and whether each tap on it counts is said by
// its window (WindowSlots::RecordOf and Counts).
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "device/krrect.h"

namespace ktv {

// What a tap at a place would do.
struct TapMeaning {
  std::array<uint32_t, 8> windows{};  // that are open
  uint32_t button = 0;
  uint64_t record = 0;     // that the button stands for
  bool isCovered = false;  // by the room's video or the lock
  bool operator==(const TapMeaning&) const = default;
};
struct UnderFinger {
  TapMeaning meaning;
  int64_t since = 0;    // MonotonicMs(): when that came to stand there; 0: it always does
  bool counts = false;  // each tap on it, however quick
};

// Stands before all routing. Ticks are those that the touches carry: when they began and ended, however late
// they are handled.
class TouchFilter {
 public:
  explicit TouchFilter(UnderFinger (*at)(KRPoint)) : at_(at) {}

  // A panel may report a finger that rests as one that comes down. It has pressed already, and what lies
  // there by now may be another thing.
  bool Rests(KRPoint at) const { return state_ != kUp && at.x == now_.place.x && at.y == now_.place.y; }
  bool Begins(uint32_t tick, KRPoint at);  // false: the touch does nothing, nor does what follows of it
  void HasPressed();                       // the windows have got it
  bool Passes() const { return state_ == kPasses || state_ == kUp; }  // the start of one may have been lost
  bool Counts() const { return now_.counts; }                         // each tap there
  // The second half of a double tap that goes on as a drag: where and when it began. It passes from now on.
  struct Start {
    uint32_t tick;
    KRPoint place;
  };
  std::optional<Start> BeginsDrag(KRPoint at, int still);
  // Where it ends for the windows: nowhere if others have come under the resting finger, or if what has
  // passed only as a drag ends as a tap. Nothing: it did not pass.
  std::optional<KRPoint> Ends(uint32_t tick, KRPoint at);
  void HasActed(uint32_t tick);  // the command of the touch that ended last

 private:
  enum State { kUp, kPasses, kMayDrag, kDropped };
  struct Touch {
    KRPoint place{};
    uint32_t tick = 0;  // when it began, and as a moment:
    int64_t began = 0;
    TapMeaning meaning, pressed;      // as it came down, and once the windows had it
    int64_t released = 0, acted = 0;  // the last tap there, and the last that did something
    bool isTap = false, isSecondHalf = false, counts = false, onlyDrags = false;
  };
  bool IsSecondHalf(const Touch& last, const Touch& now) const;
  State StateOf(const Touch& now, const UnderFinger& under) const;

  UnderFinger (*at_)(KRPoint);
  Touch now_;
  std::array<Touch, 2> last_;  // at two places, the later one first: two guests may tap in turn
  State state_ = kUp;
};

}  // namespace ktv
