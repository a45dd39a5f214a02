/*
 * Answers from shared state, read at each call, what covers the page.
 */
#include "ui/window/cover.h"

#include "ui/window/window.h"

namespace ktv {

bool PageIsHidden() { return IsFullScreenVideo() || gnIsLockScreen || DeviceHasScreen(); }
bool PageIsCovered() { return gpCurTopMenu || PageIsHidden(); }

}  // namespace ktv
