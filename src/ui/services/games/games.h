// The level game: ten songs to be sung as the singing game, on a map.
#pragma once

namespace ktv {

struct WindowRecord;

void ConnectLevelGame();                  // fills its slots, at the start
void GameViewCreate(WindowRecord& view);  // the map, or as MODULE_GAME_TOOLS the tools

}  // namespace ktv
