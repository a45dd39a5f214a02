// What others need to know of the room's camera.
#pragma once

#include "device/box.h"

namespace ktv {

inline SharedInt gnUSBCameraEncoder{0};  // not 0: live sharing uses the encoder, and nothing can be scored

}  // namespace ktv
