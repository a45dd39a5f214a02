#include "device/awb_reply.h"

#include <cstring>

namespace ktv {

bool ReadAwbAcceptance(const void* bytes, size_t size, uint32_t sequence, AwbAcceptance* acceptance) {
  if (size < sizeof *acceptance) return false;
  std::memcpy(acceptance, bytes, sizeof *acceptance);
  return acceptance->head.type == kAwbAccepted && acceptance->head.sequence == sequence;
}

bool AwbAnswer::Add(const void* bytes, size_t size) {
  AwbDataHead head;
  if (size < sizeof head) return false;
  std::memcpy(&head, bytes, sizeof head);
  if (head.head.type != kAwbData || head.head.sequence != sequence_) return false;
  if (head.length > size - sizeof head || data_.size() + head.length > kAwbBlocks * kAwbBlock) return false;
  data_.append(static_cast<const char*>(bytes) + sizeof head, head.length);
  return ++count_ == head.datagrams;
}

std::vector<std::string> AwbPartNames(std::string_view path) {
  const size_t dot = path.find('.');
  if (dot == path.npos || dot < 2) return {};
  const char parts = path[dot - 2], first = path[dot - 1];
  if (parts < '1' || parts > '9' || first < '1' || first > parts) return {};
  std::vector<std::string> names;
  for (char part = first; part <= parts; ++part) {
    names.emplace_back(path);
    names.back()[dot - 1] = part;
  }
  return names;
}

}  // namespace ktv
