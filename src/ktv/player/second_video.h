// Videos on the second decoder: previews, the login video and guests' small videos beside the song.
//
// One of them plays at a time. hKtvVideo1 holds previews and broadcasts, gKtvNetVideo what phones sent.
#pragma once

#include "ktv/player/video.h"

namespace ktv {

// A video from the venue's servers, by address or by group and media id. It loops, unless it is one of the
// guests' small videos: those are shown once. Null: it does not play.
VideoPtr KRKtvVideoCreate1(const char* url, int group, int mediaId, int* noServer, int offset);
VideoPtr KRKtvSecondVideoCreateNotCycle(const char* url);  // shown once
void KRKtvVideoDestroy1(VideoPtr video);                   // one that was taken out of its place
int KRKtvVideoJump1Command(const VideoPtr& video, int offset);

// For the handler of kMsgSecondVideoOpened, with its two values: closing the pop-ups that stand in the
// video's way mutes the second decoder, so the handler calls this last.
void SetSecondVideoSound(int netVideoType, VideoId video);

void EndPreview();  // with the engine lock held, before something else opens there

extern SharedInt gnIsMoviePreview;                   // a trailer, the login video or a user's recording plays
extern SharedInt gIsBGVideo;                         // the second decoder shows a background video
extern SharedInt gCanBroadcast1;                     // as gCanBroadcast
extern std::atomic<uint32_t> gnPreMovieViewTime;     // seconds shown
extern std::atomic<uint32_t> gnPreMoviePtsJumpSave;  // its time before the last jump

}  // namespace ktv
