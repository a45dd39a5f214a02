/*
 * Drives the page that shows a section's modules as a row of tiles: dragging and flinging the row,
 * opening what is tapped, and the ways back. Only this page is real; the other windows are stubs
 * that merely record that they were opened. Most tests open a section or a made-up module through
 * the fixture and then read the current page, the message on top and gnCurrentModuleID. That last
 * one is set to 0 with each opening, so a visit counted afterwards can be seen.
 */
#include "ui/home/label_page.h"

#include <span>

#include "device/gbk.h"
#include "ktv/cloud/business_settings.h"
#include "ktv/cloud/statistics.h"
#include "ktv/play_state.h"
#include "ui/bars/labels.h"
#include "ui/home/modules.h"
#include "ui/lists/column_band.h"
#include "ui/screen.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"
#include "widget/window_ids.h"

namespace ktv::tests {

namespace {

constexpr int kServices = 2, kFilms = 3;  // tabs of the demo
// What the stub windows return from Initialize. It is read at the moment of the call, so a test
// can set it to 0 to let a page refuse to open.
int initializeResult;

// Every other window only stands there. The test is the message thread.
class LabelPage : public Panel {
 protected:
  LabelPage() {
    LoadPictures();
    const QueryServerInfo cloud = QueryServer("10.10.1.1");
    SetQueryCloudKtvSongServer(&cloud, 1);
    gpVersionPath.Set("modules");
    gnThemeSelectID = 0;
    LoadLabels();
    initializeResult = 1;
    for (WindowRecord& page : std::span(gClientView, kClientViews)) {
      // The page under test keeps its real hooks, which InitViewLabelHotspot gives it below.
      if (&page == &gClientView[kLabelView]) continue;
      page.on.Create = [](WindowRecord& made) {
        made.on.Initialize = [](WindowRecord&, intptr_t, intptr_t, intptr_t) { return initializeResult; };
      };
    }
    for (WindowRecord& menu : std::span(gTopMenu, kTopMenus)) menu.on.Create = [](WindowRecord&) {};
    InitViewLabelHotspot(gClientView[kLabelView]);
    Open(kServices);
  }
  ~LabelPage() override {
    // These are globals of the whole program; left set, they would change what the next test sees.
    gnCurLable = gnIsMovieLabelFlag = gnVIPMode = gnVIPPassword = gnIsNewSurvey = gnCurSongModuleID = 0;
    gBoxType = kMainBox;
  }

  // As a member it is locked before the constructor's body runs and released after the
  // destructor's, so the whole test holds the mutex.
  LockGuard handling{gDCMutex};

