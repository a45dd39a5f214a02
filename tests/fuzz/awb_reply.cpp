// sources: src/device/awb_reply.cpp
#include "device/awb_reply.h"

#include <algorithm>
#include <cstdlib>

// Datagrams, each behind two bytes with its length.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  ktv::AwbPartNames({reinterpret_cast<const char*>(data), size});
  ktv::AwbAnswer answer(0);
  while (size >= 2) {
    // The length has its low byte first: 5 and 1 mean 5 + 256 = 261. It is cut to what is left, so
    // the last datagram may be short but never reaches past the input.
    const size_t length = std::min<size_t>(data[0] + data[1] * 256, size - 2);
    ktv::AwbAcceptance acceptance;
    ktv::ReadAwbAcceptance(data + 2, length, 0, &acceptance);
    answer.Add(data + 2, length);
    data += 2 + length;
    size -= 2 + length;
  }
  // However many datagrams were added, the collected answer must stay within its fixed number of
  // blocks.
  if (answer.Data().size() > ktv::kAwbBlocks * ktv::kAwbBlock) std::abort();
  return 0;
}
