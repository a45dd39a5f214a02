// What the windows tell the 3-D frame: which fixed pieces belong to it, and how the current view is drawn.
#pragma once

#include <cstdint>

namespace ktv {

enum FramePieces : uint32_t {
  kSides = 1,
  kTopAndBottom = 2,
  kGameFrame = 4
};  // objects 148, 149; 147, 150; 301

struct FrameSlots {
  uint32_t (*pieces)();       // empty: kSides | kTopAndBottom
  bool (*drawCurrentView)();  // false: nothing drawn, the caller starts the frame itself
};
extern FrameSlots gFrameSlots;

}  // namespace ktv
