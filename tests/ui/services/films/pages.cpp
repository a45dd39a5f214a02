// What no script reaches: the older pages, skins and queues that fail, and the columns of a list.

#include "ktv/cloud/film_catalogue.h"
#include "ktv/play_state.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/room_state.h"
#include "ui/home/label_page.h"
#include "ui/screen.h"
#include "ui/services/films/films.h"
#include "ui/services/films/purchase.h"
#include "ui/services/films/tiles.h"
#include "ui/services/payments/payments.h"
#include "ui/window/buttons.h"
#include "ui/window/page_context.h"
#include "ui/window/surroundings.h"
#include "widget/window_ids.h"

namespace ktv::tests {

namespace {

constexpr uint32_t kOrder = 0x11305002, kWeChat = 0x102213, kAddToList = 0x102231;

// The test is the message thread.
class FilmPages : public Panel {
 protected:
  FilmPages() {
    LoadPictures();
    const QueryServerInfo cloud = QueryServer("10.10.1.1");
    SetQueryCloudKtvSongServer(&cloud, 1);
    static const int made = InitNormalPageObject();
    EXPECT_TRUE(made);
    gBoxType = kMainBox;
    gRoom.Opens();
    gnADVideoPlayStates = 3;
    gClientView[kMainView].on.Create = [](WindowRecord&) {};
    LoadHotspots("ViewSong.hst", gClientView[kAllSongsView], 0);
    InitViewLabelHotspot(gClientView[kLabelView]);
  }
  ~FilmPages() override {
    DestroySongList();
    gnIsMovieLabelFlag = gnWayToMovieDetail_New = 0;
    gRoom.Opens();
  }

  static int Page() { return int(gpCurClientView - gClientView); }
  static SongEntry Queued(int place) {
    SongEntry song;
    GetSongListAndMessage(place, 1, song);
    return song;
  }
  static void RunPostedCalls() {
    for (KMMsg message; KM_PeekMessage(&message, nullptr);) {
      if (message.code == kMsgCall)
        std::unique_ptr<MessageCall>(reinterpret_cast<MessageCall*>(message.wParam))->function();
    }
  }
  void TapOnPage(uint32_t command) { TapButton(*gpCurClientView, command); }

