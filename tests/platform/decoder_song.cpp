// A song from its first byte to its last picture: seen on the TV, heard in the speakers, controlled on the
// way.
#include <gtest/gtest.h>

#include <vector>

#include "platform/room.h"

namespace ktv::tests {
namespace {

// Plays made songs on decoder 0 and judges them from outside: brightness for the picture, tones in
// ear_ for the sound, VideoTime for the position. The first test walks one song through the
// controls, and each step builds on the state the step before has left, so their order matters.
// The other tests run at normal speed and check that a pause holds at once, that the song resumes
// where it stood, that its end is told in time and that flashes and sounds coincide.
class DecoderThreads : public Room {};

TEST_F(DecoderThreads, ASongIsSeenHeardAndControlled) {
  Plat_SetSpeed(2);
  SongMaker maker;
  maker.seconds = 14;
  maker.noise = true;
  std::vector<uint8_t> song = maker.Make();
  ASSERT_GT(song.size(), 1000000u);

  // Tracks count from 0, so this asks for the second one. It comes before Play, and the tones of
  // 1000 and 1500 show that the song began with it.
  KM_WhichAudioTrackYouWantToStart(1);
  KM_MpegDecoderPlay(0, 0);
  void* area;
  int32_t size;
  KM_MpegDecoderGetBuffer(0, &area, &size);
  EXPECT_GE(size, 524288);
  EXPECT_EQ(VideoTime(), 0u);
  Feeder feeder(0, song, true);  // a crowded machine may need longer than the song for all this

  EXPECT_TRUE(Soon([] { return TvBrightness() > 180; }));
  EXPECT_TRUE(Sounds(1000, 1500));
  EXPECT_EQ(KM_MpegDecoderGetAudioStreamNumber(0), 2);
  EXPECT_LT(ear_.Hears(440, 0), 300);
  // Bright was seen above and dark is seen here, so the picture really moves.
  EXPECT_TRUE(Soon([] { return TvBrightness() < 70; }));

  KM_MpegDecoderSelectAudioStream(0, 0);
  EXPECT_TRUE(Sounds(440, 660));
  // The song has two tracks, so 7 names none. The tones below show that track 0 plays on.
  KM_MpegDecoderSelectAudioStream(0, 7);
  // Mode 0 puts the left channel on both sides, 1 the right one, and 2 gives each side its own.
  KM_MpegDecoderSetAudioMode(0, 0);
  EXPECT_TRUE(Sounds(440, 440));
  KM_MpegDecoderSetAudioMode(0, 1);
  EXPECT_TRUE(Sounds(660, 660));
  KM_MpegDecoderSetAudioMode(0, 2);
  EXPECT_TRUE(Sounds(440, 660));

  SP_StreamSetAudioKey(0, 5);
  // The key counts semitones, each a factor of 2^(1/12). Five up turn 440 into about 587 and 660
  // into 881; seven down turn them into about 294 and 440.
  EXPECT_TRUE(Sounds(440 * std::pow(2, 5 / 12.0), 660 * std::pow(2, 5 / 12.0)));
  SP_StreamSetAudioKey(0, -7);
  EXPECT_TRUE(Sounds(440 * std::pow(2, -7 / 12.0), 660 * std::pow(2, -7 / 12.0)));
  SP_StreamSetAudioKey(0, 0);
  EXPECT_TRUE(Sounds(440, 660));

  KM_MpegDecoderSetVolume(0, 25);
  EXPECT_TRUE(Soon([&] { return std::abs(ear_.Hears(440, 0) - 2000) < 200; })) << ear_.Hears(440, 0);
  KM_MpegDecoderSetMute(0, 1);
  EXPECT_TRUE(Soon([&] { return ear_.Loudest() == 0; }));
  KM_MpegDecoderSetMute(0, 0);
  KM_MpegDecoderSetVolume(0, 100);

  KM_MpegDecoderPause(0);
  uint32_t held = VideoTime();
  // The sound may take a moment to run dry, but the picture time was read right after the pause
  // and must not differ later.
  EXPECT_TRUE(Soon([&] { return ear_.Loudest() == 0; }));
  Pass(0.3);
  EXPECT_EQ(VideoTime(), held);
  EXPECT_GT(held, 0u);
  EXPECT_EQ(KM_MpegDecoderWaitingForPlayEnd(0), 0);
  KM_MpegDecoderResume(0);
  EXPECT_TRUE(Sounds(440, 660));
  KM_MpegDecoderStop(0);
  EXPECT_LT(TvBrightness(), 10);
  EXPECT_EQ(KM_MpegDecoderWaitingForPlayEnd(0), 1);
}

// Once the call is back, not even a picture that was due before it may come.
TEST_F(DecoderThreads, APauseHoldsThePictureAtOnce) {
  SongMaker maker;
  maker.seconds = 20;
  std::vector<uint8_t> song = maker.Make();
  KM_MpegDecoderPlay(0, 0);
  Feeder feeder(0, song);
  ASSERT_TRUE(Soon([] { return VideoTime() > 0; }));
  for (int i = 0; i < 30; ++i) {
    // The waits grow from 20 to 49 ms, so the pauses hit different moments between two pictures.
    Pass(0.02 + 0.001 * i);
    KM_MpegDecoderPause(0);
    uint32_t held = VideoTime();
    // Longer than the 40 ms from one picture to the next, so one that slipped past the pause would
    // show up here.
    Pass(0.05);
    EXPECT_EQ(VideoTime(), held) << i;
    KM_MpegDecoderResume(0);
    ASSERT_TRUE(Soon([&] { return VideoTime() > held; })) << i;
  }
}

using DecoderClock = DecoderThreads;

TEST_F(DecoderClock, ASongGoesOnWhereItWasPaused) {
  SongMaker maker;
  maker.seconds = 6;
  std::vector<uint8_t> song = maker.Make();
  KM_MpegDecoderPlay(0, 0);
  Feeder feeder(0, song);
  ASSERT_TRUE(Soon([] { return VideoTime() > 1000; }));
  KM_MpegDecoderPause(0);
  uint32_t held = VideoTime();
  Pass(1);
  KM_MpegDecoderResume(0);
  ASSERT_TRUE(Soon([&] { return VideoTime() != held; }));
  // The first stamp after the pause must lie 30 to 90 ms on, one or two pictures of 40 ms. A clock
  // that had run on through the pause would have moved by about 1000.
  EXPECT_NEAR(VideoTime() - held, 60, 30);
}

TEST_F(DecoderClock, TheEndIsToldWithinASecondOfTheLastPicture) {
  SongMaker maker;
  maker.seconds = 2;
  std::vector<uint8_t> song = maker.Make();
  KM_MpegDecoderPlay(0, 0);
  Feeder feeder(0, song);
  uint32_t last = 0;
  double moved = 0;
  EXPECT_TRUE(Soon([&] {
    // Keeps the moment of the latest change of picture, from which the delay of the end is
    // measured.
    if (VideoTime() != last) last = VideoTime(), moved = PlatSeconds();
    return feeder.Done() && KM_MpegDecoderWaitingForPlayEnd(0) != 0;
  }));
  EXPECT_LT(PlatSeconds() - moved, 1);
  EXPECT_GE(feeder.SmallestOffer(), kBlock);
  uint32_t first;
  KM_MpegDecoderGetFirstVideoPts(0, &first);
  // The last picture of 2 s begins 40 ms before the end, at 1960. The margin of 45 forgives one
  // missing picture, not two.
  EXPECT_NEAR(last - first, 2000 - 40, 45);
}

TEST_F(DecoderClock, SoundAndPictureStayTogether) {
  SongMaker maker;
  maker.seconds = 6;
  std::vector<uint8_t> song = maker.Make();
  KM_MpegDecoderPlay(0, 0);
  Feeder feeder(0, song);
  // A look at the TV takes a while: the change lies between the beginnings of two looks.
  std::vector<std::pair<double, double>> seen;
  double before = 0;
  WaitFor(8, [&] {
    double now = PlatSeconds();
    bool white = TvBrightness() > 128;
    // A change to white counts only after a look that was not white. The 0 in before means there
    // was none, so a picture that is white at the first look is left out.
    if (white && before) seen.push_back({before, now});
    before = white ? 0 : now;
    return seen.size() == 4;
  });
  std::vector<double> heard = ear_.Flashes();
  ASSERT_EQ(seen.size(), 4u);
  ASSERT_GE(heard.size(), 4u);
  for (int i = 1; i < 4; ++i) {
    // The span between the two looks, widened by 40 ms on both sides, must contain the sound.
    // Looks at 2.00 and 2.03 with a sound at 2.05 pass, as 2.00 < 2.09 and 2.03 > 2.01. The first
    // flash is not compared.
    EXPECT_LT(seen[i].first, heard[i] + 0.04) << i;
    EXPECT_GT(seen[i].second, heard[i] - 0.04) << i;
  }
}

}  // namespace
}  // namespace ktv::tests
