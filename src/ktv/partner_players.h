// Players outside the box whose songs and films stand in the queue, and the reports on films.
#pragma once

#include "ktv/video.h"

namespace ktv {

VideoPtr KRDamVideoCreate(const char* song);
VideoPtr KRThirdVideoCreate(const char* fileId, int playType, int startSeconds);
VideoPtr KRHwVideoCreate(const char* fileId, int playType, int startSeconds);
extern char gzMovieFileID[128];  // the partner's film that plays

// Tells the cloud how far a film has got. Stop waits for the thread; it is called with the engine lock held.
void StartMovieReports(int playType);
void StopMovieReports();

}  // namespace ktv
