// sources: src/device/http_reply.cpp src/device/url.cpp src/device/gbk.cpp src/device/clock.cpp
#include "device/http_reply.h"

#include <algorithm>
#include <cstdlib>
#include <string>

// The first byte says how the reply begins and in what pieces it arrives.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const std::string kBeginnings[] = {"", "HTTP/1.1 302 Found\r\n", "HTTP/1.1 200 OK\r\n\r\n",
                                            "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n"};
  if (size == 0) return 0;
  std::string text = kBeginnings[data[0] % 4];
  text.append(reinterpret_cast<const char*>(data + 1), size - 1);
  // Pieces are 1 to 64 bytes long. A first byte of 7 gives the chunked beginning (7 % 4 = 3) in
  // pieces of 2 (7 / 4 + 1), so headers and chunk sizes get split between reads.
  const size_t piece = data[0] / 4 + 1;
  size_t at = 0;
  auto read = [&](void* buffer, int most) {
    // At the end of the text copy returns 0, which tells the reader that the connection has ended.
    const size_t count = text.copy(static_cast<char*>(buffer), std::min<size_t>(piece, most), at);
    at += count;
    return static_cast<int>(count);
  };
  ktv::KRURL request;
  request.host = "host";
  request.path = "/dir/page";
  const ktv::HttpReply reply = ktv::ReadHttpReply(read, request);
  // A body can't be longer than all that was sent, as removing headers and chunk sizes only
  // shortens it.
  if (reply.usable && (reply.length < 0 || reply.body.size() > text.size())) std::abort();
  return 0;
}
