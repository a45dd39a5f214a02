// What the windows show again when something has changed elsewhere.
#pragma once

#include "ui/window/window.h"

namespace ktv {

// Whoever changes something, or hears of it, says so once, with gDCMutex held. The windows that show it have a
// slot Follow: the page's comes first, then those of the pop-ups over it, and of the right top and the bottom bar.
void Announce(uint32_t changes);

// The Follow of a window that only shows itself again.
template <uint32_t shown>
void RedrawAfter(WindowRecord& window, uint32_t changes) {
  if (!(changes & shown)) return;
  window.Draw();
  window.Show();
}

}  // namespace ktv
