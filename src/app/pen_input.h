// Touches on their way from the panel to the windows: some end at a locked, paused or burning room.
#pragma once

#include <cstdint>

#include "device/box.h"

namespace ktv {

void PenDown(intptr_t tick, intptr_t position);
void PenMove(intptr_t tick, intptr_t position);
void PenUp(intptr_t tick, intptr_t position);

extern SharedInt nPaPaPaStartTime;  // as gdwTCount, for the star-slap game

void CloseGestureHint();  // shows what lay below it

}  // namespace ktv
