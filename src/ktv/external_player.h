// The partner's karaoke player in the room.
#pragma once

#include <atomic>
#include <cstdint>

#include "device/box.h"

namespace ktv {

enum PartnerMode {
  kPartnerIdle = 0,
  DAM_STATE_STARTPLAY = 1,
  kPartnerPlays = 4,
  DAM_STATE_STARTSTOP = 8,
  kPartnerStopTimeout = 16,
};
extern SharedInt gnDamModleFlag;                                 // PartnerMode
extern std::atomic<uint32_t> gdwDamPauseStart, gdwDamPauseTime;  // milliseconds

enum PartnerCommand {
  kPartnerNext = 1,
  kPartnerPause = 2,
  kPartnerVocal = 3,
  kPartnerVolumeUp = 4,
  kPartnerVolumeDown = 5,
  kPartnerMute = 6,
  kPartnerKeyUp = 7,
  kPartnerKeyDown = 8,
};
int SendDamCmd(int command, const char* text);
void SetDamModle(int mode);
void SetDamModleInModle(int bits, int mode);  // only while the present mode has one of the bits

}  // namespace ktv
