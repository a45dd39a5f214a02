// What the whole screen is busy with. Pages, pop-ups and the idle screen read and write it.
#pragma once

#include <cstdint>

#include "device/box.h"

namespace ktv {

extern SharedInt gnScreenTouchEnable;   // 0 while the page of a room device loads
extern SharedInt gIsReverbViewOK;       // the effect processor's page takes the pen
extern SharedInt gnISSelectViewEffect;  // a pop-up's list is being thrown
extern SharedInt gbPreviewIsMove;       // the song preview is being dragged

}  // namespace ktv
