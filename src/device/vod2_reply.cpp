#include "device/vod2_reply.h"

#include <algorithm>
#include <cstring>

namespace ktv {

bool ReadVod2Datagram(const void* bytes, size_t size, KRVod2Datagram* datagram) {
  constexpr size_t kHead = offsetof(KRVod2Datagram, payload);
  if (size < kHead) return false;
  *datagram = {};
  std::memcpy(datagram, bytes, std::min(size, sizeof *datagram));
  return datagram->type != kVod2Data || datagram->length <= std::min(size, sizeof *datagram) - kHead;
}

void Vod2Window::Clear() {
  count_ = 0;
  std::fill_n(have_, kVod2Blocks, false);
}

bool Vod2Window::Add(const KRVod2Datagram& datagram) {
  const uint32_t i = datagram.block;
  if (i >= kVod2Blocks || have_[i] || datagram.length > kVod2BlockSize) return false;
  have_[i] = true;
  blocks_[i].assign(reinterpret_cast<const char*>(datagram.payload), datagram.length);
  return ++count_ == static_cast<int64_t>(datagram.blocks);
}

std::string Vod2Window::Data() const {
  std::string data;
  for (int i = 0; i < kVod2Blocks; ++i) {
    if (have_[i]) data += blocks_[i];
  }
  return data;
}

}  // namespace ktv
