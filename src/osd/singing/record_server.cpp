#include "osd/singing/record_server.h"

#include <poll.h>

#include <algorithm>

#include "device/clock.h"

namespace ktv {

namespace {

constexpr int kRecordPort = 34003;
constexpr int kConnect = 5000, kReceive = 10'000, kSend = 2000;
constexpr int kSlice = 200;  // so long at most a thread that is to end waits

}  // namespace

bool RecordServer::Ask(const std::string& request) {
  const int64_t end = MonotonicMs() + kConnect;
  Io connected = Io::kTimeOut;
  while (connected == Io::kTimeOut && !IsUnwanted() && MonotonicMs() < end)
    connected = Connect(connection_, gszRecordSvrIP, kRecordPort, MonotonicMs() + kSlice * 4, &self_);
  return connected == Io::kDone && Send(request.data(), request.size());
}

bool RecordServer::Send(const void* data, size_t size) {
  return SendAll(connection_.get(), data, size, MonotonicMs() + kSend, &self_) == Io::kDone;
}

int RecordServer::Read(void* to, int size) {
  int got = 0;
  for (int64_t end = MonotonicMs() + kReceive; got < size && !IsUnwanted() && MonotonicMs() < end;) {
    size_t piece = 0;
    const Io result = ReceiveAll(connection_.get(), static_cast<uint8_t*>(to) + got, size_t(size - got),
                                 {.deadline = MonotonicMs() + kSlice}, &piece, &self_);
    got += int(piece);
    if (piece > 0) end = MonotonicMs() + kReceive;
    if (result != Io::kDone && result != Io::kTimeOut) break;
  }
  return got;
}

bool FinishRecording(const Descriptor& connection, const Worker& self) {
  const uint32_t end = 0;
  uint32_t refused = 1;
  const int64_t deadline = MonotonicMs() + kAnswer.beginMs;
  return SendAll(connection.get(), &end, sizeof end, deadline, &self) == Io::kDone &&
         ReceiveAll(connection.get(), &refused, sizeof refused, {}, nullptr, &self) == Io::kDone &&
         refused == 0;
}

}  // namespace ktv
