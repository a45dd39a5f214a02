/*
 * Opens pages of songs and checks how their band of columns slides, how keyboards narrow the list,
 * how queued songs are marked and where "back" leads. Input comes either as strokes and taps of
 * the pen or as key codes given straight to the page or its keyboard. The results are read from
 * the band, the current view, the queue or the pixels of the screen. After a drag, DrawAll has to
 * run before the resting place of the band can be checked. The queue, the module and the typed
 * text are global, so tests that depend on them set them first.
 */
#include "ui/songs/pages/song_page.h"

#include <algorithm>

#include "device/clock.h"
#include "device/gbk.h"
#include "ktv/queue/playlist.h"
#include "ktv/queue/song_list.h"
#include "ui/keyboards/filter_keys.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/keyboards/song_filter.h"
#include "ui/screen.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/songs/pages/singer_songs.h"
#include "ui/songs/pages/song_band.h"
#include "ui/songs/pages/song_module.h"
#include "ui/window/cover.h"
#include "ui/window/motion/glide.h"
#include "ui/window/page_context.h"
#include "ui/window/refresh.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv::tests {

// Sets up a venue to search, the keyboards and the hotspots that a song page needs. Tests either
// take the venue's songs through SwitchView or made-up ones through Open.
class SongPageTest : public Panel {
 protected:
  SongPageTest() {
    UseVenue();
    KeyBoardAnalysis();
    // Without a module no recommendation stands before the songs, and the band starts at song 0.
    gnCurSongModuleID = gnModuleID = 0;
    // The hotspots are made for one page and then used by the five others, so this has to come
    // before the loop.
    InitViewSongHotspot(gClientView[kAllSongsView]);
    for (int page : {kNewSongView, kTypeSongView, kSingerSongView, kMyLibSongView, kUserShowSongView})
      gClientView[page].pHotspot = gClientView[kAllSongsView].pHotspot;
  }

  // A page with that many songs, as a search hands them over.
  WindowRecord& Open(int songs, int page = kAllSongsView) {
    // Static, so that the function without captures below can read it.
    static int count;
    count = songs;
    // The records are set after the page has been created, so they replace what it has found by
    // itself.
    SwitchView(page, {.mode = 10, .afterCreate = [](WindowRecord& view) {
                        auto* records =
                            static_cast<SongRecord*>(calloc(size_t(count) + 1, sizeof(SongRecord)));
                        for (int i = 0; i < count; ++i) {
                          // Song i has the number 1001 + i, by which tests find it again in the
                          // queue.
                          records[i].dwSongID = 1001 + i;
                          gbk::Copy(records[i].szSongName, "歌曲" + std::to_string(i));
                        }
                        view.pData.reset(records);
                        view.lDBTotal = count;
                      }});
    return *gpCurClientView;
  }
  // The codes of the letters are 0x100000 apart, starting with A: Y, 24 letters on, is 0x67900000.
  void Key(char letter) { KeyBoardHandleLBtnUp(0x66100000 + (letter - 'A') * 0x100000); }
  // An empty page has no cell 0 to ask, so it answers with an empty name.
  std::string FirstName() { return SongsOfPage()->Size() ? SongsOfPage()->Cell(0).name : ""; }
};

// Checks how far the band can slide, with the keyboard beside it and without. The limit is 0 as
// long as the songs fit.
TEST_F(SongPageTest, TheLastColumnCanBeReached) {
  // A column holds four songs and is 410 wide. Thirteen songs need four columns: with the keyboard
  // two are in view and the limit is 2 * 410 + 20 = 840; without it a third one fits and 430 is
  // left.
  struct {
    int songs, withKeyboard, without;
  } const cases[] = {{0, 0, 0},     {1, 0, 0},      {8, 0, 0},       {9, 430, 0},
                     {12, 410, 20}, {13, 840, 430}, {40, 3300, 2890}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.songs);
    Open(c.songs);
    EXPECT_EQ(SongBand().MaxOffset(), c.withKeyboard);
    SetKeyBoardShowType(KEYBOARD_NONE);
    // The page has to be built again before the new width counts. The next Open brings the
    // keyboard back.
    gpCurClientView->Initialize(10, 0);
    EXPECT_EQ(SongBand().MaxOffset(), c.without);
  }
}

