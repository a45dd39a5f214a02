#include "platform/keyshift.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ktv {
namespace {

constexpr int kStep = 4;  // the search compares every fourth frame

// Between frames a curve through four of them; a straight line would dull the sound.
float At(const float* frames, double place, int channel) {
  int i = int(std::floor(place));
  float t = float(place - i);
  const float* p = frames + size_t(i) * 2 + channel;
  float a = p[-2], b = p[0], c = p[2], d = p[4];
  return b + 0.5f * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
}

const std::vector<float>& FadeIn() {
  static const std::vector<float> curve = [] {
    std::vector<float> values(KeyShift::kHop);
    for (int i = 0; i < KeyShift::kHop; ++i)
      values[i] = float(0.5 - 0.5 * std::cos(M_PI * i / KeyShift::kHop));
    return values;
  }();
  return curve;
}

int64_t FloorDivide(int64_t a, int64_t b) { return a / b - (a % b < 0); }

}  // namespace

// Chooses the place of the grain around `middle` and leaves the sound around it in window_.
void KeyShift::LoadGrain(int64_t middle, double ratio, const Source& source) {
  constexpr int kSize = 2 * kReach;
  constexpr int kCompared = kHop / 2;  // frames to either side
  window_.resize(kSize * 2);
  source(middle - kReach, kSize, window_.data());
  coarse_.resize(kSize / kStep);
  for (int i = 0; i < kSize / kStep; ++i) {
    float sum = 0;
    for (int j = 0; j < kStep * 2; ++j) sum += window_[size_t(i) * kStep * 2 + j];
    coarse_[i] = sum;
  }

  double goesOn = heard_ + kHop * (ratio - 1);  // where the last grain would go on
  int whole = int(std::floor(goesOn));
  auto differences = [&](int shift) {
    const float* a = &coarse_[(kReach + shift - kCompared) / kStep];
    const float* b = &coarse_[(kReach + whole - kCompared) / kStep];
    float sum = 0;
    for (int i = 0; i < 2 * kCompared / kStep; ++i) sum += std::abs(a[i] - b[i]);
    return sum;
  };
  int best = 0;
  float least = std::numeric_limits<float>::max();
  for (int shift = -kSearch; shift <= kSearch; shift += kStep) {
    float sum = differences(shift);
    if (sum < least) least = sum, best = shift;
  }
  // The same at full rate, around the best.
  const float* wanted = &window_[size_t(kReach + whole) * 2];
  least = std::numeric_limits<float>::max();
  int fine = best;
  for (int shift = std::max(best - kStep, -kSearch); shift <= std::min(best + kStep, kSearch); ++shift) {
    const float* here = &window_[size_t(kReach + shift) * 2];
    float sum = 0;
    for (int i = -kCompared; i < kCompared; ++i)
      sum += std::abs(here[i * 2] + here[i * 2 + 1] - wanted[i * 2] - wanted[i * 2 + 1]);
    if (sum < least) least = sum, fine = shift;
  }
  heard_ = fine + (goesOn - whole);
}

void KeyShift::MakeSegment(int64_t segment, double ratio, const Source& source) {
  const std::vector<float>& fade = FadeIn();
  auto grain = [&](int offset, int channel) {
    return At(window_.data(), kReach + heard_ + offset * ratio, channel);
  };
  if (segment != segment_ + 1 ||
      segment_ == kNone) {  // nothing to go on from: begin with a grain in its place
    heard_ = -kHop * (ratio - 1);
    fading_.assign(size_t(kHop) * 2, 0);
    LoadGrain(segment * kHop, ratio, source);
    heard_ = 0;
    for (int i = 0; i < kHop * 2; ++i) fading_[i] = grain(i / 2, i % 2) * (1 - fade[i / 2]);
  }
  LoadGrain((segment + 1) * kHop, ratio, source);
  ready_.resize(size_t(kHop) * 2);
  for (int i = 0; i < kHop * 2; ++i) ready_[i] = fading_[i] + grain(i / 2 - kHop, i % 2) * fade[i / 2];
  for (int i = 0; i < kHop * 2; ++i) fading_[i] = grain(i / 2, i % 2) * (1 - fade[i / 2]);
  segment_ = segment;
}

void KeyShift::Shift(int semitones, int64_t position, int count, const Source& source, float* out) {
  double ratio = std::pow(2.0, std::clamp(semitones, -kMostSemitones, kMostSemitones) / 12.0);
  while (count > 0) {
    int64_t segment = FloorDivide(position, kHop);
    if (segment != segment_) MakeSegment(segment, ratio, source);
    int offset = int(position - segment * kHop);
    int part = std::min(count, kHop - offset);
    std::copy_n(&ready_[size_t(offset) * 2], size_t(part) * 2, out);
    out += size_t(part) * 2;
    position += part;
    count -= part;
  }
}

}  // namespace ktv
