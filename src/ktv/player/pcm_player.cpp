#include "ktv/player/pcm_player.h"

#include <algorithm>
#include <cstring>

#include "device/clock.h"
#include "platform/board.h"

namespace ktv {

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
    const size_t count = std::min(sound.size(), static_cast<size_t>(room));
    memcpy(area, sound.data(), count);
    KM_MpegDecoderPlayAudioPushBuf(static_cast<int32_t>(count));
    sound = sound.subspan(count);
  }
  return true;
}

}  // namespace ktv
