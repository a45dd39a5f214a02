// How the star page moves sideways: its home, and right of that a card for each star.
#pragma once

#include <functional>

#include "device/krrect.h"

namespace ktv::star_slap {

constexpr int kCardWidth = 240, kCardHeight = 420;

class Strip {
 public:
  enum Motion { kSnap, kDrag, kFling };
  using Frame = std::function<void()>;

  // Where the skin has the start button, and the button that leads to the stars.
  explicit Strip(int stars = 0, int startX = 0, int toStarsX = 0)
      : stars_(stars), startX_(startX), toStarsX_(toStarsX) {}

  int shift() const { return shift_; }
  KRPoint CardAt(int star) const;  // its corner on the screen
  bool IsHome() const;             // no card is seen
  bool ShowsOnlyCards() const;

  bool Move(int step, Motion motion);  // false: refused, at one of its bounds
  int CutDrag(int step) const;

  // Each shows every step by `frame`, and ends at one that is refused.
  void GoHome(const Frame& frame, int pace = 50);
  void GoToStars(const Frame& frame, int pace = 50);
  void Snap(bool wasDraggedRight, const Frame& frame);

 private:
  int LastEdge() const { return CardAt(stars_ - 1).x + kCardWidth; }
  int RightBound() const;
  void SlideBy(int distance, int pace, const Frame& frame);

  int stars_, startX_, toStarsX_;
  int shift_ = 0;
};

}  // namespace ktv::star_slap
