// What the room's camera and the film page's preview show, as far as the player must know.
#pragma once

#include "device/box.h"

namespace ktv {

int GetLiveBroadcastShowType();  // window mode of the live picture, -1 none
void SetLiveBroadcastShowType(int type);
int KRGetMoviePreviewVideo();  // 1 while the film page's preview is open
void KRSetMoviePreviewVideo(int open);
extern SharedInt gnCameraStatus;

}  // namespace ktv
