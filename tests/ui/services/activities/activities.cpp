// The windows of the activities that no guest reaches, and what a guest's script cannot bring about.
#include "ui/services/activities/activities.h"

#include "device/gbk.h"
#include "ktv/camera_state.h"
#include "ktv/engine/engine.h"
#include "ktv/play_state.h"
#include "ktv/room/room_state.h"
#include "ktv/score_state.h"
#include "ui/screen.h"
#include "ui/services/activities/activity.h"
#include "ui/window/buttons.h"
#include "widget/window_ids.h"

namespace ktv::tests {

namespace {

class Activities : public Panel {
 protected:
  void SetUp() override {
    LoadPictures();
    QueryServerInfo service = QueryServer("10.10.1.1");
    SetQueryKTVServiceServer(&service, 1);
    gBoxType = kMainBox;
    gIsScoreThread = gnUSBCameraEncoder = 0;
    // A running contest is the starting point; tests that need another activity or state set it
    // after this.
    ActivityRecord contest = {1, kActivityRunning, kRecordingContest, "夏日好声音", "voice.jpg"};
    ChooseActivity(contest);
  }

  // Loads the skin straight into the window's slot. Tests call this before a switch leads to that
  // window, so that its buttons are there to be tapped.
  static WindowRecord& WithSkin(int index, const char* name) {
    EXPECT_TRUE(LoadHotspots(name, gClientView[index], 0));
    return gClientView[index];
  }

  static WindowRecord& Open(uint32_t id) {
    // One record serves all calls, so a reference from an earlier Open shows the pop-up opened
    // last. The id tells the shared Create which of the pop-ups to build.
    static WindowRecord menu;
    menu.dwModuleID = id;
    menu.on.Create = TopMenuActivityInfoCreate;
    gActivityPopUpSkin = MadeSkin("ActivityInfo");
    return *OpenTopMenu(menu);
  }

  // The window must have the command, as the result of Find is used unchecked.
  static bool IsLive(WindowRecord& window, uint32_t command) { return window.Find(command)->wFlags & kLive; }
};

TEST(ActivityPictures, AreAskedForAsBmp) {
  // The ending is swapped for .bmp whatever the length of the old one, as with .jpeg. An ending
  // that is not a picture's, an empty name or an empty host gives an empty address.
  const std::pair<const char*, const char*> cases[] = {{"a.jpg", "http://host/Activity/a.bmp"},
                                                       {"king.jpeg", "http://host/Activity/king.bmp"},
                                                       {"a.b", ""},
                                                       {"", ""}};
  for (const auto& [file, address] : cases) EXPECT_EQ(ActivityPictureAddress("host", file), address) << file;
  EXPECT_EQ(ActivityPictureAddress("", "a.jpg"), "");
}

TEST_F(Activities, TheSwitchPageSwitchesScoringUnlessSomethingElseNeedsTheBox) {
  constexpr uint32_t kScoredSongs = 0x60000005, kOn = 0x60000006, kOff = 0x60000007;
  WindowRecord& page = WithSkin(kScoreSwitchView, "ScoreSwitch.hst");
  ASSERT_TRUE(SwitchView(kScoreSwitchView));
  See("scoring-switch");
  // Set before a tap that will be refused: the key clears this status even though scoring does not
  // start.
  KRSetSongClimaxStatus(1);
  // Each hindrance is set alone and taken back before the next, so that every refusal has a single
  // cause.
  KRSetNetSportEventLiveStatus(1);
  TapButton(page, kOn);
  KRSetNetSportEventLiveStatus(0);
  ASSERT_TRUE(gpCurTopMenu);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "赛事转播中,\t不能开启打分功能!");
  EXPECT_EQ(KRGetSongClimaxStatus(), 0);
  CloseTopMenu();
  gnUSBCameraEncoder = 1;
  TapButton(page, kOn);
  ASSERT_TRUE(gpCurTopMenu);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "当前正在录像\t不能开启打分功能!");
  EXPECT_EQ(gIsScoreThread, 0);
  CloseTopMenu();

  gnUSBCameraEncoder = 0;
  gBoxType = kClientBox;  // its main box plays the songs
  TapButton(page, kOn);
  EXPECT_TRUE(gpCurTopMenu);
  EXPECT_EQ(gIsScoreThread, 0);
  CloseTopMenu();

  // With nothing left in the way the key works, and then goes dead because scoring is already on.
  gBoxType = kMainBox;
  TapButton(page, kOn);
  EXPECT_EQ(gIsScoreThread, 1);
  EXPECT_FALSE(IsLive(page, kOn));
  TapButton(page, kOff);
  EXPECT_EQ(gIsScoreThread, 0);

  // The scored songs open in another window, whose skin has to be loaded before the tap leads
  // there.
  WithSkin(kScoreView, "score.hst");
  TapButton(page, kScoredSongs);
  EXPECT_EQ(ModuleOf(gpCurClientView), kScorePage);
  EXPECT_EQ(gpCurClientView->lDBTotal, 35);
}

