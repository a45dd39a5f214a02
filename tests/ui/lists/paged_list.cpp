// A list of pages under the pen.
#include "ui/lists/paged_list.h"

#include "device/clock.h"
#include "ui/screen.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {
namespace {

using namespace tests;

std::vector<int> chosen;
// Global because the callbacks use it without capturing it. The page reads it in place, so a test
// may still set a member after Open.
PagedList list;

constexpr ListKey kKeys[] = {
    kPreviousPageKey,
    kNextPageKey,
    {.id = 0x35000, .run = [](WindowRecord&, int index) { chosen.push_back(index); }, .isOfRecord = true}};
// Indexed by page number, which allows for three pages, or 15 records at five to a page.
constexpr uint32_t kPageColours[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF};

class ListOfPages : public Panel {
 protected:
  WindowRecord& view = gClientView[kTaxiView];

  void Open(int records, ListPen pen) {
    chosen.clear();
    gnRecgRange = 6;
    list = {.perPage = 5,
            .keys = kKeys,
            .cells = {0x11335001, 50, {11, 136, 1271, 196}, 1, {0, 60}},
            .DrawPage = [](const WindowRecord& page, Canvas&,
                           HDC to) { ClearArea(to, list.strip, kPageColours[page.lCurData]); },
            .background = PageBackground::kAsItIs,
            .pen = pen,
            .strip = {0, 180, 1280, 535}};
    // A test may call Open more than once; the keys of the earlier call go first, or they would
    // pile up.
    view.pHotspot.reset();
    AddButton(view, 0x11301000, {500, 460, 560, 500});
    AddButton(view, 0x11302000, {700, 460, 760, 500});
    view.on.Create = [](WindowRecord& page) { SetUpPagedList(page, list, {}); };
    // Set once the page has been created. With no Count in the list, this total is what the page
    // goes by.
    SwitchView(kTaxiView, {.afterCreate = [=](WindowRecord& page) { page.lDBTotal = records; }});
  }
  // The first cell reaches from 136 to 196 in the page, which starts 80 down the screen, so its
  // middle is near 246 on the glass; rows follow every 60.
  void TapRow(int row) { Tap(300, 240 + 60 * row); }
};

TEST_F(ListOfPages, KeysStopAtTheEndsAndEmptyCellsTakeNoTap) {
  Open(11, ListPen::kHolds);
  // Already on page 0, so nothing moves and row 4 is record 4. Three taps forward stop at page 2,
  // where row 0 is record 10 and row 1 would be 11, which does not exist. One page back, row 1 is
  // 5 + 1 = 6.
  Tap(530, 560);
  TapRow(4);
  for (int i = 0; i < 3; ++i) Tap(730, 560);
  TapRow(0);
  TapRow(1);
  Tap(530, 560);
  TapRow(1);
  EXPECT_EQ(chosen, (std::vector{4, 10, 6}));
  EXPECT_EQ(See().At(5, 300), kPageColours[1]);
}

TEST_F(ListOfPages, ALongPressRunsItsKeyOnce) {
  Open(11, ListPen::kHolds);
  // The times are given by hand: after 500 ms nothing has run, after 700 ms the key has, and
  // neither holding on nor lifting runs it again. Drifting by a few pixels does not spoil the
  // press.
  gMainFrame.LBtnDown(1000, 300, 240);
  gMainFrame.MouseMove(1500, 302, 241);
  EXPECT_TRUE(chosen.empty());
  gMainFrame.MouseMove(1700, 303, 241);
  EXPECT_EQ(chosen.size(), 1u);
  gMainFrame.MouseMove(2500, 303, 242);
  gMainFrame.LBtnUp(2600, 303, 242);
  EXPECT_EQ(chosen.size(), 1u);
}

TEST_F(ListOfPages, ItsKeysSayWhatTheyStandForAndSinceWhen) {
  Open(11, ListPen::kHolds);
  // These references are held across redraws and page turns, which must therefore leave the
  // hotspots where they are in memory.
  const Hotspot &cell = *view.Find(0x11335001), &arrow = *view.Find(0x11302000);
  const auto areNewAfter = [&](auto change) {
    // The clock counts whole milliseconds; the pause puts older stamps clearly before the new
    // mark, so that <= cannot take them for new.
    SleepMs(2);
    const int64_t before = MonotonicMs();
    change();
    TakeStock();
    return std::pair(before <= cell.since, before <= arrow.since);
  };
  // Drawing the same records again renews neither stamp. Other records or another page renew the
  // cell, which then stands for something else, but not the arrow, whose meaning stays.
  EXPECT_EQ(areNewAfter([&] { RefreshFlatPage(view); }), std::pair(false, false));
  EXPECT_EQ(areNewAfter([&] { view.Take(11); }), std::pair(true, false)) << "other records";
  EXPECT_EQ(areNewAfter([&] { Tap(730, 560); }), std::pair(true, false)) << "the next page";
  EXPECT_TRUE(view.on.Counts(view, arrow.dwID));
  EXPECT_FALSE(view.on.Counts(view, cell.dwID));
}

TEST_F(ListOfPages, ADeletionKeepsThePageAsFarAsTheListReaches) {
  // Static, so that the callback in the global list can read it without a capture and does not
  // outlive it.
  static int left;
  left = 11;
  Open(left, ListPen::kHolds);
  list.Count = [](WindowRecord& page) { page.lDBTotal = left; };
  for (int i = 0; i < 2; ++i) Tap(730, 560);
  ASSERT_EQ(view.lCurData, 2);
  // Eleven records reach page 2 but ten end on page 1, so the refresh has to step back by one.
  left = 10;
  RefreshFlatPage(view);
  EXPECT_EQ(view.lCurData, 1);
}

TEST_F(ListOfPages, ADragCancelsTheTapOnlyWhereThereAreSeveralPages) {
  // Five records fill one page and six need a second. The cell is wide enough that the finger
  // lifts on it again, so with one page the drag still counts as a tap.
  for (int records : {5, 6}) {
    Open(records, ListPen::kHolds);
    Drag(300, 240, 600, 240);
    EXPECT_EQ(chosen.size(), records == 5 ? 1u : 0u);
    EXPECT_EQ(view.lCurData, 0);
  }
}

TEST_F(ListOfPages, ASwipeShowsTheNeighbourAndItsLastMotionDecides) {
  Open(11, ListPen::kSwipes);
  Drag(300, 240, 900, 240);
  EXPECT_EQ(view.lCurData, 0);
  Drag(900, 240, 300, 240);
  ASSERT_EQ(view.lCurData, 1);

  Press(900, 240);
  // The finger has gone 400 to the left, so the seam between page 1 and page 2 stands at 1280 -
  // 400 = 880, between the two points looked at.
  gMainFrame.MouseMove(GetTickCount() + 60'000, 500, 240);  // never late
  EXPECT_EQ(See().At(860, 300), kPageColours[1]);
  EXPECT_EQ(See().At(900, 300), kPageColours[2]);
  // At 600 the finger is still 300 left of where it came down, but its last motion went right, so
  // page 0 follows and not page 2.
  Move(600, 240);
  Release(600, 240);
  EXPECT_EQ(view.lCurData, 0);
  EXPECT_EQ(See().At(1200, 300), kPageColours[0]);
  EXPECT_TRUE(chosen.empty());
}

TEST_F(ListOfPages, ASwipeThatAMessageHasEndedTurnsNoPage) {
  Open(11, ListPen::kSwipes);
  Drag(900, 240, 300, 240);
  ASSERT_EQ(view.lCurData, 1);
  // One pull to each side, as either could turn a page. The box opens while the finger is down,
  // and the lifting that comes after it must leave both the page number and the strip as they
  // were.
  for (const int to : {600, 200}) {
    Press(400, 240);
    Move(to, 240);
    KRMessageBox("登录成功!", kSuccess);
    ASSERT_EQ(gTopMenuID, kMessageBoxPopUp);
    Release(to, 240);
    Tap(20, 500);
    ASSERT_EQ(gTopMenuID, 0u);
    EXPECT_EQ(view.lCurData, 1);
    EXPECT_EQ(See().At(5, 300), kPageColours[1]);
  }
}

TEST_F(ListOfPages, PagesThatRollFormARing) {
  Open(11, ListPen::kRolls);
  // Pulling down on page 0 leads to the last of the three pages, and pulling up from there leads
  // to page 0 again.
  Drag(300, 240, 300, 440);
  EXPECT_EQ(view.lCurData, 2);
  Drag(300, 440, 300, 240);
  EXPECT_EQ(view.lCurData, 0);
  for (int drift : {0, 1, -10}) {
    Drag(300, 240, 600, 240 + drift);
    EXPECT_EQ(view.lCurData, 0) << "sideways";
  }
}

}  // namespace
}  // namespace ktv
