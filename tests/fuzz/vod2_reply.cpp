// sources: src/device/vod2_reply.cpp
#include "device/vod2_reply.h"

#include <algorithm>
#include <cstdlib>

// Datagrams, each behind two bytes with its length.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  ktv::Vod2Window window;
  while (size >= 2) {
    // The length is little-endian, so 05 01 means 261, and is cut to what is left: the last
    // datagram may come out shorter than it says.
    const size_t length = std::min<size_t>(data[0] + data[1] * 256, size - 2);
    ktv::KRVod2Datagram datagram;
    if (ktv::ReadVod2Datagram(data + 2, length, &datagram)) window.Add(datagram);
    data += 2 + length;
    // Cannot wrap below zero, because the length was cut to size - 2.
    size -= 2 + length;
  }
  if (window.Data().size() > ktv::kVod2Blocks * ktv::kVod2BlockSize) std::abort();
  window.Clear();
  return 0;
}
