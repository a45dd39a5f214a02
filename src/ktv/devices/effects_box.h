// The effects box of the room, on one of the serial ports of the microphone receivers: its sound modes, and
// its 359 parameters, which a file holds as the frames that write them.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

#include "device/box.h"
#include "ktv/devices/RoomSerialTable.h"

namespace ktv {

class Worker;
struct SmartDeviceInfo;

constexpr char kEffectsBox[] = "声匣", kEffectsBoxModel[] = "KL-H1";  // as the smart-device service knows it

// A parameter file: a header, then records of a 16-bit length and a frame. The last record saves the rest.
constexpr char kEffectsBoxFile[] = "/home/sonix_h1.conf";  // the box's own parameters, as it was plugged in
constexpr int kParameterFileHeader = 96, kParameterRecord = 11;

extern SharedInt gIsSonixOnline;
extern SharedInt gnIsSoNixInMovieMode;  // the sound mode for films is in force

// Serves a port with an effects box until its device file disappears. -1: it is gone already.
int KRSonixControl(int descriptor, const char* path, Worker& self);
int SonixInit(int descriptor, const char* path);  // about 4 seconds
void SoNixExit();

// Any thread; frames of several threads never mix. -1: the box is gone.
int SetSoNixMode(std::span<const uint8_t> frame);
inline int SetSoNixMode(const EffectBoxFrame& mode) { return SetSoNixMode({mode.bytes, mode.count}); }

using ShowProgress = std::function<void(int percent)>;
int SoNixReadConfig(const SmartDeviceInfo* device,
                    const char* file);  // 0, or -1 with the old file still there
int SoNixWriteConfig(std::span<const uint8_t> file, const ShowProgress& progress = {});
int SoNixSaveConfig();

// The same for any smart device; only the effects box has parameters. 0 for all others.
int SmartDeviceReadConfig(const SmartDeviceInfo* device, const char* file);
int SmartDeviceWriteConfig(const SmartDeviceInfo& device, std::span<const uint8_t> file,
                           const ShowProgress& progress = {});
int SmartDeviceSaveConfig(const SmartDeviceInfo& device);

}  // namespace ktv
