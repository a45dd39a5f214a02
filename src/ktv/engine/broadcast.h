// Hall broadcasts, which the venue sends to every room at once, and relays of live sport.
//
// A decoder's current channel is the switch of it all: while it is not 0, the decoder's next video is the
// broadcast. Channels that are addresses (gIsRtspBroadcast) are played by network_video.h.
#pragma once

#include "ktv/player/video.h"

namespace ktv {

// ---- Channels, 0 none; one for the main (no digit, 3) and one for the second decoder (1, 2). Changed with
// the engine lock held. 0: it is the current one already, else the channel.
int KRSetCurrentPingDao(int channel);  // 1 and 2 are groups that every venue has
int KRSetCurrentPingDao1(int channel);
int KRSetCurrentPingDao3(int channel);  // from gpBroadcast, numbered from 1; 0 stands for 1
int KRSetCurrentPingDao2(int channel);
int KRGetCurrentPingDao();
int KRGetCurrentPingDao1();

// ---- The stream of the decoder's channel. Null: no network for it.
StreamPtr KRBroadcastVideoStreamOpen(int ignored, int ignored2);
StreamPtr KRBroadcastVideoStreamOpen1(int ignored, int ignored2);
// 0: a failure; 1 with got 0: nothing has come. `first`: waits until all n bytes have come.
int KRBroadcastVideoStreamRead1(VideoStream* stream, void* buffer, int n, int* got, int first);
int KRBroadcastVideoStreamRead(VideoStream* stream, void* buffer, int n, int* got);
int GetIP(char* address);  // of the network card, 16 bytes; 0: it has none

// End a broadcast that was taken out of its place, and with it the decoder's channel.
void KRBroadcastVideoDestroy(VideoPtr video);
void KRBroadcastVideoDestroy1(VideoPtr video);

// ---- For the pages and room commands. They take the engine lock themselves.
int KRKTVBroadcast();                // the main decoder shows the venue's common channel
int KRKTVBroadcastTV(int channel);   // on the main decoder; 0: nothing was changed
int KRKTVBroadcastMTV(int channel);  // on the second decoder, in place of what it shows
int KRKTVCloseBroadcast();
int KRKTVCloseBroadcast1();
void ForgetBroadcast(int decoder);    // its channel and its marks
void EndedBroadcast1(VideoId video);  // one on the second decoder has ended by itself

int KRKTVNetSportEventLiveTV(const char* address);
void KRKTVCloseNetSportEventLive();  // with the engine lock held: ends the relay and empties hKtvVideo

int SetCleanSign(int word);  // the room was cleared: the next start begins whatever plays
int GetCleanSign();
int IsEnablePlayModeChange();  // 0

}  // namespace ktv
