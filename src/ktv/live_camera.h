// What the room's camera and the film page's preview show, as far as the player must know.
#pragma once

#include "device/box.h"

namespace ktv {

enum LiveShowType : int { kNoLivePicture = -1, kInputAlone = 1, kInputSmall = 2, kSongSmall = 3 };
int GetLiveBroadcastShowType();
void SetLiveBroadcastShowType(int type);
inline bool LivePictureFillsTv() {
  const int type = GetLiveBroadcastShowType();
  return type == kInputAlone || type == kSongSmall;
}
int KRGetMoviePreviewVideo();  // 1 while the film page's preview is open
void KRSetMoviePreviewVideo(int open);

enum CameraStatus : int { kCameraOff, kCameraOn, kCameraFailed, kHdmiOff, kHdmiOn, kHdmiFailed };
extern SharedInt gnCameraStatus;
inline bool LivePictureIsOn() { return gnCameraStatus == kCameraOn || gnCameraStatus == kHdmiOn; }

}  // namespace ktv
