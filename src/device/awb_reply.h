// Datagrams of the awb file servers, and the names of a file's parts.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace ktv {

constexpr int kAwbSegment = 113344;  // 56 blocks
constexpr int kAwbBlock = 2024;
constexpr int kAwbBlocks = 8;  // of one request
constexpr int kAwbDatagram = 2048;

enum AwbType : uint16_t {
  kAwbOpen = 1300,
  kAwbRead = 1400,
  kAwbClose = 1600,
  kAwbAccepted = 3300,
  kAwbData = 3400,
};

#pragma pack(push, 1)
struct AwbHead {
  uint32_t sequence;
  uint32_t unused;
  uint16_t type;
};
struct AwbOpenRequest {  // then the path with its 0
  AwbHead head;
  uint32_t segmentSize;
  uint16_t blockSize;
};
struct AwbAcceptance {
  AwbHead head;
  uint16_t port;  // network byte order, like the address
  uint32_t address;
  uint32_t length;
};
struct AwbReadRequest {
  AwbHead head;
  uint32_t segment;
  uint32_t received;
  uint16_t blocks;
};
struct AwbDataHead {
  AwbHead head;
  uint32_t unused1;
  uint32_t unused2;
  uint16_t datagrams;  // in this answer
  uint16_t unused3;
  uint16_t length;  // of the payload behind this head
};
#pragma pack(pop)
static_assert(sizeof(AwbHead) == 10 && sizeof(AwbOpenRequest) == 16 && sizeof(AwbAcceptance) == 20);
static_assert(sizeof(AwbReadRequest) == 20 && sizeof(AwbDataHead) == 24);

bool ReadAwbAcceptance(const void* bytes, size_t size, uint32_t sequence, AwbAcceptance* acceptance);

// Gathers the datagrams that answer one read request, in the order in which they come.
class AwbAnswer {
 public:
  explicit AwbAnswer(uint32_t sequence) : sequence_(sequence) {}
  bool Add(const void* bytes, size_t size);  // true when the answer is complete
  const std::string& Data() const { return data_; }

 private:
  uint32_t sequence_;
  int count_ = 0;
  std::string data_;
};

// "/v/clip31.awb" is the first of three parts: 31, 32, 33. A file in one part gives none.
std::vector<std::string> AwbPartNames(std::string_view path);

}  // namespace ktv
