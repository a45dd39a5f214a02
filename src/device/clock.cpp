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

uint32_t GetTickCount() {
  static const int64_t start =
      duration_cast<milliseconds>(std::chrono::system_clock::now().time_since_epoch()).count() -
      MonotonicMs();
  return static_cast<uint32_t>(start + MonotonicMs());
}

int64_t GetMyTickCount() { return time(nullptr); }

void SleepMs(int ms) {
  if (ms > 0) std::this_thread::sleep_for(milliseconds(ms));
}

}  // namespace ktv