TEST_F(SongPageTest, PagesAreTurnedToTheEndAndBack) {
  WindowRecord& page = Open(41);
  // A page is two columns, eight songs. Song 40 stands alone in the eleventh column, so the fifth
  // step goes only from 32 to 36, where the last two columns are in view, and the sixth changes
  // nothing.
  const int forward[] = {8, 16, 24, 32, 36, 36};
  for (int first : forward) {
    page.HandleLBtnUp(0x11302000);
    EXPECT_EQ(FirstSongOnScreen(), first);
  }
  // The first step back leads from 36 to 32 and not to 28, so the pages start at multiples of
  // eight again.
  for (int first : {32, 24, 16, 8, 0, 0}) {  // the short last page skips none
    page.HandleLBtnUp(0x11301000);
    EXPECT_EQ(FirstSongOnScreen(), first);
  }
  EXPECT_EQ(SongBand().Offset(), 0);
}

// While the pen is down the band follows it pixel by pixel; once let go, it glides on or returns
// to its limits.
TEST_F(SongPageTest, TheBandFollowsThePenAndComesToRest) {
  Open(400);
  Press(600, 300);
  for (int x = 590; x >= 100; x -= 10) Move(x, 300);
  // The pen has gone from 600 to 100. These 500 pixels are one column of 410, which makes song 4
  // the first, and 90 of the next.
  EXPECT_EQ(SongBand().Offset(), 500);
  EXPECT_EQ(FirstSongOnScreen(), 4);
  EXPECT_EQ(SongBand().InColumn(), 90);
  Release(100, 300);
  DrawAll();  // it glides on
  EXPECT_GT(SongBand().Offset(), 500);

  // Pulled beyond the start it comes back, whether let go slowly or thrown.
  for (int step : {2, 12}) {
    Open(400);
    Press(200, 300);
    for (int x = 200; x <= 280; x += step) Move(x, 300);
    EXPECT_LT(SongBand().Offset(), 0);
    // The pen trembles on the spot for a while, so that no speed is left when it is lifted.
    for (int i = 0; i < 8 && step == 2; ++i) Move(280 + i % 2, 300);
    Release(280, 300);
    DrawAll();
    EXPECT_EQ(SongBand().Offset(), 0);
    EXPECT_EQ(SongBand().InColumn(), 0);
  }
}

TEST_F(SongPageTest, AThrowPastTheEndEndsAtTheLastColumn) {
  Open(41);
  // Seven strokes of 600 pixels are 4200, more than the 3710 that the band can slide, even without
  // any glide.
  for (int i = 0; i < 7; ++i) {
    Drag(700, 300, 100, 300, 5);
    DrawAll();
  }
  EXPECT_EQ(SongBand().Offset(), SongBand().MaxOffset());
  // The end lies at 9 * 410 + 20: nine columns of four songs are gone, and 20 pixels of the tenth.
  EXPECT_EQ(FirstSongOnScreen(), 36);
  EXPECT_EQ(SongBand().InColumn(), 20);
}

TEST_F(SongPageTest, ATapQueuesTheSongUnderThePen) {
  Open(400);
  Press(600, 300);
  // From 600 to 190 are 410 pixels, exactly one column. The trembling after it keeps the band from
  // gliding further.
  for (int x = 590; x >= 190; x -= 10) Move(x, 300);  // a column further
  for (int i = 0; i < 8; ++i) Move(190 + i % 2, 300);
  Release(190, 300);
  DrawAll();
  // The queue is not emptied here, so only the difference counts.
  const int before = GetSongListTotalCount(1);
  Tap(300, 260);  // second row, right of the singer
  EXPECT_EQ(GetSongListTotalCount(1), before + 1);
  // The first column in view starts with song 4, so its second row is song 5.
  EXPECT_EQ(GetMediaProperty(1001 + 5), 2);
}

