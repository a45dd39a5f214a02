// Songs that are only sound, and the videos behind them.
#pragma once

#include "ktv/video.h"

namespace ktv {

void KtvAudioThread(VideoPtr video);  // their pump

// Set when such a song opens.
extern SharedInt gnWavMp3IsUserDefined;         // a file of the venue's own
extern SharedInt gpMusicShadowDataIndex;        // group of background videos, -1 none
extern SharedInt gnMusicShadowCreateVideoFlag;  // a background video is being opened
extern SharedInt nUseLocalVideo, nListening_Internet_MP3;

}  // namespace ktv
