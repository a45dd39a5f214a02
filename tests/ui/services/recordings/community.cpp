/*
 * Drives the pages where guests look through masters, their works and contest songs, and checks
 * the lists and photo albums behind them. The list tests give a GrowingList a small lambda as its
 * server and need no screen. The Community tests open the masters' page and then send commands,
 * taps and drags to whichever page is current. The pages share globals for the kind of masters,
 * the search words and what is playing, so the fixture sets these before it opens the page.
 */
#include "ktv/engine/recorder.h"
#include "ktv/score_state.h"
#include "ktv/users.h"
#include "ui/bars/room_recordings.h"
#include "ui/keyboards/spelling_keys.h"
#include "ui/lists/navigation_bar.h"
#include "ui/screen.h"
#include "ui/services/recordings/community_tabs.h"
#include "ui/services/recordings/contest_songs.h"
#include "ui/services/recordings/growing_list.h"
#include "ui/services/recordings/masters.h"
#include "ui/services/recordings/pages.h"
#include "ui/services/recordings/photo_album.h"
#include "ui/services/recordings/records.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "widget/texts.h"

namespace ktv::tests {

namespace {

// Commands of the buttons. Buttons of a kind share a base to which a number is added: kPlay + 5 is
// the play button of the fifth work on the screen.
constexpr uint32_t kCard = 0x10251000, kForward = 0x65002000, kBack = 0x65003000, kTab = 0x10221000,
                   kPlay = 0x6400a000, kStopWork = 0x6400b000, kListen = 0x6600c000, kFindMaster = 0x65046000,
                   kFindSong = 0x66045000, kDropSearch = 0x65008000;

}  // namespace

// The digits up to the dash, those up to the underscore and the extension fall away, and each of
// these parts may be missing. A name made of nothing else gives an empty title.
TEST(Works, AreCalledByTheirSongs) {
  struct {
    const char *file, *title;
  } const cases[] = {{"501-2000003_夜航的灯.mp3", "夜航的灯"},
                     {"501-夜航的灯.mp3", "夜航的灯"},
                     {"夜航的灯.mp3", "夜航的灯"},
                     {"夜航的灯", "夜航的灯"},
                     {"501-", ""},
                     {".mp3", ""},
                     {"", ""}};
  for (const auto& c : cases) EXPECT_EQ(TitleOfWork(c.file), c.title) << c.file;
}

// The server's list is 1, 2, 3 ...; its third answer fails.
TEST(Works, ComeFromBothEndsOfALongList) {
  constexpr int kTotal = 45;
  int asked = 0, failures = 0;
  auto server = [&](int start, int count, bool backwards) {
    Answer<KWorkRecord> answer;
    // A failure returns before the count, so asked holds only the answers that brought records.
    if (failures > 0 && failures--) return answer;
    ++asked;
    // The number of records ahead of the piece. Backwards, start 1 means the end of the list:
    // eight records begin after 45 - 8 = 37 and are 38 to 45. Start 38 then gives 37 - 8 = 29,
    // which is 30 to 37.
    const int from = backwards ? (start == 1 ? kTotal : start - 1) - count : start - 1;
    auto* records = static_cast<KWorkRecord*>(calloc(size_t(count), sizeof(KWorkRecord)));
    for (int n = 0; n < count; ++n) records[n].nUserID = records[n].nSongID = from + n + 1;
    answer.Take(records, size_t(count));
    return answer;
  };
  GrowingList<KWorkRecord> works(kTotal, server);
  works.Put(0, server(1, 8, false).records());
  // The server leaves this field zero, so the 7 would be lost if the first piece were fetched
  // again.
  works.Update(0, [](KWorkRecord& work) { work.nListenNum = 7; });
  EXPECT_TRUE(works.LoadNext(8));
  EXPECT_TRUE(works.LoadNext(8));
  // One piece has come from each end: places 8 and 44 are filled, while 20 in the middle still
  // holds zeros.
  EXPECT_NE(works.At(8).nUserID, 0);
  EXPECT_NE(works.At(44).nUserID, 0);
  EXPECT_EQ(works.At(20).nUserID, 0);
  failures = 3;
  EXPECT_TRUE(works.LoadNext(8));  // given up
  while (works.LoadNext(8)) {
  }
  // The loop above must end by itself even if a piece was given up; only after this call do all 45
  // places have to be filled.
  works.TryAgain();
  while (works.LoadNext(8)) {
  }
  for (int n = 0; n < kTotal; ++n) EXPECT_EQ(works.At(n).nSongID, n + 1);
  EXPECT_EQ(works.At(0).nListenNum, 7) << "what is there is not asked again";
  // Five answers of eight records make 40, so 45 need a sixth. The one that went into Put is among
  // them.
  EXPECT_EQ(asked, 6);
  EXPECT_EQ(GrowingList<KWorkRecord>(-2, server).Size(), 0);
}

// Records that are all zero still count as loaded, so a list can't take a zero user for a gap.
// Sixteen places in pieces of eight make two questions; the limit of ten passes turns endless
// asking into a failure instead of a hang.
TEST(Works, APieceThatHasComeIsNotAskedAgain) {
  int asked = 0;
  GrowingList<KWorkRecord> works(16, [&](int, int count, bool) {  // of nobody: all zero
    ++asked;
    Answer<KWorkRecord> answer;
    answer.Take(calloc(size_t(count), sizeof(KWorkRecord)), size_t(count));
    return answer;
  });
  for (int pass = 0; pass < 10 && works.LoadNext(8); ++pass) {
  }
  EXPECT_EQ(asked, 2);
}

class Community : public Panel {
 protected:
  Community() {
    LoadPictures();
    InitNormalPageObject();
    NavigationViewLoadNew();
    const QueryServerInfo server = QueryServer("10.10.1.1");
    SetQueryKTVServiceServer(&server, 1);
    SetQueryKavimorBusinessesServer(&server, 1);
    gTransfersvrip.Set("10.10.1.1");
    // The button file is read once for all tests. The static pointer keeps the list alive, and the
    // three pages below share it.
    static const std::shared_ptr<HotspotList> buttons = [] {
      WindowRecord& masters = gClientView[kMastersView];
      EXPECT_EQ(LoadHotspots("SquareView.hst", masters, 0), 1);
      InitMasterHotSpot(masters);
      return masters.pHotspot;
    }();
    for (int page : std::initializer_list<int>{kMastersView, kContestSongsView, kMyWorksView})
      gClientView[page].pHotspot = buttons;
    // The destructor goes to the main page, which needs none of its contents here.
    gClientView[kMainView].on.Create = [](WindowRecord&) {};
    gnMasterType = kMastersEverywhere;
    gnMasterTotalType = 4;
    gszMasterSearchWord[0] = gszSquareSongSearchWord[0] = 0;
    EndPiece(PieceEnd::kByGuest);
    gnEffectState = 3;  // nothing glides in
    // Comes last, when the servers, the buttons and the kind of masters are in place.
    SwitchView(kMastersView, {.draw = 1, .show = 0});
  }
  // Leaving for the main page also drops the masters that were kept, so the next test starts
  // without them.
  ~Community() override { SwitchView(kMainView); }
  WindowRecord& Page() { return *gpCurClientView; }
  void Run(uint32_t command) { Page().HandleLBtnUp(command); }
  // The command must have a button on the current page, because the result of Find is used
  // unchecked.
  bool IsLive(uint32_t command) { return Page().Find(command)->wFlags & kLive; }

