// Pixels on their way between drawing contexts, bitmaps and pictures.

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <vector>

#include "device/log.h"
#include "platform/board.h"
#include "widget/classic_drawing.h"
#include "widget/cursor.h"
#include "widget/dc.h"
#include "widget/font.h"
#include "widget/image.h"
#include "widget/kept_pictures.h"
#include "widget/screen_device.h"

namespace ktv {

namespace {

// The largest picture that KRChangePngToBmp converts; a larger one stays a PNG.
constexpr int kMostWidth = 3840, kMostHeight = 2160;

// Pitches are in bytes, w is in pixels of four bytes. Bytes between the end of a row and the next
// pitch stay untouched. w must not be negative, as it would turn into a huge size.
void CopyRows(void* to, std::size_t toPitch, const void* from, std::size_t fromPitch, int w, int h) {
  auto* d = static_cast<uint8_t*>(to);
  auto* s = static_cast<const uint8_t*>(from);
  for (int y = 0; y < h; ++y, d += toPitch, s += fromPitch) std::memcpy(d, s, std::size_t{4} * w);
}

void CopyRowsButKey(uint8_t* to, std::size_t toPitch, const uint8_t* from, std::size_t fromPitch, int w,
                    int h, uint32_t key) {
  for (int y = 0; y < h; ++y, to += toPitch, from += fromPitch) {
    auto* d = reinterpret_cast<uint32_t*>(to);
    auto* s = reinterpret_cast<const uint32_t*>(from);
    for (int x = 0; x < w; ++x) {
      // The mask leaves the top byte out of the comparison: with key 0x0000FF00 a pixel 0xFF00FF00
      // counts as the key, and the target keeps what it had.
      if ((s[x] ^ key) & 0xFFFFFF) d[x] = s[x];
    }
  }
}

// A surface for as long as it is needed here.
class DecodedSurface {
 public:
  explicit DecodedSurface(const KRImage& image)
      : handle_(SP_Surface_CreateFromPicture(image.mType, image.mBitmap, image.mDataSize)) {
    // Without a surface memory_ stays zeroed, and CopyTo then copies nothing.
    if (!IsValidSurface(handle_)) return;
    KM_GetSurfaceMemory(handle_, &memory_);
    KM_GetSurfaceInfo(handle_, &info_);
  }
  ~DecodedSurface() {
    if (IsValidSurface(handle_)) KM_DestorySurface(handle_);
  }
  // A copy would destroy the same surface a second time.
  DecodedSurface(const DecodedSurface&) = delete;

  explicit operator bool() const { return IsValidSurface(handle_); }

  // What the file's header said may be more than what came out of the decoder.
  void CopyTo(void* pixels, std::size_t pitch, int w, int h) const {
    if (!memory_.address) return;
    CopyRows(pixels, pitch, memory_.address, memory_.pitch, std::min(w, info_.width),
             std::min(h, info_.height));
  }

