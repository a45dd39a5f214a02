// Hall broadcasts and relays of live sport on the room's screen.
#pragma once

#include "ktv/video.h"

namespace ktv {

int KRGetCurrentPingDao();   // the main decoder's channel, 0 none
int KRGetCurrentPingDao1();  // the second decoder's

StreamPtr KRBroadcastVideoStreamOpen(int ignored, int ignored2);
// 0: a failure; 1 with got 0: nothing has come. `first`: waits for the first bytes.
int KRBroadcastVideoStreamRead1(VideoStream* stream, void* buffer, int n, int* got, int first);
void KRBroadcastVideoDestroy(VideoPtr video);  // a broadcast that was taken out of its place
void KRBroadcastVideoDestroy1(VideoPtr video);

// Take the engine lock themselves.
int KRKTVBroadcastTV(int channel);
int KRKTVBroadcastMTV(int channel);  // on the second decoder
int KRKTVCloseBroadcast();
int KRKTVCloseBroadcast1();

void KRKTVCloseNetSportEventLive();  // with the engine lock held: ends the relay and empties hKtvVideo

}  // namespace ktv
