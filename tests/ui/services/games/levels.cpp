#include "ui/services/games/levels.h"

#include <gtest/gtest.h>

#include "ktv/cloud/qr_codes.h"
#include "ktv/net/servers.h"
#include "support/stand_in_venue.h"

namespace ktv {
namespace {

std::string Level(const std::string& more) {
  return R"({"level": "1", "buttonpos": "10,20", "namepos": "x", "songinfotxt": "歌.txt")" + more + "}";
}

TEST(LevelFile, EndsAtItsFirstBrokenLevel) {
  // The third level is sound in each case. A count of 1 therefore shows that reading stops at the
  // broken second level; skipping it would give 2.
  const std::pair<std::string, size_t> cases[] = {{R"(, "reward": {"has": "1", "pos": "1,2"})", 3},
                                                  {R"(, "reward": {"has": "1"})", 1},
                                                  {R"(, "reward": {"has": 1, "pos": "1,2"})", 1}};
  for (const auto& [second, count] : cases) {
    const LevelFile file = ReadLevelFile("{\"levelinfo\": [" + Level(R"(, "score": "0")") + "," +
                                         Level(second) + "," + Level("") + "]}");
    ASSERT_EQ(file.levels.size(), count) << second;
    EXPECT_EQ(file.levels[0].score, 30);
    EXPECT_EQ(file.levels[0].buttonpos.y, 20);
    EXPECT_EQ(file.levels[0].songinfotxt, "歌.txt");
  }
  EXPECT_TRUE(ReadLevelFile("\xFF\xFE{\"levelinfo\": [" + Level("") + "]}").levels.empty());
}

// A room's code that the box has not met stands for a box that has just started.
TEST(LevelCache, ALowerLevelNeverReplacesAHigherOne) {
  tests::StandInVenue venue;
  ASSERT_TRUE(venue.IsReady());
  const auto reach = [](bool isThere) { gTransfersvrip.Set(isThere ? "10.10.1.1" : ""); };
  reach(true);
  gcWxCode_a.Set("A");
  EXPECT_EQ(GetGameCurLevelInfo(), kNoLevel);
  KeepLevelWon(3);
  KeepLevelWon(1);
  EXPECT_EQ(GetGameCurLevelInfo(), 3);

  // The rows share the venue's state: 2 won out of reach gives way to the 3 kept earlier, then 4
  // beats that 3.
  for (auto [room, won, kept] : {std::tuple{"B", 2, 3}, {"C", 4, 4}}) {
    gcWxCode_a.Set(room);
    reach(false);
    KeepLevelWon(won);
    EXPECT_EQ(GetGameCurLevelInfo(), kLevelUnanswered);
    reach(true);
    EXPECT_EQ(GetGameCurLevelInfo(), kept);
  }
}

}  // namespace
}  // namespace ktv
