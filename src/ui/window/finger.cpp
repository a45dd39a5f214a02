/*
 * Follows one finger from press to lift: Press starts afresh, Move updates place and speed and
 * decides between resting and dragging, and Lift hands back the finished record and empties this
 * one.
 */
#include "ui/window/finger.h"

#include <cstdlib>
#include <utility>

#include "device/clock.h"
#include "widget/messages.h"

namespace ktv {

namespace {

// Halves the old speed and adds the new step, whose sign wins: 10, then a step of -6, gives -11.
// Without a step 10 fades to 5, 2 and 1 but not to 0, so the direction stays.
int SpeedAfter(int before, int step) {
  if (step == 0) return std::abs(before) > 1 ? before / 2 : before;
  const int speed = std::abs(step) + std::abs(before) / 2;
  return step < 0 ? -speed : speed;
}

// A slip sideways does not end a throw, but a finger that rests does.
int LastMoveAfter(int before, int step) { return step ? step : before / 2; }

}  // namespace

void Finger::Press(uint32_t tick, KRPoint at) {
  *this = {};
  pressed_ = last_ = counted_ = at;
  since_ = tick;
  isDown_ = true;
}

Finger::Does Finger::Move(uint32_t tick, KRPoint at, int still) {
  constexpr uint32_t kLateMs = 80;
  speed_ = {SpeedAfter(speed_.x, at.x - last_.x), SpeedAfter(speed_.y, at.y - last_.y)};
  lastMove_ = {LastMoveAfter(lastMove_.x, at.x - last_.x), LastMoveAfter(lastMove_.y, at.y - last_.y)};
  last_ = at;
  step_ = {};
  const bool rests = !drags_ && std::abs(Way().x) <= still && std::abs(Way().y) <= still;
  const bool isLate = GetTickCount() - tick > kLateMs && (drags_ || tick - since_ > kLateMs);
  if (!rests && isLate && KM_MoveIsWaiting()) return kIsLate;
  // A late move returns before this, so the next step that counts covers its distance too.
  step_ = {at.x - counted_.x, at.y - counted_.y};
  counted_ = at;
  goesAcross_ |= std::abs(Way().x) > still;
  goesUpright_ |= std::abs(Way().y) > still;
  if (drags_) return kDrags;
  drags_ = goesAcross_ || goesUpright_;
  return drags_ ? kBeginsDrag : kRests;
}

Finger Finger::Lift(KRPoint at) {
  Finger lifted = std::exchange(*this, {});
  if (IsTaken(at)) lifted.step_ = lifted.speed_ = lifted.lastMove_ = {};
  return lifted;
}

}  // namespace ktv
