// Questions and a notice of the singing game.
#pragma once

#include "ui/window/window.h"

namespace ktv {

enum GameMessage : uint32_t {  // dwTopID
  kSingLevel = 1,              // mode: the song's index on the game's song page
  kVoiceIsOn = 2,
  kLeaveGame = 3,  // pDownChild, lCurData: the panel and its command that led here, or null
  kRules = 4,
};

void TopMenuGameMsgCreate(WindowRecord& box);

}  // namespace ktv
