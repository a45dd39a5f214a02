#include "ui/window/touches.h"

#include <atomic>
#include <cstdlib>

#include "device/clock.h"

namespace ktv {

namespace {

std::atomic<uint32_t> changes, unseenUntil;

bool IsNear(KRPoint a, KRPoint b) {
  constexpr int kSamePlace = 40;
  return std::abs(a.x - b.x) < kSamePlace && std::abs(a.y - b.y) < kSamePlace;
}

// The clock starts anew every seven weeks: what lies long behind is no "before".
bool IsBefore(uint32_t tick, uint32_t end) {
  constexpr uint32_t kLongestWait = 60000;
  return end - tick < kLongestWait;
}

}  // namespace

void RowsHaveMoved() { ++changes; }

void NobodyHasSeenThisYet() {
  ++changes;
  unseenUntil = GetTickCount();
}

bool TouchFilter::IsMeant(uint32_t tick, KRPoint at) const {
  constexpr uint32_t kDoubleTapMs = 300;
  if (IsBefore(tick, unseenUntil)) return false;
  const bool isSecond = last_.isTap && IsNear(at, last_.place) &&
                        (IsBefore(tick, last_.acted) || tick - last_.released < kDoubleTapMs);
  return !isSecond || (changes == last_.changes && meaningAt_(last_.place) == last_.meaning);
}

bool TouchFilter::Begins(uint32_t tick, KRPoint at) {
  if (isDown_ && IsNear(at, now_.place)) return Passes();
  isDown_ = true;
  isDropped_ = !IsMeant(tick, at);
  now_ = {.place = at, .meaning = meaningAt_(at), .changes = changes};
  return Passes();
}

bool TouchFilter::Ends(uint32_t tick, KRPoint at) {
  const bool passes = Passes(), isTap = isDown_ && IsNear(at, now_.place);
  if (passes) last_ = now_;
  last_.place = now_.place;  // who hammers on has still seen only what the first one meant
  last_.isTap = isTap;
  last_.released = tick;
  if (passes) last_.acted = tick;
  isDown_ = isDropped_ = false;
  return passes;
}

}  // namespace ktv
