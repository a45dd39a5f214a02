/*
 * Holds the room's connection to the venue's server on a thread of its own and opens it again when
 * it breaks. After the setup exchange it waits for the server's requests, acts on them or passes
 * them to the command callback, and answers over the same connection. After a number of polls it
 * sends a sign of life and expects a response. Stopping the worker ends the waits, and whoever
 * waits for the first attempt is released even then.
 */
#include "ktv/net/venue_link.h"

#include <poll.h>

#include <algorithm>
#include <cstdlib>

#include "device/clock.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/engine.h"
#include "ktv/net/connection.h"
#include "ktv/net/servers.h"
#include "ktv/player/playback.h"
#include "ktv/room_slots.h"

namespace ktv {
namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr int kPieceWaitMs = 50000;
// Without traffic a sign of life goes out after 50 waits of 6 s, about 300 s. A message that
// arrives also counts as a poll, so on a busy link it comes sooner.
constexpr int kPollMs = 6000, kPollsToLive = 50;
constexpr int kLeastMs = 1000;  // of a link: after a shorter one, or none, the server is left alone as long

// --- What the venue's server asks for ---

void Emergency(std::string_view request) {
  // A repeated alarm changes nothing, not even the video, until CLEAREMERGENCY has reset the flag.
  if (gKtv.mEmergency) return;
  EmergencyVideo video;
  KRKtvGetValueFromResponse(request, video.video, "video");
  KRKtvGetValueFromResponse(request, video.videoFormat, "videoformat");
  KRKtvGetValueFromResponse(request, video.audioFormat, "audioformat");
  // The video and both flags must stand before KRKtvNext, for the song change reads them to decide
  // what it plays.
  KRKtvSetEmergencyVideo(std::move(video));
  gKtv.mEmergency = 1;
  gKtv.mEmergencyPending = 1;
  Unmute();
  KRKtvNext();
  gRoomSlots.alarmIsRaised();
}

void ClearEmergency(std::string_view) { gKtv.mEmergency = 0; }

void Caption(std::string_view request, std::string_view command) {
  std::string text;
  KRKtvGetValueFromResponse(request, text, "Param");
  // Only the first caption after one was taken off is marked as pending; later ones just replace
  // the text.
  if (!gKtv.mCaptionShown.exchange(1)) gKtv.mCaptionPending = 1;
  KRKtvSetCaptionText(text);
  KRKtvRunCommandCallback(command, text);
}

// A row has either a handler or the name under which the command callback is told.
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
      VenueLinkTried(result);
      // Taken after the attempt, so a failed one counts as a link of no length and is followed by
      // the full pause. A link that breaks after 300 ms also waits 1000 ms; one that lasted longer
      // is opened again at once.
      const int64_t linkedAt = MonotonicMs();
      if (result == kLinked) {
        gRoomSlots.venueIsLinked();
        Serve();
        if (!worker_.Stopping()) gKtv.mOpenStatus = kBroken;
      }
      DebugLog(kLog, __LINE__, "Connection break");
      connection_.Close();
      // A server that is down, refuses or hangs up at once must not be hammered.
      if (MonotonicMs() - linkedAt < kLeastMs) worker_.Wait(kLeastMs);
    }
    connection_.Close();
    // Reached on stopping too, so that nobody is left waiting when no attempt was finished.
    EngineCommandHandled();  // whoever waits for the first attempt
  }

 private:
  LinkResult Open() {
    Io io =
        Connect(connection_, KRKtvServerAddress(), gKtv.mServerPort, MonotonicMs() + kPieceWaitMs, &worker_);
    if (io != Io::kDone) {
      DebugLog(kLog, __LINE__,
               io == Io::kTimeOut ? "connect overtime in KRKtvOpen()" : "connect error in KRKtvOpen()");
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
        // A message that is no request is dropped here. A request that can't be answered ends the
        // link.
        if (!Receive(message) || (KRKtvIsSeverRequest(message) && !Answer(message))) return;
      } else if (io != Io::kTimeOut) {
        return;
      }
      if (polls < kPollsToLive) continue;
      if (!StayAlive()) return;
      // The loop's increment makes this 1 again, so the next sign of life also takes 50 polls.
      polls = 0;
    }
  }

  bool StayAlive() {
    DebugLog(kLog, __LINE__, "LIVE");
    if (!Send(2)) return false;
    std::string message;
    // The server's own requests may arrive ahead of the response. They are answered in passing,
    // and the wait goes on until something that is no request comes.
    for (;;) {
      if (!Receive(message)) return false;
      if (!KRKtvIsSeverRequest(message)) break;
      if (!Answer(message)) return false;
    }
    // A response without "200 OK" is logged but keeps the link; what breaks it is a failure to
    // send or receive.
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
  bool Receive(std::string& message) { return KRKtvRecvResponse(message, connection_.get(), &worker_); }

  Worker& worker_;
  Descriptor connection_;
  // Belongs to the Link object, not to the connection, so the count runs on when the link is
  // opened again.
  int counter_ = 100;
};

Worker gLink;

}  // namespace

int KRKtvHandleServerRequest(std::string_view request, std::string& reply) {
  std::string method, value;
  bool named = KRKtvGetMethodFromRequest(request, method);
  if (named) {
    auto row = std::find_if(std::begin(kRequests), std::end(kRequests),
                            [&](const ServerRequest& known) { return SameWord(known.method, method); });
    if (row != std::end(kRequests) && row->act) {
      row->act(request);
    } else {
      // A method that is not in the table still reaches the command callback, under its own name.
      // One that could not be read reaches nobody, and the response header is told so.
      KRKtvGetValueFromResponse(request, value, "param");
      KRKtvRunCommandCallback(row != std::end(kRequests) ? row->command : method, value);
    }
  }
  // The response repeats the request's number, by which the server can match the two.
  KRKtvGetValueFromResponse(request, value, "CSeq");
  KRKtvCreateResponseHeader(reply, !named, atoi(value.c_str()));
  reply += "\r\n";
  return 1;
}

void KRKtvThread() {
  gLink.Start("venue link", [](Worker& self) { Link(self).Run(); });
}

void StopVenueLink() { gLink.Stop(); }

}  // namespace ktv