  LockGuard handling{gDCMutex};
};

TEST_F(FilmPages, AClassLeadsToItsFilmsAndAFreeOneIsQueued) {
  SwitchView(kMovieClassView);
  EXPECT_EQ(gpCurClientView->lDBTotal, 7);
  Tap(200, 400);
  ASSERT_EQ(Page(), kLabelView);
  EXPECT_EQ(gnMovieClassValue, 21);
  Tap(100, 300);
  ASSERT_EQ(Page(), kLabelMovieView);
  TapOnPage(kOrder);
  EXPECT_EQ(Queued(0).szSongName.text, "雾港灯塔");
  EXPECT_EQ(Queued(0).MvReTm, 0);
  EXPECT_TRUE(Queued(0).MvUrl.starts_with("vsp://")) << Queued(0).MvUrl;
  TapOnPage(kBackCommand);
  EXPECT_EQ(Page(), kLabelView);
}

TEST_F(FilmPages, AFilmOfTheClassesIsQueuedOnlyAfterItsOwnOrderIsPaid) {
  gPbtTempForTopMenu[kMoviePayMethodMenu] = MadeSkin("NewMoviePayMethod");
  gPbtTempForTopMenu[TOPMENUVIEW_MOVIEPAYRESULT] = MadeSkin("NewMoviePayResult");
  gPbtTempForTopMenu[kBillShareMenu] = MadeSkin("BillShare");
  SwitchView(kMovieClassView);
  Drag(1200, 300, 1200 - 2 * 285, 300);
  DrawAll();
  ASSERT_EQ(films::Tiles().Offset(), 2 * 285);
  Tap(800, 300);
  ASSERT_EQ(Page(), kLabelMovieView);
  TapOnPage(kOrder);
  ASSERT_EQ(TopOf(gpCurTopMenu), MODULE_TOPMENU_MOVIEPAY_FILM);
  TapButton(*gpCurTopMenu, kWeChat);
  ASSERT_EQ(TopOf(gpCurTopMenu), MODULE_TOPMENU_MOVIEPAY_QRCODE);
  EXPECT_FALSE(Payments().TakeNotice("T7"));
  EXPECT_EQ(TopOf(gpCurTopMenu), MODULE_TOPMENU_MOVIEPAY_QRCODE);
  EXPECT_FALSE(Payments().TakeNotice("F1001")) << "the other boxes hear of it, too";
  ASSERT_EQ(ModuleOf(gpCurTopMenu), kBillSharePopUp);
  TapButton(*gpCurTopMenu, 0xf3700001);
  RunPostedCalls();
  ASSERT_EQ(TopOf(gpCurTopMenu), MODULE_TOPMENU_MOVIEPAY_PAID);
  EXPECT_EQ(GetSongListTotalCount(1), 0);
  TapButton(*gpCurTopMenu, kAddToList);
  EXPECT_EQ(Queued(0).szSongName.text, "第七个夏天");
  EXPECT_EQ(Queued(0).MvReTm, 172800);
  EXPECT_EQ(TopOf(gpCurTopMenu), MODULE_TOPMENU_MOVIE_ADDED);
  CloseTopMenu();
  TapOnPage(kBackCommand);
  EXPECT_EQ(Page(), kMovieClassView);
}

TEST_F(FilmPages, APayPopUpWithoutItsSkinDoesNotStayOpenUnseen) {
  gPbtTempForTopMenu[kMoviePayMethodMenu] = {};
  SwitchView(kLabelMovieView, {.userData = 2});
  TapOnPage(kOrder);
  EXPECT_EQ(gpCurTopMenu, nullptr);
}

TEST_F(FilmPages, AFilmThatTheQueueRefusesIsNotToldAsAdded) {
  gPbtTempForTopMenu[TOPMENUVIEW_MOVIEPAYRESULT] = MadeSkin("NewMoviePayResult");
  SongEntry film;
  film.MvFlg = SONGPLAY_MOVIE;
  film.MvUrl = "8@vsp://0/:film.mpg";
  SwitchView(kLabelMovieView, {.userData = 2});
  films::AskWhenToPlay(film);
  gRoom.Closes();  // it closes while the guest thinks
  TapButton(*gpCurTopMenu, kAddToList + 1);
  EXPECT_EQ(GetSongListTotalCount(1), 0);
  EXPECT_EQ(gpCurTopMenu, nullptr);
}

TEST_F(FilmPages, BackFromAFilmThatNoListHasOpenedLeadsToTheFirstPage) {
  SwitchView(kMovieDetailView, {.userData = 1});
  TapOnPage(kBackCommand);
  EXPECT_EQ(Page(), kMainView);
}

TEST_F(FilmPages, PageKeysAndTapsFollowTheColumns) {
  constexpr uint32_t kPrevious = 0x11301000, kNext = 0x11302000;
  SwitchView(kMovieHomeView, {.top = kMovieClassListPage, .mode = 21});
  const struct {
    uint32_t key;
    int first, offset;
  } steps[] = {{kPrevious, 0, 0},
               {kNext, 4, 4 * 251},
               {kNext, 8, 8 * 251 + 46},
               {kNext, 8, 8 * 251 + 46},
               {kPrevious, 4, 4 * 251}};
  for (const auto& step : steps) {
    TapOnPage(step.key);
    EXPECT_EQ(gpCurClientView->lCurData, step.first);
    EXPECT_EQ(films::Tiles().Offset(), step.offset);
  }
  Tap(285, 300);  // between two posters
  EXPECT_EQ(Page(), kMovieHomeView);
  Tap(300, 300);
  ASSERT_EQ(Page(), kMovieDetailView);
  EXPECT_EQ(gpCurClientView->llUserData, 6);

  // Left in another way than back, it takes the page below with it.
  SwitchView(kMainView);
  EXPECT_FALSE(films::Tiles().IsOn(&gClientView[kMovieHomeView]));
}

}  // namespace

}  // namespace ktv::tests
