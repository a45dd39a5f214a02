// sources: src/ktv/net/ktv_message.cpp src/ktv/net/message_text.cpp src/ktv/net/connection.cpp
// src/device/clock.cpp src/device/log.cpp src/device/box.cpp src/device/settings.cpp src/device/krstring.cpp
// src/device/lock.cpp src/device/worker.cpp src/device/gbk.cpp
#include <sys/socket.h>

#include <cstdint>
#include <cstdlib>
#include <string>

#include "ktv/net/connection.h"
#include "ktv/net/venue_link.h"

// Messages back to back, as a server may send them.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size > 60000) return 0;
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) return 0;
  ktv::Descriptor ours(ends[0]), theirs(ends[1]);
  if (send(theirs.get(), data, size, MSG_DONTWAIT) != ssize_t(size)) return 0;
  theirs.Close();
  std::string message, value, method;
  size_t all = 0;
  while (ktv::KRKtvRecvResponse(message, ours.get())) {
    all += message.size();
    if (!message.ends_with("\r\n\r\n")) abort();
    ktv::KRKtvGetMethodFromRequest(message, method);
    if (ktv::KRKtvGetValueFromResponse(message, value, "param") && value.size() > message.size()) abort();
    ktv::KRKtvIsSeverRequest(message);
  }
  if (all > size) abort();
  return 0;
}
