#include "ui/window/cover.h"

#include "ui/window/window.h"

namespace ktv {

bool PageIsCovered() {
  constexpr int kIdleVideo = 3;
  return gpCurTopMenu || gnDouble == kIdleVideo || gnIsLockScreen || DeviceHasScreen();
}

}  // namespace ktv
