/*
 * Pulls, turns and taps the wall of singers, and follows the way from a singer to his songs and
 * back. Open fills the wall with numbered records for tests that need an exact size; others let
 * the view load its own singers. BandOfPage tells how far the wall is pulled in pixels, and
 * lCurData is the index of the first singer on the page. ActorPage and PageStack carry the state
 * between the views, so the fixture clears them before and after each test.
 */
#include "device/gbk.h"
#include "ktv/records.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/song_filter.h"
#include "ui/lists/column_band.h"
#include "ui/screen.h"
#include "ui/songs/singer_view.h"
#include "ui/window/page_context.h"

namespace ktv::tests {

class SingerPage : public Panel {
 protected:
  SingerPage() {
    LoadPictures();
    static const int loaded = SingerPngPicLoad();
    EXPECT_EQ(loaded, 1);
    KeyBoardAnalysis();
    PageStack = ActorPage = {};
    gnActorTypeIndex = 0;
    SkinFile skin = MadeSkin("ViewSong");
    EXPECT_EQ(ParsePngHotspotFromHst(skin.bytes.get(), skin.size, gClientView[kSingerView], 1), 1);
    InitActorHotSpot(gClientView[kSingerView]);
  }
  ~SingerPage() override { PageStack = ActorPage = {}; }

  // A wall with that many singers, as a search hands them over.
  WindowRecord& Open(int singers) {
    // A static, since the hook below captures nothing; each call overwrites it before the view is
    // made.
    static int count;
    count = singers;
    SwitchView(kSingerView, {.mode = 10, .afterCreate = [](WindowRecord& view) {
                               // The view owns the records once pData has them. The extra zeroed
                               // one means there is memory even for no singers.
                               auto* records =
                                   static_cast<ActorRecord*>(calloc(size_t(count) + 1, sizeof(ActorRecord)));
                               for (int i = 0; i < count; ++i) {
                                 records[i].dwActorID = uint32_t(1 + i);
                                 gbk::Copy(records[i].szActorName, "歌手" + std::to_string(i));
                               }
                               view.pData.reset(records);
                               view.lDBTotal = count;
                             }});
    return *gpCurClientView;
  }
};

TEST_F(SingerPage, TheWallGlidesOutSlowly) {
  Open(400);
  Drag(700, 300, 400, 300, 3);
  // Taken when the finger has lifted, so that the pull itself isn't counted in the glide.
  const int letGo = BandOfPage()->Offset();
  DrawAll();
  EXPECT_EQ(BandOfPage()->Offset() - letGo, 948);
}

// How far the wall can be pulled, and the first singer of its last page.
TEST_F(SingerPage, TheLastColumnCanBeReached) {
  // Five singers fill a column of 164 pixels, and a started column counts in full. So 26 singers
  // need one column more than 25, and the end moves from 58 to 58 + 164 = 222. The last page
  // starts five columns before the end: 76 singers make 16 columns, and column 11 starts with
  // singer 55.
  struct {
    int singers, offset, last;
  } const cases[] = {{0, 0, 0},   {12, 0, 0},   {20, 0, 0},    {23, 58, 0},
                     {25, 58, 0}, {26, 222, 5}, {76, 1862, 55}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.singers);
    WindowRecord& page = Open(c.singers);
    EXPECT_EQ(BandOfPage()->MaxOffset(), c.offset);
    // More presses than the wall has pages; the surplus must leave it at its end, and likewise at
    // its start below.
    for (int i = 0; i < 4; ++i) page.HandleLBtnUp(0x11302000);
    EXPECT_EQ(page.lCurData, c.last);
    for (int i = 0; i < 4; ++i) page.HandleLBtnUp(0x11301000);
    EXPECT_EQ(page.lCurData, 0);
  }
}

TEST_F(SingerPage, APulledWallComesBackFromBeyondItsEnd) {
  Open(26);
  Press(600, 300);
  // The finger pulls 500 pixels where the wall has 222. It follows beyond its end, but by 100
  // pixels at most.
  for (int x = 590; x >= 100; x -= 10) Move(x, 300);
  EXPECT_GT(BandOfPage()->Offset(), 222);
  EXPECT_LE(BandOfPage()->Offset(), 322);
  Release(100, 300);
  DrawAll();
  EXPECT_EQ(BandOfPage()->Offset(), 222);
  EXPECT_EQ(gpCurClientView, &gClientView[kSingerView]);  // nobody was chosen
}

