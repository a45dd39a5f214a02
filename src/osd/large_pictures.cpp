/*
 * Turns encoded images that are too large to draw directly into pictures of about the TV's size or
 * less. A JPEG is first decoded at a reduced scale; if that fails, and for other types, the board
 * decodes it whole and a blit shrinks it. A null result means that neither way worked.
 */
#include "osd/large_pictures.h"

#include <turbojpeg.h>

#include <algorithm>
#include <memory>

#include "osd/drawing.h"
#include "platform/board.h"

namespace ktv {

namespace {

constexpr int kDrawnWidth = 3840, kDrawnHeight = 2160;  // the most that KRFillBoxWithPng takes
constexpr int kTvWidth = 1920, kTvHeight = 1080;
constexpr int kLongestSide = 8192;
constexpr int kScaledCopy = 1;

// The decoder leaves out detail by itself, in eighths: the whole photo never stands in memory.
MemoryDC DecodeSmallJpeg(const KRImage& image) {
  const std::unique_ptr<void, decltype(&tjDestroy)> jpeg(tjInitDecompress(), tjDestroy);
  const auto* bytes = static_cast<const unsigned char*>(image.mBitmap);
  int width, height, sampling, colours;
  if (!jpeg ||
      tjDecompressHeader3(jpeg.get(), bytes, image.mDataSize, &width, &height, &sampling, &colours) ||
      std::max(width, height) > kLongestSide)
    return nullptr;
  // A photo of 4000 x 3000 allows 3 eighths by width and 2 by height; 2 makes it 1000 x 750. The
  // upper limit of 8 keeps small ones from growing.
  const tjscalingfactor scale = {std::clamp(std::min(8 * kTvWidth / width, 8 * kTvHeight / height), 1, 8), 8};
  width = TJSCALED(width, scale);
  height = TJSCALED(height, scale);
  MemoryDC picture = NewOsdPicture(width, height);
  if (!picture) return nullptr;
  auto* pixels = reinterpret_cast<unsigned char*>(PixelsOf(picture.get(), 0, 0));
  const int failed = tjDecompress2(jpeg.get(), bytes, image.mDataSize, pixels, width, 4 * width, height,
                                   TJPF_BGRA, TJFLAG_LIMITSCANS);
  // On failure the half-drawn picture is dropped, and ScaledDown tries the board's decoder.
  return failed ? nullptr : std::move(picture);
}

MemoryDC DecodeAndShrink(const KRImage& image) {
  // Checked before decoding, since here the whole image has to stand in memory; in 64 bits, so
  // that the product can't overflow.
  if (int64_t(image.mWidth) * image.mHeight > kMostPixels) return nullptr;
  const int32_t whole = SP_Surface_CreateFromPicture(image.mType, image.mBitmap, image.mDataSize);
  KMSurfaceInfo size = {};
  if (!whole) return nullptr;
  KM_GetSurfaceInfo(whole, &size);
  const KMRect from = {0, 0, int(size.width), int(size.height)};
  const double scale = std::min({1.0, double(kTvWidth) / from.w, double(kTvHeight) / from.h});
  // At least one pixel: 8000 x 1 shrinks to 1920 x 1, not to a height of 0.
  const KMRect to = {0, 0, std::max(int(from.w * scale), 1), std::max(int(from.h * scale), 1)};
  MemoryDC picture = NewOsdPicture(to.w, to.h);
  if (picture) KM_SurfaceBlit(SurfaceOf(picture.get()), &to, kScaledCopy, whole, &from, whole, &from, 0, 255);
  // Reached without a picture too, so the decoded surface is given back either way.
  KM_DestorySurface(whole);
  return picture;
}

}  // namespace

bool IsTooLargeToDraw(const KRImage& image) {
  return image.mDataSize > 0 && (image.mWidth > kDrawnWidth || image.mHeight > kDrawnHeight);
}

// The board's decoder also takes JPEG files with stray bytes or four inks.
MemoryDC ScaledDown(const KRImage& image) {
  MemoryDC picture = image.mType == kPictureJpeg ? DecodeSmallJpeg(image) : nullptr;
  return picture ? std::move(picture) : DecodeAndShrink(image);
}

}  // namespace ktv
