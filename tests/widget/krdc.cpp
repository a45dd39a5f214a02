// Blits and picture boxes: which argument is which, and what is refused.
#include "widget/krdc.h"

#include <gtest/gtest.h>

#include <tuple>

#include "widget/classic_drawing.h"
#include "widget/faces.h"
#include "widget/fitting.h"
#include "widget/picture_files.h"

namespace ktv {
namespace {

// Draws into small contexts in memory and reads single pixels back, to pin down how blits, picture
// boxes and contexts treat their arguments. Sheet makes a context of one colour, Loaded makes an
// image from file bytes, and At reads the pixel to check. The brush is shared between contexts: a
// colour set through nullptr also serves a later fill of another context, so tests set it right
// before filling. Pixels are checked besides return values, because a refused drawing can still
// return 1.
constexpr uint32_t kRed = 0xffff0000, kBlue = 0xff0000ff, kHalfGreen = 0x8000ff00;

MemoryDC Sheet(int width, int height, uint32_t colour) {
  MemoryDC dc(CreateCompatibleDCEx(nullptr, width, height));
  SetBrushColor(dc.get(), colour);
  FillBox(dc.get(), 0, 0, width, height);
  return dc;
}

uint32_t At(const MemoryDC& dc, int x, int y) { return *PixelsOf(dc.get(), x, y); }

// Two colours tell which source is which and where its pixels go.
TEST(Blits, TheFirstSourceLiesOverTheSecond) {
  // The used part of the first sheet begins at (10, 0) and the hole at (15, 5), so on the target
  // the hole covers x 35 to 49 and y 45 to 49. The second part ends exactly at the edges of its 50
  // by 20 sheet.
  MemoryDC first = Sheet(40, 30, kRed), second = Sheet(50, 20, kBlue);
  SetBrushColor(nullptr, 0);
  FillBox(first.get(), 15, 5, 20, 10);  // a hole in the middle of the part that is used
  // The last two fields are the colours expected at (37, 47) and (31, 41). In mode 65 the second
  // blend value is the strength of the first source: 0 leaves blue, 255 gives red. Mode 1 leaves
  // the second source out and scales the first by that value, so 128 turns 0xffff0000 into
  // 0x80ff0000.
  const struct {
    int mode, blend1, blend2;
    uint32_t hole, around;
  } modes[] = {{49, 0, 0, kBlue, kRed},   {49, 255, 0, kBlue, kRed}, {17, 0, 255, kBlue, kRed},
               {33, 0, 0, kBlue, kRed},   {65, 0, 0, kBlue, kBlue},  {65, 0, 255, kBlue, kRed},
               {1, 0, 255, 0, kRed},      {1, 0, 0, 0, 0},           {1, 255, 0, 0, 0},
               {1, 0, 128, 0, 0x80ff0000}};
  for (const auto& m : modes) {
    MemoryDC target = Sheet(60, 60, 0xff00ff00);
    KRBitBltEx(target.get(), 30, 40, 20, 10, m.mode, first.get(), 10, 0, 20, 10, second.get(), 30, 10, 20, 10,
               m.blend1, m.blend2);
    EXPECT_EQ(At(target, 37, 47), m.hole) << m.mode << " " << m.blend2;
    EXPECT_EQ(At(target, 31, 41), m.around) << m.mode << " " << m.blend2;
    for (auto [x, y] : {std::pair(29, 45), {50, 45}, {35, 39}, {35, 50}})
      EXPECT_EQ(At(target, x, y), 0xff00ff00);
  }
}

TEST(Blits, ScaleEachSourceAndRefuseWhatStandsOut) {
  MemoryDC target = Sheet(90, 90, kBlue), picture = Sheet(150, 150, kRed);
  // The target is its own second source and is painted blue first, so red at (80, 80) can come
  // from the picture alone. The call returns 1 for refused boxes too.
  auto blit = [&](int x, int width, int fromWidth, HDC from) {
    SetBrushColor(nullptr, kBlue);
    FillBox(target.get(), 0, 0, 90, 90);
    EXPECT_EQ(KRBitBltEx(target.get(), x, 0, width, 90, 49, from, 0, 0, fromWidth, 150, target.get(), 0, 0,
                         90, 90, 0, 0),
              1);
    return At(target, 80, 80);
  };
  EXPECT_EQ(blit(0, 90, 150, picture.get()), kRed);
  // One pixel too many is enough for a refusal: 91 on a target of 90, then 1 + 90, then 151 out of
  // a source of 150.
  EXPECT_EQ(blit(0, 91, 150, picture.get()), kBlue);
  EXPECT_EQ(blit(1, 90, 150, picture.get()), kBlue);
  EXPECT_EQ(blit(0, 90, 151, picture.get()), kBlue);
  EXPECT_EQ(blit(0, 90, 0, picture.get()), kBlue);
  EXPECT_EQ(blit(0, 90, 150, nullptr), kBlue);
  EXPECT_EQ(blit(-5, 90, 150, picture.get()), kRed) << "the board clips on the left";
}

TEST(Blits, CopyReplacesWithoutBlending) {
  MemoryDC target = Sheet(20, 20, kBlue), picture = Sheet(20, 20, kHalfGreen);
  EXPECT_EQ(KRBitBlt(target.get(), 5, 6, 7, 8, picture.get(), 0, 0), 1);
  EXPECT_EQ(At(target, 5, 6), kHalfGreen);
  EXPECT_EQ(At(target, 12, 6), kBlue);
  EXPECT_EQ(At(target, 5, 14), kBlue);
  EXPECT_EQ(KROsdBitBlt(target.get(), 0, 0, 1, 1, nullptr, 0, 0), 1);
}

// The malloc block passes to the image and is not freed here. A result of 1 does not promise a
// picture that can be decoded: a PNG cut to 60 bytes passes too and fails when drawn.
PicturePtr Loaded(const Bytes& bytes) {
  PicturePtr image(KRImageCreate());
  EXPECT_EQ(KRImageLoadPicFromBuff(image.get(), BlockOf(bytes), bytes.size()), 1);
  return image;
}

TEST(PictureBoxes, CopyTheTopLeftPartThatFits) {
  const Bytes png = PngOf(Pixels(100, 50, kHalfGreen)), bmp = BmpOf(Pixels(100, 50, kHalfGreen), 32);
  for (const Bytes& file : {png, bmp}) {
    PicturePtr image = Loaded(file);
    MemoryDC target = Sheet(300, 80, kBlue);
    EXPECT_EQ(KRFillBoxWithPng(target.get(), 10, 5, 200, 200, image.get()), 1);
    EXPECT_EQ(At(target, 10, 5), kHalfGreen) << "copied, not blended";
    EXPECT_EQ(At(target, 109, 54), kHalfGreen);
    EXPECT_EQ(At(target, 110, 54), kBlue);
    EXPECT_EQ(At(target, 109, 55), kBlue);
    EXPECT_EQ(KRFillBoxWithPng(target.get(), 200, 40, 200, 200, image.get()), 1) << "past both edges";
    EXPECT_EQ(At(target, 299, 79), kHalfGreen);
    // A box 4000 wide is dropped as a whole, yet the result is 1; 0 is what images without a
    // usable picture give below.
    EXPECT_EQ(KRFillBoxWithPng(target.get(), 0, 0, 4000, 10, image.get()), 1);
    EXPECT_EQ(At(target, 0, 0), kBlue) << "refused";
    EXPECT_EQ(KRFillBoxWithPng(nullptr, 0, 0, 10, 10, image.get()), 1);
  }
  MemoryDC target = Sheet(10, 10, kBlue);
  PicturePtr broken = Loaded(png.substr(0, 60)), empty(KRImageCreate());
  EXPECT_EQ(KRFillBoxWithPng(target.get(), 0, 0, 10, 10, broken.get()), 0);
  EXPECT_EQ(KRFillBoxWithPng(target.get(), 0, 0, 10, 10, empty.get()), 0);
}

TEST(PictureBoxes, ShowTheNewBytesOfASlotThatIsRefilled) {
  PicturePtr image = Loaded(PngOf(Pixels(10, 10, kRed)));
  MemoryDC target = Sheet(10, 10, 0);
  KRFillBoxWithPng(target.get(), 0, 0, 10, 10, image.get());
  Bytes blue = PngOf(Pixels(10, 10, kBlue));
  // Equal sizes keep the copy inside the block and make the case hard: address and length stay the
  // same, so only the content tells the new picture from the old.
  ASSERT_EQ(int(blue.size()), image->mDataSize);
  std::memcpy(image->mBitmap, blue.data(), blue.size());
  KRFillBoxWithPng(target.get(), 0, 0, 10, 10, image.get());
  EXPECT_EQ(At(target, 5, 5), kBlue);
}

TEST(PictureBoxes, TheKeyFlagMakesBlackTransparentForGood) {
  Paper paper(80, 10);
  PicturePtr image = Loaded(BmpOf(Pixels(64, 10, [](int x, int) { return x % 2 ? 0xff000000 : kRed; }), 32));
  // Source columns 10 to 63 land on 0 to 53. Target column 1 shows source column 11, which is
  // black and becomes 0 through the last argument.
  KRHDC_drawImage(paper, image.get(), 0, 0, 100, 10, 10, 0, 1);
  EXPECT_EQ(paper.At(0, 0), kRed);
  EXPECT_EQ(paper.At(1, 0), 0u);
  EXPECT_EQ(paper.Ink().right, 53) << "54 columns, of which the last is black";
  // The flag is 0 now, but the earlier call has a lasting effect on the image. The Actor call
  // below still gets opaque black from it.
  KRHDC_drawImage(paper, image.get(), 0, 0, 100, 10, 0, 0, 0);
  EXPECT_EQ(paper.At(1, 0), 0u);
  KRHDC_drawImage_Actor(paper, image.get(), 0, 0, 100, 10, 0, 0, 0);
  EXPECT_EQ(paper.At(1, 0), 0xff000000u);
  EXPECT_EQ(KRHDC_drawImage(paper, Loaded(PngOf(Pixels(4, 4, kRed))).get(), 0, 0, 4, 4, 0, 0, 0), 0);
}

TEST(BmpContexts, ComeInTheSizeAskedForWithBlackTransparent) {
  Folder folder;
  Pixels stripes(30, 6, [](int x, int y) { return x == 3 ? 0u : 0x40u + y; });
  for (int bits : {8, 24}) {
    std::string path = folder.Write("frame.bmp", BmpOf(stripes, bits));
    MemoryDC dc(CreateDCFromBitmap(path.c_str(), 32, 6));
    ASSERT_TRUE(dc);
    EXPECT_EQ(At(dc, 0, 0), bits == 8 ? 0xff404040u : 0xff000040u);
    EXPECT_EQ(At(dc, 29, 5), bits == 8 ? 0xff454545u : 0xff000045u);
    // Column 3 is black; 30 and 31 lie beyond the picture, where the file's rows have two padding
    // bytes of 0xee that must not show.
    for (int x : {3, 30, 31}) EXPECT_EQ(At(dc, x, 2), 0u) << x;
  }
  Bytes bmp = BmpOf(stripes, 8), packed = bmp, deep = BmpOf(stripes, 32), huge = bmp, late = bmp;
  // In a BMP header the compression begins at byte 30, byte 21 is the top byte of the width and
  // byte 13 that of the pixel offset. The cut files end inside the 54-byte header and inside the
  // first row of pixels.
  packed[30] = 1;
  huge[21] = 0x7f;
  late[13] = 0x7f;
  for (const Bytes& bad : {packed, deep, huge, late, bmp.substr(0, 40), bmp.substr(0, 1100)})
    EXPECT_EQ(CreateDCFromBitmap(folder.Write("bad.bmp", bad).c_str(), 32, 6), nullptr);
  EXPECT_EQ(CreateDCFromBitmap("/none.bmp", 32, 6), nullptr);
}

TEST(TextContexts, WrapADrawingContextOrOwnOne) {
  MemoryDC dc = Sheet(40, 40, 0);
  KRHDC* wrapper = KRHDC_CompatibleCreate(dc.get());
  EXPECT_EQ(wrapper->foreground, 0u);
  KRHDC_setForeground(wrapper, kRed);
  const KRPoint steps[] = {{5, 5}, {1, 0}, {1, 0}};
  KRHDC_drawPointsRel(wrapper, steps, 3);
  for (int x : {5, 6, 7}) EXPECT_EQ(At(dc, x, 5), kRed);
  EXPECT_EQ(At(dc, 8, 5), 0u);

  SetBrushColor(nullptr, kBlue);
  // Both fills use the brush, not the foreground. The first includes its right and bottom edges,
  // the second leaves out x 29.
  KRRect box = {10, 10, 19, 19}, other = {20, 20, 29, 29};
  KRHDC_fillRectangle1(wrapper, &box);
  KRHDC_fillRectangles(wrapper, &other, 1);
  EXPECT_EQ(At(dc, 19, 19), kBlue);
  EXPECT_EQ(At(dc, 29, 28), 0u);
  wrapper->pixelFormat = 1;
  EXPECT_EQ(KRHDC_ConvertColor(wrapper, 0xff000000), 0x8fffu);
  EXPECT_EQ(KRHDC_ConvertColor(wrapper, 0xffffff), 0x7fffu);
  KRHDC_Destroy(wrapper);
  EXPECT_EQ(At(dc, 5, 5), kRed) << "the wrapped context lives on";

  KRRect caption = {0, 0, 4000, 44};
  KRHDC* own = KRHDC_OSD_MemCreate(ghDC, &caption);
  EXPECT_EQ(WidthOf(own->hdc), 4000);
  EXPECT_EQ(own->foreground, 0xffffffu);
  KRHDC_Destroy(own);
}

TEST(PictureContexts, ReplaceTheOldOneOnlyOnSuccess) {
  Folder folder;
  HDC dc = CreateCompatibleDCEx(nullptr, 5, 5), before = dc;
  int32_t height = 0;
  // After a failure the caller must still be able to use the context it had, so the handle may not
  // change.
  for (const char* name : {"", "/none.png", "/none.gif", "/a.jpeg"})
    EXPECT_EQ(KRInitDcWithPngPic(name, &dc, nullptr, &height), 0);
  EXPECT_EQ(dc, before);
  std::string path = folder.Write("a.png", PngOf(Pixels(12, 34, kRed)));
  EXPECT_EQ(KRInitDcWithPngPic(path.c_str(), &dc, nullptr, &height), 1);
  EXPECT_EQ(height, 34);
  EXPECT_EQ(*PixelsOf(dc, 11, 33), kRed);
  DeleteCompatibleDC(dc);
}

}  // namespace
}  // namespace ktv
