#include "ktv/room/room_commands.h"

#include <arpa/inet.h>
#include <net/if.h>
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <utility>

#include "device/box.h"
#include "device/clock.h"
#include "device/log.h"
#include "device/patience.h"
#include "device/worker.h"
#include "ktv/net/connection.h"
#include "ktv/net/query_core.h"
#include "ktv/net/servers.h"
#include "ktv/room/room_sockets.h"
#include "ktv/room_slots.h"
#include "widget/messages.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/udpcmd";
constexpr std::string_view kNotice = "STBCMD:";  // begins every text of a main box
constexpr int kSong = 0, kCard = 33, kRegistration = 41, kPayClose = 55;
constexpr int kUdpDigits = 2, kTcpDigits = 4;  // of a command's number

constexpr int kSilenceMs = 5000, kHangUpMs = 1000;
constexpr size_t kMostText = 4 << 20;    // a main box sends its whole song list
constexpr size_t kMostOfAll = 16 << 20;  // bytes of texts that are still arriving; likewise of unread ones
constexpr size_t kMostConnections = 128;

// A text that the message thread has not come to yet: it may be waiting for a server.
class Unread {
 public:
  Unread(size_t size, const std::string& sender, bool isSong)
      : size_(std::max(size, kLeast)), most_(isSong ? kMostSongs : kMostOfSender) {
    std::lock_guard held(lock_);
    bytes_ += size_;
    sender_ = senders_.insert(isSong ? sender + " songs" : sender);
  }
  ~Unread() {
    std::lock_guard held(lock_);
    bytes_ -= size_;
    senders_.erase(sender_);
  }
  // A main box tells its client boxes as much as there is; the others wait for what one phone asks. Songs
  // come by the hundred: all favourites of a guest at once, or from a whole party behind one router.
  bool IsTooMuch() const {
    std::lock_guard held(lock_);
    return bytes_ > kMostOfAll || (gBoxType == kMainBox && senders_.count(*sender_) > most_);
  }

 private:
  static constexpr size_t kLeast = 1024;  // a short text has its message and its block too
  static constexpr size_t kMostOfSender = 64, kMostSongs = 1000;
  static inline std::mutex lock_;
  static inline size_t bytes_ = 0;
  static inline std::multiset<std::string> senders_;
  const size_t size_, most_;
  std::multiset<std::string>::iterator sender_;
};

std::mutex gMarksLock;
std::map<int, std::string> gMarks;  // by the notice's number

std::string CutPostscript(std::string& text) {
  const size_t end = strlen(text.c_str());
  const std::string postscript = end < text.size() ? text.c_str() + end + 1 : "";
  text.resize(end);
  return postscript;
}

// Hands a command to the application, or drops what this box takes from nobody or not from this sender.
void TakeCommand(int digits, std::string text, const std::string& sender) {
  const std::string postscript = CutPostscript(text);
  bool notice = text.starts_with(kNotice);
  const int number = atoi(text.c_str() + (notice ? kNotice.size() : 0));
  LogRequest("", number == kCard ? std::string_view("33:***") : text);
  if (gBoxType == kMainBox) {
    if (notice) return;  // its own, come back over the group
    if (number == kRegistration) {
      if (!TestIP(sender.c_str())) return;
      if (postscript.starts_with(kHeard)) text += postscript + " came:" + std::to_string(MonotonicMs());
    }
    if (number == kRegistration || number == kPayClose) text += " from:" + sender;
  } else if (!notice || sender != m_szMyIP) {
    DebugLog(kLog, __LINE__, "recv msg\tError  type !!");
    return;
  }
  const auto unread = std::make_shared<Unread>(text.size(), sender, number == kSong);
  if (unread->IsTooMuch()) return DebugLog(kLog, __LINE__, "too many commands wait, this one is lost");
  if (gRoomSlots.roomCommand(std::move(text), digits) && notice && !postscript.empty()) {
    std::lock_guard held(gMarksLock);
    gMarks[number] = postscript;
  }
  CallOnMessageThread([unread] {}, 0, KM_SendPatientMessage);  // comes behind the command
}

// --- UDP ---

