// Tells the venue which phrases guests choose, so that its dictionaries learn them.

#include <mutex>

#include "PY_Input/files.h"
#include "PY_Input/pinyin.h"
#include "device/krstring.h"
#include "device/log.h"
#include "device/socket.h"
#include "device/worker.h"
#include "ktv/net/servers.h"

namespace ktv::py {

namespace {

constexpr int kUsagePort = 20460;

std::mutex lock;
std::string dataCollected;  // records that have not been sent whole yet
bool sending;

bool SendRecords(const std::string& records) {
  std::string server = gKtvsvrip.Get();
  SocketPtr socket(server.empty() ? nullptr : KRSocketOpen(server.c_str(), 0, kUsagePort, kTcp));
  if (!socket) {
    KRDebugFunction("PY_Input/py", __LINE__, "connect error ");
    return false;
  }
  std::string message = "PUTDATA";
  Put(message, uint32_t(records.size()));
  message += records;
  return KRSocketWriteUntilDone(socket.get(), message.data(), int(message.size())) == int(message.size());
}

// Runs beside the message thread, which must not wait for a silent server.
void SendCollected(Worker& self) {
  std::unique_lock held(lock);
  bool sent = true;
  while (sent && !dataCollected.empty() && !self.Stopping()) {
    std::string records = dataCollected;
    held.unlock();
    sent = SendRecords(records);
    held.lock();
    if (sent) dataCollected.erase(0, records.size());
  }
  sending = false;
}

}  // namespace

void SendUsage(std::string_view phrase, std::string_view map) {
  std::lock_guard held(lock);
  dataCollected.append(phrase).append(" ").append(map).append("|");
  if (!sending) sending = StartJob("phrases", SendCollected);
}

}  // namespace ktv::py
