#include "ktv/queue_load.h"

namespace ktv {
namespace {

using namespace tests;

class SongQueueThreads : public testing::Test {
 protected:
  void SetUp() override {
    UseQueryServers({"127.0.0.2"});
    gBoxType = kMainBox;
  }
  void TearDown() override { SetQueue(""); }
  BusyEngine engine_;
};

TEST_F(SongQueueThreads, LoseNoSong) { EXPECT_GT(LoadQueue(1500), 100u); }

TEST_F(SongQueueThreads, NobodyWaitsForTheDatabase) {
  std::string name;
  uint8_t type;
  const struct {
    const char* queue;
    std::function<void()> operation;
  } kCases[] = {
      {"B1 C0 D0", [&] { DeleteMediaEx(1, 0, name, type); }},
      {"B1 C0 D0", [&] { InsertMediaEx(2, 0, 0, name, type); }},
      {"B1", [] { ReCreateSongListEx(GetStoredSongs()); }},
      {"", [] { CreateSongList(); }},
      {"B1 C0",
       [] {
         NextSong song;
         NextMediaEx(song);
       }},
      {"B1 M0/22",
       [] {
         NextFilm film;
         NextMediaIsMovieOrNot(film);
       }},
  };
  for (const auto& test : kCases) {
    std::atomic<bool> isAsked{false}, mayAnswer{false};
    DatabasePeer database([&](auto&) {
      isAsked = true;
      Eventually([&] { return mayAnswer.load(); });
      return Number(0);
    });
    SetQueue(test.queue);
    std::thread caller(test.operation);
    // From here until mayAnswer the operation is stuck in its query, so a list lock that it still
    // held would make the next check fail.
    EXPECT_TRUE(Eventually([&] { return isAsked.load(); })) << &test - kCases;
    EXPECT_TRUE(TryLockGuard(gSongListCrtSec)) << &test - kCases;
    mayAnswer = true;
    caller.join();
    AwaitDatabase();
  }
}

TEST_F(SongQueueThreads, AShuffledQueueIsToldBehindTheCallersBack) {
  std::atomic<bool> hasReturned{false};
  DatabasePeer database([&](auto&) {
    // The handler can see true only if the shuffle came back while its query was still unanswered.
    EXPECT_TRUE(Eventually([&] { return hasReturned.load(); }));
    return Number(0);
  });
  SetQueue("B1 C0 D0 E0 F0 G0 H0 I0");
  while (database.Heard().empty()) {  // by chance it stays as it was
    hasReturned = false;
    ReInitSongListByRandom();
    hasReturned = true;
  }
}

}  // namespace
}  // namespace ktv
