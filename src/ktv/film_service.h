// The projector's film player.
#pragma once

#include "device/box.h"

namespace ktv {

extern SharedInt
    gnStbMControlState;  // 0 nothing, 1 ready: it controls the playing, 2 playing, 3 paused, 4 stopped
void StbAppMControlChangeVolume(int volume);
extern SharedInt ShowMovieProgressBarThreadExit;  // 0: the progress bar's thread ends

}  // namespace ktv
