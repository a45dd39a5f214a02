// Up to three guests sing through their phones. Each gets a port, and its voice a channel of the quick mixer.
#pragma once

#include <cstdint>

namespace ktv {

constexpr int kNoMicrophone = -1;

int MobileMicConnect(const char* ip);  // the phone's port, or -1: no address
// Listens at the port. 0 started, 1 it does already, -1: it cannot, the phone has no microphone.
int CreateMobileMicThread(int port);
int MobileMicClose(const char* ip);   // 0, or -1: it has none
void StopMobileMicByIndex(int slot);  // slots 1 and 2: frees the mixer's channel for somebody else
void StopMobileMics();                // the guests have gone

int KRGetMobileMicOn(int slot);
int KRGetMobileMicVolume();
int KRIncreaseMobileMicVolume();
int KRDecreaseMobileMicVolume();
int get_active_mobile_mic_count();

}  // namespace ktv
