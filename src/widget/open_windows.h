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

constexpr uint32_t kMainPage = 0x10100000;
constexpr uint32_t kSelectedSongs = 0x0F010000;    // pop-up
constexpr uint32_t kTimeOutReminder = 0x0F200001;  // time is up: the pop-up that only few room commands pass

}  // namespace ktv
