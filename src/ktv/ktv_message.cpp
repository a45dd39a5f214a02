// KTV/1.0 text messages: how they are built, received and read.

#include <errno.h>
#include <poll.h>
#include <strings.h>
#include <sys/socket.h>

#include <algorithm>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/connection.h"
#include "ktv/venue_link.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr size_t kMostHeader = 64 * 1024;  // a message whose header goes on and on counts as broken
constexpr int kByteWaitMs = 30000, kPieceWaitMs = 50000;

bool Same(std::string_view a, std::string_view b) {
  return a.size() == b.size() && strncasecmp(a.data(), b.data(), a.size()) == 0;
}

std::string_view Trim(std::string_view text) {
  while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
  while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
  return text;
}

int HexDigit(char c) {
  if (c >= '0' && c <= '9') return c - '0';
  c |= 0x20;
  return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

std::string PercentDecode(std::string_view text) {
  std::string out;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] != '%') {
      out += text[i];
      continue;
    }
    int high = i + 2 < text.size() ? HexDigit(text[i + 1]) : -1, low = high < 0 ? -1 : HexDigit(text[i + 2]);
    if (low < 0) break;
    out += static_cast<char>(high << 4 | low);
    i += 2;
  }
  return out;
}

// Takes exactly one message off the socket: looks at what is there before it takes it.
Io ReceiveMessage(std::string& text, int fd, int waitMs, const Worker* worker) {
  text.clear();
  char piece[4096];
  while (text.size() < kMostHeader) {
    Io io = WaitFor(fd, POLLIN, waitMs < 0 ? -1 : MonotonicMs() + waitMs, worker);
    if (io != Io::kDone) return io;
    ssize_t seen = recv(fd, piece, sizeof piece, MSG_PEEK | MSG_DONTWAIT);
    if (seen == 0) return Io::kClosed;
    if (seen < 0) {
      if (errno == EAGAIN || errno == EINTR) continue;
      return Io::kFailed;
    }
    size_t before = text.size();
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
  if (io == Io::kTimeOut) DebugLog(kLog, __LINE__, "recvuntildone TIMEOUT  ------------------NETWORK");
  else if (io != Io::kDone) DebugLog(kLog, __LINE__, "recv error in %s", function);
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

int KRKtvGetValueFromResponse(std::string_view message, std::string& value, std::string_view key) {
  value.clear();
  while (!message.empty()) {
    size_t end = std::min(message.find("\r\n"), message.size());
    std::string_view line = message.substr(0, end);
    message.remove_prefix(std::min(end + 2, message.size()));
    size_t colon = line.find(':');
    if (colon == std::string_view::npos || !Same(Trim(line.substr(0, colon)), key)) continue;
    value = PercentDecode(Trim(line.substr(colon + 1)));
    return 1;
  }
  return 0;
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
