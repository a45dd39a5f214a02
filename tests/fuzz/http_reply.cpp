// sources: src/device/http_reply.cpp src/device/url.cpp src/device/gbk.cpp src/device/clock.cpp
#include "device/http_reply.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

// The first byte says in what pieces the rest arrives.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size == 0) return 0;
  const int piece = data[0] + 1;
  const uint8_t* end = data + size;
  ++data;
  auto read = [&](void* buffer, int most) {
    const int count = std::min<int64_t>({piece, most, end - data});
    std::memcpy(buffer, data, count);
    data += count;
    return count;
  };
  ktv::KRURL request;
  request.host = "host";
  request.path = "/dir/page";
  const ktv::HttpReply reply = ktv::ReadHttpReply(read, request);
  if (reply.usable && (reply.length < 0 || reply.body.size() > size)) std::abort();
  return 0;
}
