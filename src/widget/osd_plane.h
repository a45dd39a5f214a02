// The display plane over the TV's video: its margins and clearing parts of it.
#pragma once

#include <cstdint>
#include <vector>

namespace ktv {

void SetOSDScreenScalse();                         // applies the setting "ScreenScale"
int KM_OSD_fillrect2(int x, int y, int w, int h);  // clears an area; takes the screen's drawing lock
int KM_OSD_ShowBMP2(const uint32_t* pixels, int x, int y, int w, int h);  // rows bottom-up
std::vector<uint32_t> openbitmap2(const char* path, int* w, int* h);  // a 32-bit BMP for it; empty on failure

}  // namespace ktv
