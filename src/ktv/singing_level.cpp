/*
 * Measures the singing since the last look: HearSinging() sums squares for each source, and
 * TakeSingingLevel() returns the loudest source's root mean square and starts afresh.
 */
#include "ktv/singing_level.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>

namespace ktv {

namespace {

struct Heard {
  double squares = 0;
  size_t count = 0;
};
std::mutex gLock;
std::array<Heard, kSingingSources> gHeard;

}  // namespace

void HearSinging(int source, std::span<const int16_t> samples) {
  double squares = 0;
  for (int16_t sample : samples) squares += double(sample) * sample;
  std::lock_guard held(gLock);
  gHeard[size_t(source)].squares += squares;
  gHeard[size_t(source)].count += samples.size();
}

double TakeSingingLevel() {
  std::lock_guard held(gLock);
  double loudest = -1;
  for (Heard& heard : gHeard) {
    // Samples of 16384 throughout give 0.5; -1 is left when no source brought samples.
    if (heard.count) loudest = std::max(loudest, std::sqrt(heard.squares / double(heard.count)) / 32768);
    heard = {};
  }
  return loudest;
}

}  // namespace ktv
