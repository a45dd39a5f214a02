/*
 * Carries recordings to and from the record server over one connection. Ask connects and sends the
 * request; after that Send streams sound out or Read takes it in. Waits are cut into short slices,
 * so that a wish to quit is noticed between them. Release hands the connection and the unsent
 * bytes to FinishRecording, which ends the recording and waits for the server's verdict.
 */
#include "osd/singing/record_server.h"

#include <sys/socket.h>

#include <cerrno>

#include "device/clock.h"

namespace ktv {

namespace {

constexpr int kRecordPort = 34003;
constexpr int kConnect = 5000, kReceive = 10'000;
constexpr int kSlice = 200;  // so long at most a thread that is to end waits
// 48 frames a millisecond, two channels and two bytes a sample make 192 bytes a millisecond, so
// one second would be 192,000 bytes.
constexpr size_t kMostUnsent = kAnswer.beginMs * 48 * 2 * sizeof(int16_t);  // so long a sound

}  // namespace

bool RecordServer::Ask(const std::string& request) {
  const int64_t end = MonotonicMs() + kConnect;
  Io connected = Io::kTimeOut;
  // Only a timeout is tried again, in attempts of 800 ms; any other failure ends it at once.
  while (connected == Io::kTimeOut && !IsUnwanted() && MonotonicMs() < end)
    connected = Connect(connection_, gszRecordSvrIP, kRecordPort, MonotonicMs() + kSlice * 4, &self_);
  return connected == Io::kDone && Send(request.data(), request.size());
}

bool RecordServer::Send(const void* data, size_t size) {
  // New bytes queue behind those still waiting, which keeps the stream in order.
  unsent_.append(static_cast<const char*>(data), size);
  const ssize_t sent = send(connection_.get(), unsent_.data(), unsent_.size(), MSG_NOSIGNAL | MSG_DONTWAIT);
  // When the socket is full nothing is lost, and the bytes go with a later call.
  if (sent < 0) return (errno == EAGAIN || errno == EINTR) && unsent_.size() <= kMostUnsent;
  unsent_.erase(0, size_t(sent));
  return true;
}

int RecordServer::Read(void* to, int size) {
  int got = 0;
  for (int64_t end = MonotonicMs() + kReceive; got < size && !IsUnwanted() && MonotonicMs() < end;) {
    size_t piece = 0;
    const Io result = ReceiveAll(connection_.get(), static_cast<uint8_t*>(to) + got, size_t(size - got),
                                 {.deadline = MonotonicMs() + kSlice}, &piece, &self_);
    got += int(piece);
    // Each piece that arrives renews the ten seconds, so they limit the silence and not the whole
    // transfer.
    if (piece > 0) end = MonotonicMs() + kReceive;
    if (result != Io::kDone && result != Io::kTimeOut) break;
  }
  return got;
}

bool FinishRecording(SungRecording& recording, const Worker& self) {
  const int fd = recording.connection.get();
  std::string& rest = recording.unsent;
  // Each piece starts with its size in four bytes, so four zeros are a size of 0.
  rest.append(sizeof(uint32_t), '\0');  // a piece without sound
  // Starts as refused; just a 0 from the server counts as stored.
  uint32_t refused = 1;
  return SendAll(fd, rest.data(), rest.size(), MonotonicMs() + kAnswer.Ms(rest.size()), &self) == Io::kDone &&
         ReceiveAll(fd, &refused, sizeof refused, {}, nullptr, &self) == Io::kDone && refused == 0;
}

}  // namespace ktv
