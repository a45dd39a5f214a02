// Players outside the box whose songs and films stand in the queue, and the reports on films.
#pragma once

#include "ktv/player/video.h"

namespace ktv {

// The partner's player in the room sings the song; the box shows a picture meanwhile.
VideoPtr KRDamVideoCreate(const char* song);
void DamKtvVideoDestroy();  // stops that player

// The projector shows the film; the box shows a picture meanwhile.
VideoPtr KRThirdVideoCreate(const char* fileId, int playType, int startSeconds);
void ThirdKtvVideoDestroy();  // stops the projector

// The partner's library brings the film, the box shows it.
VideoPtr KRHwVideoCreate(const char* fileId, int playType, int startSeconds);
void KRKtvHWMovieVideoThreadDestroy(const VideoPtr& video);  // ends the pump; the handle stays in its place

extern char gzMovieFileID[128];  // the partner's film that plays

// Tells the cloud how far a film has got, and ends it when its paid time is over. Stop waits for the thread;
// it is called with the engine lock held.
void StartMovieReports(int playType);
void StopMovieReports();
extern SharedInt gnMovieLeftTimeAfterPayment;  // seconds

}  // namespace ktv
