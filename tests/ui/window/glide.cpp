/*
 * Checks how lists and pages move on after a finger has let go: the length and number of their
 * steps, where they stop, and how they return from beyond an end. The first tests collect the bare
 * steps of a fling and of a spring back. The later ones run whole strips on shared counters, where
 * passing objects cause turns and loads, and the page's Show handler records the codes it is sent.
 * Flings run only while nPauseDrawThread is not 0, since a 0 means a finger has come down, so it
 * is set before each run. The last test replays a planned page fling to see that it ends on a page
 * boundary.
 */
#include "ui/window/motion/glide.h"

#include <gtest/gtest.h>

#include <numeric>

#include "ktv/template.h"
#include "ui/lists/strip_flings.h"

namespace ktv {

// Runs a fling to its end and returns its steps. The lambda answers true each time, so only the
// rules end the fling.
static std::vector<int> StepsOf(int speed, const FlingRules& rules) {
  std::vector<int> steps;
  nPauseDrawThread = 1;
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
  // Tiles and buttons differ only in the first step: 53 - 52 = 1 frame and 1179 - 1149 = 30
  // pixels. Speeds of 1, 0 and below give no frame at all.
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
    // The callback plays the finger here. The frame in which it comes down is still completed, and
    // no fourth one follows.
    if (++frames == 3) nPauseDrawThread = 0;
    return true;
  });
  EXPECT_EQ(end, FlingEnd::kTouched);
  EXPECT_EQ(frames, 3);
}

TEST(Glide, SpringsBackExactly) {
  // Distances such as 37, -3 and 1 do not divide by ten frames, yet the rounded steps must add up
  // to them exactly. A distance of 0 still takes its ten frames.
  for (int distance : {100, -100, 37, -3, 1, 0}) {
    int at = 0, frames = 0, largest = 0;
    SpringBack(
        distance, [&](int step) { at += step, ++frames, largest = std::max(largest, std::abs(step)); }, 10,
        0);
    EXPECT_EQ(at, distance);
    EXPECT_EQ(frames, 10);
    if (std::abs(distance) == 100) {
      // Ten even steps over 100 would be 10 each. The largest is 19, so the movement is not
      // uniform.
      EXPECT_EQ(largest, 19);
    }
  }
}

// ---- A strip of objects 410 pixels wide; a loader for each 1230

static SharedInt offset, maxOffset, inObject, inSpan;
static bool first, last;
static int turns, loads;
static std::vector<int> shows;

// The strip's functions capture nothing, so all they read or count lives in the statics above, and
// SetUp() must clear these before each test.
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
  // The page dies with the fixture, so the global pointer to it is cleared.
  void TearDown() override {
    gpCurClientView = nullptr;
    nPauseDrawThread = 0;
  }
};

TEST_F(RingGlide, TurnsAndLoadsAsItsObjectsPass) {
  for (int i = 0; i < 5; ++i) {
    // A strip fling leaves nPauseDrawThread at 0, so without this line the second round would end
    // at once.
    nPauseDrawThread = 1;
    FlingRingStrip(strip, kTowardsEnd, 100);
  }
  // Five flings of 464 make 2320. That is 5 objects of 410 with 270 left over, and one span of
  // 1230. The offset may pass maxOffset = 2000 because the strip is not on its last page.
  EXPECT_EQ(offset, 5 * 464);
  EXPECT_EQ(turns, 5 * 464 / 410);
  EXPECT_EQ(loads, 1);
  EXPECT_EQ(inObject, 5 * 464 % 410);
  EXPECT_EQ(nPauseDrawThread, 0);
}

TEST_F(RingGlide, SpringsBackFromBeyondItsEnds) {
  first = last = true;
  FlingRingStrip(strip, kTowardsStart, 30);
  // The strip stops 100 beyond its start, however much of the fling is left, and Show gets 19. At
  // the other end the limit is 2000 + 100, and the code is 18.
  EXPECT_EQ(offset, -100);
  EXPECT_EQ(inSpan, -100);
  EXPECT_EQ(shows.back(), 19);
  EXPECT_EQ(turns, 0);

  nPauseDrawThread = 1;
  offset = 1990;
  inObject = 400;
  FlingRingStrip(strip, kTowardsEnd, 30);
  EXPECT_EQ(offset, 2100);
  // From 400 the 110 pixels lead past the object's width of 410.
  EXPECT_EQ(inObject, 510) << "no turn beyond the last page";
  EXPECT_EQ(shows.back(), 18);

  // A fling that ends before the overscroll does is not left hanging there.
  nPauseDrawThread = 1;
  offset = 10;
  FlingRingStrip(strip, kTowardsStart, 10);
  EXPECT_LT(offset, 0);
  EXPECT_EQ(shows.back(), 19);
}

