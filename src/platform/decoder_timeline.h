// Streams stamp their packets as they like: the numbers jump when a song loops, after a cut and in fast play.
// The timeline lays all packets on one playing time without jumps, in frames of 1/48,000 s.
#pragma once

#include <cstdint>
#include <deque>
#include <map>

namespace ktv {

class Timeline {
 public:
  // The distance from the stamp of a stream's next packet to its playing time.
  int64_t OffsetFor(int stream, int64_t stamp, int64_t duration);
  // Playing time at which a packet without a stamp follows.
  int64_t Next(int stream) const;
  void Advance(int stream, int64_t end);

 private:
  int64_t offset_ = 0, before_ = 0;  // the latest, and the one before it for streams that jump a little later
  int64_t latest_ = 0;
  std::map<int, int64_t> ends_;
};

// The way back: the stamp that belongs to a playing time.
class Stamps {
 public:
  void Set(int64_t from, int64_t offset);
  int64_t At(int64_t time) const;
  void DropBefore(int64_t time);
  void Clear() { parts_.clear(); }

 private:
  struct Part {
    int64_t from, offset;
  };
  std::deque<Part> parts_;
};

}  // namespace ktv
