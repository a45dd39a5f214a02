// Raises or lowers the pitch of a sound and keeps its tempo.
//
// The sound is cut into overlapping grains that are read faster or slower than they were recorded. Each grain
// starts where the sound resembles most what the grain before would have gone on with, so that waves join.
// Grains are read around the playing time, so the shifted sound is neither early nor late.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

namespace ktv {

class KeyShift {
 public:
  static constexpr int kMostSemitones = 7;
  static constexpr int kHop = 1024;    // frames from one grain's middle to the next
  static constexpr int kSearch = 600;  // frames a grain may move to either side; covers the period of 40 Hz
  static constexpr int kReach = kHop * 3 / 2 + kSearch + 8;  // frames that a grain reads to either side
  static constexpr int kAhead = kHop + kReach;               // sound needed after the playing time
  static constexpr int kBehind = kHop + kReach;              // and before it

  // Reads interleaved stereo frames anywhere between kBehind and kAhead of the playing time.
  using Source = std::function<void(int64_t from, int count, float* out)>;

  void Shift(int semitones, int64_t position, int count, const Source& source, float* out);
  void Reset() { segment_ = kNone; }

 private:
  static constexpr int64_t kNone = INT64_MIN;
  void LoadGrain(int64_t middle, double ratio, const Source& source);
  void MakeSegment(int64_t segment, double ratio, const Source& source);

  int64_t segment_ = kNone;    // number of the stretch of kHop frames in `ready_`
  std::vector<float> ready_;   // its frames
  std::vector<float> fading_;  // second half of the last grain, already faded out
  std::vector<float> window_,
      coarse_;        // sound around the grain's middle; the same in mono with a quarter of the rate
  double heard_ = 0;  // where the last grain was read at its middle, less that middle
};

}  // namespace ktv
