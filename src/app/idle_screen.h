// What the panel shows while nobody touches it: after a minute the playing video or the venue's pictures, in
// a closed room the lock pictures.
#pragma once

#include "device/box.h"

namespace ktv {

void ShowVGAPic();  // starts the thread; the first picture is loaded by then
void GetPicData();  // settings "showpicture" and "showtime"

inline int GetRedPacketTime() { return nRedPacketTime; }

}  // namespace ktv
