/*
 * Checks how the sport page reads its match list and how its row of matches moves. Parse turns
 * UTF-8 literals into the bytes that the parser takes, and the list tests look at what is left of
 * incomplete or refused answers. The motion tests need no window, since they work on plain
 * distances and steps.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

#include "ui/services/live/matches.h"
#include "ui/services/live/row_pen.h"
#include "ui/window/motion/glide.h"

namespace ktv {
namespace {

MatchList Parse(const char8_t* text) {
  return ParseNetSportEventListJsonString(reinterpret_cast<const char*>(text));
}

TEST(Matches, AreReadAsFarAsTheyAreThere) {
  // The answer claims nine matches but holds two, and the list has two. Of the five pictures three
  // are kept, and a field of the wrong type ends up empty or 0.
  const MatchList list = Parse(
      u8"\uFEFF"
      R"({"code": 200, "total": 9, "list": [
      {"live_id": 7, "live_name": "决赛", "live_stime": "4102444800", "live_pic": ["a", "b", "c", "d", "e"],
       "live_data": {"live_win": "1, 2"}},
      {"live_name": 5, "live_stime": "soon"}]})");
  ASSERT_EQ(list.matches.size(), 2u);
  const NetSportEventLiveInfo &whole = list.matches[0], &poor = list.matches[1];
  EXPECT_EQ(whole.live_name, "决赛");
  EXPECT_EQ(whole.live_stime, 4102444800);
  EXPECT_EQ(whole.live_pic, (std::vector<std::string>{"a", "b", "c"}));
  EXPECT_EQ(TwoValues(whole.live_win), (std::pair<std::string, std::string>("1", "2")));
  EXPECT_EQ(poor.live_name, "");
  EXPECT_EQ(poor.live_stime, 0);
  EXPECT_TRUE(poor.live_pic.empty());
}

TEST(Matches, NoneComeOfARefusalOrOfNonsense) {
  const MatchList refused = Parse(u8R"({"code": 500, "msg": "休赛", "list": [{}]})");
  EXPECT_TRUE(refused.matches.empty());
  EXPECT_EQ(refused.hint, "休赛");
  for (const char8_t* text : {u8"", u8"<html>", u8R"({"code": 200})", u8R"({"code": 200, "list": {"a": 1}})"})
    EXPECT_TRUE(Parse(text).matches.empty());
}

// Rows are 91 wide. From 120 the next row towards the end is at 182, so 62 away, and the one
// towards the start at 91, so 29 away. Speeds of 31, 41 and 61 add one, two and three rows.
TEST(RowPen, ComesToRestOnARow) {
  const struct {
    int offset, direction, speed, turns, distance;
  } cases[] = {{120, kTowardsEnd, 5, 1, 62},        {120, kTowardsStart, 5, 2, 29},
               {120, kTowardsEnd, 31, 1, 62 + 91},  {120, kTowardsEnd, 41, 1, 62 + 182},
               {120, kTowardsEnd, 61, 1, 62 + 273}, {182, kTowardsEnd, 30, 1, 0},
               {182, kTowardsEnd, 30, 2, 91}};
  for (const auto& c : cases)
    EXPECT_EQ(DistanceToRest(c.offset, 91, c.direction, c.speed, c.turns), c.distance) << c.distance;
}

TEST(RowPen, SpringsBackFastAtFirst) {
  for (int pull : {-30, -1, 7, 30}) {
    const std::vector<int> steps = SpringSteps(pull);
    const int way = std::accumulate(steps.begin(), steps.end(), 0);
    // The steps may overshoot the pull by 1 to 8: a pull of 7 takes 8 to 15 in all.
    EXPECT_GT(way, std::abs(pull));
    EXPECT_LE(way, std::abs(pull) + 8);
    EXPECT_TRUE(std::is_sorted(steps.rbegin(), steps.rend()));
  }
}

}  // namespace
}  // namespace ktv
