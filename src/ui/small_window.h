// Between the interface with its small video window and the full-screen video of a room where nobody touches.
#pragma once

namespace ktv {

void SwitchVideo();                            // a guest is there: gives the interface back
void SetSmallWindowToFullScreen(int ignored);  // the video fills the panel until the next touch

}  // namespace ktv
