// sources: src/device/url.cpp src/device/gbk.cpp
#include "device/url.h"

#include <cstdlib>

// Parses the input as a URL and aborts on a line break in host or path or on a port outside 0 to
// 65534. The text on both sides of the first newline then serves as base and reference, and the
// whole is encoded.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string text(reinterpret_cast<const char*>(data), size);
  if (ktv::UrlPtr url(ktv::KRParseURL(text.c_str())); url) {
    if ((url->host + url->path).find_first_of("\r\n") != std::string::npos) std::abort();
    if (url->port < 0 || url->port > 65534) std::abort();
  }
  const size_t middle = text.find('\n');
  if (middle == std::string::npos) return 0;
  const std::string base = ktv::DirectoryOf(text.substr(0, middle));
  ktv::MakeAbsolute(base, text.substr(middle + 1));
  char encoded[64];
  // The announced buffer size runs from 0 to 63 with the input's length: 64 bytes of text meet a
  // size of 0.
  ktv::urlencode(text.c_str(), 0, encoded, size % sizeof encoded);
  return 0;
}
