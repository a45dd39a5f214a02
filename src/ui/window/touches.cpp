#include "ui/window/touches.h"

#include <cstdlib>
#include <utility>

#include "device/clock.h"

namespace ktv {

namespace {

bool IsNear(KRPoint a, KRPoint b, int distance = 40) {
  return std::abs(a.x - b.x) < distance && std::abs(a.y - b.y) < distance;
}

constexpr KRPoint kTaken = {-1, -1};  // ends without a tap

}  // namespace

// Also whatever is tapped there before the box has carried out the first half, or before what has come there
// can have been seen. Who hammers on is heard now and then.
bool TouchFilter::IsSecondHalf(const Touch& last, const Touch& now) const {
  constexpr int kDoubleTapMs = 300, kSeenMs = 400, kLongestMs = 1500;
  if (!last.isTap || !IsNear(now.place, last.place)) return false;
  const UnderFinger there = at_(last.place);
  TapMeaning before = last.meaning;
  if (!there.since) before.windows = there.meaning.windows;  // a bar's key is where it was, whatever has opened
  const int sinceActedMs = there.meaning == before ? kDoubleTapMs : kSeenMs;
  return (now.began - last.released < kDoubleTapMs || now.began - last.acted < sinceActedMs) &&
         now.began - last.acted < kLongestMs;
}

TouchFilter::State TouchFilter::StateOf(const Touch& now, const UnderFinger& under) const {
  if (now.began <= under.since) return kDropped;
  for (const Touch& last : last_) {
    if (!IsSecondHalf(last, now)) continue;
    if (at_(last.place).meaning != last.meaning)
      return kDropped;  // what it has brought there is not seen yet
    const bool hasGoneOn = &last != &last_[0] && now.began > last.acted;
    if (now.meaning == last.meaning && !under.counts && !hasGoneOn) return kMayDrag;
  }
  return kPasses;
}

bool TouchFilter::Begins(uint32_t tick, KRPoint at) {
  const UnderFinger under = at_(at);
  now_ = {
      .place = at, .tick = tick, .began = MomentOf(tick), .meaning = under.meaning, .pressed = under.meaning};
  now_.counts = under.counts;
  for (const Touch& last : last_) now_.isSecondHalf |= IsSecondHalf(last, now_);
  state_ = StateOf(now_, under);
  return Passes();
}

void TouchFilter::HasPressed() { now_.pressed = at_(now_.place).meaning; }

std::optional<TouchFilter::Start> TouchFilter::BeginsDrag(KRPoint at, int still) {
  if (state_ != kMayDrag || IsNear(at, now_.place, still)) return {};
  state_ = kPasses;
  now_.onlyDrags = true;
  return Start{now_.tick, now_.place};
}

std::optional<KRPoint> TouchFilter::Ends(uint32_t tick, KRPoint at) {
  constexpr uint32_t kNothing = ~0u;
  const State state = std::exchange(state_, kUp);
  if (state == kUp) return at;
  const int64_t ended = MomentOf(tick);
  const bool isTap = IsNear(at, now_.place), passes = state == kPasses;
  if (!IsNear(now_.place, last_[0].place)) std::swap(last_[0], last_[1]);
  Touch& last = last_[0];
  if (passes || !now_.isSecondHalf) {  // who hammers on has still seen only what the first one meant
    last = now_;
    last.acted = ended;
    if (!passes) last.meaning.button = kNothing;  // nor has he seen what lies there
  }
  last.isTap = isTap;
  last.released = ended;
  if (!passes) return {};
  const TapMeaning there = at_(now_.place).meaning;
  const bool isOther = there.windows == now_.pressed.windows && there.record != now_.pressed.record;
  return isTap && (isOther || now_.onlyDrags) ? kTaken : at;
}

void TouchFilter::HasActed(uint32_t tick) { last_[0].acted = MomentOf(tick); }

}  // namespace ktv
