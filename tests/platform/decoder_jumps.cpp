// Songs that do not simply run through: jumps, loops, other containers, and bytes that are no song at all.
#include <gtest/gtest.h>

#include <random>

#include "platform/room.h"

namespace ktv::tests {
namespace {

// Feeds the decoder songs that break off, start again, lack sound or pictures, or are damaged.
// SongMaker builds the bytes, KM_MpegDecoderPlay starts a decoder and a Feeder delivers to it,
// while the test polls picture time, tones or the end. For a jump the first Feeder goes out of
// scope, the buffer is flushed, and a second Feeder brings the bytes of the new place. The tests
// under the second name share this fixture and also measure how long the playing took by
// PlatSeconds.
class DecoderJumpThreads : public Room {};
using DecoderJumpClock = DecoderJumpThreads;

// Cuts by bytes, not by time, so the result may begin in the middle of a packet and the decoder
// has to find its footing there.
std::vector<uint8_t> From(const std::vector<uint8_t>& song, double share) {
  return {song.begin() + ptrdiff_t(double(song.size()) * share), song.end()};
}

TEST_F(DecoderJumpThreads, AJumpKeepsTrackAndFirstTime) {
  Plat_SetSpeed(4);
  SongMaker maker;
  maker.seconds = 60;
  std::vector<uint8_t> song = maker.Make(), later = From(song, 0.71);
  KM_MpegDecoderPlay(0, 0);
  {
    // The scope ends this feeder before the flush, so that bytes of the old place do not arrive
    // behind it.
    Feeder feeder(0, song);
    ASSERT_TRUE(Sounds(440, 660));
    KM_MpegDecoderSelectAudioStream(0, 1);
    ASSERT_TRUE(Sounds(1000, 1500));
    ASSERT_TRUE(Soon([] { return TvBrightness() > 20; }));
  }
  uint32_t first, firstAfter, before = VideoTime();
  KM_MpegDecoderGetFirstVideoPts(0, &first);
  KM_MpegDecoderFlushBuffer(0);
  // A flush must not set the time back: the position read before it is the lower bound.
  EXPECT_GE(VideoTime(), before);
  EXPECT_GT(TvBrightness(), 20);  // the last picture stays
  Feeder feeder(0, later);
  // Stamps are in milliseconds. A share of 0.71 of 60 s is about 42600, which lies between the two
  // bounds and leaves room for bytes that are not spread evenly over time.
  EXPECT_TRUE(Soon([&] { return VideoTime() - first > 40000; }));
  EXPECT_LT(VideoTime() - first, 50000u);
  // These are the tones of track 1, chosen before the jump. Track 0 would give 440 and 660.
  EXPECT_TRUE(Sounds(1000, 1500));
  KM_MpegDecoderGetFirstVideoPts(0, &firstAfter);
  EXPECT_EQ(first, firstAfter);
}

TEST_F(DecoderJumpThreads, AJumpInAPauseWaitsForItsEnd) {
  Plat_SetSpeed(2);
  SongMaker maker;
  maker.seconds = 10;
  std::vector<uint8_t> song = maker.Make();
  KM_MpegDecoderPlay(0, 0);
  {
    Feeder feeder(0, song);
    ASSERT_TRUE(Soon([] { return VideoTime() > 1000; }));
    KM_MpegDecoderPause(0);
  }
  uint32_t held = VideoTime();
  KM_MpegDecoderFlushBuffer(0);
  Feeder feeder(0, song, true);
  Pass(1);
  // New bytes have been on offer for a second by now. Neither they nor the emptied buffer may move
  // the picture or pass for the end of the song.
  EXPECT_EQ(VideoTime(), held);
  EXPECT_EQ(KM_MpegDecoderWaitingForPlayEnd(0), 0);
  KM_MpegDecoderResume(0);
  // Asks for a different time, not a later one: the song starts again from its beginning, so the
  // new stamp may be smaller than the held one.
  EXPECT_TRUE(Soon([&] { return VideoTime() != held; }));
  EXPECT_TRUE(Sounds(440, 660));
}

// The pump of a looping video pushes the beginning again after the end; the stamps fall back.
TEST_F(DecoderJumpClock, ALoopGoesOnWithoutAPause) {
  Plat_SetSpeed(8);
  SongMaker maker;
  maker.seconds = 6;
  std::vector<uint8_t> song = maker.Make(), loop = song;
  // The song is appended twice to its own copy, which makes three passes of 6 s with two seams.
  for (int i = 0; i < 2; ++i) loop.insert(loop.end(), song.begin(), song.end());
  KM_MpegDecoderPlay(1, 0);
  KM_MpegDecoderSetVolume(1, 100);
  Feeder feeder(1, loop);
  ASSERT_TRUE(Soon([] { return VideoTime(1) != 0; }));
  double start = PlatSeconds();
  int turns = 0;
  uint32_t last = 0;
  EXPECT_TRUE(Soon([&] {
    uint32_t now = VideoTime(1);
    // Each fall of the picture time is one seam. Three passes give two falls; a missing pass gives
    // fewer.
    turns += now < last;
    last = now;
    return feeder.Done() && KM_MpegDecoderWaitingForPlayEnd(1);
  }));
  EXPECT_EQ(turns, 2);
  // Three passes of 6 s make 18 s by PlatSeconds, which runs along with the set speed. Gaps at the
  // seams would add to this.
  EXPECT_NEAR(PlatSeconds() - start, 18, 2);
}

TEST_F(DecoderJumpClock, PicturesGoOnWhereTheSoundEnds) {
  Plat_SetSpeed(8);
  SongMaker maker;
  maker.seconds = 14;
  // The sound stops after 4 of 14 s. For the remaining 10 s the pictures must keep the pace with
  // no sound to follow: rushing through them would end far below 14 s, standing still would never
  // end.
  maker.soundSeconds = 4;
  maker.noise = true;
  std::vector<uint8_t> song = maker.Make();
  KM_MpegDecoderPlay(0, 0);
  Feeder feeder(0, song);
  ASSERT_TRUE(Soon([] { return VideoTime() != 0; }));
  double start = PlatSeconds();
  EXPECT_TRUE(Soon([&] { return feeder.Done() && KM_MpegDecoderWaitingForPlayEnd(0); }));
  EXPECT_NEAR(PlatSeconds() - start, 14, 2);
}

TEST_F(DecoderJumpThreads, EveryKindOfStreamIsFoundOut) {
  struct Kind {
    const char* format;
    AVCodecID video, sound;
    bool hasVideo;
    int tracks;
  };
  // A kind with 0 tracks has no sound and skips the tone check; the one without video skips the
  // wait for a picture time.
  const Kind kinds[] = {
      {"mpeg", AV_CODEC_ID_MPEG1VIDEO, AV_CODEC_ID_MP2, true, 1},
      {"vob", AV_CODEC_ID_MPEG2VIDEO, AV_CODEC_ID_AC3, true, 2},
      {"mpegts", AV_CODEC_ID_MPEG2VIDEO, AV_CODEC_ID_MP2, true, 2},
      {"mp2", AV_CODEC_ID_NONE, AV_CODEC_ID_MP2, false, 1},
      {"vob", AV_CODEC_ID_MPEG2VIDEO, AV_CODEC_ID_MP2, true, 0},
  };
  for (const Kind& kind : kinds) {
    SCOPED_TRACE(kind.format);
    SongMaker maker;
    maker.format = kind.format;
    maker.videoCodec = kind.video;
    maker.soundCodec = kind.sound;
    maker.video = kind.hasVideo;
    maker.tracks = kind.tracks;
    maker.seconds = 8;
    std::vector<uint8_t> song = maker.Make();
    ASSERT_GT(song.size(), 10000u);
    KM_WhichAudioTrackYouWantToStart(1);
    Plat_SetSpeed(4);
    KM_MpegDecoderPlay(0, 0);
    Feeder feeder(0, song);
    EXPECT_TRUE(Soon([&] { return VideoTime() > 0 || !kind.hasVideo; }));
    // Of several streams the second; of one the right channel.
    if (kind.tracks) {
      EXPECT_TRUE(kind.tracks == 2 ? Sounds(1000, 1500) : Sounds(660, 660));
    }
    // The first three kinds have proved sound and picture and are left here. The sound-only and
    // the silent stream must also reach their end with one half missing.
    if (kind.tracks && kind.hasVideo) continue;
    Plat_SetSpeed(16);
    EXPECT_TRUE(Soon([&] { return feeder.Done() && KM_MpegDecoderWaitingForPlayEnd(0); }));
  }
}

TEST_F(DecoderJumpClock, APictureStampedFarAwayHoldsNothingUp) {
  Plat_SetSpeed(8);
  SongMaker maker;
  maker.seconds = 6;
  std::vector<uint8_t> song = maker.Make();
  int changed = 0;
  // The search begins in the middle, so the song is well under way when the odd stamp comes. It
  // stops after one change, and the margin of 20 keeps the reads up to i + 9 inside the song.
  for (size_t i = song.size() / 2; i + 20 < song.size() && !changed; ++i) {
    const uint8_t head[] = {0, 0, 1, 0xe0};
    // 0 0 1 e0 starts a packet of the first video stream. The two top bits of byte 7 are both set
    // when the packet carries a time to show and a time to decode.
    bool bothStamps = std::equal(head, head + 4, &song[i]) && song[i + 7] >> 6 == 3;
    // Bits 3 to 1 of byte 9 are bits 32 to 30 of the time to show. All three set means at least 7
    // * 2^30 ticks of 90 kHz, about 23 hours, while the time to decode stays right.
    if (bothStamps) song[i + 9] |= 0x0e, ++changed;  // the highest bits of the time to show it
  }
  // Without this a song lacking such a packet would pass with nothing changed.
  ASSERT_EQ(changed, 1);
  KM_MpegDecoderPlay(0, 0);
  Feeder feeder(0, song);
  ASSERT_TRUE(Soon([] { return VideoTime() != 0; }));
  double start = PlatSeconds();
  EXPECT_TRUE(Soon([&] { return feeder.Done() && KM_MpegDecoderWaitingForPlayEnd(0); }));
  EXPECT_NEAR(PlatSeconds() - start, 6, 2);
}

TEST_F(DecoderJumpThreads, GarbledStreamsEnd) {
  Plat_SetSpeed(10);
  // The fixed seed gives the same noise and the same scratches in each run.
  std::mt19937 random(5);
  SongMaker maker;
  maker.seconds = 4;
  std::vector<uint8_t> song = maker.Make();
  std::vector<uint8_t> noise(700000), zeros(700000), scratched = song,
                                                     cut(song.begin(), song.begin() + 100000);
  for (uint8_t& byte : noise) byte = uint8_t(random());
  // At most one byte in 500 is replaced; a position can be drawn twice.
  for (size_t i = 0; i < scratched.size() / 500; ++i)
    scratched[random() % scratched.size()] = uint8_t(random());
  std::vector<uint8_t> headOnly = song;  // a beginning that promises a song, then nothing of it
  // Keeps the first 5000 bytes of the song and replaces the rest. The noise has 700000 bytes, so
  // the song may not be longer than 705000.
  std::copy(noise.begin(), noise.begin() + ptrdiff_t(song.size() - 5000), headOnly.begin() + 5000);
  const char playlist[] = "#EXTM3U\n#EXTINF:10,\n/etc/passwd\n#EXT-X-ENDLIST\n";
  // The 1 taken off leaves out the zero that ends the string literal.
  std::vector<uint8_t> list(playlist, playlist + sizeof playlist - 1);
  for (const std::vector<uint8_t>* bytes : {&noise, &zeros, &scratched, &cut, &headOnly, &list}) {
    SCOPED_TRACE(bytes->size());
    KM_MpegDecoderPlay(0, 0);
    Feeder feeder(0, *bytes);
    // What is asked of all six inputs is that their end is told; what is seen or heard of them on
    // the way does not matter.
    EXPECT_TRUE(Soon([&] { return feeder.Done() && KM_MpegDecoderWaitingForPlayEnd(0); }));
  }
}

TEST_F(DecoderJumpThreads, EveryCallFromEveryThread) {
  Plat_SetSpeed(10);
  SongMaker maker;
  maker.seconds = 5;
  std::vector<uint8_t> song = maker.Make();
  std::atomic<bool> stop{false};
  std::vector<std::thread> hands;
  for (int i = 0; i < 4; ++i) {
    // The loop variable is captured by value because it changes while the threads start. It also
    // seeds a generator of each thread's own, as a shared one would need a lock.
    hands.emplace_back([&, i] {
      std::mt19937 random(i);
      while (!stop) {
        int decoder = int(random() % 2);
        uint32_t time;
        // Resume has two cases against one for pause, so the decoders run more often than they
        // stand. Case 13 has no label and makes a turn without a call.
        switch (random() % 14) {
          case 0:
            KM_MpegDecoderPause(decoder);
            break;
          case 1:
          case 2:
            KM_MpegDecoderResume(decoder);
            break;
          case 3:
            KM_MpegDecoderFlushBuffer(decoder);
            break;
          case 4:
            KM_MpegDecoderSelectAudioStream(decoder, int(random() % 3));
            break;
          case 5:
            KM_MpegDecoderSetAudioMode(decoder, int(random() % 3));
            break;
          case 6:
            SP_StreamSetAudioKey(decoder, int(random() % 15) - 7);
            break;
          case 7:
            KM_MpegDecoderSetVolume(decoder, int(random() % 100));
            break;
          case 8:
            KM_MpegDecoderWaitingForPlayEnd(decoder);
            break;
          case 9:
            KM_MpegDecoderGetFirstVideoPts(decoder, &time);
            break;
          case 10:
            KM_MpegDecoderGetAudioStreamNumber(decoder);
            break;
          case 11:
            // Starting is rarer than the other calls, 1 turn in 56, and stopping rarer still, 1 in
            // 112, so that there is a song for the others to act on.
            if (random() % 4 == 0) KM_MpegDecoderPlay(decoder, 0);
            break;
          case 12:
            if (random() % 8 == 0) KM_MpegDecoderStop(decoder);
            break;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(random() % 4));
      }
    });
  }
  for (int round = 0; round < 4; ++round) {
    // Both decoders get fresh feeders four times, so feeders also come and go while the calls rain
    // down.
    Feeder first(0, song), second(1, song);
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
  }
  stop = true;
  for (std::thread& hand : hands) hand.join();
  Plat_SetSpeed(1);
  KM_MpegDecoderPlay(0, 0);
  // The threads may have left any volume and key, so both are put back by hand. Track, channel
  // mode and pause are not: the plain tones expected below show that Play has reset them.
  KM_MpegDecoderSetVolume(0, 100);
  SP_StreamSetAudioKey(0, 0);
  Feeder feeder(0, song);
  EXPECT_TRUE(Sounds(440, 660));
}

}  // namespace
}  // namespace ktv::tests
