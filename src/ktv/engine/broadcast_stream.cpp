// A hall broadcast is an MPEG stream in datagrams to a multicast group. Its stream is only a socket.

#include <arpa/inet.h>
#include <net/if.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/engine/broadcast.h"
#include "ktv/play_state.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/broadcast";
constexpr int kMostDatagram = 8192;
constexpr int kReceiveBuffer = 1 << 20;
constexpr int kFirstPatience = 2000;
constexpr int kPollPatience = 1;  // for a whole call

struct Group {
  std::string ip = "0.0.0.0";
  int port = 0;
};
const Group kOwnGroups[] = {{}, {"236.5.5.5", 1023}, {"234.6.7.8", 1001}};
constexpr int kCommonGroup = 2;

struct Channel {
  SharedInt number{0};
  Group group;  // changed with the engine lock held
};
Channel gMain, gSecond;

int ChooseOwn(Channel& channel, int number) {
  if (channel.number == number) return 0;
  if (number == kCommonGroup) {
    KRDebugFunction(kLog, __LINE__,
                    &channel == &gMain ? "gCurrentPingDaoID == 2" : "gCurrentPingDaoID1 == 2");
  }
  channel.number = number;
  if (number >= 0 && number <= kCommonGroup) channel.group = kOwnGroups[number];
  return number;
}

int ChooseConfigured(Channel& channel, int number) {
  number = std::max(number, 1);
  const size_t entry = static_cast<size_t>(number) - 1;
  if (channel.number == number || (!gpBroadcast.empty() && entry >= gpBroadcast.size())) return 0;
  channel.number = number;
  channel.group = gpBroadcast.empty() ? kOwnGroups[kCommonGroup]
                                      : Group{gpBroadcast[entry].ip, atoi(gpBroadcast[entry].port)};
  return number;
}

// Joins the group on the room's network card.
const char* Join(int fd, const Group& group) {
  sockaddr_in here = {};
  here.sin_family = AF_INET;
  here.sin_port = htons(static_cast<uint16_t>(group.port));
  const int on = 1;  // both decoders may listen to one port
  setsockopt(fd, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  if (bind(fd, reinterpret_cast<sockaddr*>(&here), sizeof here) != 0) return "bind is error";
  char card[INET_ADDRSTRLEN] = "0.0.0.0";
  GetIP(card);
  ip_mreq ipmr = {};
  if (!inet_aton(group.ip.c_str(), &ipmr.imr_multiaddr) || !inet_aton(card, &ipmr.imr_interface) ||
      setsockopt(fd, IPPROTO_IP, IP_ADD_MEMBERSHIP, &ipmr, sizeof ipmr) != 0) {
    return "setsockopt is error";
  }
  setsockopt(fd, SOL_SOCKET, SO_RCVBUF, &kReceiveBuffer, sizeof kReceiveBuffer);
  // Without this the port's other groups would come too.
  const int off = 0;
  setsockopt(fd, IPPROTO_IP, IP_MULTICAST_ALL, &off, sizeof off);
  return nullptr;
}

StreamPtr Open(const Group& group) {
  StreamPtr stream(new VideoStream);
  stream->mStreamSocket.reset(new KRSocket{});
  KRSocket& socket = *stream->mStreamSocket;
  socket.type = kUdp;
  socket.fd = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  const char* fault = socket.fd < 0 ? "mc is error" : Join(socket.fd, group);
  if (!fault) return stream;
  KRDebugFunction(kLog, __LINE__, fault);
  return nullptr;
}

// One datagram, 0 when none comes in time.
int Receive(const VideoStream& stream, uint8_t* to, int room, int64_t deadline) {
  const int fd = stream.mStreamSocket->fd;
  const int patience = static_cast<int>(std::max<int64_t>(deadline - MonotonicMs(), 0));
  if (WaitReadable(fd, patience) <= 0) return 0;
  const ssize_t got = recv(fd, to, static_cast<size_t>(std::min(room, kMostDatagram)), MSG_DONTWAIT);
  return static_cast<int>(std::max<ssize_t>(got, 0));
}

}  // namespace

int KRSetCurrentPingDao(int channel) { return ChooseOwn(gMain, channel); }
int KRSetCurrentPingDao1(int channel) { return ChooseOwn(gSecond, channel); }
int KRSetCurrentPingDao3(int channel) { return ChooseConfigured(gMain, channel); }
int KRSetCurrentPingDao2(int channel) { return ChooseConfigured(gSecond, channel); }
int KRGetCurrentPingDao() { return gMain.number; }
int KRGetCurrentPingDao1() { return gSecond.number; }

StreamPtr KRBroadcastVideoStreamOpen(int, int) {
  KRDebugFunction(kLog, __LINE__, "KRBroadcastVideoStreamOpen");
  return Open(gMain.group);
}

StreamPtr KRBroadcastVideoStreamOpen1(int, int) {
  KRDebugFunction(kLog, __LINE__, "KRBroadcastVideoStreamOpen1111111111111111");
  return Open(gSecond.group);
}

int KRBroadcastVideoStreamRead(VideoStream* stream, void* buffer, int n, int* got) {
  auto* to = static_cast<uint8_t*>(buffer);
  for (*got = 0; *got < n;) {
    const int piece = Receive(*stream, to + *got, n - *got, MonotonicMs() + kFirstPatience);
    if (piece <= 0 || stream->interrupted) {
      KRDebugFunction(kLog, __LINE__, ".........continue");
      return 0;
    }
    *got += piece;
  }
  return 1;
}

int KRBroadcastVideoStreamRead1(VideoStream* stream, void* buffer, int n, int* got, int first) {
  if (first) return KRBroadcastVideoStreamRead(stream, buffer, n, got);
  auto* to = static_cast<uint8_t*>(buffer);
  const int64_t deadline = MonotonicMs() + kPollPatience;
  for (*got = 0; *got < n;) {
    const int piece = Receive(*stream, to + *got, n - *got, deadline);
    if (piece <= 0) return 1;
    *got += piece;
  }
  return 1;
}

int GetIP(char* address) {
  ifreq card = {};
  snprintf(card.ifr_name, sizeof card.ifr_name, "eth0");
  SocketPtr socket(new KRSocket{});
  socket->fd = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  if (socket->fd < 0 || ioctl(socket->fd, SIOCGIFADDR, &card) != 0) return 0;
  sockaddr_in found;
  memcpy(&found, &card.ifr_addr, sizeof found);
  return inet_ntop(AF_INET, &found.sin_addr, address, INET_ADDRSTRLEN) != nullptr;
}

}  // namespace ktv
