// The clocks of the system.
#pragma once

#include <cstdint>

namespace ktv {

// Milliseconds of the wall clock that wrap: subtract as uint32_t. Setting the system clock does not move it.
uint32_t GetTickCount();
// When that tick is, on MonotonicMs(). It is no more than days from now; moments compare plainly however far
// apart they are.
int64_t MomentOf(uint32_t tick);
int64_t GetMyTickCount();  // wall clock in seconds
int64_t MonotonicMs();     // milliseconds that never jump: for time-outs and animations
void SleepMs(int milliseconds);

}  // namespace ktv
