/*
 * Checks how a strip glides on after the pen has left it, and how it returns from beyond its ends.
 * RunFling and SpringBack hand each step to a lambda, and the tests compare the number, the sum
 * and the largest of the steps. RingGlide then lets FlingRingStrip work on file-level counters
 * through the strip's callbacks. Before each fling nPauseDrawThread must be 1, because 0 stands
 * for a finger that has come down.
 */
#include "ui/glide.h"

#include <gtest/gtest.h>

#include <numeric>

namespace ktv {

static std::vector<int> StepsOf(int speed, const FlingRules& rules) {
  std::vector<int> steps;
  nPauseDrawThread = 1;
  // The comma expression makes the callback return true after each step, so the fling runs to its
  // own end.
  RunFling(speed, rules, [&](int step) { return steps.push_back(step), true; });
  return steps;
}

TEST(Glide, SlowsDownFromThePensSpeed) {
  struct Case {
    const char* what;
    int speed;
    FlingRules rules;
    size_t frames;
    int distance;
  };
  // "tiles" differs from "buttons" only by kWithoutFirst: one frame less (52 against 53) and 30
  // pixels less (1149 against 1179), so the dropped step is 30. Speeds of 1 and below give no step
  // at all.
  const Case cases[] = {
      {"columns", 100, {.cap = 38}, 32, 464},
      {"tiles", 100, {.cap = 60, .first = FlingSteps::kWithoutFirst}, 52, 1149},
      {"buttons", 100, {.cap = 60}, 53, 1179},
      {"two frames a step", 20, {.framesPerStep = 2}, 32, 254},
      {"cards", 100, {.cap = 38, .framesPerStep = 2, .longTail = true}, 79, 948},
      {"a slow pen", 4, {}, 3, 5},
      {"too slow", 1, {}, 0, 0},
      {"at rest", 0, {}, 0, 0},
      {"nonsense", -7, {}, 0, 0},
  };
  for (const Case& c : cases) {
    std::vector<int> steps = StepsOf(c.speed, c.rules);
    EXPECT_EQ(steps.size(), c.frames) << c.what;
    EXPECT_EQ(std::accumulate(steps.begin(), steps.end(), 0), c.distance) << c.what;
  }
}

TEST(Glide, EndsWithTheFrameInWhichAFingerComesDown) {
  nPauseDrawThread = 1;
  int frames = 0;
  FlingEnd end = RunFling(38, {}, [&](int) {
    // The step of this third frame has already been delivered; the fling must notice the flag
    // before a fourth.
    if (++frames == 3) nPauseDrawThread = 0;
    return true;
  });
  EXPECT_EQ(end, FlingEnd::kTouched);
  EXPECT_EQ(frames, 3);
}

TEST(Glide, SpringsBackExactly) {
  // The steps have to add up without a rounding loss, and even a distance of 0 takes all ten
  // frames.
  for (int distance : {100, -100, 37, -3, 1, 0}) {
    int at = 0, frames = 0, largest = 0;
    SpringBack(
        distance, [&](int step) { at += step, ++frames, largest = std::max(largest, std::abs(step)); }, 10,
        0);
    EXPECT_EQ(at, distance);
    EXPECT_EQ(frames, 10);
    if (std::abs(distance) == 100) {
      EXPECT_EQ(largest, 19);
    }
  }
}

// ---- A strip of objects 410 pixels wide; a loader for each 1230

static SharedInt offset, maxOffset, inObject, inSpan;
static bool first, last;
static int turns, loads;
static std::vector<int> shows;

class RingGlide : public testing::Test {
 protected:
  const RingStrip strip{.offset = offset,
                        .maxOffset = maxOffset,
                        .inObject = inObject,
                        .inSpan = inSpan,
                        .objectWidth = 410,
                        .spanWidth = 1230,
                        .onFirstPage = [] { return first; },
                        .onLastPage = [] { return last; },
                        .turn = [](int direction) { turns += direction == kTowardsEnd ? 1 : -1; },
                        .load = [](int direction) { loads += direction == kTowardsEnd ? 1 : -1; }};
  WindowRecord page;

  void SetUp() override {
    offset = inObject = inSpan = 0;
    maxOffset = 2000;
    first = last = false;
    turns = loads = 0;
    shows.clear();
    page.on.Show = [](WindowRecord&, Hotspot*, int32_t code) { shows.push_back(code); };
    gpCurClientView = &page;
    nPauseDrawThread = 1;
  }
  void TearDown() override {
    // page is a member and goes with the fixture, so the global pointer must not outlast it.
    gpCurClientView = nullptr;
    nPauseDrawThread = 0;
  }
};

TEST_F(RingGlide, TurnsAndLoadsAsItsObjectsPass) {
  for (int i = 0; i < 5; ++i) {
    nPauseDrawThread = 1;
    FlingRingStrip(strip, kTowardsEnd, 100);
  }
  // One fling at 100 covers 464 pixels, so five make 2320: five objects of 410 with 270 left over,
  // and one span of 1230. With last false, maxOffset (2000) does not hold the strip back.
  EXPECT_EQ(offset, 5 * 464);
  EXPECT_EQ(turns, 5 * 464 / 410);
  EXPECT_EQ(loads, 1);
  EXPECT_EQ(inObject, 5 * 464 % 410);
  EXPECT_EQ(nPauseDrawThread, 0);
}

TEST_F(RingGlide, SpringsBackFromBeyondItsEnds) {
  first = last = true;
  FlingRingStrip(strip, kTowardsStart, 30);
  EXPECT_EQ(offset, -100);
  EXPECT_EQ(inSpan, -100);
  EXPECT_EQ(shows.back(), 19);
  EXPECT_EQ(turns, 0);

  nPauseDrawThread = 1;
  offset = 1990;
  inObject = 400;
  FlingRingStrip(strip, kTowardsEnd, 30);
  // The overscroll stops 100 beyond maxOffset. From 1990 that is 110 pixels, which takes inObject
  // from 400 to 510.
  EXPECT_EQ(offset, 2100);
  EXPECT_EQ(inObject, 510) << "no turn beyond the last page";
  EXPECT_EQ(shows.back(), 18);

  // A fling that ends before the overscroll does is not left hanging there.
  nPauseDrawThread = 1;
  offset = 10;
  FlingRingStrip(strip, kTowardsStart, 10);
  EXPECT_LT(offset, 0);
  EXPECT_EQ(shows.back(), 19);
}

}  // namespace ktv
