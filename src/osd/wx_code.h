// The room's WeChat code on the TV: it invites the guests to choose songs with their phones.
#pragma once

#include <atomic>
#include <cstdint>

#include "device/box.h"

namespace ktv {

enum CodeMode : int { kCodePicture = 1, kUserBubble = 2 };  // bubbles are never asked for

// Types 1 to 4 are the venue's pictures "frog_TYPE_..."; 1 and 2 carry the room's code. Waits until a running
// display has made room; ignored while the same one runs, and while the room is closed.
void KRsetWxcodeShow(int mode, int type, int milliseconds);
void KRStopWxcodeShow();  // returns when nothing shows any more

extern SharedInt gnIsWxCodeRunning;
extern SharedInt gnSongCount;  // passes of the watcher of chosen songs; a phone's activity sets it to 0

void StartCodeThreads();

}  // namespace ktv
