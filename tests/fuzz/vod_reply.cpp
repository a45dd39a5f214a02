// sources: src/device/vod_reply.cpp src/device/clock.cpp
#include "device/vod_reply.h"

#include <cstring>
#include <vector>

// Plays the connection for the reply parser: the reader hands out exactly the bytes asked for, or
// fails and consumes nothing. After the length come reads of 1, 2, 4 and so on up to 2048 bytes,
// until one fails.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  auto read = [&](void* buffer, uint32_t wanted) {
    if (wanted > size) return false;
    std::memcpy(buffer, data, wanted);
    data += wanted;
    size -= wanted;
    return true;
  };
  if (!ktv::ReadVodLength(read)) return 0;
  for (uint32_t wanted = 1; wanted < 4096; wanted *= 2) {
    std::vector<char> buffer(wanted);
    if (!ktv::ReadVodData(read, buffer.data(), wanted)) return 0;
  }
  return 0;
}
