// What lies over the page on the panel.
#pragma once

#include "device/box.h"

namespace ktv {

extern SharedInt gnIsLockScreen;  // the lock picture of a closed room: ui/skin/lock_screen.h

// Nobody has touched the panel for a while: the playing video fills it, or pictures of the venue.
constexpr int kFullScreenVideo = 3;  // gnDouble, else 0
inline bool IsFullScreenVideo() { return gnDouble == kFullScreenVideo; }

// By that video, the lock picture or a device's page: what changes on the page is drawn and not shown. The
// cover's end shows it.
bool PageIsHidden();
bool PageIsCovered();  // by one of these or a pop-up, below which some pages go on (kKeepShowing)

}  // namespace ktv
