/*
 * Drives the song charts, the theme page and the search through their button commands and through
 * touches at screen positions. The fixture resets the module numbers and parses the two skins into
 * their views; Open then switches to the chart view for one page kind. The tests read the outcome
 * from the view's records and lCurData, from the length of the song queue and from the current
 * view. Many of these are globals that outlive a test, so a test that changes the theme, template
 * or disco settings puts them back at its end.
 */
#include "device/gbk.h"
#include "ktv/queue/song_list.h"
#include "ktv/records.h"
#include "ktv/score_state.h"
#include "ktv/template.h"
#include "ui/keyboards/song_filter.h"
#include "ui/lists/column_band.h"
#include "ui/screen.h"
#include "ui/songs/chart_tabs.h"
#include "ui/songs/chart_view.h"
#include "ui/songs/online_module.h"
#include "ui/songs/search/search_view.h"
#include "ui/songs/theme_view.h"
#include "ui/window/page_context.h"
#include "widget/window_ids.h"

namespace ktv::tests {

class Charts : public Panel {
 protected:
  Charts() {
    LoadPictures();
    gnCurModuleID = gnCurSongModuleID = gnNewModuleType = 0;
    // The skins are made once for all tests, but parsed into the views again for each.
    static const SkinFile charts = MadeSkin("TopLibView"), results = MadeSkin("SearchResultView");
    ParsePngHotspotFromHst(charts.bytes.get(), charts.size, gClientView[CLIENTVIEW_TOPLIB], 1);
    ParsePngHotspotFromHst(results.bytes.get(), results.size, gClientView[CLIENTVIEW_SEARCHRESULT], 1);
  }

