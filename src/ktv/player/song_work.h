// What the rest of the room learns while a video runs: scoring, recording, volume and advertisements follow
// its pump.
#pragma once

#include <cstdint>

#include "ktv/player/video.h"

namespace ktv {

// The song that has just ended was played to its end: nobody went on before.
extern SharedInt gIsSongOver;

class SongWork {
 public:
  explicit SongWork(KtvVideo& video) : video_(video) {}

  void Prepare();                               // before the first pass
  void BeforePass(int pass, bool isBroadcast);  // passes count from 0
  void AfterPush();
  void End();         // scoring and recording have ended and the decoder is closed when it returns
  void EndStopped();  // and the video was stopped
  bool WasRecordPlayback() const { return wasRecordPlayback_; }

 private:
  void StartMedley(int pass);
  void StartSong(int pass);
  void StartRecordPlayback();
  void WaitForWork();
  void StartRecording();
  void StartOther();
  void EndSilentVideo();
  void FinishFirstPhase();
  void SettleAdvertisements();
  int Played() const;  // milliseconds since Prepare

  KtvVideo& video_;
  uint32_t start_ = 0;
  int64_t silentSince_ = 0;  // of a playback; 0: it is heard
  bool wasRecordPlayback_ = false, screenshotTaken_ = false;
};

}  // namespace ktv
