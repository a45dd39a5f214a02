// One thread at a time draws the panel's 3-D frame: hold this from GFX3D_Display_Clear3D to
// GFX3D_Display_Show or GFX3D_GetDisplay. It may be taken again by the thread that has it, so that an
// animation can let the page paint itself. Taken after gDrawDCMutex and gDCMutex, before every other lock.
#pragma once

#include <mutex>

namespace ktv {

inline std::recursive_mutex gFrameMutex;

class FrameLock {
 public:
  FrameLock() : held_(gFrameMutex) {}

 private:
  std::lock_guard<std::recursive_mutex> held_;
};

}  // namespace ktv
