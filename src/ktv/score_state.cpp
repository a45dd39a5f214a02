/*
 * Gives the shared scoring and recording variables their one definition and their starting values;
 * it has no logic of its own.
 */
#include "ktv/score_state.h"

namespace ktv {

SharedInt gIsScoreThread{0}, gScoreThrdStat{0};
ScoreState ScoreInfo;
ScoreMsg gScoreMsg;
// Initialised statically, so it can be locked without a set-up call.
CriticalSection gScoreMsgLock = PTHREAD_MUTEX_INITIALIZER;
SharedInt gIsScoreStop{0}, gResultStatue{0}, showRankFlag{0}, scoreRankShowFlag{0};
SharedInt QuitScoreThread{0}, QuitRecordThread{0}, QuitHostThread{0};
SharedInt gIsScoreSecondFlag{0}, giCanStartPlayMP3{0}, gnIsMp3End{0}, gnPhoneMsgPlayStatus{0};
GradeState GradeInfo;
char gCurUploadMP3Length[32] = {}, gCurUploadMP3Time[32] = {};
SharedInt gRecordDevInited{0}, gnShortestRecordTime{40};
SharedInt gRecordPlayVol{70}, gnPhoneSongVolome{50}, gRecordVol{20}, gVoiceVol{45}, gMixVoiceVol{30},
    gScoreVol{-1};
SharedInt gnPhoneSongVolomeMax{50}, gRecordPlayVolMax{70};

}  // namespace ktv
