#include "ui/services/star_slap/strip.h"

#include <algorithm>
#include <cstdlib>

namespace ktv::star_slap {

namespace {

constexpr int kScreenWidth = 1280, kFirstCard = 1300, kCardPitch = 250, kCardTop = 150;
constexpr int kStartAtHome = 41, kStartAtMost = 300;  // x of the start button
constexpr int kFirstCardAtRest = 15, kLastEdgeAtRest = 1265;
constexpr int kSlow = 20, kLeastDrag = 8, kCardsOnScreen = 5;

}  // namespace

KRPoint Strip::CardAt(int star) const { return {kFirstCard + kCardPitch * star + shift_, kCardTop}; }
bool Strip::IsHome() const { return CardAt(0).x > kScreenWidth; }
bool Strip::ShowsOnlyCards() const { return CardAt(0).x < kFirstCardAtRest; }

int Strip::RightBound() const {
  return stars_ > kCardsOnScreen ? 1000 : CardAt(stars_ - 1).x - shift_ - 1330;
}

int Strip::CutDrag(int step) const { return std::min(step, kStartAtMost - startX_ - shift_); }

bool Strip::Move(int step, Motion motion) {
  if (stars_ == 0 || step > CutDrag(step) || (motion == kDrag && std::abs(step) < kLeastDrag)) return false;
  const bool isBounded = motion == kDrag || (motion == kSnap && stars_ >= kCardsOnScreen);
  if (isBounded && LastEdge() + step < RightBound() + 50) return false;
  if (motion == kFling && (LastEdge() + step < kLastEdgeAtRest || CardAt(0).x + step > kFirstCardAtRest))
    return false;
  shift_ += step;
  return true;
}

void Strip::SlideBy(int distance, int pace, const Frame& frame) {
  while (const int step = std::clamp(distance, -pace, pace)) {
    if (!Move(step, kSnap)) return;
    distance -= step;
    frame();
  }
}

void Strip::GoHome(const Frame& frame, int pace) { SlideBy(kStartAtHome - startX_ - shift_, pace, frame); }
void Strip::GoToStars(const Frame& frame, int pace) { SlideBy(kFirstCardAtRest - CardAt(0).x, pace, frame); }

void Strip::Snap(bool wasDraggedRight, const Frame& frame) {
  const int seam = toStarsX_ + shift_ + 65;  // between home and cards
  if (seam > kScreenWidth) {
    GoHome(frame, kSlow);
  } else if (wasDraggedRight) {
    if (seam > 100) return GoHome(frame);
    if (CardAt(0).x > kFirstCardAtRest) GoToStars(frame, kSlow);
  } else if (seam > 0) {
    seam > 1000 ? GoHome(frame, kSlow) : GoToStars(frame);
  } else if (LastEdge() > RightBound()) {
    SlideBy(std::max(std::min(kLastEdgeAtRest - LastEdge(), kFirstCardAtRest - CardAt(0).x), 0), kSlow,
            frame);
  }
}

}  // namespace ktv::star_slap
