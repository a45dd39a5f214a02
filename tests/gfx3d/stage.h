// A 3-D display for tests, the program's contexts, and a picture on which every side, corner and turn can be
// told.
#pragma once

#include <utility>

#include "gfx3d/effects.h"
#include "gfx3d/frame.h"
#include "gfx3d/object.h"
#include "widget/screen.h"

namespace ktv {

constexpr uint32_t kRed = 0xffff0000, kGreen = 0xff00ff00, kBlue = 0xff0000ff, kWhite = 0xffffffff,
                   kBlack = 0xff000000;

struct Stage : testing::Environment {
  void SetUp() override {
    Plat_SetPacing(0);
    for (HDC* dc : {&ghScrMemDC1, &ghScrMemDC2, &ghBlurDC, &ghBlurDC2})
      *dc = CreateCompatibleDCEx(ghDC, 1280, 720);
    ghDisplay = GFX3D_Display_Create(1280, 720, 1280, 720, 8, 0);
    ASSERT_TRUE(ghDisplay);
  }
  void TearDown() override {
    GFX3D_Display_Destroy(std::exchange(ghDisplay, nullptr));
    for (HDC dc : {ghScrMemDC1, ghScrMemDC2, ghBlurDC, ghBlurDC2}) DeleteCompatibleDC(dc);
  }
};
inline testing::Environment* const gStage = testing::AddGlobalTestEnvironment(new Stage);

inline void Fill(HDC dc, int x, int y, int width, int height, uint32_t colour) {
  SetBrushColor(dc, colour);
  FillBox(dc, x, y, x + width, y + height);
}

// Quarters: red and green above, blue and white below, each with a stair of dark bars that grows downward.
inline void Paint(HDC dc, int x, int y, int width, int height) {
  const uint32_t colours[] = {kRed, kGreen, kBlue, kWhite};
  const int w = width / 2, h = height / 2;
  for (int i = 0; i < 4; ++i) {
    const int left = x + i % 2 * w, top = y + i / 2 * h;
    Fill(dc, left, top, w, h, colours[i]);
    for (int bar = 1; bar < 5; ++bar)
      Fill(dc, left + w / 4, top + bar * h / 6, bar * w / 8, h / 16 + 1, 0xff303030);
  }
}

// An image and its object in a slot, gone at the end.
struct Actor {
  const int slot;
  GFX3D_Image* image;
  GFX3D_Object* object;

  Actor(int slot, int width, int height, GFX3D_Display* display = ghDisplay) : slot(slot) {
    MemoryDC picture(CreateCompatibleDCEx(ghDC, width, height));
    Paint(picture.get(), 0, 0, width, height);
    image = gh3DImage[slot] = GFX3D_Image_Create(display, nullptr, width, height, slot);
    GFX3D_Image_Update(image, picture.get(), 0, 0, width, height);
    object = gh3DObject[slot] = GFX3D_Object_Create(display, image);
  }
  ~Actor() {
    GFX3D_Object_Destroy(std::exchange(gh3DObject[slot], nullptr));
    GFX3D_Image_Destroy(std::exchange(gh3DImage[slot], nullptr));
  }
};

inline void ExpectNear(uint32_t seen, uint32_t wanted, const char* what) {
  for (int shift : {0, 8, 16})
    EXPECT_NEAR(int(seen >> shift & 255), int(wanted >> shift & 255), 3) << what << std::hex << " " << seen;
}

}  // namespace ktv
