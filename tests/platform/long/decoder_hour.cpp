// An hour of song at 20 times its speed: memory must not grow, sound and picture must not part.
#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "platform/room.h"

extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

namespace ktv::tests {
namespace {

size_t MemoryInUse() {
  // A sanitizer keeps freed blocks resident for long, and knows what is really in use.
  if (__sanitizer_get_current_allocated_bytes) return __sanitizer_get_current_allocated_bytes();
  size_t whole, resident;
  std::ifstream("/proc/self/statm") >> whole >> resident;
  return resident * size_t(sysconf(_SC_PAGESIZE));
}

class DecoderHourClock : public Room {};

TEST_F(DecoderHourClock, AnHourBringsNeitherGrowthNorDrift) {
  constexpr double kSpeed = 20, kHour = 3600;
  SongMaker maker;
  maker.seconds = kHour;
  maker.width = 96;
  maker.height = 64;
  maker.bitRate = 300000;
  std::vector<uint8_t> song = maker.Make();
  Plat_SetSpeed(kSpeed);
  KM_MpegDecoderPlay(0, 0);
  Feeder feeder(0, song);
  ASSERT_TRUE(WaitFor(60, [] { return VideoTime() > 0; }));
  uint32_t first = VideoTime();
  double start = PlatSeconds(), worst = 0;
  size_t before = 0;
  for (int minute = 1; minute < 60; ++minute) {
    WaitFor(start + minute * 60 - PlatSeconds(), [] { return false; });
    // The picture's time against the time that the speakers have played.
    double now = PlatSeconds() - start, shown = (VideoTime() - first) / 1000.0;
    worst = std::max(worst, std::abs(shown - now));
    if (minute == 5) before = MemoryInUse();
  }
  size_t after = MemoryInUse();
  std::printf("picture and clock at most %.3f s apart, memory %zu to %zu KB\n", worst, before / 1024,
              after / 1024);
  EXPECT_LT(worst, 0.04 * kSpeed);
  EXPECT_LT(after, before + (16 << 20));
  EXPECT_TRUE(WaitFor(120, [&] { return feeder.Done() && KM_MpegDecoderWaitingForPlayEnd(0); }));
  EXPECT_NEAR(PlatSeconds() - start, kHour, 2);

  // Every second's flash was heard, none a moment early or late.
  std::vector<double> heard = ear_.Flashes();
  ASSERT_EQ(heard.size(), 3600u);
  EXPECT_NEAR(heard.back() - heard.front(), 3599, 0.04 * kSpeed);
}

}  // namespace
}  // namespace ktv::tests
