/*
 * Defines three shared variables, an atomic 64-bit integer and two SharedInts, starting at zero.
 */
#include "ui/refresh.h"

namespace ktv {

std::atomic<uint64_t> gPlaybackBarChanges{0};
SharedInt gSelItemForBrodcastPre{0}, gSelItemForMoviePre{0};

}  // namespace ktv