  WindowRecord& Open(uint32_t page) { return *SwitchView(CLIENTVIEW_TOPLIB, {.module = page, .data = 7}); }
  int Queued() { return GetSongListTotalCount(1); }
};

TEST_F(Charts, PagesAreTurnedByScreensToTheLastOne) {
  WindowRecord& page = Open(kChartsPage);
  // Five songs make a page, and a started page counts: 26 songs give (26 + 4) / 5 = 6 pages.
  const int pages = (page.lDBTotal + 4) / 5;
  ASSERT_GT(pages, 5);
  // One press turns two pages, so this presses more often than needed and the surplus must change
  // nothing. Two pages are seen at once, which makes pages - 2 the last place to stop.
  for (int i = 0; i < pages; ++i) page.HandleLBtnUp(0x11302000);
  EXPECT_EQ(page.lCurData, pages - 2);
  page.HandleLBtnUp(0x11301000);
  EXPECT_EQ(page.lCurData, pages - 4);
}

TEST_F(Charts, ADraggedPageComesToRestOnAPage) {
  WindowRecord& page = Open(kChartsPage);
  Drag(900, 300, 500, 300);
  DrawAll();
  EXPECT_GT(page.lCurData, 0);
  EXPECT_LT(page.lCurData, 3);
  // Both are read after DrawAll, when the pages have come to rest; the tap must not change the
  // place used for the record below.
  const int at = page.lCurData, before = Queued();
  Tap(200, 250);  // the second song there
  EXPECT_EQ(Queued(), before + 1);
  // Page at starts at record at * 5, so its second song is one further: on page 2 that is record
  // 11.
  EXPECT_EQ(GetMediaProperty(page.Records<MediaRecord92>()[size_t(at * 5 + 1)].dwSongID), 2);
  See("chart");
}

// A touch stops the pages where they are: a song under it isn't meant, the way back is.
TEST_F(Charts, ATouchStopsThePagesBetweenTwo) {
  // The same spot is tried at two heights: 250 lies on a song, 560 on the way back.
  for (int y : {250, 560}) {
    WindowRecord& page = Open(kChartsPage);
    Press(900, 300);
    for (int x = 890; x >= 700; x -= 10) Move(x, 300);
    Release(700, 300);  // it would glide on
    const ColumnBand& band = *BandOfPage();
    // The finger went from 900 to 700, and the column stands pulled by just that much.
    EXPECT_EQ(band.InColumn(), 200);
    const int before = Queued();
    Tap(1060, y);
    DrawAll();
    EXPECT_EQ(Queued(), before);
    EXPECT_EQ(band.InColumn(), 0);
    // The tap on the song leaves the page open, the tap on the way back closes it.
    EXPECT_EQ(gpCurClientView == &page, y == 250);
  }
}

TEST_F(Charts, TabsChooseTheRanking) {
  gnCurModuleID = 105;
  WindowRecord& page = Open(kChartsPage);
  const uint32_t first = page.Records<MediaRecord92>()[0].dwSongID;
  page.HandleLBtnUp(kChartTab);  // the rightmost
  ASSERT_GT(page.lDBTotal, 0);
  EXPECT_NE(page.Records<MediaRecord92>()[0].dwSongID, first);
  const size_t buttons = page.Hotspots().size();
  page.HandleLBtnUp(0x11303000);
  EXPECT_LT(gClientView[CLIENTVIEW_TOPLIB].Hotspots().size(), buttons);  // the tabs went with it
}

TEST_F(Charts, TabsStopWhereThereIsNoRoom) {
  WindowRecord view;
  // Twenty tabs with long names are more than the row holds; six find room and the rest are left
  // out, so none reaches left of 118.
  const std::vector<ChartTab> tabs(20, {std::string("很长很长的名字"), 1, 1});
  EXPECT_EQ(AddChartTabs(view, tabs), 6);
  for (const Hotspot& tab : view.Hotspots()) EXPECT_GE(tab.rcHotspot.left, 118);
  RemoveChartTabs(view);
  EXPECT_TRUE(view.Hotspots().empty());
}

TEST_F(Charts, OnlySongsThatCanBeScoredAreInTheirList) {
  WindowRecord& page = Open(kScoredSongsPage);
  ASSERT_GT(page.lDBTotal, 0);
  for (const SongRecord& song : page.Records<SongRecord>()) EXPECT_EQ(song.btFileKind, 1);
}

TEST_F(Charts, ARankingOffersScoresWhileScoringIsOff) {
  gIsScoreThread = 0;
  WindowRecord& page = Open(kChartsPage);
  const auto songs = page.Records<MediaRecord92>();
  // The position of the first song that can be scored; if there is none it equals the size, which
  // the assertion catches.
  const auto scored =
      uint32_t(std::ranges::find_if(songs, [](auto& song) { return song.btCanScore == 1; }) - songs.begin());
  ASSERT_LT(scored, songs.size());
  // A press moves on by two pages, or ten songs. For song 23 that is two presses, lCurData becomes
  // 4, and the button is number 23 - 20 = 3 on the screen. Reading lCurData keeps this right when
  // the last press stops early.
  for (uint32_t screen = 0; screen < scored / 10; ++screen) TapButton(page, 0x11302000);
  TapButton(page, 0x50020041 + scored - uint32_t(page.lCurData) * 5);
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kScoreDetailsMenu]);
}

TEST_F(Charts, KindsOfSoundHaveTabsOfTheirOwn) {
  WindowRecord& page = Open(kSoundChartPage);
  ASSERT_GT(page.lDBTotal, 0);
  const uint32_t first = page.Records<SongRecord>()[0].dwSongID;
  TapButton(page, kSoundTab + 1);
  EXPECT_EQ(page.Find(kSoundTab + 1)->wState, kHeld);
  EXPECT_NE(page.Records<SongRecord>()[0].dwSongID, first);
  gnEffectState = 5;
  TopLibInitEffects();
  EXPECT_EQ(gnEffectState, 0) << "it has faded";
}

TEST_F(Charts, TheKeyboardOffersTheLettersOfTheChosenSort) {
  gnCurThemeSongType = 1;
  WindowRecord& page = Open(kThemeSongsPage);
  TapButton(page, kChartTab);
  // One bit for each first letter, A being bit 0: a name with C sets bit 2. The keyboard must
  // offer just this set.
  uint64_t letters = 0;
  for (const SongRecord& song : page.Records<SongRecord>())
    letters |= 1ull << (song.szSongName[0] - 'A');  // the names of this sort are English
  EXPECT_EQ(SelectableLetters(page, 0), letters);
}

TEST_F(Charts, APathTooLongForItsFieldIsNone) {
  EXPECT_NE(OnlineSongsFile(Json::Object().Set("data", "a.json")), "");
  EXPECT_EQ(OnlineSongsFile(Json::Object().Set("data", std::string(250, 'a'))), "");
}

