#include "device/vod_file.h"

#include <algorithm>
#include <limits>

#include "device/krstring.h"
#include "device/socket.h"
#include "device/url.h"
#include "device/vod_reply.h"

namespace ktv {
namespace {

constexpr uint32_t kMostBytes = 32768;  // of one request
constexpr size_t kLongestPath = 1019;

struct KRVodFileState : KRFileState {
  SocketPtr socket;

  bool Send(const std::string& message) {
    return KRSocketWriteUntilDone(socket.get(), message.data(), message.size()) >= 0;
  }
  ReadAll Reader() {
    return [this](void* buffer, uint32_t size) {
      return KRSocketReadUntilDone(socket.get(), buffer, size) >= 0;
    };
  }
};

KRVodFileState& StateOf(KRFile* file) { return static_cast<KRVodFileState&>(*file->state); }

}  // namespace

KRFile* KRVodFileOpen(KRString* address) {
  if (!address) return nullptr;
  UrlPtr url(KRParseURL(address->mStr));
  if (!url) return nullptr;
  // Behind this mark stands a path of the datagram servers, which listen on a port of their own.
  const std::string_view text = View(address);
  if (size_t mark = text.find("|||/"); mark != text.npos) {
    return KRFileOpen(("vod2://" + url->host + std::string(text.substr(mark + 3))).c_str());
  }
  if (url->path.size() > kLongestPath) return nullptr;
  auto state = std::make_unique<KRVodFileState>();
  state->socket.reset(KRSocketOpen(url->host.c_str(), 0, url->port, kTcp));
  if (!state->socket || !state->Send(VodRequest(kVodOpen, url->path))) return nullptr;
  std::optional<uint32_t> length = ReadVodLength(state->Reader());
  if (!length || *length > std::numeric_limits<int32_t>::max()) return nullptr;
  return new KRFile(kVodFile, address->mStr, *length, std::move(state));
}

int KRVodFileRead(KRFile* file, void* buffer, uint32_t size, uint32_t* got) {
  *got = 0;
  if (!file || !file->state) return 0;
  if (file->position >= file->length) return 1;
  if (size == 0) return 0;
  KRVodFileState& state = StateOf(file);
  for (uint32_t left = std::min<uint32_t>(size, file->length - file->position); left > 0;) {
    const uint32_t piece = std::min(left, kMostBytes);
    if (file->patience.IsOver(file->position) || !state.Send(VodRequest(kVodRead, piece))) return 0;
    auto count = ReadVodData(state.Reader(), static_cast<char*>(buffer) + *got, piece);
    if (!count) return 0;
    if (*count == 0) break;
    *got += *count;
    file->position += *count;
    left -= piece;  // a short reply is not made up for: callers go by the count
  }
  return 1;
}

int KRVodFileSeek(KRFile* file, int offset, int origin) {
  int target = file ? SeekTarget(file, offset, origin) : -1;
  if (target < 0) return -1;
  file->position = target;
  StateOf(file).Send(VodRequest(kVodSeek, static_cast<uint32_t>(target)));
  return target;
}

void KRVodFileClose(KRFile* file) {
  if (file) file->state.reset();
}

}  // namespace ktv
