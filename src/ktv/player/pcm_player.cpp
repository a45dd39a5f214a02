/*
 * A single atomic number says which kind of sound has the player. Taking overrides whoever has it,
 * asking succeeds only from kNothing, and leaving only while the caller's own kind is still
 * entered. Each change made here is passed on to the room. FeedPcmPlayer doesn't look at that
 * number, so `goesOn` has to say when to stop.
 */
#include "ktv/player/pcm_player.h"

#include <algorithm>
#include <cstring>

#include "device/box.h"
#include "device/clock.h"
#include "ktv/engine/recorder.h"
#include "ktv/player/effect_sounds.h"
#include "ktv/room/notices.h"
#include "ktv/song_events.h"
#include "platform/board.h"

namespace ktv {

static SharedInt gnCurrentAudioPlayType{0};

static int TellRoom() { return STBSendInfo(1008, gnCurrentAudioPlayType); }

// A late leave from a kind that has been replaced fails in the exchange, so the newcomer keeps the
// player and the room hears nothing.
static bool Change(PcmSound from, PcmSound to) {
  int sound = int(from);
  const bool changed = gnCurrentAudioPlayType.compare_exchange_strong(sound, int(to));
  if (changed) TellRoom();
  return changed;
}

int KRSetCurrentAudioPlayType(int type) {
  gnCurrentAudioPlayType = type;
  return TellRoom();
}
int KRGetCurrentAudioPlayType() { return gnCurrentAudioPlayType; }

bool TakePcmPlayer(PcmSound sound) {
  int last = gnCurrentAudioPlayType;
  do {
    // A failed exchange reloads `last`, so a song that arrives between two tries still keeps the
    // scene out.
    if (IsOfVideo(PcmSound(last)) && sound == PcmSound::kScene) return false;
  } while (!gnCurrentAudioPlayType.compare_exchange_weak(last, int(sound)));
  TellRoom();
  EndShortSounds();  // none begins any more
  return true;
}

bool AskForPcmPlayer(PcmSound sound) { return Change(PcmSound::kNothing, sound); }
void LeavePcmPlayer(PcmSound sound) { Change(sound, PcmSound::kNothing); }

void EndShortSounds() {
  Tell(gSongEvents.stopSceneSound);
  Tell(gSongEvents.stopVoiceChat);
  StopEffectSound();
  EndSound(Recorder::kEffectSound);  // of a cheer that is not heard yet
}

bool FeedPcmPlayer(std::span<const uint8_t> sound, const std::function<bool()>& goesOn) {
  constexpr int kFullRest = 20;
  while (!sound.empty()) {
    if (!goesOn()) return false;
    void* area = nullptr;
    int32_t room = 0;
    KM_MpegDecoderPlayAudioGetBuf(&area, &room);
    if (room <= 0) {
      SleepMs(kFullRest);
      continue;
    }
    // With 10000 bytes left and room for 4096, this round pushes 4096 and leaves 5904.
    const size_t count = std::min(sound.size(), static_cast<size_t>(room));
    memcpy(area, sound.data(), count);
    KM_MpegDecoderPlayAudioPushBuf(static_cast<int32_t>(count));
    sound = sound.subspan(count);
  }
  return true;
}

}  // namespace ktv
