#include "ktv/net/connection.h"

#include <arpa/inet.h>
#include <errno.h>
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>

#include "device/clock.h"

namespace ktv {

bool MakeAddress(std::string_view ip, int port, sockaddr_in& out) {
  char text[INET_ADDRSTRLEN] = {};
  if (ip.empty() || ip.size() >= sizeof text) return false;
  ip.copy(text, ip.size());
  out = {};
  out.sin_family = AF_INET;
  out.sin_port = htons(static_cast<uint16_t>(port));
  return inet_pton(AF_INET, text, &out.sin_addr) == 1;
}

bool IsIpv4(std::string_view text) {
  sockaddr_in address;
  return MakeAddress(text, 0, address);
}

std::string AddressText(const sockaddr_in& address) {
  char text[INET_ADDRSTRLEN] = {};
  inet_ntop(AF_INET, &address.sin_addr, text, sizeof text);
  return text;
}

std::string RoomGroup(std::string_view ip) {
  size_t dot = ip.rfind('.');
  return "232.0.0." + std::string(dot == std::string_view::npos ? "0" : ip.substr(dot + 1));
}

Io WaitFor(int fd, short events, int64_t deadline, const Worker* worker) {
  for (;;) {
    if (worker && worker->Stopping()) return Io::kStopped;
    int wait = -1;
    if (deadline >= 0) {
      int64_t left = deadline - MonotonicMs();
      wait = static_cast<int>(std::clamp<int64_t>(left, 0, 1 << 30));
    }
    pollfd set[2] = {{fd, events, 0}, {worker ? worker->Descriptor() : -1, POLLIN, 0}};
    int ready = poll(set, worker ? 2 : 1, wait);
    if (ready < 0 && errno != EINTR) return Io::kFailed;
    if (ready > 0 && set[0].revents) return set[0].revents & POLLNVAL ? Io::kFailed : Io::kDone;
    if (ready > 0 && !worker->Stopping()) {
      // Woken for something else. That wake-up belongs to the worker's own Wait, so look at the socket alone
      // for a while.
      int most = wait < 0 ? 20 : std::min(wait, 20);
      if (poll(set, 1, most) > 0) return Io::kDone;
      if (wait == 0) return Io::kTimeOut;
    }
    if (ready == 0) return Io::kTimeOut;
  }
}

Io Connect(Descriptor& out, std::string_view ip, int port, int64_t deadline, const Worker* worker) {
  sockaddr_in address;
  if (!MakeAddress(ip, port, address)) return Io::kFailed;
  Descriptor socketHeld(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  if (!socketHeld) return Io::kFailed;
  if (connect(socketHeld.get(), reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) {
    if (errno != EINPROGRESS) return Io::kFailed;
    if (Io io = WaitFor(socketHeld.get(), POLLOUT, deadline, worker); io != Io::kDone) return io;
    int error = 0;
    socklen_t size = sizeof error;
    if (getsockopt(socketHeld.get(), SOL_SOCKET, SO_ERROR, &error, &size) != 0 || error != 0)
      return Io::kFailed;
  }
  out = std::move(socketHeld);
  return Io::kDone;
}

Io SendAll(int fd, const void* data, size_t size, int64_t deadline, const Worker* worker) {
  const char* from = static_cast<const char*>(data);
  while (size > 0) {
    ssize_t sent = send(fd, from, size, MSG_NOSIGNAL | MSG_DONTWAIT);
    if (sent > 0) {
      from += sent;
      size -= sent;
    } else if (sent < 0 && (errno == EAGAIN || errno == EWOULDBLOCK)) {
      if (Io io = WaitFor(fd, POLLOUT, deadline, worker); io != Io::kDone) return io;
    } else if (sent == 0 || errno != EINTR) {
      return Io::kFailed;
    }
  }
  return Io::kDone;
}

Io ReceiveAll(int fd, void* buffer, size_t size, ReceiveLimits limits, size_t* got, const Worker* worker) {
  char* to = static_cast<char*>(buffer);
  size_t all = 0;
  Io io = Io::kDone;
  const int64_t start = MonotonicMs();
  auto end = [&] {
    const int64_t own = start + limits.whole.Ms(all);
    return limits.deadline < 0 ? own : std::min(own, limits.deadline);
  };
  while (all < size) {
    ssize_t now = recv(fd, to + all, size - all, MSG_DONTWAIT);
    if (now > 0) {
      all += now;
      if (all < size && MonotonicMs() >= end()) io = Io::kTimeOut;
    } else if (now == 0) {
      io = Io::kClosed;
    } else if (errno == EAGAIN || errno == EWOULDBLOCK) {
      const int64_t stalled = limits.stall < 0 ? INT64_MAX : MonotonicMs() + limits.stall;
      io = WaitFor(fd, POLLIN, std::min(end(), stalled), worker);
    } else if (errno != EINTR) {
      io = Io::kFailed;
    }
    if (io != Io::kDone) break;
  }
  if (got) *got = all;
  return io;
}

Descriptor Listen(int port, int backlog, const char** step) {
  const char* ignored;
  if (!step) step = &ignored;
  *step = "create";
  Descriptor listener(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  if (!listener) return listener;
  int on = 1;
  setsockopt(listener.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  sockaddr_in any = {};
  any.sin_family = AF_INET;
  any.sin_port = htons(static_cast<uint16_t>(port));
  *step = "bind";
  if (bind(listener.get(), reinterpret_cast<sockaddr*>(&any), sizeof any) != 0) return Descriptor();
  *step = "listen";
  if (listen(listener.get(), backlog) != 0) return Descriptor();
  return listener;
}

Descriptor UdpSocket(int flags) { return Descriptor(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC | flags, 0)); }

bool SendTo(int fd, const sockaddr_in& to, const void* data, size_t size) {
  return sendto(fd, data, size, 0, reinterpret_cast<const sockaddr*>(&to), sizeof to) ==
         static_cast<ssize_t>(size);
}

}  // namespace ktv
