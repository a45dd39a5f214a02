// KTV/1.0 text messages: how they are built, received and read.

#include <errno.h>
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/net/connection.h"
#include "ktv/net/venue_link.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr size_t kMostHeader = 64 * 1024;  // a message whose header goes on and on counts as broken
constexpr int kByteWaitMs = 30000, kPieceWaitMs = 50000;

// Takes exactly one message off the socket: looks at what is there before it takes it. Once it has begun, it
// has the time of an answer.
Io ReceiveMessage(std::string& text, int fd, int waitMs, const Worker* worker) {
  text.clear();
  char piece[4096];
  int64_t deadline = waitMs < 0 ? -1 : MonotonicMs() + waitMs;
  while (text.size() < kMostHeader) {
    Io io = WaitFor(fd, POLLIN, deadline, worker);
    if (io != Io::kDone) return io;
    ssize_t seen = recv(fd, piece, sizeof piece, MSG_PEEK | MSG_DONTWAIT);
    if (seen == 0) return Io::kClosed;
    if (seen < 0) {
      if (errno == EAGAIN || errno == EINTR) continue;
      return Io::kFailed;
    }
    size_t before = text.size();
    if (before == 0) deadline = MonotonicMs() + kAnswer.beginMs;
    text.append(piece, seen);
    size_t end = text.find("\r\n\r\n", before < 3 ? 0 : before - 3);
    size_t take = end == std::string::npos ? seen : end + 4 - before;
    if (recv(fd, piece, take, MSG_DONTWAIT) != static_cast<ssize_t>(take)) return Io::kFailed;
    text.resize(before + take);
    if (end != std::string::npos) return Io::kDone;
  }
  return Io::kFailed;
}

void LogReceiveFailure(Io io, const char* function) {
  if (io == Io::kTimeOut)
    DebugLog(kLog, __LINE__, "recvuntildone TIMEOUT  ------------------NETWORK");
  else if (io != Io::kDone)
    DebugLog(kLog, __LINE__, "recv error in %s", function);
}

}  // namespace

void KRKtvCreateRequest(std::string& text, int kind, int* counter) {
  constexpr const char* kMethods[] = {"SETUP", "GETVIDEO", "LIVE", nullptr, "GETNAME"};
  ++*counter;
  if (kind < 0 || kind > 4 || !kMethods[kind]) return;
  text = std::string(kMethods[kind]) + " * KTV/1.0\r\nCSeq:" + std::to_string(*counter) + "\r\n\r\n";
}

void KRKtvCreateResponseHeader(std::string& text, bool noStatus, int cseq) {
  text = noStatus ? "" : "KTV/1.0 200 OK\r\n";
  if (cseq != 0) text += "CSeq:" + std::to_string(cseq) + "\r\n";
}

int KRKtvRecvResponse(std::string& text, int socket, const Worker* worker) {
  Io io = ReceiveMessage(text, socket, kByteWaitMs, worker);
  LogReceiveFailure(io, "KRKtvRecvResponse");
  return io == Io::kDone;
}

int KRBoxRecvResponse(std::string& text, int socket) {
  Io io = ReceiveMessage(text, socket, -1, nullptr);
  LogReceiveFailure(io, "KRBoxRecvResponse");
  return io == Io::kDone;
}

int KRKtvGetMethodFromRequest(std::string_view message, std::string& method) {
  size_t blank = message.find(' ');
  if (blank == std::string_view::npos) return 0;
  method = message.substr(0, blank);
  return 1;
}

int KRKtvIsSeverRequest(std::string_view message) {
  return message.find(' ') != std::string_view::npos && !message.starts_with("KTV/");
}

int SocketSendUntilDone(int socket, const void* data, int length) {
  if (socket < 0 || SendAll(socket, data, length, -1) != Io::kDone) {
    DebugLog(kLog, __LINE__, "socket send error");
    return -1;
  }
  return length;
}

int SocketRecvUntilDone(int socket, void* buffer, int length) {
  if (socket < 0 || !buffer) return -1;
  Io io = ReceiveAll(socket, buffer, length, {-1, kPieceWaitMs});
  if (io == Io::kDone) return length;
  DebugLog(kLog, __LINE__,
           io == Io::kTimeOut ? "recvuntildone TIMEOUT  ------------------NETWORK" : "socket recv error");
  return -1;
}

}  // namespace ktv
