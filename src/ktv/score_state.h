// Words that the player, the scorer and the recorder share.
#pragma once

#include "device/box.h"
#include "device/lock.h"

namespace ktv {

struct EventObject;

struct ScoreState {
  SharedInt state{0};  // 2 pause, 4 run, 5 stop
  std::atomic<double> current{0};
  SharedInt total{0};
  char songId[16] = {}, appId[36] = {}, userId[128] = {};
};
struct ScoreMsg {  // what the cloud says of the last song
  char name[256] = {};
  int32_t score = 0, rank = 0;
  EventObject* event = nullptr;  // set when it is new
};
struct GradeState {
  SharedInt state{10};  // 10 idle, 1 grade, 4 welcome, 5 laugh, 6 love, 7 sensor effect
  EventObject* event = nullptr;
};

extern SharedInt gIsScoreThread;  // the room's switch: singing is scored
extern SharedInt gScoreThrdStat;  // 0 idle, 1 start asked, 2 running, 3 paused
extern ScoreState ScoreInfo;
extern ScoreMsg gScoreMsg;
extern CriticalSection gScoreMsgLock;
extern SharedInt gIsScoreStop;   // nothing may be scored now
extern SharedInt gResultStatue;  // 0 none, 1 shown, 4 shown while paused, 2 end it (next), 3 end it (replay)
extern SharedInt showRankFlag;   // 1, and
extern SharedInt scoreRankShowFlag;     // 3: take the ranking off the screen
extern SharedInt QuitScoreThread;       // the song has ended
extern SharedInt QuitRecordThread;      // 1 stop the recording
extern SharedInt QuitHostThread;        // 1 stop the playback's receiver
extern SharedInt gIsScoreSecondFlag;    // the result's video plays on the second decoder
extern SharedInt giCanStartPlayMP3;     // the recording's sound may start
extern SharedInt gnIsMp3End;            // the recording's sound has ended
extern SharedInt gnPhoneMsgPlayStatus;  // bits: 4 voice message, 16 phone video
extern GradeState GradeInfo;
extern char gCurUploadMP3Length[32];    // of the last upload: length in bytes
extern char gCurUploadMP3Time[32];      // and playing time
extern SharedInt gRecordDevInited;      // the recording device is ready
extern SharedInt gnShortestRecordTime;  // seconds; a shorter recording is not kept
extern SharedInt gRecordPlayVol, gnPhoneSongVolome, gRecordVol, gVoiceVol, gMixVoiceVol, gScoreVol;
extern SharedInt gnPhoneSongVolomeMax, gRecordPlayVolMax;

}  // namespace ktv
