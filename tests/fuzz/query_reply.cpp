// sources: src/ktv/net/query_core.cpp src/ktv/net/connection.cpp src/device/clock.cpp src/device/log.cpp
// src/device/box.cpp src/device/settings.cpp src/device/krstring.cpp src/device/lock.cpp
// src/device/worker.cpp src/device/gbk.cpp src/device/turn.cpp
#include <sys/socket.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>

#include "ktv/net/connection.h"
#include "ktv/net/query_core.h"

// Byte 0 chooses the reply's form and the limit, byte 1 the size of a record; the rest is what the server
// sends.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 2 || size > 60000) return 0;
  // Counts and sizes beyond this only cost memory: they lead to no new way through the code.
  int32_t numbers[2] = {};
  memcpy(numbers, data + 2, std::min(size - 2, sizeof numbers));
  if (numbers[0] > 1 << 12 || (data[0] % 3 == 1 && numbers[1] > 1 << 8)) return 0;
  int ends[2];
  if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) return 0;
  ktv::Descriptor ours(ends[0]), theirs(ends[1]);
  if (send(theirs.get(), data + 2, size - 2, MSG_DONTWAIT) != ssize_t(size - 2)) return 0;
  theirs.Close();

  ktv::QueryRules rules{.log = ""};
  rules.form = static_cast<ktv::ReplyForm>(data[0] % 3);
  bool failed = false;
  const int recordSize = data[1] % 100, most = data[0] / 3;
  ktv::RawAnswer answer = ktv::ReadReply(rules, ours.get(), -1, recordSize, most, failed);
  if (answer.block && (!answer.answered || answer.count * recordSize > size)) abort();
  if (answer.block && static_cast<char*>(answer.block)[answer.count * recordSize] != 0) abort();
  free(answer.block);
  return 0;
}
