// Songs that begin softly. The volume keys are dead while one fades in, so every way out gives them back.

#include <algorithm>

#include "device/worker.h"
#include "ktv/player/playback.h"
#include "osd/osd.h"

namespace ktv {

namespace {

struct Fade {
  bool (*isWanted)();
  void (*end)();
  int (*target)();
  int (*set)(int level);
  PlaybackState& state;
};

bool IsSilenced(const PlaybackState& state) {
  constexpr int kPaused = 2;
  return state.Mute || state.VideoStatus == kPaused;
}

void FadeIn(Worker& self, const Fade& fade) {
  const int steps = std::max(fade.target(), 1);
  const int wait = std::clamp(gnDanRuTime.load(), 1, 20) * 1000 / steps;
  for (int level = 0; level < fade.target() && fade.isWanted() && !IsSilenced(fade.state); ++level) {
    fade.set(level);
    if (!self.Wait(wait)) break;
  }
  fade.end();  // first: whoever begins another sound now wants a fade of its own
  if (!fade.state.Mute) fade.set(fade.target());
}

void Run(Worker& self, const Fade& fade) {
  while (self.Wait(50)) {
    if (fade.isWanted()) FadeIn(self, fade);
  }
}

}  // namespace

void DanRuThread() {
  StartJob("fade-in", [](Worker& self) {
    Run(self, {[] { return KR_GetDanRuFlag() != 0; }, [] { KR_SetDanRuFlag(0); }, PlayingVolume,
               KR_VideoSetDanRuVolume, info});
  });
}

void DanRu2Thread() {
  StartJob("second fade-in", [](Worker& self) {
    Run(self, {[] { return gnDanRuFlag2 != 0; }, [] { gnDanRuFlag2 = 0; },
               [] { return info.SecondVolume.load(); }, KR_VideoSetDanRuVolume2, info1});
  });
}

}  // namespace ktv