 private:
  int32_t handle_;
  KMSurfaceMemory memory_{};
  KMSurfaceInfo info_{};
};

// Hands the bitmap to the image. The former mBitmap is overwritten, not freed, and mType and
// mDataSize are left to the caller.
void TakeBitmap(KRImage* image, KRBitmap* bitmap) {
  image->mBitmap = bitmap;
  image->mWidth = static_cast<int32_t>(bitmap->bmWidth);
  image->mHeight = static_cast<int32_t>(bitmap->bmHeight);
  image->mBitsPerPixel = 32;
  image->mPalette = nullptr;
  image->mColorTable = nullptr;
}

}  // namespace

// Copies a rectangle of the same size on both sides. The result is 0 whether or not anything was
// copied, so it tells the caller nothing.
int BitBltDirect(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy) {
  if (!dst || !src) return 0;
  KMRect to{x, y, w, h}, from{sx, sy, w, h};
  DrawingGuard guard(dst, x, y, w, h);
  KM_SurfaceCopy(SurfaceOf(dst), &to, SurfaceToRead(src), &from);
  return 0;
}

// One of the two sources may be null; its rectangle is then passed as null too. With neither there
// is nothing to blit. The result is 0 in either case.
int BitBltDirectEx(HDC dst, int x, int y, int w, int h, int mode, HDC src1, int sx1, int sy1, int w1, int h1,
                   HDC src2, int sx2, int sy2, int w2, int h2, int b1, int b2) {
  if (!dst || (!src1 && !src2)) return 0;
  KMRect to{x, y, w, h}, from1{sx1, sy1, w1, h1}, from2{sx2, sy2, w2, h2};
  DrawingGuard guard(dst, x, y, w, h);
  KM_SurfaceBlit(SurfaceOf(dst), &to, mode, SurfaceToRead(src1), src1 ? &from1 : nullptr, SurfaceToRead(src2),
                 src2 ? &from2 : nullptr, b1, b2);
  return 0;
}

// Draws the part of the bitmap that begins at (xo, yo), unscaled and cut to the context and the
// bitmap. Gives 0 for a missing argument or a start outside the context, but 1 when clipping
// leaves nothing to draw.
int FillBoxWithBitmapPartDirect(HDC hdc, int x, int y, int w, int h, int bw, int bh, const KRBitmap* bmp,
                                int xo, int yo) {
  if (!hdc || !bmp) return 0;
  const ScreenDevice& device = *hdc->psd;
  const int width = static_cast<int>(bmp->bmWidth), height = static_cast<int>(bmp->bmHeight);
  // A positive bw or bh limits the size; zero or less means the bitmap's own.
  w = std::min(w, bw > 0 ? bw : width);
  h = std::min(h, bh > 0 ? bh : height);
  if (x < 0 || y < 0 || x > device.clipw || y > device.cliph) return 0;
  // A negative offset moves the target instead: xo = -5 with x = 10 and w = 100 becomes xo = 0, x
  // = 15, w = 95. This must precede the clipping below, which relies on the final x and xo.
  if (xo < 0) x -= xo, w += xo, xo = 0;
  if (yo < 0) y -= yo, h += yo, yo = 0;
  // With clipw 1280 and x = 1200, a width of 100 shrinks to 80. The last term keeps the copy from
  // reading past the bitmap's own row.
  w = std::min({w, device.clipw - x, width - xo});
  h = std::min({h, device.cliph - y, height - yo});
  if (w <= 0 || h <= 0 || !bmp->bmBits || !ToDrawInto(hdc->psd)->addr) return 1;

  DrawingGuard guard(hdc, x, y, w, h);
  const uint8_t* from = bmp->bmBits + std::size_t{bmp->bmPitch} * yo + std::size_t{bmp->bmBytesPerPixel} * xo;
  auto* to = reinterpret_cast<uint8_t*>(PixelsOf(hdc, x, y));
  if (bmp->bmType == kBitmapColorKey) {
    CopyRowsButKey(to, device.pitch, from, bmp->bmPitch, w, h, bmp->bmColorKey);
  } else {
    CopyRows(to, device.pitch, from, bmp->bmPitch, w, h);
  }
  return 1;
}

// The first argument is ignored. The caller owns the context it gets.
HDC CreateCompatibleDCExFromImage(HDC, const KRImage* image) {
  if (!image || !image->mBitmap) {
    DebugLog("test/km_sys", __LINE__, "CreateCompatibleDCExFromImage pImage == NULL return NULL");
    return nullptr;
  }
  if (image->mWidth <= 0 || image->mHeight <= 0) return nullptr;
  LockGuard drawing(CritSec_DrawString);
  MemoryDC dc(CreatePictureDC(*image));
  // Released to the caller only once there is a surface to read; otherwise the MemoryDC destroys
  // the context on return.
  if (dc && SurfaceToRead(dc.get())) return dc.release();
  DebugLog("test/km_sys", __LINE__, "surface = NULL\n");
  return nullptr;
}

void SaveDCToMemAsBmp(HDC hdc, int x, int y, int w, int h, KRImage* image) {
  if (!hdc || !image || x < 0 || y < 0 || w <= 0 || h <= 0 || x >= hdc->psd->clipw || y >= hdc->psd->cliph) {
    DebugLog("test/km_sys", __LINE__, "SaveDCToMem: args Error");
    return;
  }
  // The picture may come out smaller than asked for: x = 1270 and w = 20 on a context 1280 wide
  // give 10 columns, and mWidth says so.
  w = std::min(w, hdc->psd->clipw - x);
  h = std::min(h, hdc->psd->cliph - y);
  KRBitmap* bitmap = NewPictureBitmap(w, h);
  if (!bitmap) {
    DebugLog("test/km_sys", __LINE__, "malloc error");
    return;
  }
  // Comes after the allocation has succeeded, so a failure leaves the image as it was.
  TakeBitmap(image, bitmap);
  DrawingGuard guard(hdc, x, y, w, h);
  CopyRows(bitmap->bmBits, bitmap->bmPitch, PixelsOf(hdc, x, y), hdc->psd->pitch, w, h);
}

// Replaces the compressed data of a PNG by 32-bit pixels, within the same KRImage. An image that
// fails the checks or gets no memory is left unchanged.
void KRChangePngToBmp(KRImage* image) {
  if (!image || image->mType != kPicturePng || !image->mBitmap || image->mDataSize <= 0) return;
  LockGuard drawing(CritSec_DrawString);
  const int w = image->mWidth, h = image->mHeight;
  if (w > kMostWidth || h > kMostHeight) {
    DebugLog("test/km_sys", __LINE__, "KRFillBoxWithPng error !!!!!!!!!!!!!!!!!!!!!! return");
    DebugLog("test/km_sys", __LINE__, "width = %d, image->mWidth = %d, height = %d, pBitmap->bmHeight = %d",
             w, w, h, h);
    return;
  }
  if (w <= 0 || h <= 0) return;
  KRBitmap* bitmap = NewPictureBitmap(w, h);
  if (!bitmap) {
    DebugLog("test/km_sys", __LINE__, "malloc error");
    return;
  }
  // Two attempts at decoding, each with its own message; the first that succeeds ends the loop.
  for (const char* failure : {"create surface error\n", "create surface error 2\n"}) {
    if (DecodedSurface decoded(*image); decoded) {
      decoded.CopyTo(bitmap->bmBits, bitmap->bmPitch, w, h);
      break;
    }
    DebugLog("test/km_sys", __LINE__, "%s", failure);
  }
  // The decoder reads from this block, so it must live until the attempts are over, and it must go
  // before TakeBitmap overwrites the pointer.
  std::free(image->mBitmap);
  TakeBitmap(image, bitmap);
  image->mType = 0;
  // With no data size left, a second call returns at its first check.
  image->mDataSize = 0;
}

// Here right and bottom of the rectangle hold a width and a height, not edges. It takes no
// DrawingGuard itself; GetBitmapFromDC does that around it.
int KM_GAL_GetBox(HDC hdc, const KRRect* rect, KRBitmap* bmp) {
  const int x = rect->left, y = rect->top;
  int w = rect->right, h = rect->bottom;
  if (!hdc || x < 0 || y < 0 || w <= 0 || h <= 0) return 0;
  bmp->bmType = kBitmapPlain;
  bmp->bmBitsPerPixel = static_cast<uint8_t>(hdc->psd->bpp);
  bmp->bmBytesPerPixel = static_cast<uint8_t>(hdc->psd->bytespp);
  bmp->bmWidth = static_cast<uint32_t>(w);
  bmp->bmHeight = static_cast<uint32_t>(h);
  bmp->bmReserved = 0;
  // A bitmap that already has bits and a pitch is reused, so its block must hold h rows of that
  // pitch. Otherwise a zeroed block is allocated, which UnloadBitmap frees.
  if (bmp->bmPitch == 0 || !bmp->bmBits) {
    int size = KM_GAL_GetBoxSize(hdc, w, h, &bmp->bmPitch);
    bmp->bmBits = static_cast<uint8_t*>(std::calloc(1, size));
    if (!bmp->bmBits) return 0;
  }
  // Limits the copy, not the bitmap: at x = 1240 of 1280 a width of 100 copies 40 columns, while
  // bmWidth stays 100. In a fresh block the other columns are zero.
  w = std::min(w, hdc->psd->clipw - x);
  h = std::min(h, hdc->psd->cliph - y);
  if (w > 0 && h > 0) CopyRows(bmp->bmBits, bmp->bmPitch, PixelsOf(hdc, x, y), hdc->psd->pitch, w, h);
  return 1;
}

int GetBitmapFromDC(HDC hdc, int x, int y, int w, int h, KRBitmap* bmp) {
  if (!hdc) return 0;
  KRRect area{x, y, w, h};
  DrawingGuard guard(hdc, x, y, w, h);
  return KM_GAL_GetBox(hdc, &area, bmp);
}

void UnloadBitmap(KRBitmap* bmp) {
  std::free(bmp->bmBits);
  // Makes a second call do nothing and lets KM_GAL_GetBox allocate afresh. The KRBitmap itself
  // remains the caller's.
  bmp->bmBits = nullptr;
}

// Counts how many surfaces of 1280 x 720 can be created, up to 200. They stay allocated after the
// call, and a later call adds to them.
int ShowSurfaceMem() {
  static std::vector<int32_t> surfaces;
  while (surfaces.size() < 200) {
    const int32_t surface = KM_CreateSurface(1280, 720);
    if (!IsValidSurface(surface)) break;
    surfaces.push_back(surface);
  }
  return static_cast<int>(surfaces.size());
}

int SaveDCToBitmap(HDC hdc, const char* path) {
  if (!hdc) return 0;
  const int32_t w = hdc->psd->xres, h = hdc->psd->yres;
  // Packed, because padding after the two magic bytes would shift every later field and break the
  // 54-byte header.
  struct __attribute__((packed)) {
    char magic[2] = {'B', 'M'};
    uint32_t size, reserved = 0, start = 54, headerSize = 40;
    int32_t width, height;
    uint16_t planes = 1, bits = 32;
    uint32_t rest[6] = {};
  } header;
  static_assert(sizeof header == 54);
  // For 1280 x 720 this is 54 + 3686400 = 3686454 bytes.
  header.size = sizeof header + 4 * w * h;
  header.width = w;
  header.height = h;
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(&header), sizeof header);
  DrawingGuard guard(hdc, 0, 0, w, h);
  // A BMP with a positive height stores its bottom row first. Rows of four-byte pixels need no
  // padding to a multiple of four.
  for (int y = h - 1; y >= 0; --y) file.write(reinterpret_cast<const char*>(PixelsOf(hdc, 0, y)), 4 * w);
  // A path that could not be opened ends here as 0 too, since the stream stays failed through the
  // writes.
  return file.good();
}

}  // namespace ktv
