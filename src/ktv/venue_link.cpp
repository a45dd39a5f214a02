#include "ktv/venue_link.h"

#include <poll.h>
#include <strings.h>
#include <sys/socket.h>

#include <algorithm>
#include <cctype>
#include <cstdlib>

#include "device/clock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/connection.h"
#include "ktv/engine.h"
#include "ktv/playback.h"
#include "ktv/servers.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr size_t kMostHeader = 64 * 1024;  // a message whose header goes on and on counts as broken
constexpr int kByteWaitMs = 30000, kPieceWaitMs = 50000;
constexpr int kPollMs = 6000, kPollsToLive = 50;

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

// --- What the venue's server asks for ---

void Emergency(std::string_view request) {
  if (gKtv.mEmergency) return;
  EmergencyVideo video;
  KRKtvGetValueFromResponse(request, video.video, "video");
  KRKtvGetValueFromResponse(request, video.videoFormat, "videoformat");
  KRKtvGetValueFromResponse(request, video.audioFormat, "audioformat");
  KRKtvSetEmergencyVideo(std::move(video));
  gKtv.mEmergency = 1;
  gKtv.mEmergencyPending = 1;
  info.Mute = 0;
  PovVideoShowMute(0);
  KRKtvNext();
  KRKtvRunCommandCallback("FireAlarm", "TRUE");
}

void ClearEmergency(std::string_view) { gKtv.mEmergency = 0; }

void Caption(std::string_view request, const char* command) {
  std::string text;
  KRKtvGetValueFromResponse(request, text, "Param");
  if (!gKtv.mCaptionShown.exchange(1)) gKtv.mCaptionPending = 1;
  KRKtvSetCaptionText(text);
  KRKtvRunCommandCallback(command, text.c_str());
}

struct ServerRequest {
  const char* method;
  void (*act)(std::string_view request);
  const char* command;  // for the command callback, with the value of "Param"
};
constexpr ServerRequest kRequests[] = {
    {"EMERGENCY", Emergency, nullptr},
    {"CLEAREMERGENCY", ClearEmergency, nullptr},
    {"CAPTION", [](std::string_view request) { Caption(request, "caption"); }, nullptr},
    {"NewCAPTION", [](std::string_view request) { Caption(request, "newcaption"); }, nullptr},
    {"VIDEO", [](std::string_view) { KRKtvRunCommandCallback("video", ""); }, nullptr},
    {"ClearRoomInfo", nullptr, "ClearRoomInfo"},
    {"ChangeRoomInfo", nullptr, "ChangeRoomInfo"},
    {"CLEANROOM", nullptr, "CLEANROOM"},
    {"PAYSUCCESS", nullptr, "PAYSUCCESS"},
};

// --- The link ---

enum LinkResult { kLinked = 0, kNoConnection = 1, kBroken = 2, kRefused = 3 };

class Link {
 public:
  explicit Link(Worker& worker) : worker_(worker) {}

  void Run() {
    while (!worker_.Stopping()) {
      std::string address = sMainServerIP.Get();
      if (!address.empty()) KRKtvSetServerAddress(address);
      LinkResult result = Open();
      if (worker_.Stopping()) break;
      gKtv.mOpenStatus = result;
      EngineCommandHandled();
      if (result == kLinked) {
        Serve();
        if (!worker_.Stopping()) gKtv.mOpenStatus = kBroken;
      }
      DebugLog(kLog, __LINE__, "Connection break");
      connection_.Close();
      // A server that is down or going down must not be hammered; one that refused is asked again at once.
      if (result == kNoConnection || result == kBroken) worker_.Wait(1000);
    }
    connection_.Close();
    EngineCommandHandled();  // whoever waits for the first attempt
  }

 private:
  LinkResult Open() {
    Io io = Connect(connection_, KRKtvServerAddress(), gKtv.mServerPort, MonotonicMs() + kPieceWaitMs, &worker_);
    if (io != Io::kDone) {
      DebugLog(kLog, __LINE__, io == Io::kTimeOut ? "connect overtime in KRKtvOpen()" : "connect error in KRKtvOpen()");
      return kNoConnection;
    }
    DebugLog(kLog, __LINE__, "connect ok in KRKtvOpen()");
    std::string reply;
    if (!Send(0) || !Receive(reply)) {
      DebugLog(kLog, __LINE__, "recv SETUP * KTV/1.0 response error");
      return kBroken;
    }
    bool good = reply.find("200 OK") != std::string::npos;
    DebugLog(kLog, __LINE__, good ? "SETUP response OK" : "SETUP response not OK error");
    return good ? kLinked : kRefused;
  }

  // Until the connection breaks or the link is to stop.
  void Serve() {
    std::string message;
    for (int polls = 1;; ++polls) {
      Io io = WaitFor(connection_.get(), POLLIN, MonotonicMs() + kPollMs, &worker_);
      if (io == Io::kDone) {
        if (!Receive(message) || (KRKtvIsSeverRequest(message) && !Answer(message))) return;
      } else if (io != Io::kTimeOut) {
        return;
      }
      if (polls < kPollsToLive) continue;
      if (!StayAlive()) return;
      polls = 0;
    }
  }

  bool StayAlive() {
    DebugLog(kLog, __LINE__, "LIVE");
    if (!Send(2)) return false;
    std::string message;
    for (;;) {
      if (!Receive(message)) return false;
      if (!KRKtvIsSeverRequest(message)) break;
      if (!Answer(message)) return false;
    }
    if (message.find("200 OK") == std::string::npos) DebugLog(kLog, __LINE__, "LIVE response not OK error");
    return true;
  }

  bool Send(int kind) {
    std::string request;
    KRKtvCreateRequest(request, kind, &counter_);
    return SendText(request);
  }
  bool Answer(const std::string& request) {
    std::string reply;
    KRKtvHandleServerRequest(request, reply);
    return SendText(reply);
  }
  bool SendText(const std::string& text) {
    int64_t deadline = MonotonicMs() + kPieceWaitMs;
    return SendAll(connection_.get(), text.data(), text.size(), deadline, &worker_) == Io::kDone;
  }
  bool Receive(std::string& message) {
    Io io = ReceiveMessage(message, connection_.get(), kByteWaitMs, &worker_);
    LogReceiveFailure(io, "KRKtvRecvResponse");
    return io == Io::kDone;
  }

  Worker& worker_;
  Descriptor connection_;
  int counter_ = 100;
};

Worker gLink;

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

int KRKtvRecvResponse(std::string& text, int socket) {
  Io io = ReceiveMessage(text, socket, kByteWaitMs, nullptr);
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

int KRKtvHandleServerRequest(std::string_view request, std::string& reply) {
  std::string method, value;
  bool named = KRKtvGetMethodFromRequest(request, method);
  if (named) {
    auto row = std::find_if(std::begin(kRequests), std::end(kRequests),
                            [&](const ServerRequest& known) { return Same(known.method, method); });
    if (row != std::end(kRequests) && row->act) {
      row->act(request);
    } else {
      KRKtvGetValueFromResponse(request, value, "param");
      KRKtvRunCommandCallback(row != std::end(kRequests) ? row->command : method.c_str(), value.c_str());
    }
  }
  KRKtvGetValueFromResponse(request, value, "CSeq");
  KRKtvCreateResponseHeader(reply, !named, atoi(value.c_str()));
  reply += "\r\n";
  return 1;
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

void KRKtvThread() {
  gLink.Start("venue link", [](Worker& self) { Link(self).Run(); });
}

void StopVenueLink() { gLink.Stop(); }

}  // namespace ktv
