// The layer's clock: real time, or faster for tests, and the 60 refreshes a second that both screens share.
#include <time.h>

#include <cmath>
#include <mutex>

#include "platform/board.h"
#include "platform/internal.h"
#include "platform/plat.h"

namespace ktv {
namespace {

constexpr double kRefreshRate = 60;

double RealSeconds() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return now.tv_sec + now.tv_nsec * 1e-9;
}

std::mutex lock;
double speed = 1;
double realBase = RealSeconds();  // at this real time the layer's clock stood at layerBase
double layerBase = 0;

}  // namespace

double PlatSeconds() {
  std::lock_guard guard(lock);
  return layerBase + (RealSeconds() - realBase) * speed;
}

double PlatSpeed() {
  std::lock_guard guard(lock);
  return speed;
}

void WaitRefresh() {
  double now = PlatSeconds();
  double wait = ((std::floor(now * kRefreshRate) + 1) / kRefreshRate - now) / PlatSpeed();
  timespec time = {time_t(wait), long((wait - std::floor(wait)) * 1e9)};
  clock_nanosleep(CLOCK_MONOTONIC, 0, &time, nullptr);
}

}  // namespace ktv

void Plat_SetSpeed(double factor) {
  if (!(factor >= 0.01 && factor <= 1000)) return;
  std::lock_guard guard(ktv::lock);
  double now = ktv::RealSeconds();
  ktv::layerBase += (now - ktv::realBase) * ktv::speed;
  ktv::realBase = now;
  ktv::speed = factor;
}

int32_t SP_Graphics_WaitVblank() {
  ktv::WaitRefresh();
  return 0;
}
