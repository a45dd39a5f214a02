/*
 * Steps one round forward: Pass advances the round's own second when the given one has changed,
 * then renews what the TV and the panel show. Slap only queues a slap, which Attack later turns
 * into a hit and a thrown prop. During play ShowStar must come before MoveProps, because it
 * overwrites the whole TV scene, in which MoveProps then marks the props that have landed. The
 * pose chosen by MoveProps is therefore seen one pass later.
 */
#include "ui/services/star_slap/round.h"

#include <algorithm>
#include <utility>

namespace ktv::star_slap {

namespace {

constexpr int kMostHits = 999, kPassesOfSlap = 8, kPassesUntilPain = 5;
constexpr int kThrownFrom = 290, kRightEdge = 1280, kTopEdge = 80;

Bubble Complaint(int second) {
  if (second < 10) return {1, "要想生活过得去,", "头上就得有点绿!"};
  return {1, second < 15 ? "有本事你打死我!" : "这也太狠了吧!"};
}

int Sane(int time) { return std::clamp(time, 0, 1000); }  // the venue's numbers may be any

}  // namespace

Round::Round(const std::vector<PaPaPaProp>& props, int hitsToBeat, int64_t now, std::function<int()> random)
    : props_(props), hitsToBeat_(hitsToBeat), random_(std::move(random)), lastPass_(now) {}

void Round::Slap(int64_t now) {
  if (second_ >= kFirstSecond) ++waitingSlaps_;
  lastSlap_ = now;
}

void Round::Pass(int64_t now) {
  // However far `now` has jumped, the round moves on by one second, so a pause uses up no playing
  // time.
  if (std::exchange(lastPass_, now) != now) ++second_;
  if (second_ >= kResultSecond) {
    tv_ = {true, isWon() ? kBeaten : kUnbeaten, {1, isWon() ? "被你打败了" : "你打不倒我的"}};
    panel_ = {.timer = 0};
  } else if (second_ >= kFirstSecond) {
    panel_.timer = kLastSecond - second_;
    ShowStar();
    Attack(now);
    MoveProps();
  } else if (second_ > 0) {
    tv_ = {true, kAtRest, {0, "准备好了吗? 猛", "戳触摸屏开始玩"}, kFirstSecond - 1 - second_};
  }
}

void Round::ShowStar() {
  if (pose_ != kHit) bubblePasses_ = 0;
  // On each pass of being hit without a bubble the chance is 1 in 20; the bubble then stays for 15
  // to 19 passes, or until the pose changes.
  if (pose_ == kHit && bubblePasses_ == 0 && random_() % 20 == 0) bubblePasses_ = 15 + random_() % 5;
  tv_ = {true, pose_, bubblePasses_ > 0 ? Complaint(second_) : Bubble()};
  if (bubblePasses_ > 0) --bubblePasses_;
}

// Slaps count only while the guest keeps tapping.
void Round::Attack(int64_t now) {
  // The hit counts on the first of a slap's eight passes, over which the frames run 0, 0, 1, 1, 2,
  // 2, 3, 3.
  if (waitingSlaps_ > 0 && attackPass_ == 0) {
    hits_ = std::min(hits_ + 1, kMostHits);
    if (!props_.empty()) {
      const size_t prop = size_t(random_()) % props_.size();
      thrown_.push_back(
          {{prop, kThrownFrom, kThrownFrom}, Sane(props_[prop].tvTime) * 7 + 14 + random_() % 10});
    }
  }
  panel_.attackFrame = waitingSlaps_ > 0 ? attackPass_++ / 2 : int(kAttackFrames) - 1;
  if (attackPass_ == kPassesOfSlap) attackPass_ = 0, --waitingSlaps_;
  // This comes last, so a slap just waiting to begin when the second turns still gets its hit
  // before the queue is emptied.
  if (now > lastSlap_) attackPass_ = waitingSlaps_ = 0;
}

void Round::MoveProps() {
  panel_.flying.clear();
  std::erase_if(thrown_, [](const Thrown& one) { return one.life <= 0; });
  // passesOnStar_ is not set back during a round, so once props have spent five passes on the
  // star, it is in pain whenever none is left.
  if (thrown_.empty()) pose_ = passesOnStar_ >= kPassesUntilPain ? kInPain : kAtRest;
  for (auto& [at, life] : thrown_) {
    const PaPaPaProp& prop = props_[at.prop];
    // The added 10 keeps the divisor above zero. A hitTime of 10 gives a slowness of 20: 50 pixels
    // to the right, plus a random part, and 6 up on each pass.
    const int width = prop.fly ? WidthOf(prop.fly) : 0, slowness = Sane(prop.hitTime) + 10;
    if (at.x + width < kRightEdge && at.y > kTopEdge) {
      panel_.flying.push_back(at);
      at.x += 1000 / slowness + random_() % (width / 3 + 1);
      at.y -= 130 / slowness;
    } else {
      ++passesOnStar_;
      pose_ = kHit;
      tv_.props.set(at.prop);
      --life;
    }
  }
}

}  // namespace ktv::star_slap
