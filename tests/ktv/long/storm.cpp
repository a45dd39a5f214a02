// Guests, phones and the end of songs change the queue and the playing in any order, while video servers die:
// afterwards the room still sings, and nothing is left behind.

#include <filesystem>
#include <random>
#include <thread>

#include "ktv/song_room.h"

namespace ktv::tests {
namespace {

int Threads() {
  auto entries = std::filesystem::directory_iterator("/proc/self/task");
  return int(std::distance(begin(entries), end(entries)));
}

class StormThreads : public SongRoom {
 protected:
  static constexpr int kSongs = 40;

  void Add(std::mt19937& random) {
    int id = int(random() % kSongs) + 1;
    // Two times in three the song is queued, otherwise it is put in by SingNext. The cast gives
    // both arms of the conditional the type void.
    random() % 3 ? Queue(id) : void(SingNext(id));
  }
  static int SingNext(int id) {
    SongEntry song;
    song.dwSongID = uint32_t(id);
    song.szSongName.text = "song " + std::to_string(id);
    song.szMediaSerialNo = "10" + std::to_string(id);
    song.btMediaGroup = 1;
    return InsertSendSong(song);
  }

  void Act(std::mt19937& random) {
    std::string name;
    uint8_t type;
    // Read before the action and without a lock across both, so twelve is a soft limit: two guests
    // may both see 11 and both add.
    const int waiting = GetSongListTotalCount(0);
    switch (random() % 12) {
      case 0:
      case 1:
        KRKtvNext();
        break;
      case 2:
        KRKtvReplay(0);
        break;
      case 3:
      case 4:
        KRKtvJump(int(random() % 3000));
        break;
      case 5:
        KRKtvPause();
        break;
      case 6:
        KRKtvAudioSwitch(0);
        break;
      case 7:
        // Positions run from -1 to 10, so they also fall before the first song and, in a short
        // queue, behind the last.
        KRDeleteMedia(int(random() % 12) - 1, 0, name, type);
        break;
      case 8:
        KRInsertMedia(int(random() % 12) - 1, int(random() % 12) - 1, 0, name, type);
        break;
      // Takes 9, 10 and 11, a quarter of all turns; with twelve songs waiting such a turn does
      // nothing.
      default:
        if (waiting < 12) Add(random);
    }
  }

  // A server dies in the middle of what it sends, or is not there for a while; later it announces itself
  // again.
  void TroubleServers(std::mt19937& random) {
    // One call in three sets a limit for the first server, one in five for the second; -1 lifts an
    // earlier one.
    first_.diesAfter = random() % 3 ? -1 : int64_t(random() % 4'000'000);
    second_.diesAfter = random() % 5 ? -1 : int64_t(random() % 4'000'000);
    UpdataVideoServer("127.0.0.11", 1, int(random() % 60), random() % 4 != 0);
    UpdataVideoServer("127.0.0.12", 2, int(random() % 60), 1);
  }
};

TEST_F(StormThreads, TheRoomSingsOn) {
  const char* seconds = getenv("KTV_STORM_SECONDS");
  // A text that is no number becomes 0 through atoi, and the storm is over at once.
  const int64_t end = MonotonicMs() + 1000 * (seconds ? atoi(seconds) : 60);
  // Differs from run to run; it is recorded and printed with a failure, since the random choices
  // derive from it.
  const unsigned seed = std::random_device()();
  RecordProperty("seed", int(seed));
  for (int id = 1; id <= kSongs; ++id) Offer(id, id % 4 ? LongSong() : ShortSong());
  first_.files["/D:\\AD\\1.mpg"] = ShortSong();
  gnADIntervalSongs = 3;
  gnNextSongADIndex = 1;
  Plat_SetSpeed(4);  // many songs reach their end
  Queue(1);
  ASSERT_TRUE(Plays(1));
  // Counted while a song plays and before the guests start, so it is the measure for the last
  // check.
  const int threads = Threads();
  auto guest = [&](unsigned number) {
    // A generator for each thread, because std::mt19937 may not be shared without a lock.
    std::mt19937 random(seed + number);
    while (MonotonicMs() < end) {
      Act(random);
      SleepMs(int(random() % 60));
    }
  };
  std::thread others[] = {std::thread(guest, 1), std::thread(guest, 2)};
  for (std::mt19937 random(seed); MonotonicMs() < end; SleepMs(int(random() % 500))) TroubleServers(random);
  // The guests must have ended before the room is put in order, or they could pause or skip the
  // song that is checked below.
  for (std::thread& other : others) other.join();

  first_.diesAfter = second_.diesAfter = -1;
  UpdataVideoServer("127.0.0.11", 1, 0, 1);
  UpdataVideoServer("127.0.0.12", 2, 0, 1);
  // The storm may have ended in a pause. The call needs the condition because Act uses the same
  // function to pause.
  if (!gKtv.mKtvPlaying) KRKtvPause();
  Plat_SetSpeed(1);
  Queue(1);
  EXPECT_TRUE(WaitFor(30, [] { return Playing() != 0 && VideoTime() != 0; })) << seed;
  EXPECT_TRUE(WaitFor(30, [&] { return ear_.Loudest() > 1000; })) << seed;
  EXPECT_TRUE(WaitFor(30, [&] { return Threads() <= threads + 1; })) << Threads() << " of " << threads;
}

}  // namespace
}  // namespace ktv::tests
