// The display plane over the TV's video.

#include "widget/osd_plane.h"

#include <cstring>
#include <fstream>

#include "device/box.h"
#include "device/log.h"
#include "platform/board.h"
#include "widget/dc.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

// Turns the percentage into equal margins around a 16:9 picture on a 1280 by 720 plane. At 93 the
// visible part is 1190 by 669, so the margins start as 45 and 25 and are rounded up to 46 and 28.
void SetOSDScreenScalse() {
  const int percent = gScreenScaleOffset;
  DebugLog("test/km_sys", __LINE__, "iOffset ============ %d\n", percent);
  const int visible = percent * 1280 / 100;
  int across = (1280 - visible) / 2, down = (720 - visible * 9 / 16) / 2;
  DebugLog("test/km_sys", __LINE__, "iTempVal ======== %d\n", across);
  DebugLog("test/km_sys", __LINE__, "iTempVal2 ======== %d\n", down);
  if (across % 2 != 0) across += 2 - across % 2;  // the display wants even columns
  if (down & 3) down += 4 - down % 4;             // and rows in fours
  const auto x = static_cast<uint32_t>(across), y = static_cast<uint32_t>(down);
  KMScreenOffset margins{x, y, x, y};
  int result = HI_UNF_DISP_SetScreenOffset(0, &margins);
  DebugLog("test/km_sys", __LINE__, "ireturn ============ %d\n", result);
  DebugLog("test/km_sys", __LINE__, "pstOffset.u32Left \t=== %d\n", across);
  DebugLog("test/km_sys", __LINE__, "pstOffset.u32Top \t=== %d\n", down);
  DebugLog("test/km_sys", __LINE__, "pstOffset.u32Right \t=== %d\n", across);
  DebugLog("test/km_sys", __LINE__, "pstOffset.u32Bottom  === %d\n", down);
}

int KM_OSD_fillrect2(int x, int y, int w, int h) {
  return KRBitBltEx(ghOSDDC, x, y, w, h, 1, ghOSDDC, x, y, w, h, ghOSDDC, x, y, w, h, 255, 0);
}

int KM_OSD_ShowBMP2(const uint32_t* pixels, int x, int y, int w, int h) {
  int32_t surface = KM_CreateSurface(w, h);
  KMSurfaceMemory memory{};
  KM_GetSurfaceMemory(surface, &memory);
  // The surface has been requested by now even when there is nothing to show, so this way out has
  // to release it too.
  if (!pixels || !memory.address) {
    KM_DestorySurface(surface);
    return 0;
  }
  for (int row = 0; row < h; ++row) {
    // Surface row 0 takes source row h - 1. The pitch counts bytes and may exceed 4 * w, hence a
    // copy row by row.
    std::memcpy(static_cast<uint8_t*>(memory.address) + std::ptrdiff_t{row} * memory.pitch,
                pixels + std::ptrdiff_t{h - 1 - row} * w, std::size_t{4} * w);
  }
  KMRect to{x, y, w, h}, from{0, 0, w, h};
  KM_SurfaceCopy(ghTVWindowSurface, &to, surface, &from);
  KM_DestorySurface(surface);
  return 1;
}

std::vector<uint32_t> openbitmap2(const char* path, int* w, int* h) {
  constexpr int kMostPixels = 4096 * 4096;
  std::ifstream file(path, std::ios::binary);
  uint8_t header[54];
  if (!file.read(reinterpret_cast<char*>(header), sizeof header)) return {};
  auto read_32 = [&](int at) {
    // The file stores its numbers low byte first; the top byte is unsigned so that the shift by 24
    // can't overflow an int.
    return static_cast<int32_t>(header[at] | header[at + 1] << 8 | header[at + 2] << 16 |
                                uint32_t{header[at + 3]} << 24);
  };
  *w = read_32(18);
  *h = read_32(22);
  // Dividing instead of multiplying keeps the check itself from overflowing. A negative height,
  // which marks a top-down BMP, is refused, and w and h then keep the refused values.
  if (*w <= 0 || *h <= 0 || *h > kMostPixels / *w) return {};
  std::vector<uint32_t> pixels(std::size_t(*w) * *h);
  file.seekg(read_32(10));
  if (!file.read(reinterpret_cast<char*>(pixels.data()), 4 * pixels.size())) return {};
  // Makes each pixel opaque, whatever the file holds in its top byte.
  for (uint32_t& pixel : pixels) pixel |= 0xFF000000;
  return pixels;
}

}  // namespace ktv
