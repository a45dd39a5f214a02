#include "ktv/RoomSerial.h"

#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <mutex>
#include <string>

#include "device/log.h"
#include "ktv/RoomSerialTable.h"
#include "widget/input.h"

namespace ktv {

std::atomic<int> ComComm_bak{0}, gnAutoLight{0}, isAutoLightSelected{0};
std::atomic<int> gnEffectProcessorLine{-1};

namespace {

constexpr int kPanelFrame = 0xFB19;  // codes 0xFB19xx go to the panel as their three bytes
constexpr int kFirstLight = 32, kLights = 16;

// One frame at a time on each line, so that two threads never mix theirs.
std::mutex gPanelLock, gProcessorLock;

void Write(std::mutex& lock, int fd, const SerialBytes& frame) {
  if (fd < 0 || frame.empty()) return;
  std::string shown;
  char digits[4];
  for (uint8_t byte : frame) shown.append(digits, snprintf(digits, sizeof digits, "%02X ", byte));
  DebugLog("ktv/RoomSerial", __LINE__, "serial send %s", shown.c_str());
  std::lock_guard held(lock);
  for (size_t at = 0; at < frame.size();) {
    ssize_t put = write(fd, frame.data() + at, frame.size() - at);
    if (put > 0) {
      at += put;
      continue;
    }
    // A line that takes nothing for this long is unplugged or held by flow control.
    pollfd line = {fd, POLLOUT, 0};
    if (poll(&line, 1, 50) <= 0) return;
  }
}

void ToPanel(const SerialBytes& frame) { Write(gPanelLock, serial_fd, frame); }

}  // namespace

void set_leds(int code) {
  if (code >> 8 == kPanelFrame) {
    ToPanel({0xFB, 0x19, static_cast<uint8_t>(code)});
    return;
  }
  bool processor = false;
  SerialBytes frame = BytesForCode(code, processor);
  if (processor) Write(gProcessorLock, gnEffectProcessorLine, frame);
  else if (!frame.empty()) ToPanel(frame);
  else if (code >= 1 && code <= 255) ToPanel({static_cast<uint8_t>(code)});
  else DebugLog("ktv/RoomSerial", __LINE__, "no bytes for code %d", code);
}

void SetLightsStat(uint32_t mask) {
  for (int light = 0; light < kLights; ++light) {
    if (!(mask >> light & 1)) continue;
    SerialBytes frame = BytesForLight(light);
    ToPanel(frame.empty() ? SerialBytes{static_cast<uint8_t>(kFirstLight + light)} : frame);
  }
}

}  // namespace ktv
