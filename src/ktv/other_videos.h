// Videos that come from guests' phones, and those of a confession.
#pragma once

#include "ktv/video.h"

namespace ktv {

enum NetVideoType { kNoNetVideo = 0, kPhoneVideos = 1, kPhoneLive = 2, kSmallVideo = 3, kRedPacketVideo = 4 };
struct NetVideo {
  SharedInt nType{kNoNetVideo};
  VideoPlace video;
};
extern NetVideo gKtvNetVideo;

void KRKtvNetVideoDestroy(VideoPtr video);  // one that was taken out of its place

}  // namespace ktv