  void Open(int section) {
    gnCurLable = section;
    gnCurrentModuleID = 0;
    // Sections count from one and modes from zero, so section 2 is mode 1 and section 0 becomes
    // mode -1.
    SwitchView(kLabelView, {.mode = section - 1});
  }
  void OpenKind(int kind) {
    // Returns to the row first, so that a refused module leaves the guest on a known page with
    // gnCurrentModuleID at 0.
    Open(kServices);
    LabelModuleRecord module = {};
    module.id = 900;
    module.nModuleNodeType = uint32_t(kind);
    gbk::Copy(module.name, "名字");
    OpenModule(module);
  }
  // The pen rests before it lets go: no fling.
  void Pull(int by) {
    // A positive distance pulls the row towards its end. Starting near the opposite edge leaves
    // room on the screen: 1250 - 1200 is still 50.
    const int from = by > 0 ? 1250 : 30;
    Press(from, 300);
    // Twelve moves to the same point leave the pen without speed when it is released.
    for (int n = 0; n < 12; ++n) Move(from - by, 300);
    Release(from - by, 300);
  }
  int Page() { return gpCurClientView->dwIndex; }
  // Empty when the window on top is not a message box, so a test can also check that there was no
  // message.
  std::string Message() {
    return ModuleOf(gpCurTopMenu) == kMessageBoxPopUp ? gpCurTopMenu->czNavigation : "";
  }
};

TEST_F(LabelPage, ATapMeansTheTileUnderThePenWhereverTheRowRests) {
  const struct {
    std::vector<int> pulls;
    // The module is 0 where the tap hits no tile. After pulls of 900 and -300, x 100 is 700 on the
    // row; after 840 and -100, x 10 is 750, and both lie on tile 203. Three pulls of 1200 stop at
    // the end of the row, and -500 at its start.
    int x, module;
  } cases[] = {{{}, 100, 201},
               {{}, 1200, 205},
               {{}, 300, 0},
               {{270}, 1250, 206},
               {{900, -300}, 100, 203},
               {{840, -100}, 10, 203},
               {{1200, 1200, 1200}, 1230, 215},
               {{-500}, 100, 201}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    Open(kServices);
    for (int by : c.pulls) Pull(by);
    EXPECT_EQ(gnCurrentModuleID, 0) << "a drag is no tap";
    Tap(c.x, 300);
    EXPECT_EQ(gnCurrentModuleID, c.module);
  }
}

TEST_F(LabelPage, FlingsEndWithTheLastAndTheFirstTileInPlace) {
  // Three drags are more than the row is long, so the last fling has to stop at the end, 160
  // pixels into column 7 of 12.
  for (int n = 0; n < 3; ++n) Drag(1000, 300, 400, 300), DrawAll();
  EXPECT_EQ(gpCurClientView->lCurData, 12 - 5);
  EXPECT_EQ(BandOfPage()->InColumn(), 160);
  for (int n = 0; n < 3; ++n) Drag(400, 300, 1000, 300), DrawAll();
  EXPECT_EQ(gpCurClientView->lCurData, 0);
  EXPECT_EQ(BandOfPage()->InColumn(), 0);
}

TEST_F(LabelPage, ASectionThatIsNotThereIsAnEmptyRow) {
  // Neither number names a section; the page still opens, with nothing to tap.
  for (int section : {0, 99}) {
    Open(section);
    Tap(100, 300);
    EXPECT_EQ(gpCurClientView->lDBTotal, 0);
    EXPECT_EQ(gnCurrentModuleID, 0);
  }
}

TEST_F(LabelPage, EachKindOpensItsPageAndSomeOnlyOnTheMainBox) {
  // Kind 13 needs gnVIPMode: the next test shows how it is refused without it.
  gnVIPMode = gnIsNewSurvey = 1;
  // Kind, index of the page, its module and top ids, and whether a client box refuses it. Kind 22,
  // for example, opens page 4 on the main box; on a client box the row stays, the message appears
  // and no visit is counted.
  const struct {
    int kind, page;
    uint32_t module, top;
    bool isMainBoxOnly;
  } cases[] = {{2, 2, 0x19200000, 0, false},
               {7, 54, 0x10a00000, 0, false},
               {8, 23, 0x80100000, 0, false},
               {10, 15, 0x10700000, 0, false},
               {11, 20, 0xf110000, 0xf110001, true},
               {12, 20, 0xf110000, 0xf110000, true},
               {13, 39, 0x60000000, 0, false},
               {16, 22, 0x72000000, 0, false},
               {17, 15, 0x73000000, 0, false},
               {18, 18, 0x69000000, 0, false},
               {19, 19, 0x71000000, 0, false},
               {22, 4, 0x51000000, 0, true},
               {23, 21, 0x78000000, 0, true},
               {24, 15, 0x7b000000, 0, false},
               {26, 48, 0x7e000000, 0, false},
               {28, 46, 0xf110002, 0, false},
               {29, 51, 0x81000000, 0, false},
               {31, 61, 0x99000000, 0x9b000000, true},
               {33, 66, 0x9c000000, 0x9d000000, true},
               {34, 68, 0x9f000000, 0, false},
               {36, 69, 0x9f100000, 0x9f100000, true},
               {38, 72, 0x9f300000, 0, true},
               {39, 73, 0x9f400000, 0x9f400001, false},
               {41, 74, 0x11100001, 0, false},
               {42, 75, 0x11100002, 0, false},
               {102, 2, 0x19200000, 0, false},
               {77, 10, 0x79000000, 0, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.kind);
    gBoxType = kMainBox;
    OpenKind(c.kind);
    EXPECT_EQ(Page(), c.page);
    EXPECT_EQ(gpCurClientView->dwModuleID, c.module);
    EXPECT_EQ(gpCurClientView->dwTopID, c.top);
    EXPECT_EQ(gnCurrentModuleID, 900);
    gBoxType = kClientBox;
    OpenKind(c.kind);
    EXPECT_EQ(Page(), c.isMainBoxOnly ? kLabelView : c.page);
    EXPECT_EQ(Message(), c.isMainBoxOnly ? "从机顶盒不支持此功能" : "");
    EXPECT_EQ(gnCurrentModuleID, c.isMainBoxOnly ? 0 : 900);
  }
}

TEST_F(LabelPage, RefusalsLeaveTheGuestInHisSection) {
  OpenKind(13);
  EXPECT_EQ(Message(), "不支持VIP");
  // Unlike the refusal on a client box, this one comes after the visit has been noted.
  EXPECT_EQ(gnCurrentModuleID, 900);
  // With a password asked for, the login comes up over the row and page 39 is not opened yet.
  gnVIPMode = gnVIPPassword = 1;
  OpenKind(13);
  EXPECT_EQ(ModuleOf(gpCurTopMenu), kLoginForVipPopUp);
  EXPECT_EQ(Page(), kLabelView);

  // The page itself now refuses. The row has to come back with its 12 tiles, and the visit is
  // taken back.
  initializeResult = 0;
  OpenKind(36);
  EXPECT_EQ(Message(), "暂不支持此功能");
  EXPECT_EQ(Page(), kLabelView);
  EXPECT_EQ(gpCurClientView->lDBTotal, 12);
  EXPECT_EQ(gnCurrentModuleID, 0);
}

// Kinds 102 and 2 open the same page with the same ids, so gnCurSongModuleID has to be cleared, or
// all songs would still carry the module before.
TEST_F(LabelPage, AllSongsAreNotThoseOfTheSongModuleBefore) {
  OpenKind(102);
  EXPECT_EQ(gnCurSongModuleID, 900);
  OpenKind(2);
  EXPECT_EQ(gnCurSongModuleID, 0);
}

TEST_F(LabelPage, BackLeadsToTheSectionOnlyWhereItHasTiles) {
  for (auto [section, page] :
       {std::pair{kServices, kLabelView}, {0, kMainView}, {kFilms, kMainView}, {99, kMainView}}) {
    SwitchView(kTaxiView);
    // Set after the switch and without opening the section, since only the way back is tested.
    // kFilms leads to the main page here; the last test sets gnIsMovieLabelFlag before it finds
    // films there.
    gnCurLable = section;
    LeavePage();
    EXPECT_EQ(Page(), page) << section;
  }
}

TEST_F(LabelPage, APosterOpensTheModuleThatItNamesWithoutCountingAVisit) {
  // Module 104 is not in this section, so nothing opens; in section 1 it is found.
  FollowPoster(kServices, 104, 0);
  EXPECT_EQ(Page(), kLabelView);
  FollowPoster(1, 104, 0);
  EXPECT_EQ(Page(), kScoreView);
  EXPECT_EQ(gnCurrentModuleID, 0);
}

TEST_F(LabelPage, AFilmsPosterOpensItsPage) {
  // Has to be set before the section is opened, as the row is filled then.
  gnIsMovieLabelFlag = 1;
  Open(kFilms);
  EXPECT_EQ(gpCurClientView->lDBTotal, 2);
  Tap(400, 300);
  EXPECT_EQ(Page(), kLabelMovieView);
  EXPECT_EQ(gpCurClientView->llUserData, 2);
  EXPECT_EQ(gnMovieWayToMovDetailFg, kFilmFromList);
}

}  // namespace

}  // namespace ktv::tests
