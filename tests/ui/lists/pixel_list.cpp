// Rows under the pen.
#include "ui/lists/pixel_list.h"

#include "ui/screen.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv {
namespace {

using namespace tests;

constexpr int kTop = 100;

class Rows : public Panel {
 protected:
  void Fill(int rows) {
    list_.Fill(rows, [this](HDC to, int row) {
      ++painted_;
      // Each row is painted in its own number, with full alpha so that row 0 differs from an empty
      // spot. The 60 lines are the pitch of 75 less the gap of 15.
      ClearArea(to, {0, 0, 400, 60}, 0xFF000000 | uint32_t(row));
    });
    SleepMs(1);  // a finger that comes in the same moment means the rows before
  }
  int RowSeenAt(int y) {
    list_.Draw(ghScrMemDC2);
    const uint32_t pixel = *PixelsOf(ghScrMemDC2, 200, y);
    // No alpha means that no row has been drawn there, as in a gap or outside the pane.
    return pixel >> 24 ? int(pixel & 0xFFFF) : -1;
  }
  std::optional<PixelList::Tap> Stroke(std::initializer_list<int> ys) {
    // The first value serves both as the touch and as a first move without distance; the last is
    // where the finger lifts.
    list_.PenDown(GetTickCount(), 200, *ys.begin());
    for (int y : ys) list_.PenMove(GetTickCount(), y);
    return list_.PenUp(200, *std::rbegin(ys));
  }

  PixelList list_{{.pane = {100, kTop, 500, kTop + 285}, .pitch = 75, .gap = 15}, [] {}};
  int painted_ = 0;
};

TEST_F(Rows, WhatIsSeenIsWhatIsTappedAtEveryOffsetAndEachRowIsPaintedOnce) {
  Fill(40);
  ClearArea(ghScrMemDC2, {0, 0, 1280, 720});
  for (int offset = 0; offset <= 3000; offset += 37) {
    list_.ScrollTo(offset);
    for (int y : {kTop, kTop + 140, kTop + 284}) {
      // Uses the offset the list really took, since ScrollTo stops at the end. At offset 37 and y
      // 240, down is 177: row 2, 27 lines into it.
      const int down = y - kTop + list_.Offset();
      EXPECT_EQ(RowSeenAt(y), down % 75 < 60 ? down / 75 : -1) << offset;
      EXPECT_TRUE(down % 75 >= 60 || list_.RowAt(200, y)->row == down / 75);
    }
    EXPECT_EQ(RowSeenAt(kTop - 1), -1);
    EXPECT_EQ(RowSeenAt(kTop + 285), -1);
  }
  // The last gap is not scrolled into view: 3000 less the pane of 285 and the gap of 15.
  EXPECT_EQ(list_.Offset(), 75 * 40 - 300);
  EXPECT_EQ(painted_, 40);
}

TEST_F(Rows, AShortMoveTapsAndALongOneGlides) {
  Fill(40);
  // Twenty pixels are still a tap, and the place of lifting counts: (180 - 100) / 75 is row 1.
  EXPECT_EQ(Stroke({200, 190, 180})->row, 1);
  EXPECT_EQ(list_.Offset(), 0);
  // Of the 40 pixels the first 20 go to telling a drag from a tap, which leaves 20 under the
  // finger; the glide then adds 86.
  EXPECT_FALSE(Stroke({300, 280, 260}));
  DrawAll();
  EXPECT_EQ(list_.Offset(), 20 + 86);
  EXPECT_TRUE(Stroke({240}));  // and does not glide again
  DrawAll();
  EXPECT_EQ(list_.Offset(), 106);
}

TEST_F(Rows, ATapFromBeforeTheyCameChoosesNothing) {
  const uint32_t before = GetTickCount();
  Fill(40);
  list_.PenDown(before, 200, 200);
  EXPECT_FALSE(list_.PenUp(200, 200));
  EXPECT_TRUE(Stroke({200}));
}

TEST_F(Rows, ATouchThatStopsAGlideChoosesNothing) {
  Fill(40);
  Stroke({300, 280, 260});
  // Nothing has been drawn since the throw, so the glide is still to come when this touch ends it
  // at 20.
  EXPECT_FALSE(Stroke({120}));
  DrawAll();
  EXPECT_EQ(list_.Offset(), 20);
}

TEST_F(Rows, GoOnTheWayOfAFingerThatStoodStillBeforeItLifted) {
  PixelList list({.pane = {100, kTop, 500, kTop + 285}, .pitch = 75, .keepsSwing = true}, [] {});
  list.Fill(40, [](HDC, int) {});
  list.PenDown(GetTickCount(), 200, 350);
  // The repeated 240 is the finger at rest. With keepsSwing the rows glide on all the same.
  for (int y : {320, 280, 240, 240}) list.PenMove(GetTickCount(), y);
  const int before = list.Offset();
  list.PenUp(200, 240);
  DrawAll();
  EXPECT_GT(list.Offset(), before);
}

TEST_F(Rows, AreThrownNoFurtherByABusyBox) {
  Fill(40);
  const uint32_t longAgo = GetTickCount() - 500;
  list_.PenDown(longAgo, 200, 300);
  // While another move waits in the queue, the ones handed over are held back. Once it is gone,
  // the last move covers the whole way: 100 pixels less the first 20 give 80.
  KM_SendNotifyMessage(nullptr, MSG_MOUSEMOVE, 0, 0);
  for (int i = 1; i < 10; ++i) list_.PenMove(longAgo + 20 * i, 300 - 10 * i);
  KMMsg last;
  KM_PeekMessage(&last, nullptr);
  list_.PenMove(longAgo + 200, 200);  // counts for all
  EXPECT_EQ(list_.Offset(), 80);
  list_.PenUp(200, 200);
  DrawAll();
  EXPECT_EQ(list_.Offset(), 80 + 55);
}

TEST_F(Rows, StayWhereAMessageHasTakenTheFinger) {
  Fill(40);
  list_.PenDown(GetTickCount(), 200, 300);
  for (int y : {280, 260}) list_.PenMove(GetTickCount(), y);
  // A release at -1, -1 says that the finger was taken away, so there is neither a tap nor a
  // glide.
  list_.PenUp(-1, -1);
  DrawAll();
  EXPECT_EQ(list_.Offset(), 20);
}

TEST_F(Rows, FewRowsStayWhereTheyAre) {
  Fill(2);
  // Two rows are shorter than the pane, so there is nothing to scroll and even 50 pixels remain a
  // tap. At y 300 there would be row 2, which does not exist.
  EXPECT_EQ(Stroke({155, 105})->row, 0);
  EXPECT_FALSE(Stroke({300}));
  EXPECT_EQ(list_.Offset(), 0);
}

}  // namespace
}  // namespace ktv
