// Pictures around the song, and songs that fade in.
#include <gtest/gtest.h>

#include "device/event.h"
#include "ktv/cloud/staff_call.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/live_camera.h"
#include "ktv/net/servers.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/effect_sounds.h"
#include "ktv/player/playback.h"
#include "ktv/queue/song_list.h"
#include "ktv/queue/song_queue.h"
#include "ktv/score_state.h"
#include "osd/osd.h"
#include "osd/plane.h"
#include "osd/status.h"
#include "platform/room.h"
#include "support/peer.h"

namespace ktv {
namespace {

// Drives the on-screen display through its globals and threads and checks what lands on a TV plane
// in memory. Each test builds a Plane, which puts its own context into ghOSDDC; its Until composes
// the display every few milliseconds until a condition holds or the time runs out. Pictures come
// from HTTP peers on the loopback, whose addresses have to be in place before the display is asked
// to show them. The globals outlive a test, so several tests set theirs back at the end.
TEST(SmallVideo, HasAFrameWithAHoleForTheVideo) {
  for (int lines : {720, 480}) {
    Plane plane(lines);
    KROsd_ShowSmallVideoStart(0);
    plane.Save(("waiting" + std::to_string(lines)).c_str());
    KROsd_ShowSmallVideoStart(1);
    ComposeOsd();
    const KRRect hole = lines == 720 ? KRRect{125, 120, 466, 381} : KRRect{104, 56, 335, 233};
    EXPECT_EQ(plane.At(hole.left, hole.top), 0u);
    EXPECT_EQ(plane.At(hole.right, hole.bottom), 0u);
    EXPECT_EQ(plane.At(hole.left - 1, hole.top) >> 24, 255u);
    EXPECT_EQ(plane.At(hole.right + 1, hole.bottom) >> 24, 255u);
    EXPECT_EQ(KROsd_ShowSmallVideoEnd(7), 7);
    ComposeOsd();
    EXPECT_EQ(plane.At(1, 1), 0u);
  }
}

TEST(PausePictures, FillTheTvAfterTheirTimeAndGoWithThePause) {
  Plane plane;
  tests::HttpPeer web([](const tests::HttpRequest& request) {
    return request.path == "/looppics/picfile/0.bmp" ? tests::HttpReplyText(Bitmap(64, 36, "\x20\x30\x40"))
                                                     : tests::HttpNotFound();
  });
  gKtvsvrip.Set("127.0.0.1:" + std::to_string(web.Port()));
  gnOsdShowLoopPicTime = 1;
  StartLoopPictures();
  KROsd_SetLoopPicNeedShow(1);
  // Until returns false only when its time is up, so this line takes the full 500 ms and shows
  // that the picture does not come early.
  EXPECT_FALSE(plane.Until([] { return IsShown(OSDNODE_LOOPPICTURE); }, nullptr, 500));
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_LOOPPICTURE); }));
  ComposeOsd();
  // A BMP stores blue first, so the bytes 20 30 40 read back as 0xFF403020. The pixel lies near
  // the bottom right corner of 1280 x 720, which a picture of 64 x 36 reaches only when enlarged.
  EXPECT_EQ(plane.At(1270, 710), 0xFF403020);
  // The wish to show the pictures stays set throughout: the live picture only hides them, and they
  // return without being asked for again.
  SetLiveBroadcastShowType(kSongSmall);
  EXPECT_TRUE(plane.Until([] { return !IsShown(OSDNODE_LOOPPICTURE); })) << "a laptop's picture fills the TV";
  SetLiveBroadcastShowType(kNoLivePicture);
  EXPECT_TRUE(plane.Until([] { return IsShown(OSDNODE_LOOPPICTURE); }));
  KROsd_SetLoopPicNeedShow(0);
  EXPECT_TRUE(plane.Until([] { return !IsShown(OSDNODE_LOOPPICTURE); }));
  gnOsdShowLoopPicTime = 0;
  KROsd_SetLoopPicNeedShow(1);
  EXPECT_FALSE(plane.Until([] { return IsShown(OSDNODE_LOOPPICTURE); }, nullptr, 400)) << "switched off";
  KROsd_SetLoopPicNeedShow(0);
}

