// Songs that come as a package of lyrics and two MP3 tracks, voice and accompaniment. Both tracks run in step
// through the quick mixer and one of them is heard, while a background video plays on the main decoder.
#pragma once

#include "ktv/player/video.h"

namespace ktv {

int IsPlaySongImage();
void KtvSongImageThread(VideoPtr video);  // its pump

// The lyrics of the package that plays: a copy for the caller to free(), and its size; 0: none.
int SongImageAudioGetLyric(char** lyric);
int SongImageAudioGetPts();  // milliseconds sung

// What the room's controls do to a package
void SongImageAudioSwitch(int channel);  // 0 voice, 1 accompaniment; nothing while muted
void SongImageAudioMute(int muted);
void SongImageAudioSetVoluem(int volume, int now);  // now 0: from the next package on
void SongImageAudioSetPause(int paused);
int SongImageGetAudioSwitch();
int SongImageGetAudioMute();
int SongImageAudioGetVoluem();
int SongImageAudioGetPause();

}  // namespace ktv
