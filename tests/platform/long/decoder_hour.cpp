// An hour of song at 20 times its speed: memory must not grow, sound and picture must not part.
#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>
#include <utility>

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
  constexpr double kSpeed = 20, kHour = 3600, kMinute = 60, kPicture = 0.04;
  SongMaker maker;
  maker.seconds = kHour;
  maker.width = 96;
  maker.height = 64;
  maker.bitRate = 300000;
  std::vector<uint8_t> song = maker.Make();
  Plat_SetSpeed(kSpeed);
  KM_MpegDecoderPlay(0, 0);
  Feeder feeder(0, song);
  ASSERT_TRUE(Soon([] { return VideoTime() > 0; }));
  uint32_t first = 0;
  KM_MpegDecoderGetFirstVideoPts(0, &first);

  // A crowded machine is late for moments, and only drift keeps clocks apart: of each minute the best one
  // counts.
  double pictureApart = 0, firstLead = 0, leadApart = 0;
  size_t before = 0;
  for (int minute = 1; minute < 60; ++minute) {
    double picture = kHour, lead = -kHour;  // against the sound; of the sound before the clock
    size_t flashes = ear_.FlashesHeard().size();
    WaitFor(kMinute, [&] {
      lead = std::max(lead, double(ear_.Frames()) / 48000 - PlatSeconds());
      const size_t heard = ear_.FlashesHeard().size();  // one at the beginning of each second of the song
      if (heard != std::exchange(flashes, heard))
        picture = std::min(picture, std::abs((VideoTime() - first) / 1000.0 - double(heard - 1)));
      return false;
    });
    if (minute == 1) firstLead = lead;
    leadApart = std::max(leadApart, std::abs(lead - firstLead));
    pictureApart = std::max(pictureApart, picture);
    if (minute == 5) before = MemoryInUse();
  }
  size_t after = MemoryInUse();
  std::printf("apart at most: picture and sound %.3f s, sound and clock %.3f s; memory %zu to %zu KB\n",
              pictureApart, leadApart, before / 1024, after / 1024);
  EXPECT_LT(pictureApart, 3 * kPicture);
  EXPECT_LT(leadApart, 3 * kPicture);
  EXPECT_LT(after, before + (16 << 20));
  EXPECT_TRUE(Soon([&] { return feeder.Done() && KM_MpegDecoderWaitingForPlayEnd(0); }));

  // Every second's flash was heard, none a moment early or late.
  std::vector<double> heard = ear_.FlashesHeard();
  ASSERT_EQ(heard.size(), size_t(kHour));
  for (size_t i = 0; i < heard.size(); ++i) ASSERT_NEAR(heard[i] - heard[0], double(i), 0.1) << i;
}

}  // namespace
}  // namespace ktv::tests
