// What a 1280 x 720 song costs while it plays: processor time of the whole program, against one core.
#include <time.h>

#include <cstdio>

#include "../tests/platform/song.h"
#include "measure.h"

using namespace ktv::tests;

int main() {
  constexpr double kMeasured = 8;
  SongMaker maker;
  maker.width = 1280;
  maker.height = 720;
  maker.bitRate = 8000000;
  maker.noise = true;
  // Up to 3 seconds pass before the first picture and 8 are measured, so a song of 11 does not end
  // in between.
  maker.seconds = kMeasured + 3;
  std::vector<uint8_t> song = maker.Make();
  KM_KTV_sys_init();
  KM_MpegDecoderPlay(0, 0);
  SP_StreamSetAudioKey(0, 3);
  // This clock counts the processor time of all threads in the process, so decoding is included
  // wherever it runs.
  auto used = [] {
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
  };
  bool good;
  {
    Feeder feeder(0, song);
    // Measuring starts once pictures come, which keeps the start-up out of the share.
    WaitFor(3, [] { return VideoTime() > 0; });
    double before = used(), start = ktv::PlatSeconds();
    uint32_t first = VideoTime();
    WaitFor(kMeasured, [] { return false; });
    double share = (used() - before) / (ktv::PlatSeconds() - start);
    // A player that falls behind would look cheap. In 8 seconds the picture's time, in
    // milliseconds, must move on by more than 7,800.
    good = VideoTime() - first > (kMeasured - 0.2) * 1000;
    if (!good) std::printf("The song plays too slowly\n");
    good &= ktv::benchmarks::Report("a second of a 1280 x 720 song, of one core", 1, share, 1);
  }
  Plat_Shutdown();
  return good ? 0 : 1;
}