  // On the keyboard that the button opens, as letters.
  void Type(uint32_t button, std::string_view word) {
    TapButton(Page(), button);
    ASSERT_EQ(gpCurTopMenu, &gTopMenu[kMasterSpellMenu]);
    TapButton(*gpCurTopMenu, spelling::kLanguage);
    // Each letter raises both halves of the command by one: a is 0x60300061, b is 0x60310062 and e
    // is 0x60340065. Only small letters fit.
    for (char letter : word) TapButton(*gpCurTopMenu, 0x60300061 + uint32_t(letter - 'a') * 0x10001);
  }
  void Search(uint32_t button, std::string_view word) {
    Type(button, word);
    See("community_search");
    // A failed ASSERT in Type leaves only Type, so the keyboard may not be open here.
    if (gpCurTopMenu) TapButton(*gpCurTopMenu, spelling::kOk);
    EXPECT_FALSE(gpCurTopMenu);
  }
};

TEST_F(Community, APhotoBelongsToItsMaster) {
  PhotoAlbum album({"GetMasterPhoto_V2", 16, 150}, {"501\\photo\\501.jpg", "", "502\\photo\\502.jpg"});
  // The first Get finds nothing but makes the photo wanted. One fetch then brings photo 2 as well,
  // and a second has nothing left to do.
  EXPECT_FALSE(album.Get(0));
  EXPECT_TRUE(album.FetchWanted());
  EXPECT_FALSE(album.FetchWanted());
  ASSERT_TRUE(album.Get(0) && album.Get(2));
  EXPECT_FALSE(album.Get(1));
  PhotoAlbum second({"GetMasterPhoto_V2", 16, 150}, {"502\\photo\\502.jpg"});
  second.Get(0);
  second.FetchWanted();
  // The empty path between the two must not shift the photos: the third has to equal the one
  // fetched alone from the same path.
  EXPECT_EQ(*PixelsOf(album.Get(2).get(), 5, 5), *PixelsOf(second.Get(0).get(), 5, 5));
  EXPECT_NE(*PixelsOf(album.Get(2).get(), 5, 5), *PixelsOf(album.Get(0).get(), 5, 5));
}

TEST_F(Community, PhotosThatFailedAreAskedForAgain) {
  PhotoAlbum album({"GetMasterPhoto_V2", 16, 150}, {"501\\photo\\501.jpg"});
  // Without the venue the fetch fails. The photo is wanted anew by the next Get, and succeeds once
  // the venue is back.
  gStandInVenue.reset();
  album.Get(0);
  EXPECT_FALSE(album.FetchWanted());
  UseVenue();
  album.Get(0);
  EXPECT_TRUE(album.FetchWanted());
  EXPECT_TRUE(album.Get(0));
}

TEST_F(Community, TheWallFliesOnAndItsButtonsLeadToAPagesStart) {
  Drag(900, 300, 700, 300, 5);
  const int released = Page().lCurData;
  DrawAll();
  EXPECT_GT(Page().lCurData, released);
  TapButton(Page(), 0x65001000);
  EXPECT_EQ(Page().lCurData, 0);
}

TEST_F(Community, TheKeptWallTellsWhichListItIs) {
  // The entry owns its text on the heap, so the old one is freed and the new one must come from
  // strdup.
  free(std::exchange(gczInfo[329], strdup("全国达人")));
  Page().Initialize(2);
  EXPECT_STREQ(Page().czNavigation, "全国达人");
  TapButton(Page(), kForward);
  Page().Draw(3);
  EXPECT_EQ(Page().lCurData, 0);
}

TEST_F(Community, TabsOfAnActivityStandSideBySide) {
  WindowRecord view;
  InitSquareSongHotSpot(view);
  EXPECT_EQ(view.Hotspots().size(), 6u);
  EXPECT_EQ(view.Find(0x10231002)->rcHotspot.left, 977 + 100);
}

TEST_F(Community, MastersAreAsTheyWereAfterALookAtTheirWorks) {
  ASSERT_EQ(Page().lDBTotal, 30);
  Run(kForward);
  const int first = Page().lCurData;
  // The place counts masters here, not columns: the last screen begins at column 7, and 7 * 2 =
  // 14.
  EXPECT_EQ(first, 14);  // 15 columns, 8 on the screen
  Run(kCard);
  ASSERT_EQ(gpCurClientView, &gClientView[kMyWorksView]);
  Run(kBack);
  EXPECT_EQ(gpCurClientView, &gClientView[kMastersView]);
  EXPECT_EQ(Page().lCurData, first);
  Run(kCard);
  SwitchView(kMainView);
  EXPECT_FALSE(MastersAreKept()) << "nobody waits for the next guests";
}

TEST_F(Community, TheMastersWallFliesOnAfterAFlick) {
  Drag(700, 300, 600, 300, 2);
  // The drag alone passes no whole column; the place changes only as the drawing carries the wall
  // on.
  EXPECT_EQ(Page().lCurData, 0);
  DrawAll();
  EXPECT_EQ(Page().lCurData, 12) << "100 pixels dragged and 948 flown: six columns of two";
}

TEST_F(Community, AllWorksOfAMasterCanBeReached) {
  Run(kCard);  // the first has 37
  ASSERT_EQ(Page().lDBTotal, 37);
  for (int n = 0; n < 5; ++n) Run(kForward);
  // The place counts columns here. Eight columns of four leave 32 works behind, so the last five
  // of the 37 have buttons 1 to 5 and the sixth is dead.
  EXPECT_EQ(Page().lCurData, 8);
  EXPECT_TRUE(IsLive(kPlay + 5));
  EXPECT_FALSE(IsLive(kPlay + 6));
  BeginPlayback({}, {Listening::kWork, 9037});
  // Works arrive piece by piece, so each try draws the page again before it looks at the button.
  EXPECT_TRUE(Eventually([&] { return Page().Draw(3), IsLive(kStopWork + 5); })) << "the last work has come";
  EXPECT_FALSE(IsLive(kPlay + 5));
  EndPiece(PieceEnd::kByGuest);
}

TEST_F(Community, TabsLeadToSongsAndBack) {
  Run(kTab + 1);
  ASSERT_EQ(gpCurClientView, &gClientView[kContestSongsView]);
  EXPECT_EQ(Page().lDBTotal, 25);
  EXPECT_EQ(gnSquareSongType, 1);
  Run(kTab + 4);
  EXPECT_EQ(gpCurClientView, &gClientView[kMastersView]);
  Run(kTab + 3);
  EXPECT_EQ(Page().lDBTotal, 10);
  EXPECT_EQ(gnMasterType, kMastersHere);
}

TEST_F(Community, TheSearchFindsMastersAndContestSongs) {
  const struct {
    int tab, page;
    uint32_t button;
    int found, all;
  } cases[] = {{4, kMastersView, kFindMaster, 1, 30}, {2, kContestSongsView, kFindSong, 7, 25}};
  LoadHotspots("InputSpell.hst", gTopMenu[kMasterSpellMenu], 1);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.tab);
    TapButton(Page(), kTab + uint32_t(c.tab));
    Type(c.button, "echo");
    // Closing the keyboard this way drops the typed word, and the list stays whole.
    Tap(100, 300);  // beside the keyboard
    EXPECT_EQ(Page().lDBTotal, c.all);
    Search(c.button, "echo");
    ASSERT_EQ(gpCurClientView, &gClientView[c.page]);
    EXPECT_EQ(Page().lDBTotal, c.found);
    See("community_found");
    TapButton(Page(), kDropSearch);
    EXPECT_EQ(Page().lDBTotal, c.all);
    Search(c.button, "echo");
    Search(c.button, "");
    EXPECT_EQ(Page().lDBTotal, c.all) << "no word: the tab's own list";
  }
}

