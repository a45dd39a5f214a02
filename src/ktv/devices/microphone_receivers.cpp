#include "ktv/devices/microphone_receivers.h"

#include <poll.h>
#include <unistd.h>

#include <algorithm>

#include "device/clock.h"
#include "device/log.h"
#include "device/serial.h"
#include "device/worker.h"
#include "ktv/devices/effects_box.h"
#include "ktv/message_codes.h"
#include "ktv/net/connection.h"
#include "widget/messages.h"

namespace ktv {
namespace {

constexpr uint8_t kStart = 0xD5;
enum FrameKind : uint8_t { kKey = 1, kBatteries = 3, kDevice = 5 };
constexpr uint8_t kWhoIsThere[] = {kStart, kDevice, 0, 0, 0, 0, 0xDA};
constexpr uint8_t kIsEffectsBox = 2;
constexpr int kBatteryKey = 80;  // in place of a key: the levels follow

}  // namespace

void ReceiverFrames::Add(std::span<const uint8_t> bytes,
                         const std::function<void(const ReceiverFrame&)>& take) {
  rest_.insert(rest_.end(), bytes.begin(), bytes.end());
  size_t at = 0;
  ReceiverFrame frame;
  for (; at + frame.size() <= rest_.size();) {
    std::copy_n(rest_.begin() + at, frame.size(), frame.begin());
    uint8_t sum = 0;
    for (size_t i = 0; i + 1 < frame.size(); ++i) sum += frame[i];
    if (frame[0] != kStart || sum != frame.back()) {
      ++at;
      continue;
    }
    take(frame);
    at += frame.size();
  }
  rest_.erase(rest_.begin(), rest_.begin() + at);
}

void HandleReceiverFrame(const ReceiverFrame& frame) {
  KMMsg message = {};
  message.code = MSG_MICKEY;
  if (frame[1] == kKey) {
    message.wParam = frame[2];
  } else if (frame[1] == kBatteries) {
    message.wParam = kBatteryKey;
    message.lParam = frame[2] | frame[3] << 8;
  } else {
    return;
  }
  KM_QueueMessage(&message);
}

void ServeReceiver(Worker& self, const char* path, std::atomic<int>& descriptor) {
  while (self.Wait(1000)) {
    if (access(path, R_OK | W_OK) != 0) continue;
    Descriptor line(OpenBinaryLine(path, 19200));
    if (!line) continue;
    descriptor = line.get();
    DebugLog("ktv/RoomSerial", __LINE__, "%s is open", path);
    ReceiverFrames frames;
    uint8_t bytes[64];
    bool isKnown = false, isEffectsBox = false;
    auto take = [&](const ReceiverFrame& frame) {
      isKnown = true;
      isEffectsBox |= frame[1] == kDevice && frame[2] == kIsEffectsBox;
      HandleReceiverFrame(frame);
    };
    while (access(path, F_OK) == 0) {
      if (!isKnown) (void)!write(line.get(), kWhoIsThere, sizeof kWhoIsThere);
      Io io = WaitFor(line.get(), POLLIN, MonotonicMs() + 1000, &self);
      if (io == Io::kTimeOut) continue;
      if (io != Io::kDone) break;
      ssize_t got = read(line.get(), bytes, sizeof bytes);
      if (got == 0 || (got < 0 && errno != EAGAIN)) break;
      if (got > 0) frames.Add({bytes, static_cast<size_t>(got)}, take);
      if (!isEffectsBox) continue;
      DebugLog("ktv/RoomSerial", __LINE__, "A sonix is detected");
      KRSonixControl(line.get(), path, self);
      break;
    }
    descriptor = -1;
  }
}

}  // namespace ktv