TEST(GuestsPhotos, FadeIntoEachOtherWhileTheirSongPlays) {
  Plane plane;
  tests::HttpPeer phone([](const tests::HttpRequest& request) {
    return request.path == "/a.bmp" ? tests::HttpReplyText(Bitmap(64, 72, "\x20\x30\x40"))
                                    : tests::HttpNotFound();
  });
  SongEntry song;
  song.dwSongID = 1;
  song.szSongName.text = "夜航的灯";
  song.MvFlg = SONGPLAY_MAKEMV;
  // The bar separates the files. The second one is answered with "not found", which must not keep
  // the first from being shown.
  gMobileMVMsg.pictures.files = phone.Url("/a.bmp") + "|" + phone.Url("/missing.bmp");
  ASSERT_TRUE(InsertSongList(0, song, true));
  StartSongPictures();
  NextSong next;
  ASSERT_TRUE(NextMediaEx(next));
  SayWhatPlays({PLAYING_SONG, VIDEO_SONG, EntryNoAt(0, 1)});
  EXPECT_TRUE(plane.Until([&] { return plane.At(640, 360) == 0xFF403020; }));
  // 64 x 72 enlarged to 720 lines is 640 wide, so in the middle of 1280 it covers columns 320 to
  // 959: 310 is still black and 330 is picture.
  EXPECT_EQ(plane.At(310, 360), 0xFF000000) << "as high as the TV, on black";
  EXPECT_EQ(plane.At(330, 360), 0xFF403020);
  SayNothingPlays();
  EXPECT_TRUE(plane.Until([&] { return !IsShown(OSDNODE_PHONEMV); }));

  gnVLN = gnVLNIsShow = 1;
  {
    // The lock is held only while the picture is replaced and loaded; the block ends before the
    // wait below composes the display.
    LockGuard held(gVLNPictureLock);
    gpPngVLNPic.reset(KRImageCreate());
    ASSERT_TRUE(KRImageLoadSync(gpPngVLNPic.get(), phone.Url("/a.bmp").c_str()));
  }
  EXPECT_TRUE(plane.Until([&] { return IsShown(OSDNODE_NEXTSONG); }));
  gpPngVLNPic.reset();
  gnVLN = 0;
  // The list is shared by the whole process, so the song must not stay in it for later tests.
  LockGuard held(gSongListCrtSec);
  gSongs.clear();
}

// One pixel, first red, then green.
std::string Animation() {
  // The lengths are given because the bytes contain zeros, at which a string made from a bare
  // literal would end. Whoever changes the bytes must change the lengths too.
  auto frame = [](char pixel) {
    return std::string("\x21\xF9\x04\0\x0A\0\0\0", 8) +
           std::string("\x2C\0\0\0\0\x01\0\x01\0\0\x02\x02", 12) + pixel + std::string("\x01\0", 2);
  };
  return "GIF89a" + std::string("\x01\0\x01\0\x80\0\0\xFF\0\0\0\xFF\0", 13) + frame('\x44') + frame('\x4C') +
         ";";
}

