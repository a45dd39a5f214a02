// Reads HTTP replies from wherever their bytes come.
#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <string>
#include <string_view>

#include "device/patience.h"
#include "device/url.h"

namespace ktv {

// Up to `size` bytes; 0 at the end (or after a silence), -1 on an error.
using ReadSome = std::function<int(void* buffer, int size)>;

constexpr int32_t kUnknownLength = std::numeric_limits<int32_t>::max();

struct HttpReply {
  bool usable = false;  // false: an error of the connection or a reply that breaks off or makes no sense
  int status = 0;       // 0: no HTTP reply at all
  bool found = false;   // the body is what was asked for
  bool html = false;
  int32_t length = 0;       // of the whole body; kUnknownLength when only the head was asked for and lacks it
  std::string body;         // what has come of it
  std::string redirection;  // full URL, from a 302
};

// Returns once the head is there. A body that comes without its length is read to its end, unless only the
// head is wanted.
HttpReply ReadHttpReply(const ReadSome& read, const KRURL& request, const Patience& patience = Patience(),
                        bool wantsBody = true);

}  // namespace ktv
