// The frosted background: soft, in place, and without a trace in the frames.
#include "gfx3d/blur.h"

#include "gfx3d/stage.h"

namespace ktv {
namespace {

// Draws a picture of four coloured quarters, blurs an area of it and reads single pixels back. The
// blur takes its source from ghBlurDC2 and leaves its result in ghBlurDC, so the tests fill both
// before the call and look for changes in the second. The frame being drawn must come through
// unchanged.
TEST(Blur, SoftensAnAreaAndLeavesTheFrameAlone) {
  Actor actor(500, 1280, 720);
  GFX3D_Display_Clear3D(ghDisplay);
  GFX3D_Object_Draw3D(actor.object);
  GFX3D_Display_Show(ghDisplay);
  GFX3D_GetDisplay();
  BitBltDirect(ghBlurDC2, 0, 0, 1280, 720, ghScrMemDC, 0, 0);
  // Green marks what the blur does not write.
  Fill(ghBlurDC, 0, 0, 1280, 720, kGreen);

  GFX3D_Display_Clear3D(ghDisplay);
  GFX3D_Object_Draw3D(actor.object);
  GFX3D_DrawBlurAndGetDC(400, 200, 640, 400);
  GFX3D_GetDisplay();
  EXPECT_EQ(*PixelsOf(ghScrMemDC, 10, 10), kRed) << "the frame that is being drawn";
  GFX3D_Display_Show(ghDisplay);
  EXPECT_EQ(Seen(0).At(10, 10), kRed);

  // The area covers columns 400 to 1039 and rows 200 to 599, so 399 and 1040 are the nearest
  // columns outside it.
  ExpectNear(*PixelsOf(ghBlurDC, 399, 300), kGreen, "outside");
  ExpectNear(*PixelsOf(ghBlurDC, 1040, 300), kGreen, "outside");
  EXPECT_EQ(*PixelsOf(ghBlurDC, 700, 610), kGreen) << "outside";
  auto part = [](int x, int y, int shift) { return int(*PixelsOf(ghBlurDC, x, y) >> shift & 255); };
  EXPECT_EQ(part(640, 220, 24), 255);
  // From the red quarter to the green one, steadily, half of each at the border.
  for (int x = 560; x < 720; x += 8) {
    // Red may not rise and green may not fall on the way right; the 1 allows for rounding.
    EXPECT_GE(part(x, 230, 16) + 1, part(x + 8, 230, 16)) << x;
    EXPECT_LE(part(x, 230, 8), part(x + 8, 230, 8) + 1) << x;
  }
  EXPECT_NEAR(part(640, 230, 16), part(640, 230, 8), 12);
  EXPECT_GT(part(600, 230, 8), 20);
}

// Lines that are finer than the blur leave an even grey, no stripes.
TEST(Blur, LeavesNoTraceOfFineLines) {
  for (int y = 0; y < 720; y += 60) {
    Fill(ghBlurDC2, 0, y, 1280, 30, kBlack);
    Fill(ghBlurDC2, 0, y + 30, 1280, 30, kWhite);
  }
  GFX3D_DrawBlurAndGetDC(0, 0, 1280, 720);
  // Black and white in equal shares average to 127; the rows near the top and bottom edges are
  // left out.
  for (int y = 200; y < 500; ++y) EXPECT_NEAR(int(*PixelsOf(ghBlurDC, 640, y) & 255), 127, 4) << y;
}

TEST(Blur, ShowsItsPicture) {
  Paint(ghBlurDC2, 0, 0, 1280, 720);
  GFX3D_DrawBlurAndGetDC(0, 0, 1280, 720);
  Actor actor(500, 1280, 720);
  GFX3D_Image_Update(actor.image, ghBlurDC, 0, 0, 1280, 720);
  GFX3D_Display_Clear3D(ghDisplay);
  GFX3D_Object_Draw2D(actor.object);
  GFX3D_Display_Show(ghDisplay);
  const Seen seen(0, "blurred");
  EXPECT_GT(seen.At(20, 20) >> 16 & 255, 200u);
  EXPECT_GT(seen.At(1260, 700) & 255, 200u);
}

TEST(Blur, OfNothingChangesNothing) {
  Fill(ghBlurDC, 0, 0, 1280, 720, kRed);
  // Both calls must do nothing: one area is 4 pixels wide, the other would end at column 1400 of
  // 1280.
  GFX3D_DrawBlurAndGetDC(0, 0, 4, 300);
  GFX3D_DrawBlurAndGetDC(1000, 0, 400, 300);
  EXPECT_EQ(*PixelsOf(ghBlurDC, 0, 0), kRed);
  EXPECT_EQ(*PixelsOf(ghBlurDC, 1010, 10), kRed);
}

}  // namespace
}  // namespace ktv