TEST_F(SingerPage, ASingerLeadsToHisSongsAndBackToTheWallAsItWas) {
  SwitchView(kSingerView, {.draw = 1});
  gpCurClientView->HandleLBtnUp(0x11302000);
  const int first = gpCurClientView->lCurData;
  EXPECT_EQ(first, 25);
  // The page starts at 25, so 26 is the second record of its first column.
  const uint32_t singer = gpCurClientView->Records<ActorRecord>()[26].dwActorID;
  Tap(120, 280);  // the second card of the first column
  ASSERT_EQ(gpCurClientView, &gClientView[kSingerSongView]);
  EXPECT_EQ(ActorPage.nSelectID, int(singer));
  gpCurClientView->HandleLBtnUp(0x11303000);
  ASSERT_EQ(gpCurClientView, &gClientView[kSingerView]);
  EXPECT_EQ(gpCurClientView->lCurData, first);
  See("singers_again");
}

TEST_F(SingerPage, ThePageButtonsLeadToAPagesStart) {
  WindowRecord& page = Open(60);
  // The finger pulls 356 pixels, which is two columns and a piece, so singer 10 becomes the first.
  Press(600, 300);
  for (int x = 590; x >= 250; x -= 10) Move(x, 300);
  for (int x : {244, 244, 244, 244}) Move(x, 300);  // it does not fly on
  Release(244, 300);
  ASSERT_EQ(page.lCurData, 10);
  // From 10 the button leads to 25 and not to 35, because pages start at multiples of 25. The next
  // press stops at 35, where the last page of 60 singers begins, and the way back goes to 25
  // again.
  const struct {
    uint32_t button;
    int first;
  } taps[] = {{0x11302000, 25}, {0x11302000, 35}, {0x11301000, 25}, {0x11301000, 0}};
  for (const auto& tap : taps) {
    TapButton(page, tap.button);
    EXPECT_EQ(page.lCurData, tap.first);
  }
}

TEST_F(SingerPage, TheWallGoesWhenTheGuestLeavesASingersSongsForAnotherPage) {
  // The main page needn't be built here; what counts is that it isn't the singer's songs.
  gClientView[kMainView].on.Create = [](WindowRecord&) {};
  Open(60);
  Tap(120, 280);
  // While his songs are open the wall is kept for the way back. Going elsewhere must free it.
  ASSERT_TRUE(SingersAreKept());
  SwitchView(kMainView);
  EXPECT_FALSE(SingersAreKept());
}

TEST_F(SingerPage, TheSpellingButtonWorksAfterALetterToo) {
  constexpr uint32_t kButton = 0x11343000;
  WindowRecord& page = *SwitchView(kSingerView, {.draw = 1});
  // The button is put on the page before the letter is chosen. The new list of singers must leave
  // it there, as the reference is used again at the end.
  const Hotspot& button = AddButton(page, kButton, {10, 470, 60, 510});
  // Letters follow each other in steps of 0x100000, so L, the eleventh after A, is 0x66c00000.
  KeyBoardHandleLBtnUp(0x66100000 + ('L' - 'A') * 0x100000);
  TapButton(page, kButton);
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kDrinkSpellMenu]);
  EXPECT_EQ(button.wState, kHeld);
}

TEST_F(SingerPage, KindsAndLettersNarrowTheWall) {
  SwitchView(kSingerView, {.draw = 1});
  const int all = gpCurClientView->lDBTotal;
  Tap(280, 150);  // men
  const int men = gpCurClientView->lDBTotal;
  EXPECT_LT(men, all);
  EXPECT_EQ(gnActorTypeIndex, 1);
  KeyBoardHandleLBtnUp(0x66100000 + ('L' - 'A') * 0x100000);
  EXPECT_LT(gpCurClientView->lDBTotal, men);
  EXPECT_GT(gpCurClientView->lDBTotal, 0);
  // The letter is dropped first and the kind stays; the next command opens the wall to all kinds.
  gpCurClientView->HandleLBtnUp(0x11303000);  // back: all men again
  EXPECT_EQ(gpCurClientView->lDBTotal, men);
  gpCurClientView->HandleLBtnUp(0x11308000);
  EXPECT_EQ(gpCurClientView->lDBTotal, all);
}

// The cards beside the page that are only partly seen choose the singer who stands on them.
TEST_F(SingerPage, ATapChoosesTheCardUnderThePen) {
  Open(60);
  gpCurClientView->HandleLBtnUp(0x11302000);
  Tap(10, 220);  // the top card of the column that went
  // The page starts at 25, so the column to its left begins at index 20. Singers are numbered from
  // 1, which makes this one 21.
  EXPECT_EQ(ActorPage.nSelectID, 1 + 20);
}

// The conversion has to go by whole characters, or it would find the wide A that lies across the
// last two. The wide comma isn't converted.
TEST(SingerNames, WideFormsBecomeNarrow) {
  std::string name = "Ｓ．Ｈ．ｅ＋１＿：？，埃凉";  // the middle bytes of the last two are a wide A
  ChangeStringQuanJiao2BanJiao(name);
  EXPECT_EQ(name, "S.H.e+1_:?，埃凉");
}

}  // namespace ktv::tests
