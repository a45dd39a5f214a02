// Effect sounds that guests play over the song.
#pragma once

namespace ktv {

void StopEffectSound();  // ends its thread and waits for it

}  // namespace ktv
