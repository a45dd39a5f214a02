// The touch panel as the start leaves it: a font, the contexts and the 3-D display, without pacing.
#pragma once

#include "gfx3d/display.h"
#include "platform/plat.h"
#include "widget/font.h"
#include "widget/image.h"
#include "widget/screen_device.h"
#include "widget/screens.h"

namespace ktv::benchmarks {

inline bool OpenPanel() {
  char* font = nullptr;
  int32_t size = 0;
  if (!KRFileLoadSync(&font, "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc", &size)) return false;
  SetTrueTypeFont(0, font, size);
  InitNative();
  ghDC = GetWindowDC(nullptr);
  MakeMemoryContexts();
  Plat_SetPacing(0);
  ghDisplay = GFX3D_Display_Create(kPanelWidth, kPanelHeight, kPanelWidth, kPanelHeight, 8, kPanelPlane);
  return ghDisplay != nullptr;
}

}  // namespace ktv::benchmarks
