// An evening: 200 songs of 3 seconds, while a video server dies now and then. Nothing grows.

#include <malloc.h>

#include <filesystem>
#include <random>

#include "ktv/song_room.h"

// Weak, so the address is null in a program linked without a sanitizer; Allocated() tests it
// before the call and otherwise asks malloc.
extern "C" __attribute__((weak)) size_t __sanitizer_get_current_allocated_bytes();

namespace ktv::tests {
namespace {

size_t Allocated() {
  return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes()
                                                 : mallinfo2().uordblks;
}

size_t Entries(const char* folder) {
  auto entries = std::filesystem::directory_iterator(folder);
  return size_t(std::distance(begin(entries), end(entries)));
}

using Evening = SongRoom;

TEST_F(Evening, TwoHundredSongsWithoutGrowth) {
  // What the first 40 songs allocate or open belongs to the baseline; only growth over the other
  // 160 counts.
  constexpr int kSongs = 200, kWarm = 40;
  Plat_SetSpeed(4);
  auto song = Song(3);
  for (int id = 1; id <= kSongs; ++id) Offer(id, song);
  std::mt19937 random(7);
  size_t memory = 0, threads = 0, files = 0;
  for (int id = 1; id <= kSongs; ++id) {
    // About three songs in four get -1; the others get a position below the song's size.
    first_.diesAfter = random() % 4 ? -1 : int64_t(random() % song->size());
    UpdataVideoServer("127.0.0.11", 1, 0, 1);  // it has announced itself again
    Queue(id);
    ASSERT_TRUE(Plays(id)) << id;
    if (id % 10 == 0) DestroySongListForCloseRoom();  // what was sung is forgotten
    if (id == kWarm || id == kSongs) {
      // The iterator over /proc/self/fd holds a descriptor open and counts it too, but does so in
      // both measurements, so the comparison is fair.
      size_t now[] = {Allocated(), Entries("/proc/self/task"), Entries("/proc/self/fd")};
      if (id == kWarm) {
        memory = now[0], threads = now[1], files = now[2];
      } else {
        EXPECT_LT(now[0], memory + (4 << 20));
        EXPECT_LE(now[1], threads + 2);
        EXPECT_LE(now[2], files + 4);
      }
    }
  }
}

}  // namespace
}  // namespace ktv::tests
