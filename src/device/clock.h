// The clocks of the system.
#pragma once

#include <cstdint>

namespace ktv {

uint32_t GetTickCount();   // milliseconds, wraps: subtract as uint32_t; setting the system clock does not move it
int64_t GetMyTickCount();  // wall clock in seconds
int64_t MonotonicMs();     // milliseconds that never jump: for time-outs and animations
void SleepMs(int milliseconds);

}  // namespace ktv
