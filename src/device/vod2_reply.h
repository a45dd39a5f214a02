// Datagrams of the VOD2 file servers, and the window of data blocks that they fill.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace ktv {

constexpr int kVod2Blocks = 8;
constexpr int kVod2BlockSize = 1400;

enum Vod2Type : uint16_t {
  kVod2Open = 1,
  kVod2Read = 2,
  kVod2Command = 3,  // and the two after it
  kVod2Close = 6,
  kVod2Accepted = 0x101,
  kVod2Refused = 0x102,
  kVod2Moved = 0x103,
  kVod2End = 0x104,
  kVod2Data = 0x202,
  kVod2Confirmed = 0x203,
};

#pragma pack(push, 1)
struct KRVod2Datagram {
  uint16_t type;
  uint32_t sequence;
  uint32_t tag;
  uint32_t session;
  uint32_t length;  // of the payload, or a count
  uint32_t blocks;  // in the window
  uint32_t block;   // this one's place in it
  uint8_t unused[14];
  uint8_t payload[kVod2BlockSize];
};
struct Vod2Server {  // payload of kVod2Accepted and kVod2Moved
  uint32_t address;  // network byte order
  uint16_t port;     // little-endian
  uint8_t mediaType;
  uint32_t value;  // only with a media type
};
#pragma pack(pop)
static_assert(sizeof(KRVod2Datagram) == 1440 && sizeof(Vod2Server) == 11);

// A received datagram, what it lacks filled with zeros. False when it is too short or its data do not fit.
bool ReadVod2Datagram(const void* bytes, size_t size, KRVod2Datagram* datagram);

// Collects the answer to one read request.
class Vod2Window {
 public:
  void Clear();
  bool Add(const KRVod2Datagram& datagram);  // true when this block completed the window
  std::string Data() const;                  // in block order

 private:
  int count_ = 0;
  bool have_[kVod2Blocks] = {};
  std::string blocks_[kVod2Blocks];
};

}  // namespace ktv
