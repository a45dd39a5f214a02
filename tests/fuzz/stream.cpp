// sources: src/platform/decoder_*.cpp src/platform/audio_*.cpp src/platform/key*.cpp
//
// Streams as they may arrive: every one must end. An input is a stream itself, or scratches in a good one.
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "../platform/song.h"
#include "platform/decoder_playback.h"
#include "scratched.h"

namespace ktv {

std::atomic<double> played{0};

void SetDecoderPicture(int, std::shared_ptr<const VideoFrame>) {}
double PlatSeconds() { return played; }
double PlatSpeed() { return 1; }

namespace {

std::vector<std::vector<uint8_t>> Songs() {
  struct Kind {
    const char* format;
    AVCodecID video, sound;
  };
  std::vector<std::vector<uint8_t>> songs;
  for (const Kind& kind :
       {Kind{"vob", AV_CODEC_ID_MPEG2VIDEO, AV_CODEC_ID_MP2},
        Kind{"mpegts", AV_CODEC_ID_MPEG2VIDEO, AV_CODEC_ID_AC3},
        Kind{"matroska", AV_CODEC_ID_MPEG4, AV_CODEC_ID_AAC}, Kind{"mp2", AV_CODEC_ID_NONE, AV_CODEC_ID_MP2},
        Kind{"wav", AV_CODEC_ID_NONE, AV_CODEC_ID_PCM_S16LE}}) {
    tests::SongMaker maker;
    maker.format = kind.format;
    maker.videoCodec = kind.video;
    maker.soundCodec = kind.sound;
    maker.video = kind.video != AV_CODEC_ID_NONE;
    maker.tracks = maker.video ? 2 : 1;
    maker.width = 64;
    maker.height = 48;
    maker.seconds = 0.6;
    songs.push_back(maker.Make());
  }
  return songs;
}

// The first byte chooses the song.
std::vector<uint8_t> StreamOf(const uint8_t* bytes, size_t count) {
  static const std::vector<std::vector<uint8_t>> songs = Songs();
  if (count == 0 || bytes[0] % 8 >= songs.size()) return {bytes, bytes + count};
  return Scratched(songs[bytes[0] % 8], bytes, count);
}

}  // namespace
}  // namespace ktv

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t count) {
  using namespace ktv;
  if (count < 2) return 0;
  PlaybackSetup setup;
  int kind = bytes[0] % 4, jump = bytes[1];
  std::vector<uint8_t> stream = StreamOf(bytes + 2, count - 2);
  bytes = stream.data();
  count = stream.size();
  int file = -1;
  if (kind < 2) setup.screen = 0;  // a song
  if (kind == 1) {                 // a phone's file
    file = memfd_create("stream", 0);
    if (write(file, bytes, count) != ssize_t(count)) std::abort();
    timespec longAgo[] = {{1, 0}, {1, 0}};
    futimens(file, longAgo);
    setup.address = "/proc/self/fd/" + std::to_string(file);
  }
  if (kind >= 2) setup.mostBytes = 65536;
  if (kind == 3) setup.rate = 22050, setup.channels = 1 + jump % 2;
  {
    Playback playback(setup);
    // In two parts; sometimes with a jump between them.
    size_t half = count / 2;
    playback.Push(bytes, int(half));
    if (jump < 64) playback.Flush();
    playback.Push(bytes + half, int(count - half));
    float sum[960 * 2] = {};
    int idle = 0;
    while (!playback.PlayedOut()) {
      PlaybackTimes before = playback.Times();
      playback.Mix({sum, 960, played}, 1, jump % 15 - 7);
      played = played + 0.02;
      PlaybackTimes after = playback.Times();
      bool moved = before.audio != after.audio || before.video != after.video;
      idle = moved ? 0 : idle + 1;
      // Also while it plays: the speakers leave the lock to the reader between two blocks.
      std::this_thread::sleep_for(std::chrono::microseconds(idle < 100 ? 50 : 1000));
      if (idle > 10000) std::abort();  // stands still for good
    }
  }
  if (file >= 0) close(file);
  return 0;
}