TEST(Cheers, AreShownAndLeaveTheKeysAlive) {
  Plane plane;
  tests::HttpPeer web([](const tests::HttpRequest& request) {
    return request.path == "/Score/love.gif" ? tests::HttpReplyText(Animation()) : tests::HttpNotFound();
  });
  gKtvsvrip.Set("127.0.0.1:" + std::to_string(web.Port()));
  StartCheers();
  // Both conditions count: the picture has gone, and GradeInfo.state is back at 10, as the next
  // cheer needs the display free.
  auto isOver = [] { return !IsShown(OSDNODE_CHEER) && GradeInfo.state == 10; };
  PovShowWelcome();
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_CHEER); }, "welcome"));
  EXPECT_TRUE(plane.Until(isOver, nullptr, 15'000));
  PovShowLove();
  // A picture of one pixel in the middle lies at (1280 - 1) / 2 = 639 and (720 - 1) / 2 = 359.
  // Seeing both colours there one after the other proves that the animation moves on.
  EXPECT_TRUE(plane.Until([&] { return plane.At(639, 359) == 0xFFFF0000; }));
  EXPECT_TRUE(plane.Until([&] { return plane.At(639, 359) == 0xFF00FF00; }));
  EXPECT_TRUE(plane.Until(isOver, nullptr, 15'000));
  StopEffectSound();
}

TEST(StaffCall, ShowsThatSomebodyComes) {
  Plane plane;
  tests::HttpPeer web([](const tests::HttpRequest& request) {
    return request.path == "/CallService.bmp" ? tests::HttpReplyText(Bitmap(100, 40, "\x20\x30\x40"))
                                              : tests::HttpNotFound();
  });
  gKtvsvrip.Set("127.0.0.1:" + std::to_string(web.Port()));
  if (!info.OSDEvent) info.OSDEvent = CreateEvent();
  StartStatusThreads();
  // The flag is set before the event, so that a thread woken by the event finds it. Whoever shows
  // the picture sets it back to 0, which is checked below.
  gnShowCallService = 1;
  SetEvent(info.OSDEvent);
  ASSERT_TRUE(plane.Until([] { return IsShown(OSDNODE_CALLSERVICE); }));
  EXPECT_EQ(gnShowCallService, 0);
  ComposeOsd();
  EXPECT_EQ(plane.At(640, 360), 0xFF403020);
}

TEST(AdvertisementProof, IsASmallPictureOfTheTv) {
  Plane plane;
  std::string body;
  std::atomic<bool> came{false};
  tests::HttpPeer transfer(
      [&](const tests::HttpRequest& request) {
        // The body is stored before the atomic flag is set, so the test may read it without a lock
        // once it has seen the flag.
        if (request.path.find("/stb/adscreen/") == 0) body = request.body;
        came = true;
        return tests::HttpReplyText("ok");
      },
      8008);
  gTransfersvrip.Set("127.0.0.1");
  CreateOsdScreenPostNode(31);
  ASSERT_TRUE(plane.Until([&] { return came.load(); }));
  EXPECT_EQ(body.size(), 54u + 120000u);
  EXPECT_EQ(body.substr(0, 2), "BM");
}

TEST(FadeIn, EndsWithTheKeysAliveWhateverHappens) {
  Plane plane;
  info.VideoStatus = 1;
  info.CurrentVolume = 10;
  gnDanRuTime = 1;
  DanRuThread();
  KR_SetDanRuFlag(1);
  EXPECT_FALSE(plane.Until([] { return KR_GetDanRuFlag() == 0; }, nullptr, 600)) << "it takes its second";
  EXPECT_TRUE(plane.Until([] { return KR_GetDanRuFlag() == 0; }));
  gnDanRuTime = 20;
  KR_SetDanRuFlag(1);
  // Muted after a longer fade has been asked for: the flag must still fall back to 0 within the 30
  // seconds that Until allows.
  info.Mute = 1;
  EXPECT_TRUE(plane.Until([] { return KR_GetDanRuFlag() == 0; }));
  info.Mute = 0;
}

class FadeInOfASong : public tests::Room {};

// Where the venue fixes the level, another volume is shown.
TEST_F(FadeInOfASong, EndsAsLoudAsTheSongPlays) {
  const std::vector<uint8_t> song = tests::SongMaker{.seconds = 60, .video = false}.Make();
  KM_MpegDecoderPlay(0, 0);
  tests::Feeder feeder(0, song);
  Plane plane;
  info.IsVideoOpen = info.VideoStatus = 1;
  info.DataBaseVolume = 10;
  gnDanRuTime = 1;
  DanRuThread();
  // Starts a fade, waits until the flag says it is over, then listens for the song's 440 Hz tone.
  // The strength may be up to 200 off and may take a moment to arrive.
  const auto fadesTo = [&](double strength) {
    KR_SetDanRuFlag(1);
    EXPECT_TRUE(plane.Until([] { return KR_GetDanRuFlag() == 0; }));
    EXPECT_TRUE(tests::Soon([&] { return std::abs(ear_.Hears(440, 0) - strength) < 200; }))
        << ear_.Hears(440, 0);
  };
  gnSoundStepValue = 3;
  // The level played is 25 while 90 is shown; a fade that aimed at the shown volume would end far
  // louder than 2000.
  gnSoundStaticValue = info.CurrentVolume = 25;
  info.StaticShowVolume = 90;
  fadesTo(2000);
  gnSoundStepValue = gnSoundStaticValue = 0;
  // Twice the level of the first fade, 50 instead of 25, gives twice the strength, 4000 instead of
  // 2000.
  gnUserSetNotChangeVol = 50;
  fadesTo(4000);
  gnUserSetNotChangeVol = -1;
  info.IsVideoOpen = 0;
}

}  // namespace
}  // namespace ktv
