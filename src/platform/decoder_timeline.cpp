/*
 * Adds an offset to packet stamps to get playing times and takes a new offset when a stamp lands
 * too far from where its stream last ended, while Stamps keeps the offsets in order, so that a
 * playing time can be turned back into a stamp.
 */
#include "platform/decoder_timeline.h"

#include <algorithm>
#include <cstdlib>

namespace ktv {

constexpr int64_t kJump = 48000;             // a second
constexpr int64_t kLateStream = 48000 * 10;  // a stream may join with stamps that far from the others'

int64_t Timeline::OffsetFor(int stream, int64_t stamp, int64_t duration) {
  if (ends_.empty()) offset_ = before_ = -stamp;
  int64_t expected = Next(stream);
  int64_t most = ends_.count(stream) ? kJump : kLateStream;
  int64_t byLatest = std::abs(stamp + offset_ - expected), byBefore = std::abs(stamp + before_ - expected);
  int64_t offset = offset_;
  // Streams jump one after the other, so the older offset stays usable. With offset -1000 and both
  // streams at 96000, stamp 0 on the first sets the offset to 96000; stamp 97000 on the second
  // still fits -1000 exactly.
  if (byBefore < byLatest && byBefore <= most) {
    offset = before_;
  } else if (byLatest > most) {
    before_ = offset_;
    offset = offset_ = expected - stamp;
  }
  Advance(stream, stamp + offset + duration);
  return offset;
}

int64_t Timeline::Next(int stream) const {
  auto end = ends_.find(stream);
  return end == ends_.end() ? latest_ : end->second;
}

void Timeline::Advance(int stream, int64_t end) {
  ends_[stream] = end;
  latest_ = std::max(latest_, end);
}

void Stamps::Set(int64_t from, int64_t offset) {
  if (parts_.empty() || parts_.back().offset != offset) parts_.push_back({from, offset});
}

int64_t Stamps::At(int64_t time) const {
  int64_t offset = 0;
  for (const Part& part : parts_) {
    if (&part != &parts_.front() && part.from > time) break;
    offset = part.offset;
  }
  return time - offset;
}

void Stamps::DropBefore(int64_t time) {
  while (parts_.size() > 1 && parts_[1].from <= time) parts_.pop_front();
}

}  // namespace ktv
