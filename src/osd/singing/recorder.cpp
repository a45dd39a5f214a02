/*
 * Starts the threads that record, play a recording or play a scene's sound, and waits for the
 * first two to end. Recording and playback share one worker and differ in the flag that ends them;
 * a scene's sound has its own.
 */
#include "osd/singing/recorder.h"

#include "device/clock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/recorder.h"
#include "ktv/score_state.h"
#include "osd/singing/scoring.h"

namespace ktv {

namespace {

Worker gRecorder;  // records, or plays
Worker gScene;

}  // namespace

int SPKTV_RecoderInit() { return 0; }

int SPKTV_RecorderStart(int) {
  constexpr int kIdle = 0;
  if (gScoreThrdStat == kIdle) NoteSinger();  // the recording's report has them also when nobody scores
  QuitRecordThread = 0;
  gRecorder.Start("recorder", KRStartRecordThrd);
  return 1;
}

int SPKTV_AudioMixStart(const char* name) {
  // The thread gets a copy of the address, so the caller's text need not outlive this call. The
  // pointer must not be null.
  if (const std::string scene = name; !scene.empty()) {
    gScene.Start("scene sound", [scene](Worker& self) { PlaySceneSound(self, scene); });
    return 0;
  }
  giCanStartPlayMP3 = gnIsMp3End = 0;
  return StartHostTestPlayer() ? 0 : -1;
}

int StartHostTestPlayer() {
  QuitHostThread = 0;
  gRecorder.Start("recording's sound",
                  CurrentPiece().isWork ? KRRecvFromInternetServerThrd : KRRecvFromServerThrd);
  return 1;
}

void StopSceneSound() { gScene.Stop(); }

void WaitForRecordOrPlayThreadExit() {
  constexpr int kStep = 20, kPatience = 3000;
  const int64_t end = MonotonicMs() + kPatience;
  while (gRecorder.Running()) {
    QuitRecordThread = QuitHostThread = 1;  // also for one that has just begun
    // Asked for once only, or the message would be logged every 20 ms. The loop still waits until
    // the thread has ended.
    if (MonotonicMs() > end && !gRecorder.Stopping()) {
      KRDebugFunction("osd/recorder", __LINE__,
                      "the record server does not answer: its connection is broken off");
      gRecorder.AskToStop();
    }
    SleepMs(kStep);
  }
}

}  // namespace ktv
