/*
 * Turns light and effect codes into bytes and writes them to the panel or the effect processor,
 * each line with a lock of its own. The bytes come from the table behind BytesForCode and its
 * relatives, with a single byte as the fallback for the panel. SerialPanelInit opens the panel's
 * line and starts the threads that serve the panel and two microphone receivers; StopRoomSerial
 * ends them.
 */
#include "ktv/devices/RoomSerial.h"

#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <string>

#include "device/box.h"
#include "device/log.h"
#include "device/serial.h"
#include "device/worker.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/devices/microphone_receivers.h"
#include "widget/input.h"
#include "widget/touch_panel.h"

namespace ktv {

std::atomic<int> ComComm_bak{0}, gnAutoLight{0}, isAutoLightSelected{0};
std::atomic<int> giLightEffectFlags{0}, giTuneYinXiaoFlags{0};
std::atomic<int> gnLightControllerThreadFlg{0};

namespace {

constexpr int kPanelFrame = 0xFB19;  // codes 0xFB19xx go to the panel as their three bytes
constexpr int kFirstLight = 32, kLights = 16;

// One frame at a time on each line, so that two threads never mix theirs.
std::mutex gPanelLock, gProcessorLock;
std::atomic<int> gnEffectProcessorLine{-1};

void Write(std::mutex& lock, const std::atomic<int>& line, const SerialBytes& frame) {
  std::lock_guard held(lock);
  // Read under the lock under which the descriptor is also closed, so it cannot be closed in the
  // middle of a frame.
  int fd = line;
  if (fd < 0 || frame.empty()) return;
  std::string shown;
  char digits[4];
  for (uint8_t byte : frame) shown.append(digits, snprintf(digits, sizeof digits, "%02X ", byte));
  DebugLog("ktv/RoomSerial", __LINE__, "serial send %s", shown.c_str());
  for (size_t at = 0; at < frame.size();) {
    ssize_t put = write(fd, frame.data() + at, frame.size() - at);
    if (put > 0) {
      at += put;
      continue;
    }
    // A line that takes nothing for this long is unplugged or held by flow control.
    pollfd room = {fd, POLLOUT, 0};
    // After 50 ms without room, or on an error, the rest of the frame is dropped, so a dead line
    // does not hold up the caller for good.
    if (poll(&room, 1, 50) <= 0 || room.revents != POLLOUT) return;
  }
}

void ToPanel(const SerialBytes& frame) { Write(gPanelLock, serial_fd, frame); }

Worker gPanel, gReceivers[2];

// Rates that a line can have; a panel without a setting of its own speaks at the first.
int PanelRate() {
  constexpr int kRates[] = {4800, 300, 1200, 2400, 9600, 19200, 38400, 115200};
  auto known = std::find(std::begin(kRates), std::end(kRates), gnJovimarNo2Speed);
  return known == std::end(kRates) ? kRates[0] : *known;
}

}  // namespace

void SerialPanelInit() {
  StopRoomSerial();
  int line = OpenDev("/dev/ttyAMA0");
  if (line < 0) {
    DebugLog("ktv/RoomSerial", __LINE__, "no panel line");
  } else {
    Set_Parity(line, 8, 1, 'n');
    Set_Speed(line, PanelRate());
    // Set before the thread starts, so that its loop finds the line open. The receivers start even
    // when the panel has no line.
    serial_fd = line;
    gPanel.Start("button panel", SerialEventLoop);
  }
  gReceivers[0].Start("receiver 1", [](Worker& self) { ServeReceiver(self, "/dev/ttyACM0", serialnew_fd); });
  gReceivers[1].Start("receiver 2",
                      [](Worker& self) { ServeReceiver(self, "/dev/ttyACM1", serialnew_two_fd); });
}

void StopRoomSerial() {
  // The threads end before the line is closed; otherwise the panel's loop could go on with a
  // descriptor number that has since been given to something else.
  gPanel.Stop();
  for (Worker& receiver : gReceivers) receiver.Stop();
  std::lock_guard held(gPanelLock);
  if (int line = serial_fd.exchange(-1); line >= 0) close(line);
}

void set_leds(int code) {
  // For example, 0xFB1905 goes out as FB 19 05 without a look at the table.
  if (code >> 8 == kPanelFrame) {
    ToPanel({0xFB, 0x19, static_cast<uint8_t>(code)});
    return;
  }
  bool processor = false;
  // The table comes first, and also says which line the frame is for. Only a code without an entry
  // there falls back to one byte, and only from 1 to 255.
  SerialBytes frame = BytesForCode(code, processor);
  if (processor)
    Write(gProcessorLock, gnEffectProcessorLine, frame);
  else if (!frame.empty())
    ToPanel(frame);
  else if (code >= 1 && code <= 255)
    ToPanel({static_cast<uint8_t>(code)});
  else
    DebugLog("ktv/RoomSerial", __LINE__, "no bytes for code %d", code);
}

void UseEffectProcessorLine(int descriptor) {
  std::lock_guard held(gProcessorLock);
  if (const int old = gnEffectProcessorLine.exchange(descriptor); old >= 0) close(old);
}

void SendEffectLevel(int code, uint8_t level) {
  Write(gProcessorLock, gnEffectProcessorLine, BytesForLevel(code, level));
}

void SetLightsStat(uint32_t mask) {
  for (int light = 0; light < kLights; ++light) {
    // A clear bit sends nothing, so it does not switch its light off. Without table entries, mask
    // 5 sends the bytes 32 and 34.
    if (!(mask >> light & 1)) continue;
    SerialBytes frame = BytesForLight(light);
    ToPanel(frame.empty() ? SerialBytes{static_cast<uint8_t>(kFirstLight + light)} : frame);
  }
}

}  // namespace ktv
