/*
 * Keeps a moving window of stereo sound: Append adds at its end, Read copies a stretch with zeros
 * around it, and DropBefore advances its front.
 */
#include "platform/audio_track.h"

#include <algorithm>

namespace ktv {

constexpr int64_t kTolerance = 48000 / 50;  // 20 ms
constexpr int64_t kMostSilence = 48000 * 10;

void AudioTrack::Append(int64_t at, const int16_t* frames, int64_t count) {
  if (Empty()) begin_ = at;
  int64_t gap = at - End();
  // With the end at 48000, a block stamped 48500 follows directly, 49000 puts 1000 frames of
  // silence first, and 47000 skips the block's first 1000 frames.
  if (gap > kTolerance) samples_.resize(samples_.size() + std::min(gap, kMostSilence) * 2);
  if (gap < -kTolerance) {
    int64_t known = std::min(-gap, count);
    frames += known * 2;
    count -= known;
  }
  samples_.insert(samples_.end(), frames, frames + count * 2);
}

void AudioTrack::Read(int64_t from, int count, float* out) const {
  int64_t start = std::clamp(begin_ - from, int64_t(0), int64_t(count));
  int64_t end = std::clamp(End() - from, start, int64_t(count));
  std::fill(out, out + start * 2, 0.f);
  const int16_t* sound = samples_.data() + first_ + (from - begin_) * 2;
  for (int64_t i = start * 2; i < end * 2; ++i) out[i] = sound[i];
  std::fill(out + end * 2, out + size_t(count) * 2, 0.f);
}

void AudioTrack::DropBefore(int64_t time) {
  int64_t count = std::clamp(time - begin_, int64_t(0), End() - begin_);
  begin_ += count;
  first_ += count * 2;
  // Moving the rest costs time, so it waits until half the buffer and 24,000 frames are dropped.
  if (first_ < samples_.size() / 2 || first_ < 48000) return;
  samples_.erase(samples_.begin(), samples_.begin() + first_);
  first_ = 0;
}

void AudioTrack::Clear() {
  samples_.clear();
  first_ = 0;
  begin_ = 0;
}

}  // namespace ktv
