// The partner's karaoke player in the room.
#pragma once

#include <atomic>
#include <cstdint>

#include "device/box.h"

namespace ktv {

enum PartnerMode {
  kPartnerIdle = 0,
  DAM_STATE_STARTPLAY = 1,   // asked to play
  kPartnerStartTimeout = 2,  // and has not
  kPartnerPlays = 4,
  DAM_STATE_STARTSTOP = 8,   // asked to stop
  kPartnerStopTimeout = 16,  // and has not
  kPartnerStopped = 32,      // has ended by itself
};
extern SharedInt gnDamModleFlag;                                 // PartnerMode
extern std::atomic<uint32_t> gdwDamPauseStart, gdwDamPauseTime;  // milliseconds

enum PartnerCommand {
  kPartnerPlay = 0,  // with the song's number
  kPartnerNext = 1,
  kPartnerPause = 2,
  kPartnerVocal = 3,
  kPartnerVolumeUp = 4,
  kPartnerVolumeDown = 5,
  kPartnerMute = 6,
  kPartnerKeyUp = 7,
  kPartnerKeyDown = 8,
};
int SendDamCmd(int command, const char* text);  // bytes sent
void MutePartnerAsRoom();                       // while he sings; else he is not
void SetDamModle(int mode);
bool SetDamModleInModle(int bits, int mode);  // only while the present mode has one of the bits

// The link over UDP. Without it every command is dropped.
void InitDamSocket(const char* playerIp, int playerPort, const char* ownIp, int ownPort);
void RecvDamCmdThread();  // starts the receiver
void StopDamLink();
void DamUdpCmdHandle(const char* report);

}  // namespace ktv