TEST_F(Charts, ABoxThatStartsWithATemplateHasThemes) {
  gnThemeSelectID = 5;
  // Tapping a theme turns this from 1 into 2. The exchange below reads it and sets it back to 0 in
  // one step.
  gIsStartSpecialModule = 1;
  gpVersionPath.Set("modules");
  gpSelectedTemplateVersionPath.Set("folder_without_themes");
  InitThemeHotSpot(gClientView[CLIENTVIEW_Theme]);
  gnThemeOffset = 0;
  SwitchView(CLIENTVIEW_Theme);
  EXPECT_NE(See("themes of a template").At(200, 200), 0xff000000);
  Tap(200, 200);
  EXPECT_EQ(gpCurClientView->dwModuleID, kThemeSongsPage);
  EXPECT_EQ(gIsStartSpecialModule.exchange(0), 2);
  // The checks above don't end the test when they fail, so these settings are put back either way.
  gnThemeSelectID = 0;
  gpVersionPath.Set("");
  gpSelectedTemplateVersionPath.Set("");
}

TEST_F(Charts, AnEmptyChartOffersNothing) {
  gnCurModuleID = 105;
  WindowRecord& page = Open(kChartsPage);
  // The records are taken away after the page has opened, so its buttons still exist while nothing
  // stands behind them. The commands go straight to the page and must not reach for a record.
  page.pData.reset();
  page.lDBTotal = 0;
  for (uint32_t command : {0x50020011u, 0x50020021u, 0x50020041u, 0x5002002au}) page.HandleLBtnUp(command);
  EXPECT_EQ(gpCurClientView, &page);
}

TEST_F(Charts, WordsAreFoundInNamesSingersAndLyrics) {
  struct {
    const char* words;
    // Tells by which field a record was found: the one that matched isn't empty.
    bool (*fits)(const SearchRecord& found);
  } const cases[] = {
      {"旧车站", [](const SearchRecord& found) { return found.matchedName[0] != 0; }},
      {"沈青禾", [](const SearchRecord& found) { return found.matchedSingers[0] != 0; }},
      {"停在那个夏天", [](const SearchRecord& found) { return found.lyric[0] != 0; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.words);
    gbk::Copy(strSaveTopNavigation, c.words);
    WindowRecord& page = *SwitchView(CLIENTVIEW_SEARCHRESULT, {.mode = 1});
    ASSERT_GT(page.lDBTotal, 0);
    for (const SearchRecord& found : page.Records<SearchRecord>()) EXPECT_TRUE(c.fits(found));
  }
  const int before = Queued();
  gpCurClientView->HandleLBtnUp(0x10501001);
  gpCurClientView->HandleLBtnUp(0x10501008);  // nothing stands there
  // Of the two commands just one adds a song.
  EXPECT_EQ(Queued(), before + 1);
  See("search");
}

TEST_F(Charts, AThemeOpensItsSongsAndTheWayBackLeadsToIt) {
  WindowRecord& themes = gClientView[CLIENTVIEW_Theme];
  InitThemeHotSpot(themes);
  gnThemeOffset = 0;
  SwitchView(CLIENTVIEW_Theme);
  EXPECT_EQ(gnMaxThemeOff, 1480 - 1220);
  See("themes");
  Tap(200, 200);
  ASSERT_EQ(gpCurClientView, &gClientView[CLIENTVIEW_TOPLIB]);
  EXPECT_EQ(gpCurClientView->dwModuleID, kThemeSongsPage);
  EXPECT_GT(gpCurClientView->lDBTotal, 0);
  gpCurClientView->HandleLBtnUp(0x11303000);
  EXPECT_EQ(gpCurClientView, &themes);

  gnDisableDisco = 1;
  // The theme records are still there after the way back, so the first can be renamed in place.
  // With disco disabled, its command must not leave the page.
  auto* records = static_cast<MediaTypeRecord*>(themes.pData.get());
  gbk::Copy(records[0].szTypeName, "DISCO");
  themes.HandleLBtnUp(0x10240001);
  EXPECT_EQ(gpCurClientView, &themes);
  gnDisableDisco = 0;
}

}  // namespace ktv::tests
