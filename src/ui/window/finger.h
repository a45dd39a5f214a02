// A finger on a list: where it went down, which way and how fast it goes, and whether it rests or drags. What
// becomes of that is the list's business.
//
//   finger.Press(tick, {x, y});
//   switch (finger.Move(tick, {x, y}, 14)) {
//     case Finger::kBeginsDrag: ...
//     case Finger::kDrags: ScrollBy(-finger.Step().y);
//   }
//   const Finger lifted = finger.Lift({x, y});  // released
#pragma once

#include <cstdint>

#include "device/krrect.h"

namespace ktv {

class Finger {
 public:
  // kIsLate: the box is busy, and newer moves wait. Their last one counts for all of them.
  enum Does { kRests, kBeginsDrag, kDrags, kIsLate };

  void Press(uint32_t tick, KRPoint at);
  Does Move(uint32_t tick, KRPoint at, int still);  // it rests as long as it stays within so many pixels
  Finger Lift(KRPoint at);  // as it was. One that a message or a gesture has taken throws nothing: no speed

  bool IsDown() const { return isDown_; }
  bool Drags() const { return drags_; }
  KRPoint Pressed() const { return pressed_; }
  uint32_t Since() const { return since_; }
  KRPoint Way() const { return {last_.x - pressed_.x, last_.y - pressed_.y}; }  // since it went down
  KRPoint Step() const { return step_; }  // since the last move that counted
  // Of the last moves, in their direction. A finger that stands still before it lifts slows down, but does
  // not turn. 0: it has never left its place that way.
  KRPoint Speed() const { return Meant(speed_); }
  KRPoint LastMove() const { return Meant(lastMove_); }  // the speed without those before

 private:
  KRPoint Meant(KRPoint speed) const { return {goesAcross_ ? speed.x : 0, goesUpright_ ? speed.y : 0}; }

  KRPoint pressed_{}, last_{}, counted_{}, step_{}, speed_{}, lastMove_{};
  uint32_t since_ = 0;
  bool isDown_ = false, drags_ = false, goesAcross_ = false, goesUpright_ = false;
};

// The place of a release that never came: a message or a gesture has taken the finger.
constexpr bool IsTaken(KRPoint released) { return released.x < 0 || released.y < 0; }

}  // namespace ktv
