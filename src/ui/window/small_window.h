// Between the interface with its small video window and the full-screen video of a room where nobody touches.
// All with gDCMutex held.
#pragma once

#include "device/box.h"

namespace ktv {

// While nobody touches the panel (gnDouble 3) it shows the playing video, or the venue's pictures.
extern SharedInt gbPicIsShow;     // one of them has been shown, and the interface is not back yet
extern SharedInt gbIsFullScreen;  // it is the video
extern SharedInt gbUsePic;        // the venue has pictures of its own for it
extern SharedInt gnStaffTime;     // second in which the room was first found idle, 0: it is not

int SetSmallWindowToFullScreen(int layout);  // 0: refused
void UncoverVideo();                         // nothing of the panel's picture lies over it any more
void PlacePageVideo(bool isSeen);  // the small one that the page of films and broadcasts has of its own
void SwitchVideo();                // a guest is there: gives the interface back

}  // namespace ktv
