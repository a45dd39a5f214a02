// Full-screen pages of device controllers. They need no skin: rows of keys over a plain ground, and a key
// back.
#pragma once

#include "ui/window/canvas.h"
#include "ui/window/window.h"

namespace ktv {

struct DeviceScreen {
  const char* title;
  void (*addKeys)(WindowRecord& screen);
  void (*drawValues)(Canvas& canvas);
  void (*runKey)(uint32_t command);
  void (*closed)();
  bool (*counts)(const WindowRecord&, uint32_t command) = nullptr;  // WindowSlots::Counts
};
constexpr uint32_t kDeviceScreenBack = 0xF3600001;

// The window becomes *place, gpReverbMainView or gpCurLightControllerView, until the guest goes back or
// somebody destroys it.
void OpenDeviceScreen(WindowRecord& screen, WindowRecord*& place, const DeviceScreen& what);

}  // namespace ktv
