// The picture record: decoded pixels, or the untouched bytes of a PNG or JPEG file that are decoded when
// drawn.
//
// Pixels are 0xAARRGGBB (bytes B, G, R, A), rows top-down and directly one after another.
#pragma once

#include <cstdint>
#include <memory>

#include "device/krstring.h"
#include "widget/dc.h"

namespace ktv {

struct Gif89aDecoder;  // widget/gif.h

enum PictureType : int32_t { kPictureJpeg = 0, kPicturePng = 1, kPictureBitmap = 2 };

// mDataSize > 0: mBitmap holds that many bytes of a compressed file. mDataSize 0: mBitmap is a KRBitmap or
// null. One malloc block made by KRImageCreate; whatever its pointers hold was allocated with malloc too.
struct KRImage {
  int32_t mWidth, mHeight;
  int16_t mBitsPerPixel;
  void* mPalette;  // never used
  int32_t mPaletteSize;
  KRString mPath;  // as it was given to the loader
  int32_t mRefCount;
  Gif89aDecoder* mGif;
  void* mReserved;
  int32_t mPixelFormat;  // 2: 32-bit pixels from the toolkit's own GIF decoder
  void* mBitmap;
  void* mColorTable;
  int32_t mType;  // PictureType; the board's decoder takes it as its selector
  int32_t mReserved2;
  int32_t mTransparent;
  int16_t mColorKey;
  int32_t mPending;
  int32_t mDeleteRequested;
  int32_t mDataSize;

  int32_t mGifDataSize;
  void* mGifFileType;  // giflib's handle
  void* mGifData;
  int32_t mGifReadPos;

  int32_t nFrameCnt;     // frames read so far
  int32_t nMaxFrameCnt;  // frames of the animation, 0 until its end was seen
  int32_t nFrameDelay;   // milliseconds
  int32_t hGifDecoder;   // the board's GIF decoder, -1: none

  char szMD5[128];
};

// The decoded pixels, or null for a compressed or an empty picture.
inline KRBitmap* PixelsOf(const KRImage& image) {
  return image.mDataSize == 0 ? static_cast<KRBitmap*>(image.mBitmap) : nullptr;
}

// ---- Records

KRImage* KRImageCreate();
int KRImageDestroy(KRImage* image);
struct DestroyPicture {
  void operator()(KRImage* image) const { KRImageDestroy(image); }
};
using PicturePtr = std::unique_ptr<KRImage, DestroyPicture>;

KRImage* KRCopyImage(const KRImage* from, KRImage* to);  // null: nothing copied
int KRUnLoadImage(KRImage* image);                       // one user less; the last one releases it
void KRCleanImageList();
int KRAsyncImageSize();

// A block of one KRBitmap header and its zeroed pixels, for mBitmap. Null for sizes below 1 or past 2 GB.
KRBitmap* NewPictureBitmap(int64_t width, int64_t height);

// A whole file or URL in a new malloc block with a zero byte behind it. 1, or 0 with the buffer null.
int KRFileLoadSync(char** buffer, const char* path, int32_t* length);

// Non-zero: the venue's file server wants names in UTF-8.
int SetIsLinuxServerFlag(int flag);
int CheckIsLinuxServer();  // 1 only for a flag of exactly 1

// There is no loading thread; these answer at once.
int KRImageStopIfPending(KRImage* image);
int KRImageRemoveMessage(KRImage* image);
int KRImageIsAni(KRImage* image);
int KRImageFirst();
int KRImageReleaseData();
int KRImageLoadThread();
int KRImageLoad();
KRImage* KRLoadImage();
KRImage* KRLoadImageGlobal();
void* KRImageGetData(KRImage* image);

// ---- Loaders: they fill an empty record and block for the whole download. 1 success, 0 failure.

// By the path's ending: .gif, .bmp, .png or .jpg. Any other path gives 1 and an empty record.
int KRImageLoadSync(KRImage* image, const char* path);
int KRImageLoadSyncCreateMD5(KRImage* image, const char* path, int withMd5);

// Takes over the malloc block, also on failure; a null buffer or a length below 1 stays with the caller.
int KRImageLoadPicFromBuff(KRImage* image, void* buffer, int32_t length);

// Only borrows the bytes: set mBitmap to null before the record is destroyed.
int KRImageLoadPng(KRImage* image, void* buffer, int32_t length);
int KRImageLoad32BMP(KRImage* image, const char* path);

// A 32-bit BMP in memory becomes a bitmap header whose pixels lie in that buffer, turned upright in place.
int KRCheckImgBufIsBMP32(void* buffer, int32_t length, KRBitmap* bitmap);
// The same with pixels of its own (malloc). 0 success, -1 no memory or a size that the bytes don't hold, -2
// old header.
int KRImageLoadBitmapFromBitmapBuffer(KRBitmap* bitmap, const void* buffer, int32_t length);

struct PictureSize {
  int32_t width, height;
};
void GetJPGSize(PictureSize* size, const void* buffer,
                int32_t length);  // -1 x -1 when no frame header is found
int isJPEGFlag(uint8_t byte);
int isJPEG(const void* buffer);
int getFlagLength(const uint8_t* marker);
int Change(void* bigEndian);  // turns four bytes in place

// ---- Raw pixel blocks inside server data: u32 length with this head, u32 height, u32 width, pixels.
// Size is the number of bytes that the caller holds from the block's start; a block that reaches past it is
// refused.

// The picture's pixels stay in the block.
int KRImageLoadBitmap(KRImage* image, void* block, uint32_t size);
// A copy of a 16-bit block.
int KRImageLoadBitmapActor(KRImage* image, const void* block, uint32_t size);
int KRImageLoadBitmapOnePacket(KRImage* image, const void* block, uint32_t size);
// A 64-byte head with the height at byte 24 and the width at byte 28.
int KRImageLoadBitmap2(KRBitmap* bitmap, void* block, uint32_t size);

// Up to eight photos of one reply. The slot (0 to 8) takes over the malloc block and frees the one before it.
// A null packet frees all slots.
int KRImageLoadBitmapQuean(KRImage** images, void* packet, uint32_t size, int slot, int32_t* count);
int KRImageLoadBitmapQueanEx(KRImage** images, void* packet, uint32_t size, int slot, int32_t* count);
int KRImageLoadBitmapSingleQuean(KRImage** images, void* packet, uint32_t size);  // 16-bit photos

}  // namespace ktv
