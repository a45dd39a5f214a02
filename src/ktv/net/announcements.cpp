// What the venue's servers say about themselves by multicast, over and over.

#include <arpa/inet.h>
#include <poll.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "device/clock.h"
#include "device/log.h"
#include "device/settings.h"
#include "device/worker.h"
#include "ktv/net/connection.h"
#include "ktv/net/servers.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/updataserver";
constexpr char kGroup[] = "233.0.0.1";
constexpr int kPort = 5150;
constexpr size_t kLeastSize = 10;  // up to both sums
constexpr size_t kAddressAt = 16;

enum ServerKind : uint32_t {
  SERVER_MAIN = 0,
  SERVER_DATABASE = 1,
  SERVER_VIDEO = 2,
  SERVER_CLOUDDOWNLOAD = 3,
  SERVER_CLOUDKTVSONG = 4,
  SERVER_KTVSERVICESERVER = 6,
  SERVER_KAVIMORBUSINESSES = 7,
  SERVER_KAVIMORSERVICE = 8,
};

struct ServerAnnounce {
  uint32_t nType = 0;
  int nServerID = 0, nConnectNum = 0;
  std::string szServerIP;  // empty when it is no address
};

SharedAddress gzMyIP;
std::mutex gSocketLock;  // held while somebody reads the socket, so that it is not closed under him
Descriptor gmUpdataServerSocket;
std::atomic<bool> gClosing{false};
Worker gListener;

uint8_t SumOfFour(const uint8_t* bytes) {
  return static_cast<uint8_t>(bytes[0] + bytes[1] + bytes[2] + bytes[3]);
}

bool ReadAnnouncement(std::span<const std::byte> datagram, ServerAnnounce& out) {
  if (datagram.size() < kLeastSize) return false;
  const uint8_t* bytes = reinterpret_cast<const uint8_t*>(datagram.data());
  if (bytes[8] != SumOfFour(bytes) || bytes[9] != SumOfFour(bytes + 4)) {
    DebugLog(kLog, __LINE__, "error recv 1111 %x  %x", bytes[8], SumOfFour(bytes));
    return false;
  }
  out.nType = bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<uint32_t>(bytes[3]) << 24;
  out.nConnectNum = bytes[6];
  out.nServerID = bytes[7];
  if (datagram.size() > kAddressAt) {
    const char* text = reinterpret_cast<const char*>(bytes) + kAddressAt;
    out.szServerIP.assign(text, strnlen(text, datagram.size() - kAddressAt));
    if (!IsIpv4(out.szServerIP)) out.szServerIP.clear();
  }
  return true;
}

// One datagram within a second: its size, 0 when none came.
size_t Receive(std::span<std::byte> buffer, std::string& sender, const Worker* worker = nullptr) {
  int fd = gmUpdataServerSocket.get();
  if (WaitFor(fd, POLLIN, MonotonicMs() + 1000, worker) != Io::kDone) return 0;
  sockaddr_in from = {};
  socklen_t size = sizeof from;
  ssize_t got =
      recvfrom(fd, buffer.data(), buffer.size(), MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&from), &size);
  if (got <= 0) {
    DebugLog(kLog, __LINE__, got == 0 ? "time out" : "socket error");
    return 0;
  }
  sender = AddressText(from);
  return static_cast<size_t>(got);
}

bool ReadOctets(const char* text, int (&octets)[4]) {
  return sscanf(text, "%d.%d.%d.%d", &octets[0], &octets[1], &octets[2], &octets[3]) == 4;
}

}  // namespace

int KR_IninUpdataServer(const char* myIP) {
  gzMyIP.Set(std::string_view(myIP ? myIP : "").substr(0, 17));
  return 1;
}

std::string KR_MyAddress() { return gzMyIP.Get(); }

int KR_UpdataServerOpen() {
  KR_UpdataServerClose();
  Descriptor opened = UdpSocket();
  if (!opened) {
    DebugLog(kLog, __LINE__, "mc is error");
    return 0;
  }
  int on = 1;
  setsockopt(opened.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);  // two boxes on one PC
  sockaddr_in any = {};
  any.sin_family = AF_INET;
  any.sin_port = htons(kPort);
  if (bind(opened.get(), reinterpret_cast<sockaddr*>(&any), sizeof any) != 0) {
    DebugLog(kLog, __LINE__, "bind is error");
    return 0;
  }
  ip_mreq group = {};
  inet_pton(AF_INET, kGroup, &group.imr_multiaddr);
  inet_pton(AF_INET, gzMyIP.Get().c_str(), &group.imr_interface);
  if (setsockopt(opened.get(), IPPROTO_IP, IP_ADD_MEMBERSHIP, &group, sizeof group) != 0) {
    DebugLog(kLog, __LINE__, "setsockopt is error");
    return 0;
  }
  std::lock_guard held(gSocketLock);
  gmUpdataServerSocket = std::move(opened);
  gClosing = false;
  return gmUpdataServerSocket.get();
}

