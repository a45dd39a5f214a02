// The two decoders: what plays on them, and the sound settings that outlive a playing.
#pragma once

#include <memory>

#include "platform/decoder_playback.h"

namespace ktv {

constexpr int kDecoders = 2;

// What decoder 0 or 1 plays; null: nothing, or no such decoder.
std::shared_ptr<Playback> PlayingOn(int decoder);

// Ends what plays there and starts this in its place.
std::shared_ptr<Playback> PlayOn(int decoder, PlaybackSetup setup);
void StopPlayingOn(int decoder);

// Lets a playing end in its own time: a source that hangs holds up nobody.
void Retire(std::shared_ptr<Playback> playback);

}  // namespace ktv
