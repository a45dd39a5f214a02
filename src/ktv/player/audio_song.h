// Songs that are only sound, and the videos behind them.
#pragma once

#include "ktv/player/video.h"

namespace ktv {

void KtvAudioThread(VideoPtr video);  // their pump
VideoPtr KRKtvAudioCreate(const char* url, int group, int mediaId, const char* serial, int* noServer,
                          int offset);  // the sound alone

int SoundPlayedMs();  // of the song: the video behind it begins again and again

// Set when such a song opens.
extern SharedInt gnWavMp3IsUserDefined;         // a file of the venue's own
extern SharedInt gpMusicShadowDataIndex;        // group of background videos, -1 none
extern SharedInt gnMusicShadowCreateVideoFlag;  // a background video is being opened

// The next video of the chosen group, looping on the main decoder; null: none plays. Its opener ends it. It
// never moves the queue on.
VideoPtr CreateBGVideo();
int GetWavMp3BgVideoIndex();  // of the videos in the venue's own folder
void SetWavMp3BgVideoIndex(int index);

// The last thing a pump does: says that the video has ended, and moves the queue on when it ended by itself.
void FinishPump(const VideoPtr& video, VideoEnd end);

}  // namespace ktv
