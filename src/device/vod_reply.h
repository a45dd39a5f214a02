// Messages of the vod file servers: one byte of type, four of payload length, then the payload.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace ktv {

enum VodType : uint8_t {
  kVodOpen = 1,
  kVodReady = 2,
  kVodRead = 3,
  kVodSeek = 5,
  kVodWait = 6,
  kVodData = 10
};

#pragma pack(push, 1)
struct KRVodMessage {
  uint8_t type;
  uint32_t length;
};
#pragma pack(pop)
static_assert(sizeof(KRVodMessage) == 5);

std::string VodRequest(VodType type, std::string_view payload);
std::string VodRequest(VodType type, uint32_t value);

// All `size` bytes, or false.
using ReadAll = std::function<bool(void* buffer, uint32_t size)>;

// The file's length, once the server has it ready.
std::optional<uint32_t> ReadVodLength(const ReadAll& read);
// The bytes that came of the `wanted` ones; 0: the server has no more. Nothing when the reply is wrong.
std::optional<uint32_t> ReadVodData(const ReadAll& read, void* buffer, uint32_t wanted);

}  // namespace ktv
