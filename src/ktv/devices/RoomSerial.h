// The room's devices on serial lines: button panel and central control, effect processor, microphone
// receivers.
#pragma once

#include <atomic>
#include <cstdint>

namespace ktv {

// Sends a numbered code to the devices as the venue's table says, else as one byte to the panel. Any thread;
// never waits for an answer; does nothing while no line is open.
void set_leds(int code);
void SetLightsStat(uint32_t mask);  // bit n: extended light n

void SerialPanelInit();  // opens the lines and starts their threads
void StopRoomSerial();

extern std::atomic<int> ComComm_bak;  // the light code sent last, 32 to 39; its senders keep it
extern std::atomic<int> gnAutoLight;  // each song brings its own light
extern std::atomic<int> isAutoLightSelected;
extern std::atomic<int> giLightEffectFlags;  // chosen light 1 to 8, 0: automatic
extern std::atomic<int> giTuneYinXiaoFlags;  // chosen sound effect 0 to 3

// The effect processor's line, -1: it is closed. The descriptor belongs to this module from then on.
void UseEffectProcessorLine(int descriptor);
void SendEffectLevel(int code, uint8_t level);  // where the table's bytes for the code have a place for it

extern std::atomic<int> gnLightControllerThreadFlg;  // the light controller's page has the card reader's line

}  // namespace ktv
