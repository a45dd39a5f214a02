// Contexts of picture files: equal ones are decoded once, pixels go and come back, and one may be drawn into.
#include "widget/kept_pictures.h"

#include <gtest/gtest.h>

#include "platform/board.h"
#include "widget/image.h"
#include "widget/krdc.h"
#include "widget/picture_files.h"

namespace ktv {
namespace {

// Turns PNG files into picture contexts and watches when their pixels exist. ContextOf makes a
// context, SurfaceFor asks for its surface and Shown blits one pixel out of it, which brings back
// pixels that were dropped. Surfaces are shared between equal files until one is drawn into, and a
// SurfaceToRead keeps its surface alive.
constexpr uint32_t kRed = 0xffff0000, kBlue = 0xff0000ff;

MemoryDC ContextOf(const Bytes& file) {
  PicturePtr image(KRImageCreate());
  KRImageLoadPng(image.get(), const_cast<char*>(file.data()), int32_t(file.size()));
  MemoryDC dc(CreatePictureDC(*image));
  // The record only borrowed the bytes of the caller's string, so it must forget them before
  // PicturePtr frees it.
  image->mBitmap = nullptr;
  return dc;
}

// The hold ends on return, so the number may name a surface that goes later.
int32_t SurfaceFor(const MemoryDC& dc) { return SurfaceToRead(dc.get()); }

uint32_t Shown(const MemoryDC& dc, int x, int y) {
  MemoryDC target(CreateCompatibleDCEx(nullptr, 1, 1));
  KRBitBlt(target.get(), 0, 0, 1, 1, dc.get(), x, y);
  return *PixelsOf(target.get());
}

TEST(KeptPictures, EqualFilesAreDecodedOnceAndDrawingIntoOneLeavesTheOther) {
  const Bytes file = PngOf(Pixels(10, 10, kRed));
  const MemoryDC one = ContextOf(file), other = ContextOf(file);
  EXPECT_GT(SurfaceFor(one), 0);
  EXPECT_EQ(SurfaceFor(one), SurfaceFor(other));
  SetBrushColor(one.get(), kBlue);
  FillBox(one.get(), 0, 0, 5, 10);
  EXPECT_EQ(Shown(one, 4, 9), kBlue);
  EXPECT_EQ(Shown(one, 5, 9), kRed);
  EXPECT_EQ(Shown(other, 4, 9), kRed);
}

TEST(KeptPictures, PixelsGoWhenOthersAreDrawnAndComeBack) {
  constexpr int kMany = 12;  // more than are kept
  std::vector<MemoryDC> pictures;
  for (int n = 0; n < kMany; ++n) pictures.push_back(ContextOf(PngOf(Pixels(1280, 720, kRed + n))));
  // Keeps the first surface through the loop, while the second, with no reader, is dropped.
  const SurfaceToRead held(pictures[0].get());
  const int32_t second = SurfaceFor(pictures[1]);
  for (int n = 0; n < kMany; ++n) EXPECT_EQ(Shown(pictures[n], 1279, 719), kRed + n);
  KMSurfaceInfo size = {};
  EXPECT_LT(KM_GetSurfaceInfo(second, &size), 0);
  EXPECT_EQ(KM_GetSurfaceInfo(held, &size), 0) << "somebody reads it";
  EXPECT_EQ(Shown(pictures[1], 0, 0), kRed + 1);
}

TEST(KeptPictures, ASizeThatNoPictureHasGivesNoContext) {
  Bytes file = PngOf(Pixels(10, 10, kRed));
  file[16] = 7;  // 117,440,522 pixels wide
  EXPECT_FALSE(ContextOf(file));
}

TEST(KeptPictures, ABrokenFileShowsNothing) {
  // Sixty bytes still include the header with the size, but not all of the pixel data.
  const MemoryDC broken = ContextOf(PngOf(Pixels(10, 10, kRed)).substr(0, 60));
  ASSERT_TRUE(broken);
  EXPECT_EQ(WidthOf(broken), 10);
  EXPECT_EQ(SurfaceFor(broken), 0);
  EXPECT_EQ(Shown(broken, 5, 5), 0u);
  *PixelsOf(broken.get(), 5, 5) = kBlue;
  EXPECT_EQ(Shown(broken, 5, 5), kBlue);
}

}  // namespace
}  // namespace ktv