// The keys are the first letters of the syllables, and four of them leave one song. A single
// "back" takes all four away and stays on the page.
TEST_F(SongPageTest, LettersNarrowTheListAndBackWidensIt) {
  SwitchView(kAllSongsView);
  const int all = gpCurClientView->lDBTotal;
  EXPECT_GT(all, 300);
  Key('Y');
  Key('H');
  Key('D');
  Key('D');
  ASSERT_EQ(gpCurClientView->lDBTotal, 1);
  EXPECT_EQ(FirstName(), "夜航的灯");
  EXPECT_EQ(PageStack.bKeep, 1);
  gpCurClientView->HandleLBtnUp(0x11303000);  // back
  EXPECT_EQ(gpCurClientView, &gClientView[kAllSongsView]);
  EXPECT_EQ(gpCurClientView->lDBTotal, all);
}

// Unlike typed letters, a handwritten name is not taken back first: "back" goes straight to the
// main page.
TEST_F(SongPageTest, BackLeavesAListThatWasFoundByHand) {
  SwitchView(kAllSongsView);
  SetCurrentShowType(KEYBOARD_HANDWRITE);
  gInputSpellView.SetText("夜");
  // The search takes over the text of the keyboard here, which is why it is set before.
  gpCurClientView->Initialize(10, 0);
  ASSERT_STREQ(szHandWriteMsg, "夜");
  gpCurClientView->HandleLBtnUp(0x11303000);
  EXPECT_EQ(gpCurClientView, &gClientView[kMainView]);
  gInputSpellView.SetText("");
}

// The letter typed on the page before must not get into this line. The number is set before the
// switch, as the line is made when the page opens.
TEST_F(SongPageTest, TheLibraryKeepsItsOwnersNumberInItsLine) {
  SwitchView(kAllSongsView);
  Key('Y');
  gbk::Copy(szMyLibNO, "138");
  EXPECT_EQ(SwitchView(kMyLibSongView)->czNavigation, std::string(UserText(55)) + ">>138");
  szMyLibNO[0] = 0;
}

TEST_F(SongPageTest, ASongThatIsDeletedLosesItsMark) {
  LoadPictures();
  DestroySongList();
  SkinFile skin = MadeSkin("Selected");
  ParsePngHotspotFromHst(skin.bytes.get(), skin.size, gTopMenu[kSelectedSongsMenu], 1);
  Open(8);
  auto secondRow = [&] {
    const Seen seen = See();
    return std::vector(&seen.pixels[225 * Seen::kWidth], &seen.pixels[310 * Seen::kWidth]);
  };
  Tap(300, 150);
  NextSong playing;
  // The first song begins to play. The picture without a mark is taken only now, so that the
  // second tap is all that can change the row.
  NextMediaEx(playing);
  const auto unmarked = secondRow();
  Tap(300, 245);
  ASSERT_FALSE(secondRow() == unmarked);
  ToggleSelectedSongs();
  Tap(1218, 205);
  // The song that is playing still counts; the one deleted in the pop-up does not.
  ASSERT_EQ(GetSongListTotalCount(1), 1);
  Tap(100, 300);  // beside the pop-up
  EXPECT_TRUE(secondRow() == unmarked);
  DestroySongList();
}

