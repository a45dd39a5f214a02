// The level game without its windows: the venue's levels, how far the room has come, its rewards. Whatever
// asks a server waits for it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "device/krrect.h"
#include "widget/image.h"

namespace ktv {

struct GameLevelRecord {  // places: on the map, from the top of the screen
  int level = 0;
  KRPoint buttonpos{}, namepos{};
  int score = 0;
  int has = 0;  // a reward
  KRPoint pos{};
  bool bPassed = false, bRewardTaken = false;
  std::string songinfotxt;
};

struct LevelFile {
  std::vector<GameLevelRecord> levels;  // up to the first broken one
  std::string map;
};
LevelFile ReadLevelFile(std::string_view text);

struct GameLevels {
  std::vector<GameLevelRecord> levels;
  PicturePtr map;  // may be null
};
GameLevels GetGameLevelInfo();

// ---- The room's progress; from any thread

constexpr int kNoLevel = -1, kLevelUnanswered = -2;
int GetGameCurLevelInfo();            // the highest one that it has cleared
int SaveGameCurLevelInfo(int level);  // 0, or kLevelUnanswered
void KeepLevelWon(int level);         // unless a higher one was reached
int GetGameRewardInfo();              // up to which one it has claimed its rewards
// Where the picture of the code is, empty when it can't be found. None: the reply tells nothing.
std::optional<std::string> GetGameRewardQrCode(int level);

void PushScoreGameClicks(int point, int value);

}  // namespace ktv
