// Sockets of the file layer and the video streams. Every wait is bounded: a second for a connection, eight
// for data.
#include "device/socket.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <net/if.h>
#include <netdb.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>

#include "device/clock.h"
#include "device/krstring.h"
#include "device/log.h"
#include "device/patience.h"

namespace ktv {
namespace {

constexpr int kConnectTries = 3;
constexpr int kConnectPatience = 1000;
constexpr int kDatagramBuffer = 65512;  // takes the bursts of the datagram file servers

constexpr char kLogName[] = "krevice/povsock";

// Waits for the events, however often a signal interrupts: 1, 0 after the time-out, -1 on a failure.
int WaitFor(int fd, short events, int milliseconds) {
  const int64_t deadline = MonotonicMs() + milliseconds;
  for (int left = milliseconds;;) {
    pollfd entry{fd, events, 0};
    int result = poll(&entry, 1, left);
    if (result > 0) return entry.revents & POLLNVAL ? -1 : 1;
    if (result == 0) return 0;
    if (errno != EINTR) return -1;
    left = std::max<int64_t>(deadline - MonotonicMs(), 0);
  }
}

bool FindHost(const char* host, in_addr* address) {
  if (inet_aton(host, address)) return true;
  addrinfo hints{};
  hints.ai_family = AF_INET;
  addrinfo* found = nullptr;
  if (int error = getaddrinfo(host, nullptr, &hints, &found)) {
    KRDebugFunction(kLogName, __LINE__, gai_strerror(error));
    return false;
  }
  *address = reinterpret_cast<sockaddr_in*>(found->ai_addr)->sin_addr;
  freeaddrinfo(found);
  return true;
}

// A fresh descriptor, bound to the local port (0: any).
bool Bind(KRSocket* socket, int localPort) {
  if (socket->fd >= 0) close(socket->fd);
  socket->fd = ::socket(AF_INET, (socket->type == kTcp ? SOCK_STREAM : SOCK_DGRAM) | SOCK_CLOEXEC, 0);
  socket->local = {};
  socket->local.sin_family = AF_INET;
  socket->local.sin_port = htons(localPort);
  auto* address = reinterpret_cast<sockaddr*>(&socket->local);
  socklen_t size = sizeof socket->local;
  if (socket->fd < 0 || bind(socket->fd, address, size) != 0) {
    KRDebugFunction(kLogName, __LINE__, std::strerror(errno));
    return false;
  }
  if (localPort == 0) getsockname(socket->fd, address, &size);
  return true;
}

bool Connect(KRSocket* socket) {
  const int flags = fcntl(socket->fd, F_GETFL);
  fcntl(socket->fd, F_SETFL, flags | O_NONBLOCK);
  if (connect(socket->fd, reinterpret_cast<sockaddr*>(&socket->remote), sizeof socket->remote) != 0) {
    if (errno != EINPROGRESS && errno != EINTR) return false;
    int ready = WaitFor(socket->fd, POLLOUT, kConnectPatience);
    if (ready <= 0) {
      DebugLog(kLogName, __LINE__, "SELECT:%d", ready);
      return false;
    }
    int error = 0;
    socklen_t size = sizeof error;
    if (getsockopt(socket->fd, SOL_SOCKET, SO_ERROR, &error, &size) != 0 || error != 0) return false;
  }
  fcntl(socket->fd, F_SETFL, flags);
  const timeval patience = {kSocketPatience / 1000, 0};  // a peer that takes nothing must not hold the sender
  return setsockopt(socket->fd, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience) == 0;
}

}  // namespace

int KRSocketInit() { return 1; }
int KRSocketDestroy() { return 1; }

KRSocket* KRSocketOpen(KRString* host, int localPort, int remotePort, int type) {
  return KRSocketOpen(host ? host->mStr : nullptr, localPort, remotePort, type);
}

KRSocket* KRSocketOpen(const char* host, int localPort, int remotePort, int type) {
  if (!host || remotePort < 0) {
    KRDebugFunction(kLogName, __LINE__, "HOST:NULL");
    return nullptr;
  }
  if (type != kTcp && type != kUdp) return nullptr;

  SocketPtr socket(new KRSocket{});
  socket->type = type;
  socket->timeOut = socket->receiveTimeOut = 30000;
  socket->host = KRString_Create();
  KRString_AssignPChar(socket->host, host);
  socket->fd = -1;
  socket->remote.sin_family = AF_INET;
  socket->remote.sin_port = htons(remotePort);
  if (!Bind(socket.get(), localPort) || !FindHost(host, &socket->remote.sin_addr)) return nullptr;

  if (type == kUdp) {
    int size = kDatagramBuffer;
    if (setsockopt(socket->fd, SOL_SOCKET, SO_RCVBUF, &size, sizeof size) != 0) return nullptr;
    return socket.release();
  }
  for (int tries = 1; !Connect(socket.get()); ++tries) {
    DebugLog(kLogName, __LINE__, "连接次数:%d", tries);
    if (tries == kConnectTries || !Bind(socket.get(), localPort)) return nullptr;
  }
  return socket.release();
}

void KRSocketClose(KRSocket* socket) {
  if (!socket) return;
  if (socket->fd >= 0) close(socket->fd);
  KRString_Destroy(socket->host);
  delete socket;
}

int KRSetNoBlockSatus(KRSocket* socket) {
  if (!socket) return -1;
  return fcntl(socket->fd, F_SETFL, fcntl(socket->fd, F_GETFL) | O_NONBLOCK);
}

int WaitReadable(int fd, int milliseconds) { return WaitFor(fd, POLLIN, milliseconds); }

int KRSocketRead(KRSocket* socket, void* buffer, int size) {
  if (!socket || size < 0) return -1;
  for (;;) {
    // Most reads find their data waiting, so look before asking the system to wait.
    ssize_t got = recv(socket->fd, buffer, size, MSG_DONTWAIT);
    if (got >= 0) return got;
    if (errno == EINTR) continue;
    if (errno != EAGAIN) {
      if (socket->type == kTcp) KRDebugFunction(kLogName, __LINE__, "recv error");
      return -1;
    }
    int ready = WaitReadable(socket->fd, kSocketPatience);
    if (ready == 0) {
      KRDebugFunction(kLogName, __LINE__, "ret == 0\n");
      return 0;
    }
    if (ready < 0) {
      DebugLog(kLogName, __LINE__, "pThis->Socket:%d, error = %d!  %s.", socket->fd, ready,
               socket->host->mStr);
      KRDebugFunction(kLogName, __LINE__, "select error");
      return -1;
    }
  }
}

int KRSocketReadUntilDone(KRSocket* socket, void* buffer, int size) {
  if (!socket || size <= 0) return -1;
  const Patience patience;
  for (int done = 0; done < size;) {
    int got = KRSocketRead(socket, static_cast<char*>(buffer) + done, size - done);
    if (got <= 0 || patience.IsOver(done)) return -1;
    done += got;
  }
  return size;
}

int KRSocketWrite(KRSocket* socket, const void* data, int size) {
  if (!socket || size < 0 || (size == 0 && socket->type == kTcp)) return -1;
  const auto* to = socket->type == kUdp ? reinterpret_cast<sockaddr*>(&socket->remote) : nullptr;
  ssize_t sent;
  do {
    sent = sendto(socket->fd, data, size, MSG_NOSIGNAL, to, to ? sizeof socket->remote : 0);
  } while (sent < 0 && errno == EINTR);
  return sent;
}

int KRSocketWriteUntilDone(KRSocket* socket, const void* data, int size) {
  if (!socket || size <= 0) return -1;
  for (int done = 0; done < size;) {
    int sent = KRSocketWrite(socket, static_cast<const char*>(data) + done, size - done);
    if (sent <= 0) return -1;
    done += sent;
  }
  return size;
}

int KRSocketBlockRead(KRSocket* socket, void* buffer, int size) {
  if (!socket || size < 0) return -1;
  return recv(socket->fd, buffer, size, 0);
}

int KRSocketSetServeraddr(KRSocket* socket, uint32_t address, uint16_t port) {
  if (!socket) return 0;
  if (address) socket->remote.sin_addr.s_addr = address;
  if (port) socket->remote.sin_port = htons(port);
  return 1;
}

int KRSocketSetRecvTimeout(KRSocket* socket, int milliseconds) {
  if (!socket) return 0;
  socket->receiveTimeOut = milliseconds;
  return 1;
}

int KRSocketGetLocalPort(KRSocket* socket) { return socket ? ntohs(socket->local.sin_port) : 0; }

int KRSocketGetMsgLen(KRSocket* socket) {
  int length = 0;
  socklen_t size = sizeof length;
  if (!socket || getsockopt(socket->fd, SOL_SOCKET, SO_RCVBUF, &length, &size) != 0) return 0;
  return length;
}

const char* KRGetMacaddress() {
  static char text[64];
  int fd = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (fd < 0) {
    KRDebugFunction(kLogName, __LINE__, "socket open error\n");
    return nullptr;
  }
  ifreq request{};
  std::strcpy(request.ifr_name, "eth0");
  int result = ioctl(fd, SIOCGIFHWADDR, &request);
  close(fd);
  if (result != 0) {
    KRDebugFunction(kLogName, __LINE__, "ioctl failed\n");
    return nullptr;
  }
  const auto* a = reinterpret_cast<const uint8_t*>(request.ifr_hwaddr.sa_data);
  std::snprintf(text, sizeof text, "%02X%02X%02X%02X%02X%02X", a[0], a[1], a[2], a[3], a[4], a[5]);
  return text;
}

}  // namespace ktv