// The queue is changed behind the page's back, as from another device. The page learns of it
// through kSongChanged and has to mark its rows anew.
TEST_F(SongPageTest, MarksFollowAQueueThatOthersChange) {
  LoadPictures();
  DestroySongList();
  Open(8);
  auto rows = [&] {
    const Seen seen = See();
    return std::vector(&seen.pixels[120 * Seen::kWidth], &seen.pixels[510 * Seen::kWidth]);
  };
  const auto unmarked = rows();
  AppendMedia(-1, SongsOfPage()->Entry(1));
  Announce(kSongChanged);
  const auto marked = rows();
  EXPECT_FALSE(marked == unmarked);
  // While either of these is set, something covers the page, and a change of the queue must not
  // paint it. The old marks are therefore still seen, until Show paints the page with the present
  // queue.
  for (SharedInt* cover : {&gnIsLockScreen, &gnDouble}) {
    *cover = 3;
    DestroySongList();
    Announce(kSongChanged);
    EXPECT_TRUE(rows() == marked) << "the page came up over what covers it";
    *cover = 0;
    gpCurClientView->Show();
    EXPECT_TRUE(rows() == unmarked);
    // Queues the song again, so that the next round also starts with a mark.
    AppendMedia(-1, SongsOfPage()->Entry(1));
    Announce(kSongChanged);
  }
  DestroySongList();
  Announce(kSongChanged);
  EXPECT_TRUE(rows() == unmarked);
}

// Counts the keys that open a keyboard and can be used. A page offers only those by which its list
// can be searched.
TEST_F(SongPageTest, OffersTheKeyboardsThatCanNarrowItsList) {
  const struct {
    int page, tabs;
  } cases[] = {{kAllSongsView, 7}, {kTypeSongView, 6}, {kUserShowSongView, 1}, {kUserShowSongView2, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.page);
    SwitchView(c.page);
    KeyBoardInit(0, 0);
    EXPECT_EQ(std::ranges::count_if(gInputSpellView.Hotspots(),
                                    [](auto& key) { return KeysOfTab(key.dwID) && key.wState == kNormal; }),
              c.tabs);
  }
}

TEST_F(SongPageTest, ALevelOfTheGameStartsWithTheTappedSong) {
  LoadPictures();
  DestroySongList();
  gPbtTempForTopMenu[TOPMENUVIEW_GAMEMSG] = MadeSkin("gameMsg");
  // This page is not among those that the fixture supplies with hotspots.
  gClientView[kUserShowSongView3].pHotspot = gClientView[kAllSongsView].pHotspot;
  WindowRecord& page = *SwitchView(kUserShowSongView3, {.data = intptr_t("3.txt"), .userData = 3});
  ASSERT_GT(page.lDBTotal, 1);
  // Noted before the taps, as the page may change once the game has begun.
  const uint32_t second = page.Records<SongRecord>()[1].dwSongID;
  Tap(300, 245);
  Tap(367 + 360, 190 + 206);  // sing
  SongEntry song;
  ASSERT_TRUE(GetSongListAndMessage(0, 1, song));
  EXPECT_EQ(song.dwSongID, second);
  EXPECT_EQ(song.szSongName.text, "极限大冒险深海篇(第3关)");
  DestroySongList();
}

