// sources: src/platform/decoder_playback.cpp src/platform/decoder_sound.cpp src/platform/decoder_timeline.cpp src/platform/audio_track.cpp src/platform/keyshift.cpp src/platform/stream_input.cpp
// Streams as they may arrive: every one must end, and the time it plays is its own.
#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>

#include "platform/decoder_playback.h"

extern "C" {
#include <libavutil/log.h>
}

namespace ktv {

std::atomic<double> played{0};

void SetDecoderPicture(int, std::shared_ptr<const VideoFrame>) {}
double PlatSeconds() { return played; }
double PlatSpeed() { return 1; }

}  // namespace ktv

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t count) {
  using namespace ktv;
  static const bool quiet = (av_log_set_level(AV_LOG_QUIET), true);
  if (!quiet || count < 2) return 0;
  PlaybackSetup setup;
  int kind = bytes[0] % 4, jump = bytes[1];
  bytes += 2, count -= 2;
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
      if (!moved) std::this_thread::sleep_for(std::chrono::microseconds(idle < 100 ? 50 : 1000));
      if (idle > 10000) std::abort();  // stands still for good
    }
  }
  if (file >= 0) close(file);
  return 0;
}
