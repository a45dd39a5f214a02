// Volumes, microphones, key, tracks, mute and pause of what plays.
#pragma once

namespace ktv {

int KR_VideoInit();
int KR_VideoSoundEffectInitFromFile();

}  // namespace ktv
