// The star-slap game without its windows: a round, the strip of cards, the description, who may be played.
#include <gtest/gtest.h>

#include "ui/services/star_slap/game.h"
#include "ui/services/star_slap/round.h"

namespace ktv::star_slap {
namespace {

// Plays rounds without a window and checks when slaps count, who wins, how a prop moves, where the
// strip of cards rests, what the description yields and who may be played. The clock is a number
// handed to the round: GoTo moves it one second per pass, while Pass and Slap leave it standing.
// The round is built from the member props, declared before it, because the constructor has
// already moved its argument away.
struct Played {
  std::vector<PaPaPaProp> props;
  int64_t now = 100;
  Round round;

  Played(std::vector<PaPaPaProp> given, int hitsToBeat)
      : props(std::move(given)), round(props, hitsToBeat, now, [] { return 0; }) {}
  void Pass(int passes) {
    while (passes-- > 0) round.Pass(now);
  }
  void GoTo(int second) {
    while (round.second() < second) round.Pass(++now);
  }
  void Slap(int times) {
    while (times-- > 0) round.Slap(now);
  }
};

TEST(Round, CountsSlapsOnlyBetweenCountDownAndResult) {
  Played game({}, 0);  // without props nothing flies, and the hits count all the same
  // One game serves the rows, so hits add up: the slap at second 5 makes 1, the one at 20 makes 2,
  // and the one at 21 must leave it at 2.
  for (auto [second, countDown, timer, hits] :
       {std::array{1, 3, 15, 0}, {4, 0, 15, 0}, {5, -1, 15, 1}, {20, -1, 0, 2}, {21, -1, 0, 2}}) {
    game.GoTo(second);
    game.Slap(1);
    game.Pass(20);
    EXPECT_EQ(game.round.tv().countDown, countDown) << second;
    EXPECT_EQ(game.round.panel().timer, timer) << second;
    EXPECT_EQ(game.round.hits(), hits) << second;
  }
}

TEST(Round, IsWonByMoreHitsThanTheStarTakes) {
  for (auto [slaps, pose] : {std::pair{3, kUnbeaten}, {4, kBeaten}}) {
    Played game({}, 3);
    game.GoTo(kFirstSecond);
    game.Slap(slaps);
    game.Pass(8 * slaps);
    game.GoTo(kResultSecond);
    EXPECT_EQ(game.round.tv().pose, pose);
  }
}

TEST(Round, DropsSlapsThatWaitWhenTheGuestStops) {
  Played game({}, 0);
  game.GoTo(kFirstSecond);
  game.Slap(50);
  game.Pass(12);
  // Two of the fifty slaps have counted by now. The clock moves on without a new slap, which drops
  // the other 48, so the hundred passes that follow add nothing.
  game.GoTo(kFirstSecond + 1);
  game.Pass(100);
  EXPECT_EQ(game.round.hits(), 2);
}

TEST(Round, APropFliesSitsOnTheStarAndLeavesItInPain) {
  Played game({{.hitTime = -10, .tvTime = 1}}, 0);  // as 0
  game.GoTo(kFirstSecond);
  game.Slap(1);
  game.Pass(2);
  EXPECT_EQ(game.round.panel().flying, (std::vector<FlyingProp>{{0, 390, 277}}));
  int onStar = 0;
  // The sum is the prop's stay on the star in passes, 21, while the second never changes.
  for (int pass = 0; pass < 100; ++pass) {
    game.Pass(1);
    onStar += game.round.tv().props[0];
  }
  EXPECT_EQ(onStar, 7 + 14);
  EXPECT_EQ(game.round.tv().pose, kInPain);
}

TEST(Strip, SnapsAfterADrag) {
  struct Case {
    int stars, before, drag, firstCard;
  };
  // The first card lies at 1300 on an unmoved strip and at 15 after -1285. From 1300 a drag of
  // -200 falls back and -300 goes on to 15. A drag of -600 from 15 would reach -1885 and is drawn
  // back to -1775, which puts the card at -475.
  for (auto [stars, before, drag, firstCard] : {Case{7, 0, -200, 1300},
                                                {7, 0, -300, 15},
                                                {7, 0, 200, 1300},
                                                {7, -1285, 200, 1300},
                                                {7, -1285, 50, 15},
                                                {7, -1285, -600, -475},  // the last card ends at 1265
                                                {2, -1285, -30, 15},
                                                {0, 0, -300, 1300}}) {
    Strip strip(stars, 41, 1215);
    strip.Move(before, Strip::kSnap);
    strip.Move(drag, Strip::kDrag);
    strip.Snap(drag > 0, [] {});
    EXPECT_EQ(strip.CardAt(0).x, firstCard) << stars << " " << before << " " << drag;
  }
}

TEST(Strip, RefusesStepsPastItsBounds) {
  Strip strip(7, 41, 1215);
  EXPECT_FALSE(strip.Move(-7, Strip::kDrag));
  EXPECT_FALSE(strip.Move(260, Strip::kDrag));
  EXPECT_FALSE(strip.Move(-1991, Strip::kDrag));
  EXPECT_TRUE(strip.Move(-1285, Strip::kDrag));
  EXPECT_FALSE(strip.Move(1, Strip::kFling));
  // The far bound is -1285 - 490 = -1775. Had the refused step of 1 moved the strip, -491 would
  // have fitted.
  EXPECT_FALSE(strip.Move(-491, Strip::kFling));
  EXPECT_TRUE(strip.Move(-490, Strip::kFling));
}

TEST(Description, IsReadAsFarAsTheTablesGo) {
  std::string text =
      "\xEF\xBB\xBF // a note\n{\"clientview\": \"a.hst\", \"Attack\": {\"AttackPicture\": [\"1\", \"2\", "
      "\"3\", \"4\", \"5\"]}, \"PropList\": [{}, {}, {}, {}, {}, {}], \"AttackedList\": [";
  for (int star = 0; star < 130; ++star) text += R"({"Attacked_Name": "小王", "FEE": " 12元"},)";
  text.back() = ']';
  std::string asked;
  const auto note = [&](const std::string& file) {
    asked += file;
    return Picture();
  };
  const Resources all = ReadResources(text + "}", note);
  EXPECT_EQ(all.pageSkin, "a.hst");
  EXPECT_EQ(all.payResultSkin, "PaPaPaPayResult.hst");
  EXPECT_EQ(asked, "1234");
  EXPECT_EQ(all.props.size(), kMostProps);
  ASSERT_EQ(all.stars.size(), kMostStars);
  EXPECT_EQ(all.stars[0].name, "小王");
  EXPECT_EQ(all.stars[0].fee, 12);
  EXPECT_TRUE(ReadResources("no object", note).stars.empty());
}

TEST(Stars, AnUnpaidOneGivesWayToTheLastFreeOne) {
  std::vector<PaPaPaStar> stars = {{1, "", 0}, {2, "", 0}, {3, "", 5}};
  PaPaPaGameData room;
  // The wish is a place in the list, while paid stars go by id. Place 2 holds star 3, unpaid at 5,
  // so star 2 plays, the last that costs nothing.
  EXPECT_EQ(room.StarToPlay(stars, 2)->id, 2);
  room.paidStars = {3};
  EXPECT_EQ(room.StarToPlay(stars, 2)->id, 3);
  stars = {{3, "", 5}, {4, "", 5}, {5, "", 5}};  // the venue has changed its list
  EXPECT_EQ(room.StarToPlay(stars, 0)->id, 3);
  EXPECT_EQ(room.StarToPlay(stars, 2), nullptr);
}

}  // namespace
}  // namespace ktv::star_slap
