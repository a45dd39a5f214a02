// How loud the room sings, from whoever hears it to the scorer.
#pragma once

#include <cstdint>
#include <span>

namespace ktv {

enum SingingSource : int { kMicrophones = 0, kFirstPhone = 1, kSingingSources = 4 };

void HearSinging(int source, std::span<const int16_t> samples);
// Since the last call: the root mean square of the loudest source, 0 to 1. -1: nobody has listened.
double TakeSingingLevel();

}  // namespace ktv