// Each case opens a keyboard by its tab, presses one key and checks every song that is left.
TEST_F(SongPageTest, EachFilterReachesTheVenue) {
  struct {
    uint32_t tab, key;
    bool (*fits)(const SongRecord& song);
  } const cases[] = {
      {0x71100005, 0xf1103000, [](const SongRecord& song) { return song.btLanguage == 4; }},
      {0x71100004, 0xf0902000, [](const SongRecord& song) { return strnlen(song.szSongName, 60) >= 3; }},
      {0x71100003, 0xf0503000, [](const SongRecord& song) { return song.btLanguage != 5; }},
      {0x71100006, 0x64000000, [](const SongRecord& song) { return song.btMediaType >> 4 == 2; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.tab);
    SwitchView(kAllSongsView);
    const int all = gpCurClientView->lDBTotal;
    KeyBoardHandleLBtnUp(c.tab);
    KeyBoardHandleLBtnUp(c.key);
    // An empty list would pass the loop below without a single check, and a full one would mean
    // that the key did nothing.
    ASSERT_GT(gpCurClientView->lDBTotal, 0);
    EXPECT_LT(gpCurClientView->lDBTotal, all);
    for (const SongRecord& song : gpCurClientView->Records<SongRecord>())
      EXPECT_TRUE(c.fits(song)) << song.dwSongID;
  }
}

TEST_F(SongPageTest, ASingersSongsAreHis) {
  struct {
    int singer;
    const char* name;
  } const cases[] = {{3, "石小满 "}, {10, "叶小雨 "}};
  SwitchView(kAllSongsView);
  for (const auto& c : cases) {
    OpenSongsOfSinger(c.singer, c.name);
    // The second round comes after Initialize without arguments, which has to ask for the same
    // singer again. The second singer is opened from the page of the first.
    for (int asked = 0; asked < 2; ++asked) {
      ASSERT_GT(gpCurClientView->lDBTotal, 0);
      for (const SongRecord& song : gpCurClientView->Records<SongRecord>())
        EXPECT_EQ(song.dwSongerID, uint32_t(c.singer));
      gpCurClientView->Initialize();
    }
  }
}

TEST_F(SongPageTest, TheWayBackLeadsToWhereTheGuestCameFrom) {
  struct {
    const char* what;
    int page, back;
  } const cases[] = {
      {"a theme's songs", kTypeSongView, CLIENTVIEW_Theme},
      {"all songs", kAllSongsView, kMainView},
      {"the partner's songs", kUserShowSongView2, kMainView},
      {"a level of the game", kUserShowSongView3, CLIENTVIEW_GAMEINFO},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    SwitchView(c.page);
    // The other pages get a Create that does nothing, so that "back" can switch to one without
    // building it.
    for (int i = 0; i < kClientViews; ++i)
      if (i != c.page) gClientView[i].on = {.Create = [](WindowRecord&) {}};
    gpCurClientView->HandleLBtnUp(0x11303000);
    EXPECT_EQ(gpCurClientView, &gClientView[c.back]);
    // ResetWindows brings back the handlers replaced above, which the next case needs for its own
    // page.
    gpCurClientView = nullptr;
    ResetWindows();
  }
}

// The recommendation takes the room of four songs, so the page begins at song -4. The cells of the
// first column have no song, and song 0 is in the fifth cell.
TEST_F(SongPageTest, AModulesRecommendationTakesTheFirstColumn) {
  gnModuleID = gnCurSongModuleID = 4;
  gnModuleType = 1;
  SwitchView(kAllSongsView);
  EXPECT_FALSE(PageHasKeyboard());
  EXPECT_EQ(FirstSongOnScreen(), -4);
  EXPECT_FALSE(CellOf(0x11351003).song >= 0);
  EXPECT_EQ(CellOf(0x11355003).song, 0);
  Tap(376, 210);  // unfolds the text
  EXPECT_EQ(nInfoModuleState, 1);
  gpCurClientView->HandleLBtnUp(0x11302000);
  EXPECT_EQ(FirstSongOnScreen(), 8);
  See("recommendation");

  gpCurClientView->Destroy();  // forgets the module
  gnModuleID = 4;
  // Together with the recommendation there are four columns, three of them in view. One step
  // forward therefore ends at song 0, with all twelve songs on the screen.
  Open(12);  // four more than there is room for beside it
  gpCurClientView->HandleLBtnUp(0x11302000);
  EXPECT_EQ(FirstSongOnScreen(), 0);
  gpCurClientView->HandleLBtnUp(0x11301000);
  EXPECT_EQ(FirstSongOnScreen(), -4);
}

// A page can go while its songs are being painted.
TEST_F(SongPageTest, ThreadsEndWithThePage) {
  for (int i = 0; i < 6; ++i) {
    Open(100 + i);
    SongBand().Scroll(3 + i % 5);
    // Every third round waits a little, so that Destroy meets the painting both just begun and
    // under way. It may return only when the painting has ended.
    if (i % 3 == 0) SleepMs(3);
    gpCurClientView->Destroy();
    EXPECT_FALSE(SongBand().IsPainting());
  }
}

}  // namespace ktv::tests