// ---- Pages that fly on

class ViewFling : public RingGlide {};

TEST_F(ViewFling, EachPageInItsOwnWay) {
  struct Case {
    const char* what;
    void (*fling)(const Strip&, int direction, int speed);
    SharedInt &offset, &end;
    int mode;  // of the first page: 0 page by page, 1 freely
    int start, last, direction, speed;
    int rest, lastShow;
  };
  const Case cases[] = {
      {"to the next page", FlingFirstPage, offset, maxOffset, 0, 200, 1280, kTowardsEnd, 100, 300, 0},
      {"beyond the last page", FlingFirstPage, offset, maxOffset, 0, 900, 1000, kTowardsEnd, 980, 1030, 18},
      {"freely", FlingFirstPage, offset, maxOffset, 1, 100, 2000, kTowardsEnd, 100, 1249, 0},
      {"freely to the start", FlingFirstPage, offset, maxOffset, 1, 100, 2000, kTowardsStart, 60, 0, 0},
      {"themes", FlingThemes, offset, maxOffset, 0, 1500, 2000, kTowardsStart, 100, 321, 0},
      {"activities", FlingAndSpringBack, offset, maxOffset, 0, 500, 900, kTowardsStart, 20, 246, 0},
      {"beyond the activities", FlingAndSpringBack, offset, maxOffset, 0, 20, 900, kTowardsStart, 60, -40,
       19},
      {"devices", FlingColumns, offset, maxOffset, 0, 20, 900, kTowardsStart, 60, -10, 19},
      {"too slow", FlingColumns, offset, maxOffset, 0, 20, 900, kTowardsStart, 1, 20, -1},
  };
  for (const Case& c : cases) {
    // FlingFirstPage moves page by page or freely depending on this global. Some rests follow from
    // the distances tested above: freely 100 + 1149 = 1249, themes 1500 - 1179 = 321, activities
    // 500 - 254 = 246.
    gnMainPageMoveStat = c.mode;
    c.offset = c.start;
    c.end = c.last;
    // The -1 keeps back() valid and remains the last entry if Show is not called, as in the case
    // that is too slow.
    shows = {-1};
    nPauseDrawThread = 1;
    c.fling({c.offset, c.end}, c.direction, c.speed);
    EXPECT_EQ(c.offset, c.rest) << c.what;
    EXPECT_EQ(shows.back(), c.lastShow) << c.what;
    c.offset = c.end = 0;
  }
  gnMainPageMoveStat = 0;
}

// Numbers of frames and starts: the fling ends exactly on a page.
TEST(Glide, AThrownPageComesToRestOnAPage) {
  // In the second case the 18 steps n * n / 18 add up to 92, so a start of 92 comes down to
  // exactly 0, although the page was at 100. Speeds 60 and 500 give the same plan.
  struct {
    int direction, speed, inPage, frames, start;
  } const cases[] = {
      {kTowardsEnd, 0, 100, 41, 120}, {kTowardsStart, 0, 100, 18, 92}, {kTowardsEnd, 60, 0, 63, 13},
      {kTowardsEnd, 500, 0, 63, 13},  {kTowardsStart, 60, 0, 63, -13}, {kTowardsEnd, 0, -100, 18, -92},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.speed * 1000 + c.inPage);
    const PageFling plan = PlanPageFling(c.direction, c.speed, c.inPage, 640);
    EXPECT_EQ(plan.frames, c.frames);
    EXPECT_EQ(plan.start, c.start);
    int at = plan.start;
    // The rounding of each step belongs to the plan: the integer division has to be repeated just
    // so, or the sum misses the page.
    for (int n = 0; n < plan.frames; ++n)
      at += (c.direction == kTowardsStart ? -1 : 1) * (n * n / plan.frames);
    EXPECT_EQ(at % 640, 0);
  }
}

}  // namespace ktv
