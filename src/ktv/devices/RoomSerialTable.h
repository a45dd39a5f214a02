// The venue's tables for the room's serial devices: "UserSerialData.txt" with the codes, "UserLightInfo.txt"
// with the names of light scenes and tunes and the sound limits.
#pragma once

#include <array>
#include <cstdint>
#include <cstdlib>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "ktv/net/servers.h"

namespace ktv {

using SerialBytes = std::vector<uint8_t>;

// A key of the room's panel, in the order of the file.
struct SerialUpNode {
  std::string name;
  std::string value;  // what the panel sends, upper-case hexadecimal
  int32_t keyCode;
  SerialUpNode* next;
};
extern SerialUpNode* gpSerUpHead;  // null: the panel does not work in uplink mode

extern int gnByteTimeOut;  // ms
extern int gnIsOtherDevice;
extern int gpOpenOrCloseRoom[3];  // open code, close code, second open code; 0: none
extern int gnCloseRoomTime;       // minutes
extern int gpChangeChannel[2];    // song mode, movie mode; 0: none
extern int gnUserLightCode[8];
extern int gnAutoSerial;
extern int gnUserDefaultLight;
extern int gnDefaultTune;
struct EffectBoxFrame {
  uint8_t bytes[31];
  uint8_t count;
};
extern EffectBoxFrame gSoNixKtvEffect, gSoNixMovieEffect;

extern int gnServiceLightControl[4];  // open room, close room, staff call, clear room; 0: none

// What "UserSerialData.txt" holds.
struct SerialTable {
  struct Key {
    std::string name, value;
    int code;
  };
  std::vector<Key> up;
  std::map<int, SerialBytes> effectProcessor, centralControl, lights;
  std::map<int, size_t> levelPlaces;  // among an effect processor's bytes: "%%" in the file
  std::map<std::string, std::string, std::less<>> settings;
  int badLines = 0;
};
SerialTable ParseSerialTable(std::string_view text);
void UseSerialTable(const SerialTable& table);

SerialBytes BytesForCode(int code, bool& toEffectProcessor);  // the table's bytes for a code, else none
SerialBytes BytesForLight(int light);
SerialBytes BytesForLevel(int code, uint8_t level);  // none where the code has no place for a level
SerialBytes BytesForName(std::string_view name);     // of any other line, as "lamp.1.on"

// --- "UserLightInfo.txt" ---
extern int gnSoundInitValue, gnSoundMaxValue, gnSoundMinValue, gnSoundStepValue, gnSoundStaticValue;
extern int gnMicInitValue, gnMicMaxValue, gnMicMinValue, gnMicStepValue;
extern int gnSoundEffect;  // not 0: sound effects in place of light and score buttons
extern int gnSoundEffectInitalValue;
extern int gnSoundEffectValue;              // back to the initial value at each song
extern SharedAddress gczUserLightInfo[16];  // names of light scenes, GBK; entry 15: their count as text
extern SharedAddress gczUserTuneInfo[6];    // names of tunes; entry 5: their count as text
struct LightEx {
  std::string name;
  int32_t mask;
};
extern std::vector<LightEx> gpLightEx;
extern int gnIsUserLightEx;
extern int gnLightNum;  // light scenes in use: 4, 6 or 8

template <size_t N>
int CountOfNames(const SharedAddress (&names)[N]) {
  return atoi(names[N - 1].Get().c_str());
}

void UseUserLightInfo(std::string_view text);
int DefaultLight();  // the scene that an opened room begins with, of those that have a name; 0: none
void KRGetLightNum();

}  // namespace ktv
