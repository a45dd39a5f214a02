// Sounds beside the videos: the PCM player, the quick mixer and the microphones.
#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "platform/room.h"

namespace ktv::tests {
namespace {

// Sends generated tones and songs through the PCM player and the quick mixer, reads a generated
// voice back from the recording calls, and checks loudness, pitch and pace. Tone makes plain
// samples, SongMaker encoded ones. Push hands either to the player through its buffer calls and
// returns only when all is taken, so its duration shows how much the player holds back. Parameters
// are set and the player started before the first Push. The mixer and microphone tests move their
// samples with lambdas of their own.
std::vector<int16_t> Tone(double tone, int rate, int channels, double seconds) {
  std::vector<int16_t> samples(size_t(rate * seconds) * channels);
  for (size_t i = 0; i < samples.size(); ++i) {
    // The integer division gives all channels of a frame the same value: with two channels, i = 6
    // and i = 7 are both frame 3. The loudness limits below rest on the peak of 8000.
    samples[i] = int16_t(8000 * std::sin(2 * M_PI * tone * double(i / channels) / rate));
  }
  return samples;
}

class SoundThreads : public Room {
 protected:
  SoundThreads() {
    KM_MpegDecoderPlayAudioSetVolume(100);
    KM_MpegDecoderPlayAudioSetMute(0);
  }
  // All of it, as fast as the player takes it; odd pieces cut sample frames in two.
  static void Push(const void* data, size_t length) {
    auto bytes = static_cast<const char*>(data);
    while (length) {
      void* area;
      int32_t size;
      KM_MpegDecoderPlayAudioGetBuf(&area, &size);
      if (size <= 0) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        continue;
      }
      EXPECT_GE(size, 4096);
      // 8191 is odd, so a piece can end between the two bytes of a sample: 10001 bytes go as 8191
      // and 1810 if the player offers that much room.
      size = int32_t(std::min({length, size_t(size), size_t(8191)}));
      std::memcpy(area, bytes, size);
      KM_MpegDecoderPlayAudioPushBuf(size);
      bytes += size;
      length -= size;
    }
  }
};

TEST_F(SoundThreads, PcmIsPlayedWithLittleWaiting) {
  Plat_SetSpeed(2);
  ASSERT_EQ(KM_MpegDecoderPlayAudioSetParams(22050, 16, 1, 0), 0);
  KM_MpegDecoderPlayAudioStart();
  std::vector<int16_t> tone = Tone(700, 22050, 1, 4);
  double start = PlatSeconds();
  Push(tone.data(), tone.size() * 2);
  EXPECT_GT(PlatSeconds() - start, 2.7);  // no more than a second waits
  EXPECT_TRUE(Sounds(700, 700));
  KM_MpegDecoderPlayAudioPause();
  EXPECT_TRUE(Soon([&] { return ear_.Loudest() == 0; }));
  EXPECT_EQ(KM_MpegDecoderPlayAudioWaitingForPlayEnd(), 0);
  KM_MpegDecoderPlayAudioResume();
  EXPECT_TRUE(Soon([] { return KM_MpegDecoderPlayAudioWaitingForPlayEnd() != 0; }));

  // A sample frame cut in two stays one, even if its rest comes much later.
  KM_MpegDecoderPlayAudioStart();
  // 10001 bytes are 5000 whole mono samples and the first byte of the next; the later Push starts
  // with its second byte. Were the first byte lost in the silence between, every following sample
  // would be put together from two neighbours, as noise far above the tone's peak.
  Push(tone.data(), 10001);
  EXPECT_TRUE(Soon([&] { return ear_.Hears(700, 0) > 4000; }));
  EXPECT_TRUE(Soon([&] { return ear_.Loudest() == 0; }));
  Push(reinterpret_cast<const char*>(tone.data()) + 10001, 60000);
  EXPECT_TRUE(Sounds(700, 700));
  EXPECT_LT(ear_.Loudest(), 8500);

  // A cheer is never told that it is whole.
  KM_MpegDecoderPlayAudioStart();
  std::vector<int16_t> cheer = Tone(900, 22050, 1, 0.15);
  Push(cheer.data(), cheer.size() * 2);
  EXPECT_TRUE(Soon([&] { return ear_.Hears(900, 0, 3) > 100; }));  // it is soon over
  KM_MpegDecoderPlayAudioStop();
  EXPECT_EQ(KM_MpegDecoderPlayAudioWaitingForPlayEnd(), 1);
}

TEST_F(SoundThreads, Mp3IsDecoded) {
  Plat_SetSpeed(2);
  SongMaker maker;
  maker.format = "mp2";  // layers II and III go the same way
  maker.video = false;
  maker.tracks = 1;
  maker.seconds = 3;
  std::vector<uint8_t> song = maker.Make();
  ASSERT_EQ(KM_MpegDecoderPlayAudioSetParams(0, 16, 0, 1), 0);
  KM_MpegDecoderPlayAudioStart();
  double start = PlatSeconds();
  Push(song.data(), song.size());
  EXPECT_TRUE(Sounds(440, 660));
  EXPECT_TRUE(Soon([] { return KM_MpegDecoderPlayAudioWaitingForPlayEnd() != 0; }));
  EXPECT_GT(PlatSeconds() - start, 2.4);
  KM_MpegDecoderPlayAudioStop();
}

using SoundClock = SoundThreads;

TEST_F(SoundClock, TheQuickMixerKeepsThePace) {
  // Each refused call differs from the accepted one for channel 0 in one thing: the channel number
  // here, the 8 bits below.
  EXPECT_NE(SP_QuickMixAudioPlay(3, 48000, 16, 2), 0);
  EXPECT_NE(SP_QuickMixAudioPlay(0, 48000, 8, 2), 0);
  EXPECT_NE(SP_QuickMixAudioSendData(0, "", 0), 0);
  SP_QuickMixAudioSetVolume(0, 104);
  SP_QuickMixAudioSetVolume(1, 0);
  int32_t volume;
  SP_QuickMixAudioGetVolume(0, &volume);
  EXPECT_EQ(volume, 100);
  ASSERT_EQ(SP_QuickMixAudioPlay(0, 48000, 16, 2), 0);
  ASSERT_EQ(SP_QuickMixAudioPlay(1, 44100, 16, 1), 0);
  auto send = [](int channel, const std::vector<int16_t>& sound) {
    for (size_t i = 0; i < sound.size(); i += 256) {
      int32_t length = int32_t(std::min<size_t>(256, sound.size() - i) * 2);
      if (SP_QuickMixAudioSendData(channel, &sound[i], length) != 0) return false;
    }
    return true;
  };
  // The stop of channel 1 further down ends this thread: SendData then fails and send gives false.
  // Joining before the stop would wait for the 30 seconds of tone.
  std::thread silent([&] { EXPECT_FALSE(send(1, Tone(2000, 44100, 1, 30))); });
  double start = PlatSeconds();
  EXPECT_TRUE(send(0, Tone(600, 48000, 2, 1)));
  // One second of sound is handed over in about 0.9, so roughly a tenth of a second is still in
  // the mixer when send returns.
  EXPECT_NEAR(PlatSeconds() - start, 0.9, 0.08);
  EXPECT_GT(ear_.Hears(600, 0), 7000);
  EXPECT_LT(ear_.Hears(2000, 0), 100);
  SP_QuickMixAudioStop(1);
  silent.join();
  int64_t before = ear_.Frames();
  SP_QuickMixAudioStop(0);
  EXPECT_TRUE(Soon([&] { return ear_.Frames() > before + 2400; }));
  EXPECT_GT(ear_.Loudest(0.02), 6000);  // what was handed over is still heard
  EXPECT_TRUE(Soon([&] { return ear_.Loudest(0.02) == 0; }));
}

TEST_F(SoundClock, MicrophonesAreHeardFromAFile) {
  auto read = [](double seconds) {
    std::vector<int16_t> heard;
    WaitFor(seconds, [&] {
      void* area;
      int32_t size;
      KM_GetRecordBuf(&area, &size);
      auto samples = static_cast<int16_t*>(area);
      heard.insert(heard.end(), samples, samples + size / 2);
      KM_PCMRecordReadComplete(size);
      return false;
    });
    return heard;
  };
  EXPECT_EQ(KM_DecoderAnalogAudioStart(), 0);
  std::vector<int16_t> silence = read(0.3);
  // Two samples make a frame, so 0.3 seconds are 14400 frames, give or take 1500.
  EXPECT_NEAR(double(silence.size()) / 2, 0.3 * 48000, 1500);
  EXPECT_EQ(*std::max_element(silence.begin(), silence.end()), 0);

  char path[] = "/tmp/voice-XXXXXX";
  close(mkstemp(path));
  SongMaker maker;
  maker.format = "wav";
  maker.soundCodec = AV_CODEC_ID_PCM_S16LE;
  maker.video = false;
  maker.tracks = 1;
  maker.seconds = 2;
  std::vector<uint8_t> voice = maker.Make();
  // The stream is a temporary, closed at the end of this statement, so the file is complete before
  // it is named as the capture file.
  std::ofstream(path, std::ios::binary).write(reinterpret_cast<char*>(voice.data()), ptrdiff_t(voice.size()));
  EXPECT_EQ(Plat_SetCaptureFile(path), 0);
  EXPECT_EQ(KM_DecoderAnalogAudioStart(), 0);
  std::vector<int16_t> heard = read(0.3);
  EXPECT_GT(*std::max_element(heard.begin(), heard.end()), 7000);
  EXPECT_NE(Plat_SetCaptureFile("/nowhere"), 0);
  EXPECT_EQ(Plat_SetCaptureFile(nullptr), 0);
  unlink(path);
}

}  // namespace
}  // namespace ktv::tests
