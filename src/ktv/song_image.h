// Songs that come as a package of lyrics and two sound tracks; they sound through the quick mixer.
#pragma once

#include "ktv/video.h"

namespace ktv {

int IsPlaySongImage();
void KtvSongImageThread(VideoPtr video);  // its pump
void SongImageAudioSetPause(int paused);
void SongImageAudioSetVoluem(int volume, int now);
void SongImageAudioMute(int muted);
void SongImageAudioSwitch(int channel);
int SongImageAudioGetLyric(char** lyric);  // a copy for the caller to free, and its size; 0: none
int SongImageAudioGetPts();                // milliseconds played

}  // namespace ktv
