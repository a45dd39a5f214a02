// The part of a song that a medley plays: it fades in at the song's climax and out again.

#include "device/event.h"
#include "device/log.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "ktv/queue/medley.h"
#include "platform/board.h"

namespace ktv {

int32_t gnChuanShaoMemCount = 0;

namespace {

constexpr char kLog[] = "ktv/ktvvideo";
constexpr uint32_t kSettled = 2000, kImplausible = 1199999;  // ms since the first picture

// Before it the picture still comes from the song's beginning, or from the jump.
bool HasSettled() {
  uint32_t first = 0, now = 0;
  KM_MpegDecoderGetFirstVideoPts(kMainDecoder, &first);
  KM_MpegDecoderGetVideoPts(kMainDecoder, &now);
  const uint32_t shown = now - first;
  return shown > kSettled && shown <= kImplausible;
}

// Sets part of the volume; `done` of `steps` have passed. False: there is nothing to fade.
bool Fade(const char* what, int volume, int steps, int done, bool isIn) {
  if (steps == 0) return false;
  const int faded = isIn ? volume * done / steps : volume - volume * done / steps;
  if (faded < 0 || faded >= volume) return false;
  KM_MpegDecoderSetVolume(kMainDecoder, faded);
  DebugLog(kLog, __LINE__, "%s %d %d %d %d \n", what, volume, steps, done, faded);
  return true;
}

// What the decoder holds is still seen. A picture that stands still may be paused, or only late. Nobody can
// jump any more: whoever asks gets his answer at once.
void WaitUntilShown(KtvVideo& video) {
  while (!WaitForVideoEnd(video) && !video.Stopping()) video.AnswerOrder(0);
}

}  // namespace

int KtvVideoThreadChuanShaoBreak(KtvVideo& video, float length, int count) {
  auto bytes = [length](int from, int to) {
    return static_cast<int>(length * ((gnClimaxPointTime[to] - gnClimaxPointTime[from]) / 10000.0));
  };
  const int fadeIn = bytes(0, 1), segment = bytes(0, 4), fadeOutAt = bytes(0, 3), fadeOut = bytes(3, 4);
  if (!HasSettled()) return 0;
  if (iChuanShaoOSDisReady) SetEvent(gChuanShaoThreadEvent2);
  gnChuanShaoMemCount += count;
  const int total = gnChuanShaoMemCount;
  if (total <= 0) return 0;
  if (total >= segment) {
    DebugLog(kLog, __LINE__, "the part ends after %d of %d bytes", total, segment);
    WaitUntilShown(video);
    return 1;
  }
  if (info.Mute) return 0;
  const int volume = GetRealVolume();
  if (total - count <= fadeIn) {  // up to the buffer with which it is over
    if (!Fade("声音淡入", volume, fadeIn / count, total / count, true))
      KM_MpegDecoderSetVolume(kMainDecoder, volume);
  } else if (total >= fadeOutAt) {
    Fade("声音淡出", volume, fadeOut / count, (total - fadeOutAt) / count, false);
  }
  return 0;
}

}  // namespace ktv
