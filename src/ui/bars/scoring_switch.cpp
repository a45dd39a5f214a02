#include "ui/bars/scoring_switch.h"

#include "device/clock.h"
#include "device/event.h"
#include "device/log.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/engine/score_switch.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "ui/window/pop_ups/message_box.h"

namespace ktv {

namespace {

void Log(int line, const char* text) { KRDebugFunction("test/ViewScore", line, text); }

// So that it is scored whole.
void BeginSongAgain() {
  constexpr int kReplayNotice = 6;
  if (gBoxType != kMainBox)
    STBSendInfo(kReplayNotice, 0);
  else if (!IsPlayingBack() && !KRGetBroadcastStatus() && !NowPlays(VIDEO_SONGIMAGE))
    KRKtvReplay(0);
}

}  // namespace

bool SwitchScoringOn(bool tellsTv) {
  if (IsRecording() && SongPlays()) {
    KRMessageBox("当前正在录音\t不能开启打分功能!", kFailure);
    return false;
  }
  if (gIsScoreThread.exchange(1)) return false;
  Log(__LINE__, "Open Score Thread!");
  gScoringRests = 0;  // the guest wants it now
  if (tellsTv) SetEvent(gScoreSwitchEvent);
  if (KRTryGetJsonAndTxt()) BeginSongAgain();
  return true;
}

bool SwitchScoringOff() {
  constexpr int kStop = 5, kShown = 1, kShownWhilePaused = 4, kPatience = 2000, kStep = 20;
  if (!gIsScoreThread) return false;
  gIsScoreThread = 0;
  ScoreInfo.state = kStop;
  if (gResultStatue == kShownWhilePaused) gResultStatue = kShown;
  for (int waited = 0; nScoreDrawBgExit != 1; waited += kStep) {
    if (waited >= kPatience) {
      Log(__LINE__, "the scores' picture has not ended");
      break;
    }
    SleepMs(kStep);
  }
  Log(__LINE__, "Close Score Thread!");
  return true;
}

void ResetScoring() {
  if (gOpenScore)
    gIsScoreThread = 1;
  else
    SwitchScoringOff();
}

}  // namespace ktv
