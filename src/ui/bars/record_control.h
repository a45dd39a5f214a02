// Starting and stopping a recording of the room's singing, or the playback of one.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ktv/engine/recorder.h"

namespace ktv {

// 0 started, 1 refused. The song begins again and is recorded whole.
int KRDoRecord();
int KRDoRecordPlay(uint8_t group, int mediaId, const Piece& piece, Listening mark);
bool MayPlayRecording();        // false: KRDoRecordPlay would refuse whatever it is given
int KRStopDoRecord_AND_Play();  // always 1

// The guest's command: the song that plays begins again and is recorded, and the room's other devices hear of
// it. False: it is not, and a box tells the guest: nothing is to be shown over it.
bool StartSongRecording();

// The panels' command: the recording ends and the next song begins. False: nothing is recorded.
bool StopSongRecording();

}  // namespace ktv
