#include "device/vod2_file.h"

#include <poll.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <random>

#include "device/krstring.h"
#include "device/socket.h"
#include "device/url.h"
#include "device/vod2_reply.h"
#include "device/worker.h"

namespace ktv {
namespace {

constexpr int kTries = 4;
constexpr auto kAnswerPatience = std::chrono::seconds(2);
constexpr uint32_t kMostBytes = kVod2Blocks * kVod2BlockSize;  // of one request

std::mutex gVideoCmdLock;
struct {
  int command, value;
} gVideoCmd;
bool gVideoCmdExist = false;

struct KRVod2FileState : KRFileState {
  enum class News { kNone, kWindow, kMoved, kEnd, kConfirmed };

  SocketPtr socket;
  uint32_t tag = 0;
  uint32_t session = 0;
  uint32_t value = 0;
  int32_t mediaType = 0;

  std::mutex lock;  // for all below, and the socket's destination
  std::condition_variable told;
  News news = News::kNone;  // from the read thread, for the request that runs
  uint32_t sequence = 0;
  int32_t playMode = 1;
  uint32_t windowNumber = 0;
  std::atomic<bool> end = false;  // set once, for good
  Vod2Window window;

  std::string rest;  // received and not yet read
  size_t taken = 0;

  Worker thread;  // the last member, so that it ends before the others go

  bool Send(uint16_t type, uint32_t length, std::string_view payload) {
    KRVod2Datagram datagram{};
    datagram.type = type;
    datagram.sequence = sequence;
    datagram.tag = tag;
    datagram.session = session;
    datagram.length = length;
    std::memcpy(datagram.payload, payload.data(), payload.size());
    return KRSocketWrite(socket.get(), &datagram, sizeof datagram) == sizeof datagram;
  }

  // Sends a request and waits for what the server makes of it.
  News Ask(uint16_t type, uint32_t length, std::string_view payload) {
    std::unique_lock guard(lock);
    ++sequence;
    window.Clear();
    news = News::kNone;
    if (!Send(type, length, payload)) return News::kNone;
    told.wait_for(guard, kAnswerPatience, [&] { return news != News::kNone; });
    return news;
  }

  void Take(const KRVod2Datagram& datagram) {
    std::lock_guard guard(lock);
    if (datagram.sequence != sequence || datagram.tag != tag || datagram.session != session) return;
    switch (datagram.type) {
      case kVod2Confirmed:
        news = News::kConfirmed;
        break;
      case kVod2Moved:
        MoveTo(datagram);
        news = News::kMoved;
        break;
      case kVod2End:
        end = true;
        news = News::kEnd;
        break;
      case kVod2Data:
        if (!window.Add(datagram)) return;
        news = News::kWindow;
        break;
      default:
        return;
    }
    told.notify_one();
  }