TEST_F(Community, ASongGetsFlowersFromOthersOnly) {
  Run(kTab + 1);
  Page().llUserData = 2;
  const SquareSongRecord song = ContestSong(2);
  gTopMenu[kPreviewMenu].on.Create = TopMenuSquareSongCreate;
  OpenTopMenu(kPreviewMenu);
  See("contest_song");
  struct {
    int user, flowers;
  } const cases[] = {{0, 0}, {song.nUserID, 0}, {7, 1}};
  // The guest who may give a flower comes last: the count is compared with the one from before the
  // loop, so an earlier flower would upset the other rows. User 0 is nobody, and the second is the
  // song's own singer.
  for (const auto& c : cases) {
    KUserInfo user;
    user.id = c.user;
    SetCurrentKUser(user);
    gTopMenu[kPreviewMenu].HandleLBtnUp(0x307);
    EXPECT_EQ(ContestSong(2).nFlowerNum, song.nFlowerNum + c.flowers) << c.user;
  }
  SetCurrentKUser({});
  gTopMenu[kPreviewMenu].on.Create = TopMenuSquareSongTypeCreate;
  OpenTopMenu(kPreviewMenu);
  gpCurTopMenu->HandleLBtnUp(0x102);
  EXPECT_FALSE(gpCurTopMenu);
  EXPECT_EQ(gnSquareSongType, 2);
}

// Three obstacles are tried in turn: no server address, a recording in progress and a device that
// isn't ready. After each, Listening{} shows that no work was marked as playing.
TEST_F(Community, AWorkThatCantBePlayedIsNotMarked) {
  Run(kTab + 2);
  strcpy(gszRecordSvrIP, "");
  Run(kListen + 1);
  EXPECT_EQ(GuestsListenTo(), Listening{});
  CloseTopMenu();
  strcpy(gszRecordSvrIP, "10.10.1.1");
  AskToRecord();
  TapButton(Page(), kListen + 1);
  EXPECT_STREQ(gTopMenu[kMessageBoxMenu].czNavigation, "有歌曲正在录音，请先切歌!");
  EndPiece(PieceEnd::kRefused);
  EXPECT_EQ(GuestsListenTo(), Listening{});
  gRecordDevInited = 0;
  Run(kListen + 1);
  EXPECT_EQ(GuestsListenTo(), Listening{});
  gszRecordSvrIP[0] = 0;
}

}  // namespace ktv::tests
