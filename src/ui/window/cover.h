// What lies over the page on the panel.
#pragma once

#include "device/box.h"

namespace ktv {

extern SharedInt gnIsLockScreen;  // the lock picture of a closed room: ui/skin/lock_screen.h

// By a pop-up, the idle video, the lock picture or a device's page: what changes on the page is drawn and not
// shown. The cover's end shows it.
bool PageIsCovered();

}  // namespace ktv
