// Pen strokes as the screen devices' driver draws them.
#pragma once

#include <cstdint>

#include "widget/dc.h"
#include "widget/screen_device.h"

namespace ktv {

// `dir` is -1 or 1. The pen is stamped one step past both ends.
void linear32_drawhorzline(ScreenDevice* psd, int dir, int x1, int x2, int y, uint32_t colour);
void linear32_drawvertline(ScreenDevice* psd, int dir, int x, int y1, int y2, uint32_t colour);

}  // namespace ktv
