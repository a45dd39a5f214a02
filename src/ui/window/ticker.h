// Calls a function on the message thread, again and again, for a window that changes with time. A busy thread
// gets one call, not all that it has missed; after Stop none comes.
#pragma once

#include <memory>

#include "device/worker.h"

namespace ktv {

// Both are called with gDCMutex held, also from within the function.
class Ticker {
 public:
  void Start(const char* name, int periodMs, void (*tick)());
  void Stop();

 private:
  Worker clock_;
  std::shared_ptr<void (*)()> tick_;
};

}  // namespace ktv