bool JoinRoomGroup(int fd) {
  ip_mreq group = {};
  std::string own = KR_MyAddress(), name = RoomGroup(own);
  DebugLog(kLog, __LINE__, "%s", name.c_str());
  inet_pton(AF_INET, name.c_str(), &group.imr_multiaddr);
  inet_pton(AF_INET, own.c_str(), &group.imr_interface);
  int off = 0;
  return setsockopt(fd, IPPROTO_IP, IP_ADD_MEMBERSHIP, &group, sizeof group) == 0 &&
         setsockopt(fd, IPPROTO_IP, IP_MULTICAST_LOOP, &off, sizeof off) == 0;
}

Descriptor BindRoomSocket() {
  Descriptor udp = UdpSocket();
  sockaddr_in any = {};
  any.sin_family = AF_INET;
  any.sin_port = htons(kRoomCommandUdpPort);
  if (!udp) {
    DebugLog(kLog, __LINE__, "UDP hello mc is error");
    return udp;
  }
  int on = 1;
  setsockopt(udp.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);  // beside other boxes of this PC
  // Room for a burst: client boxes send 8 KB each time.
  int size = 8 << 20;
  if (setsockopt(udp.get(), SOL_SOCKET, SO_RCVBUFFORCE, &size, sizeof size) != 0) {
    setsockopt(udp.get(), SOL_SOCKET, SO_RCVBUF, &size, sizeof size);
  }
  if (bind(udp.get(), reinterpret_cast<sockaddr*>(&any), sizeof any) != 0) {
    DebugLog(kLog, __LINE__, "UDP hello bind is error");
    return Descriptor();
  }
  if (gBoxType == kMainBox && !JoinRoomGroup(udp.get())) {
    DebugLog(kLog, __LINE__, "UDP hello setsockopt is error");
    return Descriptor();
  }
  return udp;
}

void ReceiveDatagrams(Worker& self, int fd) {
  std::vector<char> buffer(kRoomCommandMost + 1);
  while (WaitFor(fd, POLLIN, -1, &self) == Io::kDone) {
    sockaddr_in from = {};
    socklen_t size = sizeof from;
    ssize_t got = recvfrom(fd, buffer.data(), kRoomCommandMost, MSG_DONTWAIT,
                           reinterpret_cast<sockaddr*>(&from), &size);
    if (got <= 0) {
      DebugLog(kLog, __LINE__, got == 0 ? "UDP hello time out" : "UDP hello socket error");
      continue;
    }
    TakeCommand(kUdpDigits, std::string(buffer.data(), got), AddressText(from));
  }
}

// --- TCP: one command for each connection ---

struct Incoming {
  Descriptor connection;
  std::string sender;
  Patience patience;  // nobody keeps his place by a byte now and then
  int64_t deadline = MonotonicMs() + kSilenceMs;
  char length[4];
  size_t lengthGot = 0;
  size_t textSize = 0, textGot = 0;
  std::string text;
};

class CommandServer {
 public:
  CommandServer(Worker& worker, int listener) : worker_(worker), listener_(listener) {}

  void Run() {
    while (!worker_.Stopping()) {
      std::vector<pollfd> set = {{worker_.Descriptor(), POLLIN, 0}};
      // While all places are taken, callers wait in the listener's queue.
      set.push_back({all_.size() < kMostConnections ? listener_ : -1, POLLIN, 0});
      int64_t next = MonotonicMs() + 60000;
      for (const Incoming& one : all_) {
        set.push_back({one.connection.get(), POLLIN, 0});
        next = std::min(next, one.deadline);
      }
      poll(set.data(), set.size(), static_cast<int>(std::clamp<int64_t>(next - MonotonicMs(), 0, 60000)));
      if (worker_.Stopping()) return;

      int64_t now = MonotonicMs();
      size_t at = 2;
      std::erase_if(all_, [&](Incoming& one) {
        bool readable = set[at++].revents != 0;
        if (readable ? Read(one) : now < one.deadline) return false;
        if (!readable) DebugLog(kLog, __LINE__, "TCPCMDDealThread FD_ISSET readfds Error!!");
        arriving_ -= one.textGot;
        return true;
      });
      if (set[1].revents) Accept();
    }
  }

