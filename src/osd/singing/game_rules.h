// What the singing game counts while a song plays.
#pragma once

#include <atomic>
#include <cstdint>

#include "device/box.h"

namespace ktv {

// Guests use tools from the panel and from phones while the song's thread counts.
struct GameState {
  SharedInt oil{50};
  SharedInt sentencesLeft{0};
  SharedInt skull{0};
  std::atomic<int64_t> octopusEnds{0}, shieldEnds{0}, wiperEnds{0};  // MonotonicMs
};
extern GameState gGame;

void BeginGame(int sentences);
bool EndSentence(double score);  // true: it was good enough

}  // namespace ktv
