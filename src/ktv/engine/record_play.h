// Recording of songs and playback of recordings: what is asked of the recording threads and what they do.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ktv/engine/recorder.h"

namespace ktv {

enum RecordCommand : int32_t {
  kRecordNothing = 0,
  kRecordSong = 1,
  kRecordPlayback = 2,
  kRecordEffectSound = 3,
  kRecordSceneSound = 5,
  kRecordMarks = 7,
};
enum RecordStatus : int32_t { kRecordIdle = 0, kRecordRuns = 1, kPlaybackRuns = 2 };

struct RecordState {
  SharedInt nRecordCommandType{0};  // RecordCommand
  SharedInt nRecordStatusType{0};   // RecordStatus
  char szSongName[100] = {};
  char szVideoURL[100] = {};  // media id and group, "%lu%d"
  char szVideoFormat[100] = {}, szAudioFormat[100] = {};
  SharedInt nVocalTrack{0}, nAccompanyTrack{0}, nDataBaseVolume{0},
      nAudioChannel{0};       // when the recording began
  SharedInt nRecording{0};    // 1 records, 2 plays back
  SharedInt nUndoCommand{0};  // a playback cancelled a recording that had not begun
  SharedInt nShouldCloseDev{0}, nRecordDevType{0}, nRecordDevCannotOpen{0};
  SharedInt nInNextMedia{0};  // a request is changing the video: no other one is taken
  SharedInt nSamplesPerSec{0};
  SharedInt nPlayMP3{0};  // the recording is a sound file from the internet
  char szMediaSerialNo[100] = {};
  SharedInt nSendError{0};
};
extern RecordState gRecordInfo;

int KRGetRecordCommandType();
int KRSetRecordCommandType(int type);
int KRGetRecordStatusType();
int KRSetRecordStatusType(int type);
void KRPrepareRecord(const char* serial, const char* songName);
void KRStartRecord();
int KRSetRecordStop();
void KRStopRecord();
void KRAutoStopRecord();  // at the song's end
void KRPrepareRecordPlay();
void KRStartRecordPlay();
void KRSetRecordPlayStop();
void KRStopRecordPlay();
void KRAutoStopRecordPlay();
int KRSetRecordIsInNextMedia(int flag);
int KRGetRecordIsInNextMedia();
int KRGetRecordHaveUndoCommand();
int KRSetRecordDevType(int type);
int KRGetRecordDevType();
int KRSetRecordSamplesPerSec(int rate);
int KRGetRecordSamplesPerSec();
int KRSetRecordDevCannotOpen(int flag);
int KRGetShouldCloseDev();
int KRGetRecordDevStatus();
void KRSetRecordDevOpen();
void KRSetRecordDevClose();
void KRInitRecordInfo();
void KRSetRecordServerIP(const char* address);
const char* KRGetRecordServerIP();

int KRKTVRecord();  // the current song again from its beginning, recorded
int KRKTVRecordPlay(int group, int mediaId, const char* serial);
int ClientGetRecordStatus();  // tells the client boxes

}  // namespace ktv
