/*
 * Runs passes on a worker thread: Request sets asked_ and wakes it, Run repeats the pass until
 * Next finds nothing asked, and WaitUntilIdle polls busy_.
 */
#include "ui/lists/picture_loader.h"

#include <utility>

#include "device/clock.h"
#include "gfx3d/display.h"

namespace ktv {

void PageLoader::Request() {
  std::lock_guard held(lock_);
  busy_ = 1;
  asked_ = true;
  if (!worker_.Running() && !worker_.Start(name_, [this](Worker& self) { Run(self); })) {
    busy_ = 0;
    asked_ = false;
  }
  worker_.Wake();
}

void PageLoader::Run(Worker& self) {
  do {
    while (!self.Stopping() && Next()) {
      pass_();
      GFX3D_MakeCurrent_NO();
    }
  } while (self.Wait(-1));
  busy_ = 0;
}

bool PageLoader::Next() {
  std::lock_guard held(lock_);
  // Cleared under the lock, or it could wipe out the 1 of a Request just made.
  if (!asked_) busy_ = 0;
  return std::exchange(asked_, false);
}

bool PageLoader::WaitUntilIdle(int milliseconds) {
  for (int64_t end = MonotonicMs() + milliseconds; busy_ && MonotonicMs() < end;) SleepMs(1);
  return !busy_;
}

}  // namespace ktv
