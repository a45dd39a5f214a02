/*
 * Drives a Finger by hand through presses, moves and lifts, and checks which way, how fast and how
 * far it reports to have gone. Press() sets the starting point, and each Move() takes a time, a
 * place and the distance within which the finger still rests, and answers with its state. Lift()
 * ends the touch and hands back a copy that still knows the motion. The times are passed in, so a
 * test can pretend that a move happened long ago.
 */
#include "ui/window/finger.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "device/clock.h"
#include "widget/messages.h"

namespace ktv {
namespace {

TEST(Finger, GoesTheWayOfItsLastMotion) {
  struct Case {
    const char* what;
    std::vector<KRPoint> moves;
    int across, upright;  // the sign of its speed
  };
  // The moves are offsets from the press at (500, 400), not from each other. In the last case the
  // finger goes 60 down and then to 50 down: it is still below its start, but its last motion was
  // 10 up, hence -1.
  for (const Case& c : {Case{"up", {{0, -30}, {0, -60}}, 0, -1},
                        {"up, then it stands still", {{0, -30}, {0, -60}, {0, -60}}, 0, -1},
                        {"up, then it slips sideways", {{0, -30}, {0, -60}, {5, -60}}, 0, -1},
                        {"sideways, with a pixel of drift", {{-10, 0}, {-18, 1}}, -1, 0},
                        {"up, then far to the right", {{0, -30}, {30, -30}}, 1, -1},
                        {"to the left, then it stands still", {{-30, 0}, {-60, 0}, {-60, 0}}, -1, 0},
                        {"down, then back up", {{0, 60}, {0, 50}}, 0, -1}}) {
    Finger finger;
    const uint32_t now = GetTickCount();
    finger.Press(now, {500, 400});
    for (KRPoint move : c.moves) finger.Move(now, {500 + move.x, 400 + move.y}, 14);
    const auto sign = [](int speed) { return (speed > 0) - (speed < 0); };
    EXPECT_EQ(sign(finger.Speed().x), c.across) << c.what;
    EXPECT_EQ(sign(finger.Speed().y), c.upright) << c.what;
  }
}

TEST(Finger, SlowsDownWhenItStandsStillBeforeItLifts) {
  Finger finger;
  const uint32_t now = GetTickCount();
  finger.Press(now, {500, 400});
  finger.Move(now, {460, 400}, 14);
  EXPECT_EQ(finger.LastMove().x, -40);
  // Moves without any way still count: four of them bring the speed from 40 to below 4, so a
  // finger held still before it lifts throws nothing.
  for (int i = 0; i < 4; ++i) finger.Move(now, {460, 400}, 14);
  EXPECT_LT(std::abs(finger.Speed().x), 4);
  EXPECT_LT(std::abs(finger.LastMove().x), 4);
}

TEST(Finger, ThrowsNothingWhenAMessageHasTakenIt) {
  // The place (-1, -1) stands for a finger that a message has taken. Its copy still says that it
  // was dragging, but speed, last move and step are 0 instead of 460 - 500 = -40.
  for (const KRPoint released : {KRPoint{460, 400}, KRPoint{-1, -1}}) {
    Finger finger;
    const uint32_t now = GetTickCount();
    finger.Press(now, {500, 400});
    finger.Move(now, {460, 400}, 14);
    const Finger lifted = finger.Lift(released);
    EXPECT_FALSE(finger.IsDown());
    EXPECT_TRUE(lifted.Drags());
    const int way = IsTaken(released) ? 0 : -40;
    for (int speed : {lifted.Speed().x, lifted.LastMove().x, lifted.Step().x}) EXPECT_EQ(speed, way);
  }
}

TEST(Finger, RestsUntilItLeavesItsPlace) {
  Finger finger;
  const uint32_t now = GetTickCount();
  finger.Press(now, {500, 400});
  // The limit is inclusive and holds for each axis by itself: 14 across and 14 up is almost 20
  // along the diagonal, and the finger still rests.
  EXPECT_EQ(finger.Move(now, {514, 386}, 14), Finger::kRests);
  EXPECT_EQ(finger.Move(now, {515, 400}, 14), Finger::kBeginsDrag);
  EXPECT_EQ(finger.Way().x, 15);
  // Way() counts from the press, 515 - 500 = 15, while Step() counts from the last move, 515 - 514
  // = 1.
  EXPECT_EQ(finger.Step().x, 1);
  // A drag that has begun goes on, even when the finger is back where it was pressed.
  EXPECT_EQ(finger.Move(now, {500, 400}, 14), Finger::kDrags);
}

TEST(Finger, OnABusyBoxTheLastMoveCountsForAll) {
  const uint32_t longAgo = GetTickCount() - 500;
  Finger finger;
  // This move stays in the queue, so the old moves below are late: a newer one is already waiting.
  KM_SendNotifyMessage(nullptr, MSG_MOUSEMOVE, 0, 0);
  finger.Press(longAgo - 1000, {500, 400});
  EXPECT_EQ(finger.Move(longAgo, {503, 400}, 14), Finger::kRests)
      << "a song is lifted or previewed all the same";
  finger.Press(longAgo, {500, 400});
  EXPECT_EQ(finger.Move(longAgo + 20, {500, 380}, 14), Finger::kBeginsDrag) << "a drag begins at once";
  // The moves to y = 360, 340, 320 and 300 are reported as late while the message waits.
  for (int i = 2; i < 6; ++i)
    EXPECT_EQ(finger.Move(longAgo + 20 * i, {500, 400 - 20 * i}, 14), Finger::kIsLate);
  KMMsg last;
  // This takes the waiting move out of the queue, so the next one is no longer late.
  KM_PeekMessage(&last, nullptr);
  EXPECT_EQ(finger.Move(longAgo + 120, {500, 280}, 14), Finger::kDrags);
  // Late moves are not lost. The step reaches back to the last one that counted, 280 - 380 = -100.
  EXPECT_EQ(finger.Step().y, -100);
}

}  // namespace
}  // namespace ktv
