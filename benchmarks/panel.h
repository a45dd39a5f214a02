// The touch panel as the start leaves it: a font, the contexts and the 3-D display, without pacing.
#pragma once

#include "gfx3d/display.h"
#include "measure.h"
#include "platform/plat.h"
#include "widget/font.h"
#include "widget/image.h"
#include "widget/screen_device.h"
#include "widget/screens.h"

namespace ktv::benchmarks {

inline void OpenPanel() {
  char* font = nullptr;
  int32_t size = 0;
  if (!KRFileLoadSync(&font, "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc", &size))
    GiveUp("There is no font");
  SetTrueTypeFont(0, font, size);
  InitNative();
  ghWindowDC = GetDC(nullptr);
  ghDC = GetWindowDC(nullptr);
  MakeMemoryContexts();
  Plat_SetPacing(0);
  ghDisplay = GFX3D_Display_Create(kPanelWidth, kPanelHeight, kPanelWidth, kPanelHeight, 8, kPanelPlane);
  if (!ghDisplay) GiveUp("There is no 3-D display");
}

}  // namespace ktv::benchmarks
