// What lies behind the pages and the pop-ups, and the marks that lie over them.
#include "ui/window/background.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "ktv/template.h"
#include "ui/bars/left_top_panel.h"
#include "ui/home/status_icons.h"
#include "ui/screen.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "widget/input.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv::tests {
namespace {

// Module numbers for the pages under test. Behind() writes one of them into the current page's
// record before it asks for the background.
constexpr uint32_t kFirstPage = 0x10100000, kWeatherPage = 0x72000000, kSongs = 0x19200000,
                   kContest = 0x66000000;

// Makes a picture filled with one colour, so that a single pixel tells which picture was drawn.
// The size is computed as size_t, and the picture gets its width and height as well as its bitmap.
PicturePtr Plain(int width, int height, uint32_t colour) {
  PicturePtr picture(KRImageCreate());
  KRBitmap* pixels = NewPictureBitmap(width, height);
  std::fill_n(reinterpret_cast<uint32_t*>(pixels->bmBits), size_t(width) * height, colour);
  picture->mBitmap = pixels;
  picture->mWidth = width;
  picture->mHeight = height;
  return picture;
}

class Background : public Panel {
 protected:
  // The three default pictures differ only in their last byte. The template set gets one picture
  // and no main page, so an index above 0 has to fall back there.
  Background() {
    gpCurClientView = &page_;
    for (uint32_t colour : {0xFF000011u, 0xFF000022u, 0xFF000033u})
      gDefaultBackgrounds.modules.push_back(Plain(1280, 720, colour));
    gDefaultBackgrounds.mainPage = Plain(1280, 720, 0xFF000044);
    gTemplateBackgrounds.modules.push_back(Plain(1280, 720, 0xFF005500));
  }
  // These globals outlive the fixture. Without the reset gpCurClientView would point to a dead
  // page_, and the next test would append its pictures behind the old ones.
  ~Background() override {
    gpCurClientView = nullptr;
    for (BackgroundSet* set : {&gDefaultBackgrounds, &gTemplateBackgrounds}) *set = {};
    gnThemeSelectID = gnBGIndex = gnLabelViewFlag = gnMovieLabelFlag = 0;
    gnPushToMovieX = -1;
    gpPushToTipsImg.reset();
  }
  // Sets page and index, has the background drawn anew and reads one pixel of it. The default
  // point (5, 5) lies left of the film tip, which the tip test places at x = 300.
  uint32_t Behind(uint32_t page, int index, int x = 5, int y = 5) {
    page_.dwModuleID = page;
    gnBGIndex = index;
    KR3D_UpdateBGSurface();
    return *PixelsOf(ghScrMemBackgroundDC, x, y);
  }
  WindowRecord page_;
};

TEST_F(Background, IsThatOfThePageAndOfTheLookInUse) {
  EXPECT_EQ(Behind(kSongs, 1), 0xFF000022);
  // Index 3 lies beyond the pictures 0 to 2, so the first one is shown and gnBGIndex itself goes
  // back to 0. Index -1 also leads to the first one.
  EXPECT_EQ(Behind(kSongs, 3), 0xFF000011);
  EXPECT_EQ(gnBGIndex, 0);
  EXPECT_EQ(Behind(kSongs, -1), 0xFF000011);
  // This page shows mainPage whatever the index: 1 would have given 0xFF000022.
  EXPECT_EQ(Behind(kFirstPage, 1), 0xFF000044);
  EXPECT_EQ(Behind(kWeatherPage, 2), 0xFF000044) << "the weather has its own";
  EXPECT_EQ(Behind(kContest, 2), 0xFF000044);
  gnThemeSelectID = 7;
  EXPECT_EQ(Behind(kSongs, 2), 0xFF005500) << "the look has one background only";
  // The label view alone selects the template set, even with theme 0. Index 2 falls back to its
  // single picture again.
  gnLabelViewFlag = 1;
  gnThemeSelectID = 0;
  EXPECT_EQ(Behind(kSongs, 2), 0xFF005500);
}

TEST_F(Background, ShowsTheFilmTipOnTheFirstPageWhenThereIsRoom) {
  constexpr uint32_t kTip = 0xFFFF0000, kNone = 0xFF000044;
  gnMovieLabelFlag = 3;
  gpPushToTipsImg = Plain(100, 40, kTip);
  // The picture and the flag are there, but gnPushToMovieX has no place for the tip yet, so the
  // page's own colour is seen.
  EXPECT_EQ(Behind(kFirstPage, 0, 310, 60), kNone);
  gnPushToMovieX = 300;
  // From x = 300 the tip is 100 pixels wide and so covers x = 310.
  EXPECT_EQ(Behind(kFirstPage, 0, 310, 60), kTip);
  {
    // The test holds the lock on the thread that draws. The background is then drawn without the
    // tip and does not wait for the picture.
    LockGuard fetching(gPushTipsLock);
    EXPECT_EQ(Behind(kFirstPage, 0, 310, 60), kNone);
  }
  // This picture is too large for the room there is. It is left out, although the smaller one
  // covered the same point.
  gpPushToTipsImg = Plain(513, 100, kTip);
  EXPECT_EQ(Behind(kFirstPage, 0, 310, 60), kNone);
}

TEST_F(Background, TheFirstPageStandsStillWhileAWindowWorksOverIt) {
  page_.dwModuleID = kSongs;
  // On a page other than the first one this leaves the counter at 0.
  PauseThreadLock();
  EXPECT_EQ(gnKaraokThread, 0);
  page_.dwModuleID = kFirstPage;
  {
    // The hold raises the counter when it is made and must lower it when it goes, even though the
    // page has changed in between. If it asked for the current page at its end, the counter would
    // stay at 1.
    FirstPageHold hold;
    EXPECT_EQ(gnKaraokThread, 1);
    page_.dwModuleID = kSongs;  // the window has opened another page
  }
  EXPECT_EQ(gnKaraokThread, 0);
}

// ---- Marks over the page

class Marks : public Panel {
 protected:
  // Each test of this fixture starts with the pictures loaded.
  Marks() { LoadPictures(); }
};

TEST_F(Marks, TheVenueHasAllPicturesOfTheWindows) {
  for (const KRImage* picture : gpPngPic) EXPECT_TRUE(picture);
  EXPECT_EQ(*PixelsOf(gCircularBeadDC[0], 0, 0), 0u);  // top left: outside, inside
  EXPECT_EQ(*PixelsOf(gCircularBeadDC[0], 11, 11), 0xFFFFFFFF);
  EXPECT_EQ(*PixelsOf(gCircularBeadDC[1], 11, 0), 0xFFFFFFFF);
  // On a client box the load leaves gIsShowKuhome at 0. The type is set to kMainBox before the
  // remaining pictures are checked.
  gBoxType = kClientBox;
  PngPicLoadFromApache();
  EXPECT_EQ(gIsShowKuhome, 0);
  gBoxType = kMainBox;
  for (const KRImage* picture : gpApachePic) EXPECT_TRUE(picture);
  EXPECT_EQ(SongPngPicLoad(), 1);
  EXPECT_EQ(SingerPngPicLoad(), 1);
}

TEST_F(Marks, TheGamesPicturesComeAllOrNone) {
  // Before the download there is nothing to prepare, and the result is 0. After it exactly 12
  // entries have a device context, until ReleaseGamePic() empties them.
  EXPECT_EQ(loadGamePicForStart(0), 0);
  ASSERT_EQ(downloadScoreGamePic(), 1);
  EXPECT_EQ(loadGamePicForStart(0), 1);
  EXPECT_EQ(std::count_if(std::begin(gGamePicDcInfo_st), std::end(gGamePicDcInfo_st),
                          [](auto& p) { return p.hDC; }),
            12);
  ReleaseGamePic();
  EXPECT_FALSE(gGamePicDcInfo_st[0].hDC);
  // With a server path that leads nowhere the download reports 0. The first image is then empty,
  // although an earlier download in this test succeeded.
  gKtvsvrip.Set("10.10.1.1/nowhere");
  EXPECT_EQ(downloadScoreGamePic(), 0);
  EXPECT_FALSE(gpGameImage[0]);
}

TEST_F(Marks, AHintAtAGestureIsShownThreeTimesUntilItIsKnown) {
  gMultiTouchUse = 1;
  SetBrushColor(ghScrMemDC, 0xFF336699);
  FillBox(ghScrMemDC, 0, 0, 1280, 720);
  // Three calls for gesture 1 return 20, and the fourth returns 0 because the hint has been shown
  // often enough.
  for (int n = 0; n < 3; ++n) EXPECT_EQ(MultiPointPicShow(1), 20);
  EXPECT_EQ(MultiPointPicShow(1), 0);
  See("hint");
  // Gesture 2 has not been asked for yet in this test, so it is this mark, not the count of three,
  // that suppresses its hint.
  gMultiPointDCInfoDone[2] = 1;
  EXPECT_EQ(MultiPointPicShow(2), 0);
  gMultiPointDCInfoDone[2] = gMultiTouchUse = gnMultiPointPicShowFlag = 0;
}

TEST_F(Marks, ATouchOfTheLockedScreenShowsACross) {
  SetBrushColor(ghDC, 0xFF336699);
  FillBox(ghDC, 0, 0, 1280, 720);
  LockScreenShowX(10, 10);
  EXPECT_TRUE(IsLockMarkShown());
  EXPECT_NE(*PixelsOf(ghDC, 10, 10), 0xFF336699);
  // Taking the mark away must bring back the pixels it covered, here the fill colour at (10, 10).
  TakeLockMarkAway();
  EXPECT_FALSE(IsLockMarkShown());
  EXPECT_EQ(*PixelsOf(ghDC, 10, 10), 0xFF336699);
  LockScreenShowX(640, 360);
  See("cross");
  // The cross at (640, 360) still counts as shown. It is dropped here so that the first round
  // below starts without one.
  ForgetLockMark();

  // A tap that is over leaves none.
  gnIsLockScreen = 1;
  // The lifted finger comes first: after the round with the finger down a cross is shown, and it
  // would spoil the check for none.
  for (const int isDown : {0, 1}) {
    gnTouchState = isDown;
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_LOCKSCREENSHOW, 640, 360);
    DrawAll();
    EXPECT_EQ(IsLockMarkShown(), isDown == 1);
  }
  ForgetLockMark();
  gnIsLockScreen = gnTouchState = 0;
}

}  // namespace
}  // namespace ktv::tests
