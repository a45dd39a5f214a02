/*
 * Tries a band of columns that follows the finger, once as single columns and once as whole pages,
 * on a page that stands in for a real one. Creating the page starts the band and leaving it ends
 * it. Touches reach the band through its pen, and the page's Show draws it or springs it back,
 * depending on the code it is given. The bands are static and shared by the tests, so each test
 * counts on a fresh start. Results are read as offsets or as pixel colours.
 */
#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/band_pen.h"
#include "ui/lists/list_frame.h"
#include "ui/screen.h"
#include "ui/window/frame.h"
#include "ui/window/pop_ups/pop_up.h"

namespace ktv::tests {

namespace {

constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF;
// The furthest resting place is 15 columns of 200 plus the 120 of restAtEnd, 3120 in all.
constexpr int kLeft = 400, kPitch = 200, kColumns = 20, kOnScreen = 5,
              kEnd = (kColumns - kOnScreen) * kPitch + 120;
uint32_t tapped;

ColumnBand& Band() {
  static ColumnBand band("test", {.rows = 1,
                                  .left = kLeft,
                                  .top = 200,
                                  .width = 180,
                                  .height = 100,
                                  .pitch = kPitch,
                                  .slot = 180,
                                  .places = 12,
                                  .before = 4,
                                  .fling = {.cap = 60},
                                  .clipLeft = kLeft,
                                  .stretch = 240,
                                  .flingStopsAtEnd = true,
                                  .restAtEnd = 120});
  return band;
}
constexpr BandPen kPen = {.band = Band,
                          .top = 150,
                          .bottom = 350,
                          .itemsTop = 150,
                          .itemsBottom = 350,
                          .flingMessage = DRAWMSG_LABELMOVE,
                          .left = kLeft};

void Show(WindowRecord&, Hotspot*, int32_t code) {
  // The spring codes ask for movement and not for a picture, so this returns before the frame is
  // locked.
  if (code == kShowSpringEnd || code == kShowSpringStart) return Band().SpringBack();
  FrameLock frame;
  BeginListFrame();
  Band().Draw();
  ShowListFrame();
}

void Create(WindowRecord& page) {
  UseBandPen<kPen>(page.on);
  page.on.Show = Show;
  page.on.Destroy = [](WindowRecord&) { Band().End(); };
  page.on.HandleLBtnUp = [](WindowRecord&, uint32_t command) { return int(tapped = command); };
  page.lDBTotal = kColumns;
  SetKeyBoardShowType(KEYBOARD_NONE);
  // Each column is red in its left half and blue in its right, so one pixel tells how far it has
  // moved.
  Band().Start(page, {.columns = kColumns, .onScreen = kOnScreen, .paint = [](HDC to, int) {
                        ClearArea(to, {0, 0, 90, 100}, kRed);
                        ClearArea(to, {90, 0, 180, 100}, kBlue);
                      }});
  Band().Paint(0, kOnScreen);
}

class BandOptions : public Panel {
 protected:
  BandOptions() {
    // Starts at 1 because 0 is a real command in these tests and must be told apart from no tap at
    // all.
    tapped = 1;
    gClientView[kTaxiView].on.Create = Create;
    SwitchView(kTaxiView);
  }
};

TEST_F(BandOptions, ColumnsAreCutAtTheLeftBorder) {
  Band().Drag(100);
  gpCurClientView->Show();
  // Moved by 100, the first column has its blue half from 10 left of the border to 80 right of it.
  // Blue at +5 is right, at -5 it must be cut off, and +85 falls into the gap before the next
  // column.
  EXPECT_NE(See().At(kLeft - 5, 250), kBlue);
  EXPECT_EQ(See().At(kLeft + 5, 250), kBlue);
  EXPECT_NE(See().At(kLeft + 85, 250), kBlue);
  Band().Drag(-100);
  gpCurClientView->Show();
  EXPECT_EQ(See().At(kLeft + 5, 250), kRed);
}

TEST_F(BandOptions, ColumnsThatComeOntoTheScreenBeforeThePainterArePaintedThere) {
  // Ten turns leave the five columns painted at the start behind, so what is seen now must have
  // been painted since.
  for (int turn = 0; turn < 10; ++turn) Band().Turn(kTowardsEnd);
  Band().PaintAhead(kTowardsEnd);
  ASSERT_TRUE(Eventually([] { return !Band().IsPainting(); }));
  gpCurClientView->Show();
  EXPECT_EQ(See().At(kLeft + 5, 250), kRed);
}

TEST_F(BandOptions, LeftOfTheBorderButtonsStandStillAndNoDragBegins) {
  AddButton(*gpCurClientView, 7, {100, 120, 160, 200});
  AddButton(*gpCurClientView, 0, {200, 120, 260, 200});  // some pages' way back has this command
  Band().Drag(100);
  // Had the button moved with the band it would lie at 0 to 60, and this tap would miss it. Its
  // place counts from the page's top, which is why y 240 on the screen hits 120 to 200.
  Tap(130, 240);
  EXPECT_EQ(tapped, 7u);
  Tap(230, 240);
  EXPECT_EQ(tapped, 0u);
  // The finger sets down at 390, just left of the border at 400, so the band stays where it was.
  Drag(390, 300, 200, 300);
  EXPECT_EQ(Band().Offset(), 100);
}

TEST_F(BandOptions, AStretchOfMoreThanAColumnDoesNotTurnTheRing) {
  EXPECT_TRUE(Band().Drag(100000));
  EXPECT_EQ(Band().Offset(), kEnd + 240);
  // Drag tells whether anything moved; at full stretch nothing does.
  EXPECT_FALSE(Band().Drag(1));
  Band().Drag(-10);
  Band().SpringBack();
  EXPECT_EQ(Band().Offset(), kEnd);
  // 3120 is 15 columns and 120. The stretch of 240 is longer than a column, yet it must not push
  // First on to 16.
  EXPECT_EQ(Band().First(), kColumns - kOnScreen);
  EXPECT_EQ(Band().InColumn(), 120);
  Band().Drag(-100000);
  EXPECT_EQ(Band().Offset(), -240);
  EXPECT_EQ(Band().First(), 0);
}

// On a busy box the next touch may be there before the draw thread has woken.
TEST_F(BandOptions, AFlingThatHasNotBegunEndsWithTheNextTouch) {
  Drag(1100, 300, 700, 300);
  const int offset = Band().Offset();
  ASSERT_GT(offset, 0);
  // Makes sure that a fling is really waiting; otherwise the unchanged offset below would prove
  // nothing.
  ASSERT_TRUE(SomethingMoves());
  Press(800, 300);
  DrawAll();
  EXPECT_EQ(Band().Offset(), offset);
  Release(800, 300);
}

TEST_F(BandOptions, AFlingIsCappedAndStopsAtTheEnd) {
  int way = 0;
  // Adds up the steps of a fling at the cap of 60. The one started with 500 must go exactly as
  // far.
  for (FlingSteps steps(60); const int step = steps.Next();) way += step;
  nPauseDrawThread = 1;
  Band().Fling(kTowardsEnd, 500);
  EXPECT_EQ(Band().Offset(), way);
  Band().Drag(kEnd - 50 - way);
  // Checked at each drawing, so a fling that ran past the end and came back would be noticed too.
  gpCurClientView->on.Show = [](WindowRecord&, Hotspot*, int32_t) { EXPECT_LE(Band().Offset(), kEnd); };
  nPauseDrawThread = 1;
  Band().Fling(kTowardsEnd, 60);
  EXPECT_EQ(Band().Offset(), kEnd);
}

// ---- Pages

constexpr int kPage = 600;
ColumnBand& Pages() {
  static ColumnBand band("test pages", {.rows = 1,
                                        .left = 0,
                                        .top = 200,
                                        .width = 580,
                                        .height = 100,
                                        .pitch = kPage,
                                        .slot = 180,
                                        .places = 6,
                                        .before = 2,
                                        .isPages = true});
  return band;
}
constexpr BandPen kPagesPen = {.band = Pages,
                               .top = 150,
                               .bottom = 550,
                               .itemsTop = 150,
                               .itemsBottom = 350,
                               .flingMessage = DRAWMSG_TOPLIBMOVE};

class BandOfPages : public Panel {
 protected:
  void Open(int columns) {
    // The lambda captures nothing and cannot know the number of columns, so the band is started
    // after the switch and not in Create.
    gClientView[kTaxiView].on.Create = [](WindowRecord& page) {
      UseBandPen<kPagesPen>(page.on);
      page.on.Show = [](WindowRecord&, Hotspot*, int32_t code) {
        if (code == kShowSpringEnd || code == kShowSpringStart) Pages().SpringBack();
      };
      page.on.Destroy = [](WindowRecord&) { Pages().End(); };
    };
    SetKeyBoardShowType(KEYBOARD_NONE);
    SwitchView(kTaxiView);
    gpCurClientView->lDBTotal = columns;
    Pages().Start(*gpCurClientView, {.columns = columns, .onScreen = 2, .paint = [](HDC, int) {}});
  }
};

TEST_F(BandOptions, ATapThatStopsAFlingBeyondTheEndBringsItBack) {
  AddButton(*gpCurClientView, 7, {510, 100, 550, 140});  // moves with the band
  for (const KRPoint at : {KRPoint{1000, 300}, KRPoint{620, 200}}) {
    // From wherever the band is, this leaves it 90 beyond its start.
    Band().Drag(-Band().Offset() - 90);
    nPauseDrawThread = 1;
    // The first point is on the band itself. The second hits the button, which has moved from 510
    // to 600 with the band, and its command must still arrive.
    Tap(at.x, at.y);
    EXPECT_EQ(Band().Offset(), 0);
  }
  EXPECT_EQ(tapped, 7u);
}

TEST_F(BandOfPages, AFingerThatHasMovedNothingTurnsNoPage) {
  for (int columns : {1, 8}) {
    Open(columns);
    // The first page and the last, where a pull in one of the two directions goes beyond the edge.
    for (int page : {0, Pages().MaxOffset() / kPage}) {
      SCOPED_TRACE(columns * 100 + page);
      Pages().Scroll(page - Pages().First());
      const int at = Pages().Offset();
      Drag(500, 200, 500, 400);
      DrawAll();
      EXPECT_EQ(Pages().Offset(), at) << "up and down";
      for (int away : {-60, 60}) {
        // One touch that goes 60 away and returns: what counts is where the finger ends, not how
        // far it has been.
        Press(500, 200);
        Move(500 + away, 200);
        Move(500, 200);
        Release(500, 200);
        DrawAll();
        EXPECT_EQ(Pages().Offset(), at) << "away and back";
      }
    }
  }
}

}  // namespace

}  // namespace ktv::tests
