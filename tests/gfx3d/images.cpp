// Pictures reach their textures: whole, in parts, cut to what there is, and without the pixels in memory.
#include "gfx3d/stage.h"

namespace ktv {
namespace {

// What the image looks like on the screen, unscaled at 0, 0.
std::vector<uint32_t> Shown(GFX3D_Image* image) {
  GFX3D_Object* object = GFX3D_Object_Create(ghDisplay, image);
  // This clear leaves 0 where nothing is drawn, so transparent pixels of the image read back as 0.
  GFX3D_Display_Clear3D_ForKaraokInit(ghDisplay);
  GFX3D_Object_Draw2D(object);
  GFX3D_GetDisplay();
  GFX3D_Object_Destroy(object);
  std::vector<uint32_t> pixels;
  // Row by row, because the context is wider than the image.
  for (int y = 0; y < image->rect.h; ++y)
    pixels.insert(pixels.end(), PixelsOf(ghScrMemDC, 0, y), PixelsOf(ghScrMemDC, 0, y) + image->rect.w);
  return pixels;
}

// Each string is a row and each letter a pixel: r is red, b is blue, and a dot is transparent. The
// strings must be as long as the image is wide, since the position follows from i alone: 5 in a
// width of 4 is 1,1.
void ExpectPicture(GFX3D_Image* image, std::initializer_list<const char*> rows, const char* what) {
  const std::vector<uint32_t> seen = Shown(image);
  int i = 0;
  for (const char* row : rows)
    for (; *row; ++row, ++i) {
      const uint32_t wanted = *row == 'r' ? kRed : *row == 'b' ? kBlue : 0;
      EXPECT_EQ(seen[i], wanted) << what << " " << i % image->rect.w << "," << i / image->rect.w;
    }
}

TEST(Images, TakeAreasOfContexts) {
  MemoryDC red(CreateCompatibleDCEx(ghDC, 4, 3)), mixed(CreateCompatibleDCEx(ghDC, 8, 8));
  Fill(red.get(), 0, 0, 4, 3, kRed);
  Fill(mixed.get(), 0, 0, 8, 8, kRed);
  Fill(mixed.get(), 5, 5, 2, 1, kBlue);
  // Once with the copy of the pixels in memory and once without it, when an update can send only
  // what it is given.
  for (bool surface : {true, false}) {
    GFX3D_Image* image = GFX3D_Image_Create(ghDisplay, nullptr, 4, 3, 600);
    if (!surface) GFX3D_Image_Surface_Destroy(image);
    ExpectPicture(image, {"....", "....", "...."}, "new");
    GFX3D_Image_Update(image, red.get(), 0, 0, 4, 3);
    ExpectPicture(image, {"rrrr", "rrrr", "rrrr"}, "whole");
    // The size is cut to the image's 4 x 3. Row 5 of the context from column 4 on reads red, blue,
    // blue, red.
    GFX3D_Image_Update(image, mixed.get(), 4, 5, 99, 99);
    ExpectPicture(image, {"rbbr", "rrrr", "rrrr"}, "too large");
    // With a copy in memory the remaining pixels survive a small update; without it they turn
    // transparent.
    GFX3D_Image_Update(image, mixed.get(), 5, 5, 2, 1);
    surface ? ExpectPicture(image, {"bbbr", "rrrr", "rrrr"}, "small")
            : ExpectPicture(image, {"bb..", "....", "...."}, "small, and no other pixels are left");
    // From column 6 the context has 2 columns left of the 4 wanted, so a 2 x 3 area arrives.
    GFX3D_Image_Update(image, mixed.get(), 6, 5, 4, 3);  // beyond the context's edge
    surface ? ExpectPicture(image, {"brbr", "rrrr", "rrrr"}, "cut")
            : ExpectPicture(image, {"br..", "rr..", "rr.."}, "cut, and no other pixels are left");
    GFX3D_Image_Update(image, mixed.get(), 0, 0, 0, 3);
    // An update, even one without width, neither makes nor drops the copy in memory.
    EXPECT_EQ(image->surface != 0, surface);
    GFX3D_Image_Destroy(image);
  }
}

TEST(Images, CopyBothWaysAndBetweenEachOther) {
  MemoryDC dc(CreateCompatibleDCEx(ghDC, 4, 3));
  Fill(dc.get(), 0, 0, 4, 3, kRed);
  GFX3D_Image* image = GFX3D_Image_Create(ghDisplay, nullptr, 4, 3, 600);
  GFX3D_Image* other = GFX3D_Image_Create(ghDisplay, nullptr, 4, 3, 601);
  GFX3D_Image_Update_New(image, 2, 1, dc.get(), 0, 0, 2, 1, 0);
  ExpectPicture(image, {"....", "..rr", "...."}, "into");
  // Takes the pixels 1,1 and 2,1, of which the second is red, to 0,2 and 1,2.
  GFX3D_Image_Buffer_Update_ImgToImg(other, 0, 2, 2, 1, image, 1, 1);
  ExpectPicture(other, {"....", "....", ".r.."}, "between");
  // The 1 at the end blanks the start of the source before it is copied: the next picture still
  // has two transparent pixels in row 0, where red would otherwise have arrived, while row 1 is
  // red.
  GFX3D_Image_Update_New(image, 0, 0, dc.get(), 0, 0, 4, 2, 1);
  EXPECT_EQ(*PixelsOf(dc.get(), 0, 0), 0u);
  EXPECT_EQ(*PixelsOf(dc.get(), 3, 1), kRed);
  EXPECT_EQ(*PixelsOf(dc.get(), 0, 2), kRed);
  const uint32_t pixels[] = {kBlue, kRed, kRed, kBlue};
  // The four pixels are two rows of two and land at 0,0; what lies beside them stays.
  GFX3D_Image_Buffer_Update(image, pixels, 2, 2);
  ExpectPicture(image, {"br..", "rbrr", "...."}, "from memory");
  GFX3D_Image_Destroy(image);
  GFX3D_Image_Destroy(other);
}

// Views fill a slot anew before or after they destroy what it held.
TEST(Images, OfASlotKeepTheNewestPicture) {
  const std::vector<uint32_t> red(4, kRed), blue(4, kBlue);
  GFX3D_Image* old = GFX3D_Image_Create(ghDisplay, red.data(), 2, 2, 600);
  GFX3D_Image* image = GFX3D_Image_Create(ghDisplay, blue.data(), 2, 2, 600);
  // Both images were made for slot 600, so destroying the first must not take away the texture of
  // the second.
  GFX3D_Image_Destroy(old);
  ExpectPicture(image, {"bb", "bb"}, "the old one went last");
  GFX3D_Image_Destroy(image);
  image = GFX3D_Image_Create(ghDisplay, red.data(), 2, 2, 600);
  ExpectPicture(image, {"rr", "rr"}, "the old one went first");
  GFX3D_Image_Destroy(image);
}

TEST(Images, StaySmoothWhenTheyAreMadeForIt) {
  constexpr int kSize = 256;
  std::vector<uint32_t> stripes(kSize * kSize, kBlack);
  // Two of every eight columns are white, the two around the middle of each group.
  for (int i = 0; i < kSize * kSize; ++i)
    if (i % 8 == 3 || i % 8 == 4) stripes[i] = kWhite;
  // At an eighth of the size a screen pixel covers eight columns. Sampled at its middle it hits
  // white; averaged from smaller copies it gives 2/8 of 255, about 64 or 0x40.
  for (auto [smaller, colour] : {std::pair(0, kWhite), {1, 0xff404040u}}) {
    GFX3D_Image* image = GFX3D_Image_Create(ghDisplay, stripes.data(), kSize, kSize, 501, smaller);
    GFX3D_Object* object = GFX3D_Object_Create(ghDisplay, image);
    GFX3D_Object_Scale(object, 0, 0.125f, 0.125f, 1);
    GFX3D_Display_Clear_Blur(ghDisplay);
    GFX3D_Object_Draw3D(object);
    GFX3D_Display_Show(ghDisplay);
    ExpectNear(Seen(0).At(16, 16), colour, "an eighth of its size");
    GFX3D_Object_Destroy(object);
    GFX3D_Image_Destroy(image);
  }
}

TEST(Images, HaveSlotsBelow1024) {
  EXPECT_EQ(GFX3D_Image_Create(ghDisplay, nullptr, 2, 2, 1024), nullptr);
  EXPECT_EQ(GFX3D_Image_Create(ghDisplay, nullptr, 2, 2, -1), nullptr);
  EXPECT_EQ(GFX3D_Image_Create(ghDisplay, nullptr, 0, 2, 5), nullptr);
  int slot = 0;
  std::vector<bool> given(kSlots);
  // Slot 0 is never handed out, so one fewer than kSlots can be had before the call returns 0.
  for (int i = 1; i < kSlots; ++i) {
    EXPECT_NE(GFX3D_P_GetTextureID(ghDisplay, &slot), 0u);
    EXPECT_FALSE(given[slot]);
    given[slot] = true;
  }
  EXPECT_FALSE(given[0]);
  EXPECT_EQ(GFX3D_P_GetTextureID(ghDisplay, &slot), 0u);
  // Gives the slots back, as they were marked used without any image to free them.
  std::fill_n(ghDisplay->slotUsed, kSlots, 0);
}

}  // namespace
}  // namespace ktv
