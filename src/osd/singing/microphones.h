// The room's microphones as the board captures them. One thread listens at a time.
#pragma once

#include <cstdint>
#include <span>

namespace ktv {

class Microphones {
 public:
  Microphones();
  ~Microphones() { GiveBack(); }
  Microphones(const Microphones&) = delete;
  Microphones& operator=(const Microphones&) = delete;

  // What came since the last call: stereo, 48,000 Hz. Waits a moment when there is nothing.
  std::span<const int16_t> Listen();

 private:
  void GiveBack();

  int32_t lent_ = 0;  // bytes
};

}  // namespace ktv
