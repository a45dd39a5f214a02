// The room's button panel, whose bytes come one by one: a key each, in frames, or as the venue's table says.
#pragma once

#include <cstdint>
#include <string>

namespace ktv {

void HandleSerialByte(intptr_t byte, intptr_t);  // MSG_SERIAL

// Both readers give the code of a key when its last byte has come, else 0.

// The keys of gpSerUpHead. Their bytes come within gnByteTimeOut.
class UplinkReader {
 public:
  int ParseSerialKey(uint8_t byte, int64_t millisecond);

 private:
  std::string digits_;
  int64_t start_ = 0;
};

// Frames from '#' or '!' to '*'.
class FrameReader {
 public:
  int GetRecvSeriaCmd(uint8_t byte);

 private:
  std::string frame_;
};

int isLightCode(int code);  // the light scene from 0, or -1

}  // namespace ktv
