// The box's one player of sound beside the video: songs that are only sound, cheers and recordings.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

namespace ktv {

struct [[gnu::packed]] WavHead {
  char riff[22];
  uint16_t channels;
  uint32_t rate;
  char rest[16];
};
static_assert(sizeof(WavHead) == 44);

// Gives the running player all of the sound, as it takes it. `goesOn` is asked before each piece and while
// the player is full; false: it said no.
bool FeedPcmPlayer(std::span<const uint8_t> sound, const std::function<bool()>& goesOn);

}  // namespace ktv
