// The windowing layer's screen for tests: opened once, with the program's first contexts; and pictures of it.
#pragma once

#include <gtest/gtest.h>
#include <png.h>

#include <cstdint>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/board.h"
#include "platform/plat.h"
#include "widget/classic_drawing.h"
#include "widget/dc.h"
#include "widget/screen_device.h"
#include "widget/screens.h"

namespace ktv {

struct Screen : testing::Environment {
  void SetUp() override {
    InitNative();
    ghWindowDC = GetDC(nullptr);
    ghDC = GetWindowDC(nullptr);
    ghOSDDC = CreateOsdDC(nullptr);
    ghScrMemDC = CreateCompatibleDCEx(ghDC, 1280, 720);
  }
  void TearDown() override {
    DeleteCompatibleDC(ghScrMemDC);
    for (HDC dc : {ghOSDDC, ghDC, ghWindowDC}) ReleaseDC(nullptr, dc);
    Plat_Shutdown();
  }
};
inline testing::Environment* const gScreen = testing::AddGlobalTestEnvironment(new Screen);

// What the guests see on the panel (0) or the TV (1). With the variable PICTURES set, it is also written
// there.
struct Seen {
  static constexpr int kWidth = 1280, kHeight = 720;
  std::vector<uint32_t> pixels = std::vector<uint32_t>(kWidth * kHeight);

  explicit Seen(int output, const char* name = nullptr) {
    Plat_CaptureOutput(output, kWidth, kHeight, pixels.data());
    const char* folder = std::getenv("PICTURES");
    if (!name || !folder) return;
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = kWidth;
    image.height = kHeight;
    image.format = PNG_FORMAT_BGRA;
    png_image_write_to_file(&image, (std::string(folder) + "/" + name + ".png").c_str(), 0, pixels.data(), 0,
                            nullptr);
  }
  uint32_t At(int x, int y) const { return pixels[y * kWidth + x]; }
};

}  // namespace ktv
