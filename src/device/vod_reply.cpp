#include "device/vod_reply.h"

#include "device/clock.h"
#include "device/patience.h"

namespace ktv {

std::string VodRequest(VodType type, std::string_view payload) {
  const KRVodMessage head{type, static_cast<uint32_t>(payload.size())};
  std::string message(reinterpret_cast<const char*>(&head), sizeof head);
  return message.append(payload);
}

std::string VodRequest(VodType type, uint32_t value) {
  return VodRequest(type, std::string_view(reinterpret_cast<const char*>(&value), sizeof value));
}

std::optional<uint32_t> ReadVodLength(const ReadAll& read) {
  const int64_t deadline = MonotonicMs() + kAnswer.mostMs;  // each "wait" is more of an answer
  KRVodMessage head;
  do {
    if (!read(&head, sizeof head) || MonotonicMs() > deadline) return std::nullopt;
  } while (head.type == kVodWait);
  uint32_t length;
  if (head.type != kVodReady || !read(&length, sizeof length)) return std::nullopt;
  return length;
}

std::optional<uint32_t> ReadVodData(const ReadAll& read, void* buffer, uint32_t wanted) {
  KRVodMessage head;
  if (!read(&head, sizeof head) || head.type != kVodData || head.length > wanted) return std::nullopt;
  if (head.length > 0 && !read(buffer, head.length)) return std::nullopt;
  return uint32_t{head.length};
}

}  // namespace ktv
