// Frames of the receivers of wireless microphones on /dev/ttyACM0 and 1.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace ktv {

class Worker;

// D5, kind, four data bytes, and the sum of these six.
using ReceiverFrame = std::array<uint8_t, 7>;

// Finds the frames in what a line sends; a damaged one costs only itself.
class ReceiverFrames {
 public:
  void Add(std::span<const uint8_t> bytes, const std::function<void(const ReceiverFrame&)>& take);

 private:
  std::vector<uint8_t> rest_;
};

void HandleReceiverFrame(const ReceiverFrame& frame);  // a key or the batteries become messages

// Serves one port for as long as the worker runs, also when the receiver is unplugged and comes back.
void ServeReceiver(Worker& self, const char* path, std::atomic<int>& descriptor);

}  // namespace ktv
