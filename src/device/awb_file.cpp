#include "device/awb_file.h"

#include <arpa/inet.h>

#include <algorithm>
#include <cstring>
#include <limits>
#include <string>
#include <vector>

#include "device/awb_reply.h"
#include "device/clock.h"
#include "device/krstring.h"
#include "device/socket.h"
#include "device/url.h"

namespace ktv {
namespace {

constexpr int kTries = 4;
constexpr int kAnswerPatience = 2000;

struct KRAwbFileState : KRFileState {
  UrlPtr url;
  SocketPtr socket;
  uint32_t sequence = 0;
  uint32_t segmentIndex = 0;
  size_t readOffset = 0;
  std::string segment;  // what has come of it

  std::vector<std::string> partNames;
  size_t partIndex = 0;

  ~KRAwbFileState() override { Close(); }

  template <typename Request>
  bool Send(const Request& request) {
    return KRSocketWrite(socket.get(), &request, sizeof request) == sizeof request;
  }

  void Close() {
    if (socket) Send(AwbHead{++sequence, 0, kAwbClose});
    socket.reset();
  }
};

KRAwbFileState& StateOf(KRFile* file) { return static_cast<KRAwbFileState&>(*file->state); }

// Opens one part on a socket of its own. The part's length, or -1.
int32_t OpenPart(KRAwbFileState& state, const std::string& name) {
  state.Close();
  state.sequence = 0;
  state.segmentIndex = 0;
  state.readOffset = 0;
  state.segment.clear();
  if (sizeof(AwbOpenRequest) + name.size() + 1 > kAwbDatagram) return -1;
  SocketPtr socket(KRSocketOpen(state.url->host.c_str(), 0, state.url->port, kUdp));
  for (int tries = 0; socket && tries < kTries; ++tries) {
    const AwbOpenRequest head{{++state.sequence, 0, kAwbOpen}, kAwbSegment, kAwbBlock};
    std::string request(reinterpret_cast<const char*>(&head), sizeof head);
    request.append(name.c_str(), name.size() + 1);
    if (KRSocketWrite(socket.get(), request.data(), request.size()) < 0) return -1;
    char answer[kAwbDatagram];
    const int size = KRSocketRead(socket.get(), answer, sizeof answer);
    AwbAcceptance accepted;
    if (size <= 0 || !ReadAwbAcceptance(answer, size, state.sequence, &accepted)) continue;
    if (accepted.length > std::numeric_limits<int32_t>::max()) return -1;
    KRSocketSetServeraddr(socket.get(), accepted.address, ntohs(accepted.port));
    KRSetNoBlockSatus(socket.get());  // FetchBlocks does its own waiting
    state.socket = std::move(socket);
    return accepted.length;
  }
  return -1;
}

// Asks for the next blocks of the segment until some come. False when the server stays silent.
bool FetchBlocks(KRAwbFileState& state) {
  for (int tries = 0; tries < kTries; ++tries) {
    const uint32_t sequence = ++state.sequence;
    const uint32_t received = state.segment.size();
    if (!state.Send(AwbReadRequest{{sequence, 0, kAwbRead}, state.segmentIndex, received, kAwbBlocks}))
      return false;
    AwbAnswer answer(sequence);
    const int64_t deadline = MonotonicMs() + kAnswerPatience;
    for (int64_t left = kAnswerPatience; left > 0; left = deadline - MonotonicMs()) {
      if (WaitReadable(state.socket->fd, left) <= 0) break;
      char datagram[kAwbDatagram];
      const int size = KRSocketBlockRead(state.socket.get(), datagram, sizeof datagram);
      if (size <= 0 || !answer.Add(datagram, size)) continue;
      if (answer.Data().empty() || received + answer.Data().size() > kAwbSegment) break;
      state.segment += answer.Data();
      return true;
    }
  }
  return false;
}

}  // namespace

KRFile* KRAwbFileOpen(KRString* address) {
  if (!address) return nullptr;
  auto state = std::make_unique<KRAwbFileState>();
  state->url.reset(KRParseURL(address->mStr));
  if (!state->url) return nullptr;
  const int32_t length = OpenPart(*state, state->url->path);
  if (length < 0) return nullptr;
  state->partNames = AwbPartNames(state->url->path);
  return new KRFile(kAwbFile, address->mStr, length, std::move(state));
}

int KRAwbFileRead(KRFile* file, void* buffer, uint32_t size, uint32_t* got) {
  *got = 0;
  if (!file || !file->state) return 0;
  KRAwbFileState& state = StateOf(file);
  if (file->position >= file->length) {
    if (state.partIndex + 1 >= state.partNames.size()) return 1;
    const int32_t length = OpenPart(state, state.partNames[state.partIndex + 1]);
    if (length < 0) return 0;
    ++state.partIndex;
    file->length = length;
    file->position = 0;
    file->patience.StartAnew();
  }
  if (size == 0) return 0;
  size = std::min<uint32_t>(size, file->length - file->position);
  while (*got < size) {
    if (state.readOffset == state.segment.size()) {
      if (state.segment.size() == kAwbSegment) {
        ++state.segmentIndex;
        state.segment.clear();
        state.readOffset = 0;
      }
      if (file->patience.IsOver(file->position) || !FetchBlocks(state)) return 0;
    }
    const size_t piece = std::min<size_t>(size - *got, state.segment.size() - state.readOffset);
    std::memcpy(static_cast<char*>(buffer) + *got, state.segment.data() + state.readOffset, piece);
    state.readOffset += piece;
    *got += piece;
    file->position += piece;
  }
  return 1;
}

void KRAwbFileClose(KRFile* file) {
  if (file) file->state.reset();
}

}  // namespace ktv
