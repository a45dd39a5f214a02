// A TV plane for tests: a memory context in place of the board's, as large as the mode wants it.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <string>

#include "device/clock.h"
#include "device/tv_places.h"
#include "device/worker.h"
#include "osd/nodes.h"
#include "widget/faces.h"
#include "widget/screens.h"

namespace ktv {

// A BMP of 24 bits in one colour.
inline std::string Bitmap(int width, int height, const char (&pixel)[4]) {
  std::string bytes = "BM" + std::string(52, '\0');
  auto put = [&](int at, uint32_t value) { memcpy(&bytes[at], &value, 4); };
  put(10, 54), put(14, 40), put(18, width), put(22, height), put(26, 1 | 24 << 16);
  for (int n = 0; n < width * height; ++n) bytes.append(pixel, 3);
  put(2, uint32_t(bytes.size()));
  return bytes;
}

class Plane {
 public:
  explicit Plane(int lines = 720) {
    const bool tall = lines == 720;
    gHDMI = tall ? 720 : 0;
    gnResolution = lines;
    KROSDWIDTH = tall ? 1280 : 720;
    KROSDHEIGHT = lines;
    auto set = [&](int32_t& value, int high, int low) { value = tall ? high : low; };
    set(OSDPOS, 1130, 570), set(VOLOSDPOS, 1090, 540);
    set(FILLRECT2LEFT, 1018, 540), set(FILLRECT2RIGHT, 250, 170), set(FILLRECT2BOTTOM, 90, 70);
    set(WORD_WIDTH, 907, 396), set(WORD_HEIGHT, 56, 30), set(BACK_WIDTH, 991, 432), set(BACK_HEIGHT, 72, 44);
    plane_.reset(CreateCompatibleDCEx(nullptr, KROSDWIDTH, KROSDHEIGHT));
    ghOSDDC = plane_.get();
    ClearOSDScreen();
  }
  ~Plane() {
    StopJobs();
    for (int slot = 0; slot < OSDNODE_COUNT; ++slot) KROsd_ReleaseOsdNode(slot);
    ghOSDDC = boards_;
  }

  uint32_t At(int x, int y) const { return *PixelsOf(plane_.get(), x, y); }
  // Passes until the condition holds. With the variable PICTURES set, the plane is written there then.
  template <typename Condition>
  bool Until(Condition condition, const char* picture = nullptr, int milliseconds = 30000) {
    for (int64_t end = MonotonicMs() + milliseconds; MonotonicMs() < end; SleepMs(5)) {
      ComposeOsd();
      if (!condition()) continue;
      Save(picture);
      return true;
    }
    return false;
  }
  void Save(const char* name) {
    const char* folder = std::getenv("PICTURES");
    ComposeOsd();
    if (name && folder) SaveDCToBitmap(plane_.get(), (std::string(folder) + "/" + name + ".bmp").c_str());
  }

 private:
  const HDC boards_ = ghOSDDC;
  MemoryDC plane_;
};

// A BMP file in one colour: 3 bytes a pixel, or 4.
template <size_t N>
std::string Bitmap(int width, int height, const char (&pixel)[N]) {
  constexpr uint32_t kBits = (N - 1) * 8;
  std::string bytes = "BM" + std::string(52, '\0');
  auto put = [&](int at, uint32_t value) { memcpy(&bytes[at], &value, 4); };
  put(10, 54), put(14, 40), put(18, width), put(22, height), put(26, 1 | kBits << 16);
  for (int n = 0; n < width * height; ++n) bytes.append(pixel, N - 1);
  put(2, uint32_t(bytes.size()));
  return bytes;
}

inline bool IsShown(int slot) { return gOsdNode[slot].shown != 0; }

}  // namespace ktv
