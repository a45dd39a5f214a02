/*
 * Starts the layer with full volume, sound unmuted and the key at 0 for each test, and shuts it
 * down afterwards; Sounds polls the ear until both sides carry their tones, or prints what it
 * heard.
 */
#pragma once

#include <gtest/gtest.h>

#include "platform/song.h"

namespace ktv::tests {

// A room with the layer running and its ears open.
class Room : public testing::Test {
 protected:
  Room() {
    KM_KTV_sys_init();
    KM_MpegDecoderSetVolume(0, 100);
    KM_MpegDecoderSetMute(0, 0);
    SP_StreamSetAudioKey(0, 0);
  }
  ~Room() override {
    Plat_SetSpeed(1);
    Plat_Shutdown();
  }
  bool Sounds(double left, double right) {
    if (Soon([&] { return ear_.Hears(left, 0) > 6000 && ear_.Hears(right, 1) > 6000; })) return true;
    for (double tone : {440., 660., 1000., 1500., left, right}) {
      std::printf("%.0f Hz: %.0f left, %.0f right\n", tone, ear_.Hears(tone, 0), ear_.Hears(tone, 1));
    }
    return false;
  }

  Ear ear_;
};

}  // namespace ktv::tests
