/*
 * Keeps a BusyEngine alive while LoadQueue(60000) runs, and expects more than 1000 from it.
 */
#include "ktv/queue_load.h"

namespace ktv {
namespace {

TEST(SongQueueThreads, LoseNoSongInAMinute) {
  tests::UseQueryServers({"127.0.0.2"});
  gBoxType = kMainBox;
  tests::BusyEngine engine;
  EXPECT_GT(tests::LoadQueue(60000), 1000u);
  tests::SetQueue("");
}

}  // namespace
}  // namespace ktv
