// Drawing contexts: fills, pixels, bitmaps, pictures and pen strokes.
#include "widget/dc.h"

#include <gtest/gtest.h>
#include <png.h>

#include <filesystem>
#include <set>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "device/krstring.h"
#include "widget/classic_drawing.h"
#include "widget/image.h"
#include "widget/osd_plane.h"
#include "widget/screen.h"
#include "widget/screen_device.h"

namespace ktv {
namespace {

// Draws into small memory contexts and compares the exact set of painted pixels with the expected
// one, so a pixel too many counts as much as one missing. PaintedIn collects what a context holds,
// and Box builds the expectation with right and bottom excluded. Brush colour and pen are set
// through one context and take effect in others, so the tests set them before they draw. Pictures
// are followed from PNG bytes to bitmaps, and through a file to the TV plane.
constexpr uint32_t kRed = 0xFFFF0000, kBlue = 0xFF0000FF;

using Points = std::set<std::pair<int, int>>;

Points PaintedIn(HDC dc) {
  Points points;
  for (int y = 0; y < HeightOf(dc); ++y) {
    for (int x = 0; x < WidthOf(dc); ++x) {
      // Compares the whole word, so a pixel with colour but zero alpha counts as painted too.
      if (*PixelsOf(dc, x, y) != 0) points.insert({x, y});
    }
  }
  return points;
}

Points Box(int left, int top, int right, int bottom) {
  Points points;
  for (int y = top; y < bottom; ++y) {
    for (int x = left; x < right; ++x) points.insert({x, y});
  }
  return points;
}

TEST(Contexts, AMemoryContextIsItsOwnTransparentPicture) {
  MemoryDC dc(CreateCompatibleDCEx(nullptr, 154, 30));
  EXPECT_EQ(dc->psd->flags, kMemoryDevice | kDeviceReady);
  // Four bytes a pixel: 154 * 4 = 616.
  EXPECT_EQ(dc->psd->pitch, 616);
  EXPECT_TRUE(PaintedIn(dc.get()).empty());
  // Each kind has its own way out: ReleaseDC refuses a memory context, and DeleteCompatibleDC
  // refuses the screen's.
  EXPECT_EQ(ReleaseDC(nullptr, dc.get()), 0) << "only for contexts of the screens";
  EXPECT_EQ(DeleteCompatibleDC(ghDC), 0);
  EXPECT_EQ(CreateCompatibleDCEx(nullptr, 0, 10), nullptr);
}

TEST(Contexts, FillsEndAtTheEdgesAndReplace) {
  MemoryDC other(CreateCompatibleDCEx(nullptr, 8, 8)), dc(CreateCompatibleDCEx(nullptr, 20, 10));
  SetBrushColor(other.get(), kRed);  // counts for every context
  EXPECT_EQ(FillBox(nullptr, 0, 0, 10, 10), 1);
  // Right and bottom are coordinates, not sizes. The box is cut to the 20 x 10 context, and the
  // next one, with left equal to right, paints nothing.
  FillBox(dc.get(), 15, 8, 100, 100);
  FillBox(dc.get(), 3, 3, 3, 9);
  EXPECT_EQ(PaintedIn(dc.get()), Box(15, 8, 20, 10));
  // A fill stores the colour instead of blending it, so colour 0 makes the context transparent
  // again.
  SetBrushColor(dc.get(), 0);
  FillBox(dc.get(), 0, 0, 20, 10);
  EXPECT_TRUE(PaintedIn(dc.get()).empty());
  // Three of the four points lie just outside and must be ignored.
  for (auto [x, y] : {std::pair{-1, 0}, {20, 0}, {0, 10}, {4, 5}}) SetPixel(dc.get(), x, y, kBlue);
  EXPECT_EQ(PaintedIn(dc.get()), (Points{{4, 5}}));
}

TEST(ContextThreads, EachThreadFillsInItsOwnColour) {
  std::vector<std::thread> threads;
  for (uint32_t colour : {kRed, kBlue, 0xFF00FF00u}) {
    threads.emplace_back([colour] {
      MemoryDC dc(CreateCompatibleDCEx(nullptr, 4, 4));
      for (int i = 0; i < 2000; ++i) {
        // The brush colour is shared by contexts but not by threads; otherwise another thread
        // could change it between this call and the fill.
        SetBrushColor(dc.get(), colour);
        FillBox(dc.get(), 0, 0, 4, 4);
        ASSERT_EQ(*PixelsOf(dc.get(), 3, 3), colour);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
}

TEST(Contexts, RasterOperationsAndOverlap) {
  // Operation and result for a destination of 0x33 and a source of 0x0F: 0 copies, 1 is xor
  // (0x3C), 2 or, 3 and. 4 clears, 5 sets every bit, 9 inverts the destination, and 15 and 20
  // leave it alone.
  const std::pair<int, uint32_t> results[] = {{0, 0x0F}, {1, 0x3C},   {2, 0x3F},  {3, 0x03},  {4, 0},
                                              {5, ~0u},  {9, ~0x33u}, {15, 0x33}, {16, 0x3C}, {20, 0x33}};
  MemoryDC a(CreateCompatibleDCEx(nullptr, 4, 4)), b(CreateCompatibleDCEx(nullptr, 4, 4));
  for (auto [op, expected] : results) {
    *PixelsOf(a.get(), 1, 1) = 0x33;
    *PixelsOf(b.get(), 0, 0) = 0x0F;
    BitBlt(a.get(), 1, 1, 1, 1, b.get(), 0, 0, op);
    EXPECT_EQ(*PixelsOf(a.get(), 1, 1), expected) << op;
  }
  for (int i = 0; i < 4; ++i) *PixelsOf(a.get(), 0, i) = 10 + i;
  // Moves rows 0 to 2 down by one within the same context. Row 3 must get the old row 2, which is
  // 12; copying from the top without care would smear 10 down the column.
  BitBlt(a.get(), 0, 1, 4, 3, a.get(), 0, 0, 0);
  EXPECT_EQ(*PixelsOf(a.get(), 0, 3), 12u);
}

TEST(Contexts, TheScreensHaveNoColourMap) {
  std::vector<RgbEntry> palette = {{1, 2, 3}, {4, 5, 6}};
  EXPECT_EQ(scrdev.SetPalette(&scrdev, 0, palette), 0);
  EXPECT_EQ(ioctl_getpalette(0, palette), 0);
  // Success is reported although nothing is filled in: the caller's entries stay as they were.
  EXPECT_EQ(palette[1].b, 6);
}

TEST(Contexts, ObjectsAndTheirRefusals) {
  EXPECT_EQ(GetStockObject(9), nullptr);
  MemoryDC dc(CreateCompatibleDCEx(nullptr, 4, 4));
  GdiObject* bitmap = CreateCompatibleBitmap(dc.get(), 7, 5);
  // A refused selection returns null, so null can't be told from a previous object; a successful
  // one returns the object it replaced.
  EXPECT_EQ(SelectObject(ghDC, bitmap), nullptr);
  GdiObject* brush = CreateSolidBrush(kRed);
  GdiObject* white = SelectObject(dc.get(), brush);
  EXPECT_EQ(white, GetStockObject(0));
  // Stock objects can't be deleted, and 0 says so.
  EXPECT_EQ(DeleteObject(white), 0);
  EXPECT_EQ(DeleteObject(bitmap), 1);
}

// ---- Bitmaps

TEST(Bitmaps, AreDrawnAsFarAsBothSidesReach) {
  std::vector<uint32_t> pixels(6 * 4, kRed);
  KRBitmap bitmap{};
  bitmap.bmBytesPerPixel = 4;
  bitmap.bmWidth = 6;
  bitmap.bmHeight = 4;
  bitmap.bmPitch = 24;
  bitmap.bmBits = reinterpret_cast<uint8_t*>(pixels.data());
  const struct {
    int x, y, w, h, bw, bh, xo, yo, result;
    Points painted;
  } cases[] = {
      {1, 1, 100, 100, 0, 0, 0, 0, 1, Box(1, 1, 7, 5)},
      {1, 1, 100, 100, 3, 2, 0, 0, 1, Box(1, 1, 4, 3)},
      {8, 8, 6, 4, 0, 0, 0, 0, 1, Box(8, 8, 10, 10)},
      {10, 0, 6, 4, 0, 0, 0, 0, 1, {}},
      {11, 0, 6, 4, 0, 0, 0, 0, 0, {}},
      {-1, 0, 6, 4, 0, 0, 0, 0, 0, {}},
      {0, 0, 6, 4, 0, 0, 4, 3, 1, Box(0, 0, 2, 1)},  // the part ends with the bitmap
      {0, 0, 6, 4, 0, 0, 7, 9, 1, {}},               // and may lie beside it
      {0, 0, 6, 4, 0, 0, -2, -1, 1, Box(2, 1, 6, 4)},
  };
  for (const auto& one : cases) {
    MemoryDC dc(CreateCompatibleDCEx(nullptr, 10, 10));
    EXPECT_EQ(FillBoxWithBitmapPartDirect(dc.get(), one.x, one.y, one.w, one.h, one.bw, one.bh, &bitmap,
                                          one.xo, one.yo),
              one.result);
    EXPECT_EQ(PaintedIn(dc.get()), one.painted) << one.x << " " << one.xo;
  }

  MemoryDC dc(CreateCompatibleDCEx(nullptr, 10, 10));
  bitmap.bmType = kBitmapColorKey;
  bitmap.bmColorKey = 0x00FF00FF;
  // The key is compared without alpha, so both of these pixels are left out and only the third is
  // painted.
  pixels[0] = 0xFFFF00FF;
  pixels[1] = 0x00FF00FF;
  FillBoxWithBitmapPartDirect(dc.get(), 0, 0, 3, 1, 0, 0, &bitmap, 0, 0);
  EXPECT_EQ(PaintedIn(dc.get()), (Points{{2, 0}}));
  bitmap.bmBits = nullptr;
  // A bitmap without pixels counts as done, not as a failure.
  EXPECT_EQ(FillBoxWithBitmapPartDirect(dc.get(), 0, 0, 3, 1, 0, 0, &bitmap, 0, 0), 1);
}

// ---- Pictures

// A red PNG in a record that claims another size.
KRImage* RedPicture(int w, int h, int claimedW, int claimedH) {
  std::vector<uint32_t> pixels(w * h, kRed);
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = w;
  image.height = h;
  // BGRA bytes are the little-endian order of the 0xAARRGGBB words used for colours here.
  image.format = PNG_FORMAT_BGRA;
  png_alloc_size_t size = 0;
  // With no buffer given, libpng only reports the size needed; the second call writes into memory
  // of that size.
  png_image_write_to_memory(&image, nullptr, &size, 0, pixels.data(), 0, nullptr);
  KRImage* picture = KRImageCreate();
  picture->mBitmap = std::malloc(size);
  png_image_write_to_memory(&image, picture->mBitmap, &size, 0, pixels.data(), 0, nullptr);
  picture->mDataSize = static_cast<int32_t>(size);
  picture->mType = kPicturePng;
  picture->mWidth = claimedW;
  picture->mHeight = claimedH;
  return picture;
}

struct DestroyImage {
  // Lets unique_ptr release a picture through KRImageDestroy, together with what it holds.
  void operator()(KRImage* image) const { KRImageDestroy(image); }
};
using Picture = std::unique_ptr<KRImage, DestroyImage>;

TEST(Pictures, MayBeSmallerThanTheyClaim) {
  Picture picture(RedPicture(6, 4, 8, 8));
  MemoryDC dc(CreateCompatibleDCExFromImage(nullptr, picture.get()));
  ASSERT_TRUE(dc);
  EXPECT_EQ(WidthOf(dc), 8);
  // The context takes the claimed 8 x 8; the pixels beyond the real 6 x 4 stay transparent.
  EXPECT_EQ(PaintedIn(dc.get()), Box(0, 0, 6, 4));

  KRChangePngToBmp(picture.get());
  // After the conversion mBitmap points to a KRBitmap instead of PNG bytes, and a data size of 0
  // tells the two apart. Check it before the cast.
  ASSERT_EQ(picture->mDataSize, 0);
  auto* bitmap = static_cast<KRBitmap*>(picture->mBitmap);
  MemoryDC copy(CreateCompatibleDCEx(nullptr, 8, 8));
  FillBoxWithBitmapPartDirect(copy.get(), 0, 0, 8, 8, 0, 0, bitmap, 0, 0);
  EXPECT_EQ(PaintedIn(copy.get()), Box(0, 0, 6, 4));
}

TEST(Pictures, WithoutASizeAreLeftAsTheyAre) {
  // Neither a size of -1 nor a width of 4000 is converted. The same pointer and type show that the
  // record was left whole.
  for (auto [w, h] : {std::pair{-1, -1}, {4000, 100}}) {
    Picture picture(RedPicture(2, 2, w, h));
    void* bytes = picture->mBitmap;
    KRChangePngToBmp(picture.get());
    EXPECT_EQ(picture->mBitmap, bytes);
    EXPECT_EQ(picture->mType, kPicturePng);
    if (w < 0) {
      EXPECT_EQ(CreateCompatibleDCExFromImage(nullptr, picture.get()), nullptr);
    }
  }
  EXPECT_EQ(CreateCompatibleDCExFromImage(nullptr, nullptr), nullptr);
}

TEST(Pictures, APartOfAContext) {
  Picture picture(KRImageCreate());
  // Starts right behind the last column, 1279, so nothing is left to save and the picture stays
  // empty.
  SaveDCToMemAsBmp(ghScrMemDC, 1280, 0, 5, 5, picture.get());
  EXPECT_EQ(picture->mBitmap, nullptr);
  *PixelsOf(ghScrMemDC, 1279, 719) = kBlue;
  // Cut at the screen's edges: 1280 - 1200 = 80 wide and 720 - 700 = 20 high. The last saved pixel
  // is therefore the one just set at (1279, 719).
  SaveDCToMemAsBmp(ghScrMemDC, 1200, 700, 200, 100, picture.get());
  ASSERT_NE(picture->mBitmap, nullptr);
  EXPECT_EQ(picture->mWidth, 80);
  EXPECT_EQ(picture->mHeight, 20);
  auto* bitmap = static_cast<KRBitmap*>(picture->mBitmap);
  EXPECT_EQ(reinterpret_cast<uint32_t*>(bitmap->bmBits)[80 * 20 - 1], kBlue);
}

TEST(Pictures, GoThroughAFileOntoTheTv) {
  char folder[] = "/tmp/dcXXXXXX";
  const std::string path = std::string(mkdtemp(folder)) + "/a.bmp";
  MemoryDC dc(CreateCompatibleDCEx(nullptr, 6, 4));
  *PixelsOf(dc.get(), 5, 0) = 0x000000FF;
  ASSERT_TRUE(SaveDCToBitmap(dc.get(), path.c_str()));
  int w, h;
  const std::vector<uint32_t> pixels = openbitmap2(path.c_str(), &w, &h);
  ASSERT_EQ(pixels.size(), 24u);
  KM_OSD_ShowBMP2(pixels.data(), 10, 20, w, h);
  // Column 5 of the top row, shown from (10, 20), lands at (15, 20). It was stored with alpha 0
  // and comes back opaque, and the empty pixels turn into opaque black.
  EXPECT_EQ(*PixelsOf(ghOSDDC, 15, 20), kBlue);
  EXPECT_EQ(*PixelsOf(ghOSDDC, 15, 23), 0xFF000000u);
  KM_OSD_fillrect2(0, 0, ghOSDDC->psd->clipw, ghOSDDC->psd->cliph);
  EXPECT_EQ(*PixelsOf(ghOSDDC, 15, 20), 0u);
  // Cut to 100 bytes, the file can't hold its 24 pixels any more, and the reader returns nothing
  // rather than a part.
  std::filesystem::resize_file(path, 100);
  EXPECT_TRUE(openbitmap2(path.c_str(), &w, &h).empty());
  std::filesystem::remove_all(folder);
}

// ---- The pen, 2 x 2

struct Stroke {
  int x1, y1, x2, y2;
  Points painted;
};

TEST(Pen, StampsItsLeadingHalf) {
  MemoryDC pen(CreateCompatibleDCEx(nullptr, 2, 2));
  SetBrushColor(pen.get(), kRed);
  FillBox(pen.get(), 0, 0, 2, 2);
  // The pen has to be taken from its context before the first LineTo.
  ASSERT_EQ(ReFreshSurfacePen(pen.get(), 2, 2), 1);
  const Stroke strokes[] = {
      {10, 10, 13, 10, Box(11, 9, 15, 11)},  // one step past both ends
      {13, 10, 10, 10, Box(8, 9, 12, 11)},
      {10, 10, 10, 10, Box(11, 9, 12, 11)},
      {10, 10, 10, 12, Box(9, 11, 11, 14)},
      {4, 4, 6, 5, {{3, 3}, {4, 3}, {3, 4}, {4, 4}, {4, 5}, {5, 4}, {5, 5}, {6, 4}, {6, 5}}},
      {18, 10, 19, 10, Box(19, 9, 20, 11)},  // the edge of the context cuts
  };
  for (const Stroke& stroke : strokes) {
    MemoryDC dc(CreateCompatibleDCEx(nullptr, 20, 20));
    MoveToOnly(dc.get(), stroke.x1, stroke.y1);
    LineTo(dc.get(), stroke.x2, stroke.y2);
    EXPECT_EQ(PaintedIn(dc.get()), stroke.painted) << stroke.x1 << " to " << stroke.x2;
    // The end becomes the current point, from which a following LineTo would go on.
    EXPECT_EQ(dc->ptx, stroke.x2);
  }
}

TEST(Pen, LinesAreClippedToThePixelsTheyWouldReach) {
  const KRRect rect{0, 0, 10, 10};
  const struct {
    int from[4], to[4], result;
  } cases[] = {
      {{1, 1, 8, 5}, {1, 1, 8, 5}, 1},     {{-5, 1, -2, 8}, {-5, 1, -2, 8}, 0},
      {{3, -4, 3, 20}, {3, 0, 3, 9}, 1},   {{-10, 2, 20, 2}, {0, 2, 9, 2}, 1},
      {{-10, 0, 10, 10}, {0, 5, 8, 9}, 1}, {{0, -10, 10, 10}, {5, 0, 9, 8}, 1},
  };
  for (const auto& one : cases) {
    int at[4];
    std::copy(one.from, one.from + 4, at);
    EXPECT_EQ(LineClipper(&rect, &at[0], &at[1], &at[2], &at[3]), one.result);
    EXPECT_TRUE(std::equal(at, at + 4, one.to)) << at[0] << " " << at[1] << " " << at[2] << " " << at[3];
  }
  // C++ division rounds towards zero and would give -3 here; FloorDiv goes down to -4, and CeilDiv
  // up to -3.
  EXPECT_EQ(FloorDiv(-7, 2), -4);
  EXPECT_EQ(CeilDiv(-7, 2), -3);
  EXPECT_EQ(FloorDiv(7, -2), -4);
  EXPECT_EQ(CeilDiv(7, 2), 4);
}

}  // namespace
}  // namespace ktv
