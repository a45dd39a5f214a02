// The main video begins anew for a recording or for the playback of one.
#pragma once

#include "device/box.h"
#include "ktv/engine/recorder.h"

namespace ktv {

// The current song again from its beginning, recorded; `song` lacks only what the video tells. When it is no
// longer that of `mediaId`, it is recorded under its own name. While an advertisement plays it is the queue's
// next song. 0: there is none, or it can't be opened.
int KRKTVRecord(uint32_t mediaId, Piece song);
int KRKTVRecordPlay(int group, int mediaId, const Piece& piece, Listening mark);
int ClientGetRecordStatus();  // tells the client boxes

int KRSetRecordIsInNextMedia(int flag);  // a request is changing the video: no other one is taken
int KRGetRecordIsInNextMedia();

void KRSetRecordServerIP(const char* address);
const char* KRGetRecordServerIP();

// ---- The recording device. The board needs none of it.
int KRSetRecordDevType(int type);
int KRGetRecordDevType();
int KRSetRecordSamplesPerSec(int rate);
int KRGetRecordSamplesPerSec();
int KRSetRecordDevCannotOpen(int flag);
int KRGetShouldCloseDev();

}  // namespace ktv
