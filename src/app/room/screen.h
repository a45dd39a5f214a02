// The venue takes the panel from the guests, whatever they are doing. Message thread.
#pragma once

#include "device/lock.h"

namespace ktv {

// Ends motions, the attract screen, a hint and the touch that is under way. While it lives, the pages' idle
// work stands still.
class WholeScreen {
 public:
  WholeScreen();

 private:
  LockGuard idle_;
};

void CloseDeviceViews();  // the pages of the effect processor and the light controller
void BackToFirstPage();   // without pop-ups

}  // namespace ktv
