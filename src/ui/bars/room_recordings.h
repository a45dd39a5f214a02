// Recording the room's singing and playing recordings back, as the pages, phones and client boxes ask for it.
// The main box records and plays; client boxes ask it with room command 29 and follow its answers.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "device/box.h"
#include "ktv/cloud/recordings.h"
#include "ktv/engine/recorder.h"
#include "ui/window/surroundings.h"

namespace ktv {

// What room command 29 carries: STBSendInfo(29, code).
enum RecordCode : int32_t {
  RECORD_START_REQ = 0x10000000,
  RECORD_STARTED = 0x10000001,
  RECORD_START_REFUSED = 0x10000002,
  RECORD_STOP_REQ = 0x20000000,
  RECORD_STOPPED = 0x20000001,
  RECORD_NOT_STOPPED = 0x20000002,
  RECORD_LIST_CHANGED = 0x30000000,
  RECORD_PLAY_REQ = 0x40000010,  // with the recording as JSON
  RECORD_PLAY_STARTED = 0x40000020,
  RECORD_PLAY_REFUSED = 0x40000030,
  RECORD_PLAYSTOP_NEXT_REQ = 0x40000040,
  RECORD_PLAY_STOPPED = 0x40000050,
  RECORD_PLAY_NOT_STOPPED = 0x40000060,
  RECORD_PLAYSTOP_REQ = 0x40000070,
};

int MyKSongStart();  // 1 a recording runs
int MyKSongStop();   // 1 none runs
int MyKSongPlayBackPlay(const char* json);
int MyKSongPlayBackStop(int next);                 // next: the next song follows
int MyKSongPlayBackPlaySUCCESS(const char* json);  // client box: the main box plays it
int setRecordPlayBackPreper(int waits);            // client box: a request waits for its answer
void FollowPlayingRecording();                     // main box: another box has deleted one
char* RecordingJson(int code);                     // what goes with a code: heap text, or null

// ---- For the pages

Piece PieceOf(const RecordingRecord& recording);

// The first reason why nothing can be recorded now. False: it can. Some reasons have no text for the guest.
bool MayNotRecord(const char*& text, bool onPage);

// Main box. False: refused, and what plays or is recorded goes on as it was.
bool PlayRecording(const RecordingRecord& recording, int index);  // index in the room's list
void AskForPlayback(const RecordingRecord& recording,
                    int index);  // client box; nothing while an answer is due

// Before something is played back: what is recorded or sounds beside the video ends. False: the video is
// being changed, nothing was touched.
bool EndPlayback();

extern SharedInt gCurOperateKMasterID;  // whose list is shown, 0 the room's

// The recording that a guest wants to share, and the font of its name.
extern char gMyKsongMusicShareName[128];
extern SharedInt gMyKsongMusicNameFontID;

}  // namespace ktv
