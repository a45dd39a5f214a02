// What lies over the page on the panel.
#pragma once

#include "device/box.h"

namespace ktv {

extern SharedInt gnIsLockScreen;  // the lock picture of a closed room: ui/skin/lock_screen.h

}  // namespace ktv
