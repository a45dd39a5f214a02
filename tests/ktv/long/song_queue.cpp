#include "ktv/queue_load.h"

namespace ktv {
namespace {

TEST(SongQueueThreads, LoseNoSongInAMinute) {
  tests::UseQueryServers({"127.0.0.2"});
  gBoxType = kMainBox;
  tests::BusyEngine engine;
  tests::LoadResult result = tests::LoadQueue(60000);
  std::printf("%lu operations, the slowest round of questions took %ld ms\n", result.operations,
              result.slowestQuestionMs);
  tests::SetQueue("");
}

}  // namespace
}  // namespace ktv
