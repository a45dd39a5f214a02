// The decoded sound of one stream, laid on the playing time: frame n is heard n / 48,000 s after the start.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace ktv {

class AudioTrack {
 public:
  bool Empty() const { return begin_ == End(); }
  int64_t Begin() const { return begin_; }
  int64_t End() const { return begin_ + int64_t(samples_.size() - first_) / 2; }

  // Stamps that are a little off continue the sound; a gap becomes silence, what overlaps is left out.
  void Append(int64_t at, const int16_t* frames, int64_t count);
  void Read(int64_t from, int count, float* out) const;  // silence where there is no sound
  void DropBefore(int64_t time);
  void Clear();

 private:
  std::vector<int16_t> samples_;  // interleaved stereo
  size_t first_ = 0;              // samples before this one are dropped
  int64_t begin_ = 0;
};

}  // namespace ktv
