// The effects box on the room's serial line.
#pragma once

#include "device/box.h"
#include "ktv/RoomSerialTable.h"

namespace ktv {

extern SharedInt gIsSonixOnline, gnIsSoNixInMovieMode;
void SetSoNixMode(const EffectBoxFrame& effect, int mode);

}  // namespace ktv
