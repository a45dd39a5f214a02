/*
 * Derives a wrapping 32-bit tick from the steady clock and turns such a tick back into a 64-bit
 * moment.
 */
#include "device/clock.h"

#include <chrono>
#include <ctime>
#include <thread>

namespace ktv {

using std::chrono::duration_cast;
using std::chrono::milliseconds;

int64_t MonotonicMs() {
  return duration_cast<milliseconds>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

static uint32_t TickAt(int64_t moment) {
  // Taken once, at the first call; later ticks add only steady time to it.
  static const int64_t start =
      duration_cast<milliseconds>(std::chrono::system_clock::now().time_since_epoch()).count() -
      MonotonicMs();
  return static_cast<uint32_t>(start + moment);
}

uint32_t GetTickCount() { return TickAt(MonotonicMs()); }

int64_t MomentOf(uint32_t tick) {
  const int64_t now = MonotonicMs();
  // The signed difference survives the wrap: current tick 5 and tick 0xFFFFFFFB give 10, a moment
  // 10 ms ago.
  return now - static_cast<int32_t>(TickAt(now) - tick);
}

int64_t GetMyTickCount() { return time(nullptr); }

void SleepMs(int ms) {
  if (ms > 0) std::this_thread::sleep_for(milliseconds(ms));
}

}  // namespace ktv
