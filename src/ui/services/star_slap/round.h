// The rules of one round, without threads or pictures: its clock, the slaps, the props that fly, and what the
// panel and the TV show of them.
#pragma once

#include <bitset>
#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

#include "ui/services/star_slap/resources.h"

namespace ktv::star_slap {

constexpr int kPassMs = 10;
constexpr int kFirstSecond = 5, kLastSecond = 20, kResultSecond = 21, kEndSecond = 25;  // of its clock

struct Bubble {
  int picture = 0;
  std::string_view first = {}, second = {};  // lines; none: there is no bubble
  bool operator==(const Bubble&) const = default;
};

struct TvScene {
  bool hasStar = false;
  Pose pose = kAtRest;
  Bubble bubble = {};
  int countDown = -1;                  // its picture
  std::bitset<kMostProps> props = {};  // on the star
  bool operator==(const TvScene&) const = default;
};
constexpr TvScene kFarewell = {.hasStar = true, .bubble = {1, "打分模式开启喽", "啪啪啪游戏先暂停一会"}};

struct FlyingProp {
  size_t prop;
  int x, y;
  bool operator==(const FlyingProp&) const = default;
};

struct PanelScene {
  int attackFrame = kAttackFrames - 1;
  int timer = kLastSecond - kFirstSecond;
  std::vector<FlyingProp> flying = {};
  bool operator==(const PanelScene&) const = default;
};

class Round {
 public:
  // `now` is always a count of seconds. The props must outlive it.
  Round(const std::vector<PaPaPaProp>& props, int hitsToBeat, int64_t now, std::function<int()> random);

  void Slap(int64_t now);
  void Pass(int64_t now);  // every kPassMs while it is not paused

  int second() const { return second_; }
  int hits() const { return hits_; }
  bool isWon() const { return hits_ > hitsToBeat_; }
  const TvScene& tv() const { return tv_; }
  const PanelScene& panel() const { return panel_; }

 private:
  struct Thrown {
    FlyingProp at;
    int life;  // passes on the star
  };

  void ShowStar();
  void Attack(int64_t now);
  void MoveProps();

  const std::vector<PaPaPaProp>& props_;
  int hitsToBeat_;
  std::function<int()> random_;
  int64_t lastPass_, lastSlap_ = 0;
  int second_ = 0, hits_ = 0, waitingSlaps_ = 0, attackPass_ = 0, bubblePasses_ = 0, passesOnStar_ = 0;
  Pose pose_ = kAtRest;
  std::vector<Thrown> thrown_;
  TvScene tv_;
  PanelScene panel_;
};

}  // namespace ktv::star_slap