void KR_UpdataServerClose() {
  gClosing = true;
  gListener.Stop();
  std::lock_guard held(gSocketLock);
  gmUpdataServerSocket.Close();
}

int KR_UpdataGetServerInfo(std::string& mainIP, std::string& databaseIP) {
  constexpr int kOthersMs = 2500;  // each says every second that it is there
  const int64_t end = MonotonicMs() + kOthersMs;
  const std::string silent = databaseIP;
  bool mainFound = false, databaseFound = false;
  std::byte buffer[8192];
  std::string sender;
  while (!mainFound || !databaseFound) {
    std::lock_guard held(gSocketLock);
    if (gClosing || !gmUpdataServerSocket || (!silent.empty() && MonotonicMs() > end)) return 0;
    size_t size = Receive(buffer, sender);
    ServerAnnounce announce;
    if (size == 0 || !ReadAnnouncement({buffer, size}, announce)) continue;
    DebugLog(kLog, __LINE__, "announcement of kind %u from %s", announce.nType, sender.c_str());
    if (announce.nType == SERVER_MAIN) {
      mainIP = sender;
      mainFound = true;
    } else if (announce.nType == SERVER_DATABASE && sender != silent && TestIP(sender.c_str())) {
      databaseIP = sender;
      databaseFound = true;
      DebugLog(kLog, __LINE__, "recv DBass server: %s", sender.c_str());
    }
  }
  return 1;
}

void HandleServerAnnouncement(std::span<const std::byte> datagram, std::string_view sender) {
  ServerAnnounce announce;
  if (!ReadAnnouncement(datagram, announce)) return;
  if (announce.nType == SERVER_MAIN) {
    sMainServerIP.Set(sender);
    return;
  }
  const char* ip = announce.szServerIP.c_str();
  if (!*ip) return;
  switch (announce.nType) {
    case SERVER_DATABASE:
      UpdataQueryServer(ip, 0, 1);
      break;
    case SERVER_VIDEO:
      UpdataVideoServer(ip, announce.nServerID, announce.nConnectNum, 1);
      break;
    case SERVER_CLOUDDOWNLOAD:
      UpdataQueryCloudServer(ip, 0, 1);
      break;
    case SERVER_CLOUDKTVSONG:
      UpdataQueryCloudKtvSongServer(ip, 0, 1);
      break;
    case SERVER_KTVSERVICESERVER:
      UpdataQueryKTVServiceServer(ip, 0, 1);
      break;
    case SERVER_KAVIMORBUSINESSES:
      UpdataQueryKavimorBusinessesServer(ip, 0, 1);
      break;
    case SERVER_KAVIMORSERVICE:
      UpdataQueryKavimorServiceServer(ip, 0, 1);
      break;
    default:
      return;
  }
  if (announce.nType >= SERVER_CLOUDKTVSONG) {
    DebugLog(kLog, __LINE__, "temp->nType = %u, ip = %s, nServerID = %d, nConnectNum = %d\n", announce.nType,
             ip, announce.nServerID, announce.nConnectNum);
  }
}

void KR_UpdataServerThread() {
  gListener.Start("announcements", [](Worker& self) {
    setpriority(PRIO_PROCESS, gettid(), 19);
    std::byte buffer[8192];
    std::string sender;
    std::lock_guard held(gSocketLock);
    while (!self.Stopping() && gmUpdataServerSocket) {
      if (size_t size = Receive(buffer, sender, &self)) HandleServerAnnouncement({buffer, size}, sender);
    }
  });
}

int KR_UpdataServerRead(void* buffer, int n, int* got) {
  std::lock_guard held(gSocketLock);
  std::string sender;
  while (*got < n) {
    size_t size = Receive({static_cast<std::byte*>(buffer) + *got, static_cast<size_t>(n - *got)}, sender);
    if (size == 0) {
      DebugLog(kLog, __LINE__, ".........continue");
      SleepMs(1000);
      return 0;
    }
    *got += static_cast<int>(size);
  }
  return 1;
}

int TestIP(const char* ip) {
  char own[18] = {}, mask[18] = {};
  int ownOctets[4], maskOctets[4], octets[4];
  bool known = KRGetConfigInfo("IP", own, nullptr, 17) && KRGetConfigInfo("NMASK", mask, nullptr, 17) &&
               ReadOctets(own, ownOctets) && ReadOctets(mask, maskOctets) && ip && ReadOctets(ip, octets);
  for (int i = 0; known && i < 4; ++i) known = ((ownOctets[i] ^ octets[i]) & maskOctets[i]) == 0;
  DebugLog(kLog, __LINE__, known ? "Same IP True" : "IP ERROR\n");
  return known ? 1 : 0;
}

}  // namespace ktv
