// Which windows are open, for threads that must not touch the windows themselves.
#pragma once

#include <atomic>
#include <cstdint>

namespace ktv {

// dwModuleID of the current view and of the open pop-ups, 0 none. The message thread keeps them.
extern std::atomic<uint32_t> gCurrentViewID, gTopMenuID, gSecondaryTopMenuID;

inline bool IsWindowOpen(uint32_t id) {
  return id == gCurrentViewID || id == gTopMenuID || id == gSecondaryTopMenuID;
}

}  // namespace ktv
