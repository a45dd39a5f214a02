#include "ui/window/touches.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <utility>

#include "device/clock.h"
#include "widget/messages.h"

namespace ktv {

namespace {

std::atomic<uint32_t> changes, unseenUntil;
std::atomic<Deed> done{Deed::kOther};

bool IsNear(KRPoint a, KRPoint b) {
  constexpr int kSamePlace = 40;
  return std::abs(a.x - b.x) < kSamePlace && std::abs(a.y - b.y) < kSamePlace;
}

}  // namespace

bool IsBefore(uint32_t tick, uint32_t end) {
  constexpr uint32_t kLongestWait = 60000;
  return end - tick < kLongestWait;
}

void NobodyHasSeenThisYet() {
  ++changes;
  unseenUntil = GetTickCount();
}

void NobodyHasSeenALatePage() {
  constexpr uint32_t kLateMs = 1000;
  if (KM_BusyTime() > kLateMs) NobodyHasSeenThisYet();
}

void ThatWasChosen() { done = Deed::kChoice; }
void ThatWasSwitched() { done = Deed::kSwitch; }

bool TouchFilter::MeansTheSame(const Touch& touch, KRPoint at) const {
  if (touch.deed == Deed::kChoice) return false;
  if (touch.deed == Deed::kSwitch && meaningAt_(at).button == touch.meaning.button) return false;
  return changes == touch.changes && meaningAt_(touch.place) == touch.meaning;
}

bool TouchFilter::IsMeant(uint32_t tick, KRPoint at) const {
  constexpr uint32_t kDoubleTapMs = 300;
  if (IsBefore(tick, unseenUntil)) return false;
  return std::ranges::all_of(last_, [&](const Touch& last) {
    const bool isSecond = last.isTap && IsNear(at, last.place) &&
                          (IsBefore(tick, last.acted) || tick - last.released < kDoubleTapMs);
    return !isSecond || MeansTheSame(last, at);
  });
}

bool TouchFilter::Begins(uint32_t tick, KRPoint at, uint32_t shownAt) {
  isDown_ = true;
  isDropped_ = (shownAt && IsBefore(tick, shownAt)) || !IsMeant(tick, at);
  now_ = {.place = at, .meaning = meaningAt_(at), .changes = changes};
  return Passes();
}

bool TouchFilter::Ends(uint32_t tick, KRPoint at) {
  const bool passes = Passes(), isTap = isDown_ && IsNear(at, now_.place);
  done = Deed::kOther;  // by a key, a phone or a card: that was no tap's
  if (!IsNear(now_.place, last_[0].place)) {
    std::swap(last_[0], last_[1]);
    // The guest has gone on, and had seen what it did: who comes back to it means it.
    if (!IsBefore(tick, last_[1].acted)) last_[1].deed = Deed::kOther;
  }
  Touch& last = last_[0];
  if (passes) last = now_;
  last.place = now_.place;  // who hammers on has still seen only what the first one meant
  last.isTap = isTap;
  last.released = tick;
  if (passes) last.acted = tick;
  isDown_ = isDropped_ = false;
  return passes;
}

void TouchFilter::HasActed(uint32_t tick) {
  last_[0].acted = tick;
  last_[0].deed = done.exchange(Deed::kOther);
}

}  // namespace ktv
