/*
 * Plays a single file by hand in the main video slot that the engine's songs also use, so opening
 * and stopping take the engine lock and work only in run mode 0. The address stays in gFile for
 * another start, and info.VideoStatus carries the state from one call to the next.
 */
#include "ktv/engine/file_playing.h"

#include <string>

#include "ktv/engine/engine.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"

namespace ktv {

KRImage* gpKtvLogoBmp = nullptr;
void SetLogoImage(KRImage* picture) { gpKtvLogoBmp = picture; }

namespace {

enum Status { kStopped = 0, kPlaying = 1, kPaused = 2, kForward = 3, kBackward = 4, kOver = 5 };
std::string gFile;
void (*gOver)(void*) = nullptr;
void* gOverParameter = nullptr;

// Moves on from the video's present speed; zero, or a speed beyond 8 either way, becomes 1.
// Forward from 1 gives 3, 5 and 7, then 9 falls back to 1.
int ChangeSpeed(int step, Status status) {
  VideoPtr video = hKtvVideo.Get();
  if (!info.IsVideoOpen || !video) return 0;
  int speed = video->mVideoSpeed + step;
  if (speed < -8 || speed > 8 || speed == 0) speed = 1;
  info.VideoStatus = status;
  return KRKtvVideoPlayCommand(video, speed);
}

}  // namespace

int KR_VideoPlayFileSection(const char* address, const KMRect*, int) {
  if (info.AppRunMode != 0 || !address) return 0;
  gFile = address;
  return KR_VideoPlayFile();
}

int KR_VideoPlayFile() {
  if (info.AppRunMode != 0) return 0;
  LockGuard engine(gKtv.mKtvLock);
  CloseMainVideo(ClosingFor::kStart);
  VideoPtr video = KRKtvVideoCreate(gFile.c_str(), 0, 0, nullptr, nullptr, 0);
  if (!video) return 0;
  hKtvVideo.Put(std::move(video));
  gKtv.mKtvPlaying = 1;
  info.VideoStatus = kPlaying;
  return 1;
}

int KR_VideoStop() {
  if (info.AppRunMode != 0) return 0;
  LockGuard engine(gKtv.mKtvLock);
  if (!hKtvVideo) return 0;
  CloseMainVideo(ClosingFor::kStart);
  info.VideoStatus = kStopped;
  return 1;
}

int KR_VideoPlay() {
  if (!info.IsVideoOpen) return 0;
  if (info.VideoStatus == kPlaying) return KR_VideoPause();
  if (info.VideoStatus == kPaused) return KR_VideoResume();
  info.VideoStatus = kPlaying;
  return KRKtvVideoPlayCommand(hKtvVideo.Get(), 1);
}

int KR_VideoFFore() { return ChangeSpeed(2, kForward); }
int KR_VideoFBack() { return ChangeSpeed(-2, kBackward); }

void KR_VideoSetOverCallBack(void (*function)(void*), void* parameter) {
  gOver = function;
  gOverParameter = parameter;
}

void doVideoOver() {
  // Set before the callback runs, so that a callback which starts another file leaves kPlaying
  // standing.
  info.VideoStatus = kOver;
  if (gOver) gOver(gOverParameter);
}

}  // namespace ktv