 private:
  void Accept() {
    sockaddr_in from = {};
    socklen_t size = sizeof from;
    Descriptor accepted(
        accept4(listener_, reinterpret_cast<sockaddr*>(&from), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (!accepted) {
      DebugLog(kLog, __LINE__, "KR_RecvTCPCmdThread socket accept Error !!");
      if (errno != EAGAIN && errno != ECONNABORTED) worker_.Wait(100);
      return;
    }
    Incoming added;
    added.connection = std::move(accepted);
    added.sender = AddressText(from);
    all_.push_back(std::move(added));
  }

  // False when the connection has done its work or is no use.
  bool Read(Incoming& one) {
    if (one.patience.IsOver(one.textGot)) return false;
    if (one.lengthGot < sizeof one.length) {
      ssize_t got =
          recv(one.connection.get(), one.length + one.lengthGot, sizeof one.length - one.lengthGot, 0);
      if (got <= 0) return got < 0 && errno == EAGAIN;
      one.lengthGot += got;
      one.deadline = MonotonicMs() + kSilenceMs;
      if (one.lengthGot < sizeof one.length) return true;
      int32_t length;
      memcpy(&length, one.length, sizeof length);
      if (length <= 0 || static_cast<size_t>(length) > kMostText) {
        DebugLog(kLog, __LINE__, "TCPCMDDealThread nTotal < 0 !!");
        return false;
      }
      one.textSize = length;
    }
    char piece[65536];
    ssize_t got = recv(one.connection.get(), piece, std::min(sizeof piece, one.textSize - one.textGot), 0);
    if (got < 0 && errno == EAGAIN) return true;
    if (got <= 0) {
      DebugLog(kLog, __LINE__, "TCPCMDDealThread recv msg Error !!");
      return false;
    }
    if (arriving_ + got > kMostOfAll) return false;
    one.text.append(piece, got);
    one.textGot += got;
    arriving_ += got;
    one.deadline = MonotonicMs() + kSilenceMs;
    if (one.textGot < one.textSize) return true;
    TakeCommand(kTcpDigits, std::move(one.text), one.sender);
    return false;
  }

  Worker& worker_;
  int listener_;
  std::vector<Incoming> all_;
  size_t arriving_ = 0;  // bytes of all their texts
};

Worker gUdpReceiver, gTcpReceiver;

}  // namespace

void KR_RecvUDPCmdThread() {
  if (gBoxType != kMainBox && gBoxType != kClientBox) return;
  gUdpReceiver.Start("room udp", [](Worker& self) {
    if (Descriptor udp = BindRoomSocket()) ReceiveDatagrams(self, udp.get());
  });
}

void KR_RecvTCPCmdThread() {
  gTcpReceiver.Start("room tcp", [](Worker& self) {
    const char* step = nullptr;
    Descriptor listener = Listen(kRoomCommandTcpPort, kMostConnections, &step);
    if (listener)
      CommandServer(self, listener.get()).Run();
    else
      DebugLog(kLog, __LINE__, "KR_RecvTCPCmdThread socket %s Error !!", step);
  });
}

void StopRoomCommands() {
  gUdpReceiver.Stop();
  gTcpReceiver.Stop();
}

std::string WithPostscript(std::string text, std::string_view postscript) {
  if (!postscript.empty()) text.append(1, '\0').append(postscript);
  return text;
}

std::string MarksOfNotices() {
  std::string marks(kHeard);
  std::lock_guard held(gMarksLock);
  for (const auto& [number, mark] : gMarks) marks += mark;
  return marks;
}

int SendRoomCommand(const std::string& targetIP, const std::string& text, const Worker* worker) {
  LogRequest("STBSendTCPMsg ", text);
  Descriptor connection;
  if (Connect(connection, targetIP, kRoomCommandTcpPort, MonotonicMs() + kSilenceMs, worker) != Io::kDone) {
    DebugLog(kLog, __LINE__, "STBSendTCPMsgClient connect Error !! %s", targetIP.c_str());
    return -2;
  }
  uint32_t length = static_cast<uint32_t>(text.size());
  std::string frame(reinterpret_cast<const char*>(&length), sizeof length);
  frame += text;
  if (SendAll(connection.get(), frame.data(), frame.size(), MonotonicMs() + kSilenceMs, worker) !=
      Io::kDone) {
    DebugLog(kLog, __LINE__, "STBSendTCPMsgClient send Error !!");
    return -2;
  }
  // The receiver hangs up when it has the text: only then does the next one go out, so that they keep their
  // order.
  if (worker) WaitFor(connection.get(), POLLIN, MonotonicMs() + kHangUpMs, worker);
  return static_cast<int>(text.size());
}

int STBSendTCPMsgClient(const char* targetIP, const char* text) {
  if (!targetIP || !text) return -1;
  return SendRoomCommand(targetIP, text);
}

}  // namespace ktv