TEST_F(Activities, NineWinnersTakeThreePages) {
  constexpr uint32_t kClose = 0xf214000, kBack = 0xf400001, kForward = 0xf400002;
  WindowRecord& menu = Open(kActivityPrizePopUp);
  // Back on the first page and a third step forward on the last both change nothing, so the pages
  // run from 0 to 2.
  TapButton(menu, kBack);
  EXPECT_EQ(menu.lCurData, 0);
  See("winners");
  for (int n = 0; n < 3; ++n) TapButton(menu, kForward);
  EXPECT_EQ(menu.lCurData, 2);
  TapButton(menu, kClose);
  EXPECT_EQ(gpCurTopMenu, nullptr);

  // The returned reference is not needed, since menu is the same record. Its four entries fit on
  // one page, which leaves the forward key dead.
  Open(kActivityInfoPopUp);
  See("activity-info");
  EXPECT_EQ(menu.lDBTotal, 4);
  EXPECT_FALSE(IsLive(menu, kForward));
}

TEST_F(Activities, BackDropsTheSearchWordFirstAndAClientBoxPlaysNothing) {
  constexpr uint32_t kNewest = 0xF1630032, kListen = 0x68009001, kBack = 0x68003000;
  WindowRecord& page = WithSkin(CLIENTVIEW_ACTIVITYSONG, "ActivitySong.hst");
  CreateActivitySongViewTopMenuButton(page);
  ASSERT_TRUE(SwitchView(CLIENTVIEW_ACTIVITYSONG));
  TapButton(page, kNewest);
  EXPECT_EQ(page.lDBTotal, 20);
  EXPECT_TRUE(IsLive(page, kListen));

  // A word that matches no entry. The page is loaded and drawn by hand to take it in, and with no
  // entries there is nothing to listen to.
  gbk::Copy(gszSquareSongSearchWord, "nobody");
  page.Initialize();
  page.Draw();
  EXPECT_EQ(page.lDBTotal, 0);
  EXPECT_FALSE(IsLive(page, kListen));
  gBoxType = kClientBox;
  // The first step back drops the word and stays on the page. All 20 entries return, yet the
  // listen key stays dead, now because of the kind of box.
  TapButton(page, kBack);
  EXPECT_EQ(gpCurClientView, &page);
  EXPECT_EQ(page.lDBTotal, 20);
  EXPECT_FALSE(IsLive(page, kListen));
}

TEST_F(Activities, TheSearchCommandOpensTheCommunitysKeyboard) {
  WindowRecord& page = WithSkin(CLIENTVIEW_ACTIVITYSONG, "ActivitySong.hst");
  ASSERT_TRUE(SwitchView(CLIENTVIEW_ACTIVITYSONG));
  // The command goes straight to the page's handler, without a tap on a button.
  page.HandleLBtnUp(0x68044000);
  EXPECT_EQ(gpCurTopMenu, &gTopMenu[kMasterSpellMenu]);
}

TEST_F(Activities, AClosedRoomDoesNotSignUpForTheLevels) {
  constexpr uint32_t kSignUp = 0x11301001;
  ChooseActivity({3, kActivityRunning, kLevelChallenge, "麦霸大闯关", "levels.png"});
  WindowRecord& page = WithSkin(kLevelView, "ChuangGuan.hst");
  ASSERT_TRUE(SwitchView(kLevelView));
  ASSERT_TRUE(IsLive(page, kSignUp));
  // Closed while the key is still live, so the refusal has to come from the handling of the tap.
  // Loading and drawing the page afterwards is what turns the key off.
  gRoom.Closes();
  TapButton(page, kSignUp);
  page.Initialize();
  page.Draw();
  // Opened again before the checks, because a failing ASSERT leaves the test at once and the room
  // would stay closed for later ones.
  gRoom.Opens();
  ASSERT_TRUE(gpCurTopMenu);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "报名失败，请联系服务生开台~");
  EXPECT_EQ(page.dwModuleID, kLevelPage);
  EXPECT_FALSE(IsLive(page, kSignUp));
  EXPECT_EQ(gIsScoreThread, 0);
}

TEST_F(Activities, AContestThatHasNotBegunShowsNoEntries) {
  WindowRecord& page = WithSkin(CLIENTVIEW_ACTIVITYSONG, "ActivitySong.hst");
  CreateActivitySongViewTopMenuButton(page);
  // Set after SetUp has chosen a running contest and before the page opens, which then finds the
  // contest still to come.
  gnActivityIsDoing = kActivityComing;
  ASSERT_TRUE(SwitchView(CLIENTVIEW_ACTIVITYSONG));
  TapButton(page, 0xF1630031);
  ASSERT_TRUE(gpCurTopMenu);
  EXPECT_STREQ(gpCurTopMenu->czNavigation, "活动未开始");
  EXPECT_EQ(page.lDBTotal, 0);
}

}  // namespace

}  // namespace ktv::tests
