// A tap means what the guest has seen.
//
// Touches wait their turn, and the window that is there by then gets them. The second half of a double tap
// would so run whatever the first half has brought under the finger, and a guest who grows impatient would
// tap on pages that he does not know yet. Such touches do nothing.
#pragma once

#include <array>
#include <cstdint>

#include "device/krrect.h"

namespace ktv {

// Of two ticks. What lies long behind is no "before": the clock starts anew every seven weeks.
bool IsBefore(uint32_t tick, uint32_t end);

// What a tap at a place would do.
struct TapMeaning {
  std::array<uint32_t, 8> windows{};  // that are open
  uint32_t button = 0;
  int rows = 0;            // of the list there: when one goes, the next one comes up
  bool isCovered = false;  // by the room's video or the lock
  bool operator==(const TapMeaning&) const = default;
};

// The windows tell what ids and counts don't: a window or other rows have come up that no touch can mean
// which has begun by now. Any thread.
void NobodyHasSeenThisYet();
// For a page that comes up now: if it had to be waited for, who has tapped meanwhile, and be it elsewhere,
// knew only the old one.
void NobodyHasSeenALatePage();

enum class Deed { kOther, kChoice, kSwitch };

// The tap whose command runs has chosen what lay there, such as a suggested word, or has done what is done
// once. Its button and those beside it may stay and offer the next ones.
void ThatWasChosen();
// It has done what the same button would switch back, or do to what has come next. A neighbour may be meant,
// however close it lies.
void ThatWasSwitched();

// Stands before all routing. Ticks are those that the touches carry: when they began and ended, however late
// they are handled.
class TouchFilter {
 public:
  explicit TouchFilter(TapMeaning (*meaningAt)(KRPoint)) : meaningAt_(meaningAt) {}

  // A panel may report a finger that rests as one that comes down. It has pressed already, and what lies
  // there by now may be another thing.
  bool Rests(KRPoint at) const { return isDown_ && at.x == now_.place.x && at.y == now_.place.y; }
  // `shownAt`: when the window came up that is there now, 0 if it always is. False: the touch does nothing,
  // nor does what follows of it.
  bool Begins(uint32_t tick, KRPoint at, uint32_t shownAt = 0);
  bool Passes() const { return !isDropped_; }
  bool Ends(uint32_t tick, KRPoint at);
  void HasActed(uint32_t tick);  // the command of the touch that ended last

 private:
  struct Touch {
    KRPoint place{};
    TapMeaning meaning;
    uint32_t changes = 0;  // of what only windows know, until then
    uint32_t released = 0, acted = 0;
    bool isTap = false;
    Deed deed = Deed::kOther;
  };
  bool MeansTheSame(const Touch& touch, KRPoint at) const;
  bool IsMeant(uint32_t tick, KRPoint at) const;

  TapMeaning (*meaningAt_)(KRPoint);
  Touch now_;
  std::array<Touch, 2> last_;  // at two places, the later one first: two guests may tap in turn
  bool isDown_ = false, isDropped_ = false;
};

}  // namespace ktv