  void MoveTo(const KRVod2Datagram& datagram) {
    Vod2Server server;
    std::memcpy(&server, datagram.payload, sizeof server);
    KRSocketSetServeraddr(socket.get(), server.address, server.port);
  }
};

KRVod2FileState& StateOf(const KRFile* file) { return static_cast<KRVod2FileState&>(*file->state); }

std::string Words(std::initializer_list<uint32_t> words) {
  return {reinterpret_cast<const char*>(words.begin()), words.size() * sizeof(uint32_t)};
}

void Vod2FileReadThread(Worker& self, KRVod2FileState& state) {
  pollfd entries[] = {{state.socket->fd, POLLIN, 0}, {self.Descriptor(), POLLIN, 0}};
  while (!self.Stopping()) {
    if (poll(entries, 2, -1) <= 0 || !entries[0].revents) continue;
    KRVod2Datagram datagram;
    char bytes[sizeof datagram];
    const int size = KRSocketBlockRead(state.socket.get(), bytes, sizeof bytes);
    if (size > 0 && ReadVod2Datagram(bytes, size, &datagram)) state.Take(datagram);
  }
}

// Asks up to four times for the file and takes the session that the server gives.
bool OpenSession(KRVod2FileState& state, const std::string& path) {
  state.tag = std::random_device()();
  state.sequence = 1;
  for (int tries = 0; tries < kTries; ++tries) {
    ++state.sequence;
    if (!state.Send(kVod2Open, path.size(), path)) return false;
    KRVod2Datagram answer;
    char bytes[sizeof answer];
    const int size = KRSocketRead(state.socket.get(), bytes, sizeof bytes);
    if (size <= 0 || !ReadVod2Datagram(bytes, size, &answer)) continue;
    if (answer.sequence != state.sequence || answer.tag != state.tag) continue;
    if (answer.type == kVod2Refused) return false;
    if (answer.type != kVod2Accepted) continue;
    Vod2Server server;
    std::memcpy(&server, answer.payload, sizeof server);
    state.session = answer.session;
    state.mediaType = server.mediaType;
    state.value = server.mediaType ? server.value : 0;
    state.MoveTo(answer);
    return true;
  }
  return false;
}

// Fetches the next window. False when the server stays silent.
bool FetchWindow(KRVod2FileState& state, uint32_t wanted) {
  using News = KRVod2FileState::News;
  ++state.windowNumber;
  const std::string request = Words({std::min(wanted, kMostBytes), state.windowNumber});
  for (int tries = 0; tries < kTries; ++tries) {
    News news = state.Ask(kVod2Read, kVod2Blocks, request);
    if (news == News::kEnd) return true;
    if (news != News::kWindow) continue;  // silence, or another server has the file now
    std::lock_guard guard(state.lock);
    state.rest = state.window.Data();
    state.taken = 0;
    return !state.rest.empty();
  }
  return false;
}

}  // namespace

KRFile* KRVod2FileOpen(KRString* address) {
  if (!address) return nullptr;
  UrlPtr url(KRParseURL(address->mStr));
  if (!url || url->path.size() > kVod2BlockSize) return nullptr;
  auto state = std::make_unique<KRVod2FileState>();
  state->socket.reset(KRSocketOpen(url->host.c_str(), 0, url->port, kUdp));
  if (!state->socket || !OpenSession(*state, url->path)) return nullptr;
  KRSetNoBlockSatus(
      state->socket.get());  // from here on the thread waits for datagrams and for its end alike
  KRVod2FileState& kept = *state;
  if (!kept.thread.Start("vod2", [&kept](Worker& self) { Vod2FileReadThread(self, kept); })) return nullptr;
  std::lock_guard guard(gVideoCmdLock);
  gVideoCmdExist = false;
  return new KRFile(kVod2File, address->mStr, 0, std::move(state));
}

int KRVod2FileRead(KRFile* file, void* buffer, uint32_t size, uint32_t* got) {
  *got = 0;
  if (!file || !file->state || size == 0) return 0;
  KRVod2FileState& state = StateOf(file);
  while (*got < size) {
    if (state.taken == state.rest.size()) {
      if (state.end) break;
      if (file->patience.IsOver(file->position) || !FetchWindow(state, size - *got)) return 0;
    }
    const size_t piece = std::min<size_t>(size - *got, state.rest.size() - state.taken);
    std::memcpy(static_cast<char*>(buffer) + *got, state.rest.data() + state.taken, piece);
    state.taken += piece;
    *got += piece;
    file->position += piece;
  }
  return 1;
}

void KRVod2FileClose(KRFile* file) {
  if (!file || !file->state) return;
  KRVod2FileState& state = StateOf(file);
  state.thread.Stop();
  state.Send(kVod2Close, 0, "");
  file->state.reset();
}

int Vod2MediaType(const KRFile* file) { return StateOf(file).mediaType; }
int Vod2PlayMode(const KRFile* file) { return StateOf(file).playMode; }

void KRFileSetCommand(int command, int value) {
  std::lock_guard guard(gVideoCmdLock);
  if (gVideoCmdExist) return;
  gVideoCmd = {command, value};
  gVideoCmdExist = true;
}

int KRFileSendCommand(KRFile* file) {
  std::lock_guard guard(gVideoCmdLock);
  if (!file || !gVideoCmdExist || file->kind != kVod2File) return 0;
  KRVod2FileState& state = StateOf(file);
  const auto [command, value] = gVideoCmd;
  if (command < 1 || command > 3) return 0;
  if (command != 1 || value != state.playMode) {
    const uint16_t type = kVod2Command + command - 1;
    if (state.Ask(type, sizeof value, Words({static_cast<uint32_t>(value)})) !=
        KRVod2FileState::News::kConfirmed) {
      return 0;  // it stays pending
    }
    if (command == 1) state.playMode = value;
  }
  gVideoCmdExist = false;
  return 1;
}

}  // namespace ktv
