// What the panel shows while nobody touches it: after a minute the playing video or the venue's pictures, in
// a closed room the lock pictures.
#pragma once

#include <cstdint>

#include "device/box.h"

namespace ktv {

void ShowVGAPic();  // starts the thread; the first picture is loaded by then
void GetPicData();  // settings "showpicture" and "showtime"

inline int GetRedPacketTime() { return nRedPacketTime; }
void AskForSurvey(intptr_t, intptr_t);  // WM_SURVEY: it opens once the guests have left the panel alone

}  // namespace ktv
