// For threads that act when a song begins.
#pragma once

#include <cstdint>

#include "ktv/engine/engine.h"
#include "ktv/now_playing.h"

namespace ktv {

class SongStart {
 public:
  // True once for each song, when its first picture is there.
  bool HasBegun() {
    const uint32_t start = gStartPts;
    if (start == last_) return false;
    last_ = start;
    return start != 0 && SongPlays() && !KRGetBroadcastStatus();
  }

 private:
  uint32_t last_ = 0;
};

}  // namespace ktv
