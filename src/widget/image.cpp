#include "widget/image.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <span>
#include <string>

#include "device/file.h"
#include "device/gbk.h"
#include "device/krlist.h"
#include "device/log.h"
#include "device/md5.h"
#include "widget/gif.h"
#include "widget/kept_pictures.h"

namespace ktv {

constexpr char kSource[] = "krevice/krimage";

template <typename T>
static T Load(const void* bytes) {  // little-endian, at any address
  T value;
  std::memcpy(&value, bytes, sizeof value);
  return value;
}

// The header of plain pixels that lie anywhere.
static KRBitmap HeaderOver(void* pixels, int width, int height, int bytesPerPixel) {
  KRBitmap bitmap = {};
  bitmap.bmBitsPerPixel = static_cast<uint8_t>(bytesPerPixel * 8);
  bitmap.bmBytesPerPixel = static_cast<uint8_t>(bytesPerPixel);
  bitmap.bmWidth = width;
  bitmap.bmHeight = height;
  bitmap.bmPitch = width * bytesPerPixel;
  bitmap.bmBits = static_cast<uint8_t*>(pixels);
  return bitmap;
}

// ---- Records

static KR_Array globalImageArray;
static int IsLinuxServer = 0;

KRImage* KRImageCreate() {
  auto* image = static_cast<KRImage*>(std::calloc(1, sizeof(KRImage)));
  if (!image) return nullptr;
  KRString_Init(&image->mPath);
  image->mRefCount = 1;
  image->mPixelFormat = 2;
  image->hGifDecoder = -1;
  return image;
}

int KRImageDestroy(KRImage* image) {
  if (!image) return 0;
  if (image->mPending) {
    image->mDeleteRequested = 1;
    return 1;
  }
  std::free(image->mBitmap);
  std::free(image->mColorTable);
  CloseGif(image);
  KRString_DKRString(&image->mPath);
  std::free(image);
  return 1;
}

KRBitmap* NewPictureBitmap(int64_t width, int64_t height) {
  constexpr int64_t kMostPixels = (INT32_MAX - sizeof(KRBitmap)) / 4;
  if (width <= 0 || height <= 0 || width > kMostPixels / height) return nullptr;
  auto* bitmap = static_cast<KRBitmap*>(std::calloc(1, sizeof(KRBitmap) + 4 * width * height));
  if (!bitmap) return nullptr;
  *bitmap = HeaderOver(bitmap + 1, static_cast<int>(width), static_cast<int>(height), 4);
  return bitmap;
}

// A plain bitmap with 16-bit pixels; its block is larger than it needs.
static KRBitmap* NewBitmap16(uint32_t width, uint32_t height) {
  KRBitmap* bitmap = NewPictureBitmap(width, height);
  if (!bitmap) return nullptr;
  bitmap->bmBitsPerPixel = 16;
  bitmap->bmBytesPerPixel = 2;
  bitmap->bmPitch = width * 2;
  return bitmap;
}

static KRBitmap* CopyOf(const KRBitmap& from) {
  if (!from.bmBits) return nullptr;
  KRBitmap* copy = from.bmBytesPerPixel == 2 ? NewBitmap16(from.bmWidth, from.bmHeight)
                                             : NewPictureBitmap(from.bmWidth, from.bmHeight);
  if (!copy) return nullptr;
  copy->bmType = from.bmType;
  copy->bmColorKey = from.bmColorKey;
  for (uint32_t row = 0; row < from.bmHeight; ++row)
    std::memcpy(copy->bmBits + size_t{row} * copy->bmPitch, from.bmBits + size_t{row} * from.bmPitch,
                copy->bmPitch);
  return copy;
}

KRImage* KRCopyImage(const KRImage* from, KRImage* to) {
  if (!from || !to) return nullptr;
  void* copy = nullptr;
  if (const KRBitmap* bitmap = PixelsOf(*from)) {
    copy = CopyOf(*bitmap);
  } else if (from->mBitmap) {
    copy = std::malloc(from->mDataSize);
    if (copy) std::memcpy(copy, from->mBitmap, from->mDataSize);
  }
  if (from->mBitmap && !copy) {
    KRDebugFunction(kSource, __LINE__, "malloc error");
    return nullptr;
  }
  to->mBitmap = copy;
  to->mDataSize = from->mDataSize;
  to->mWidth = from->mWidth;
  to->mHeight = from->mHeight;
  to->mBitsPerPixel = from->mBitsPerPixel;
  to->mType = from->mType;
  to->mPalette = nullptr;
  to->mColorTable = nullptr;
  return to;
}

int KRUnLoadImage(KRImage* image) {
  if (!image) return 0;
  if (--image->mRefCount > 0) return 1;
  KR_ArrayRemoveElement(&globalImageArray, image);
  KRImageDestroy(image);
  return 1;
}

void KRCleanImageList() {
  for (int32_t i = 0; i < globalImageArray.mCount; ++i)
    KRImageDestroy(static_cast<KRImage*>(globalImageArray.mItems[i]));
  KR_ArrayClear(&globalImageArray);
}

int KRAsyncImageSize() {
  int count = 0;
  for (int32_t i = 0; i < globalImageArray.mCount; ++i)
    count += static_cast<KRImage*>(globalImageArray.mItems[i])->mDeleteRequested != 0;
  return count;
}

int SetIsLinuxServerFlag(int flag) { return IsLinuxServer = flag; }
int CheckIsLinuxServer() { return IsLinuxServer == 1; }

int KRImageStopIfPending(KRImage* image) { return image != nullptr; }
int KRImageRemoveMessage(KRImage* image) { return image != nullptr; }
int KRImageIsAni(KRImage*) { return 0; }
int KRImageFirst() { return 1; }
int KRImageReleaseData() { return 1; }
int KRImageLoadThread() { return 0; }
int KRImageLoad() { return 1; }
KRImage* KRLoadImage() { return nullptr; }
KRImage* KRLoadImageGlobal() { return nullptr; }
void* KRImageGetData(KRImage*) { return nullptr; }

// ---- Whole files

int KRFileLoadSync(char** buffer, const char* path, int32_t* length) {
  if (!buffer) return 0;
  *buffer = nullptr;
  if (!path) {
    KRDebugFunction(kSource, __LINE__, "file = NULL\n");
    return 0;
  }
  FileHandle file(KRFileOpen(path));
  if (KRFileLength(file.get()) <= 0) {
    KRDebugFunction(kSource, __LINE__, "load 0");
    return 0;
  }
  *buffer = ReadWhole(file.get()).release();
  if (!*buffer) {
    KRDebugFunction(kSource, __LINE__, "read error\n");
    return 0;
  }
  if (length) *length = KRFileLength(file.get());
  return 1;
}

// ---- JPEG and PNG heads

int isJPEGFlag(uint8_t byte) { return byte == 0xff; }

int isJPEG(const void* buffer) {
  auto* bytes = static_cast<const uint8_t*>(buffer);
  return bytes[0] == 0xff && bytes[1] == 0xd8;
}

static int BigEndian16(const uint8_t* bytes) { return bytes[0] << 8 | bytes[1]; }

int getFlagLength(const uint8_t* marker) {
  int code = marker[1];
  bool known =
      (code >= 0xc0 && code <= 0xc4) || code == 0xda || code == 0xdb || (code >= 0xe0 && code <= 0xef);
  return known ? BigEndian16(marker + 2) : 0;
}

int Change(void* bigEndian) {
  auto* bytes = static_cast<uint8_t*>(bigEndian);
  std::reverse(bytes, bytes + 4);
  return Load<int32_t>(bytes);
}

// Frame headers are FF C0 to FF C3. The first C0 counts; without one the last of the lowest kind does.
void GetJPGSize(PictureSize* size, const void* buffer, int32_t length) {
  *size = {-1, -1};
  auto* bytes = static_cast<const uint8_t*>(buffer);
  int lowest = 0xc3;
  if (length >= 4 && isJPEG(buffer)) {
    for (int64_t at = 2; at + 4 <= length;) {
      if (!isJPEGFlag(bytes[at])) {
        ++at;
        continue;
      }
      int code = bytes[at + 1];
      if (code >= 0xc0 && code <= lowest && at + 9 <= length) {
        lowest = code;
        *size = {BigEndian16(bytes + at + 7), BigEndian16(bytes + at + 5)};
        if (code == 0xc0) break;
      }
      at += getFlagLength(bytes + at) + 2;
    }
  }
  DebugLog(kSource, __LINE__, "jpg size w %d h %d\n", size->width, size->height);
}

// 0 x 0 for a size that no picture has: windows count with these numbers.
static PictureSize PngSize(const uint8_t* bytes) {
  constexpr int kLongestSide = 8192;  // of what can be decoded
  std::array<uint8_t, 8> head;
  std::memcpy(head.data(), bytes + 16, 8);
  const PictureSize size = {Change(&head[0]), Change(&head[4])};
  const bool isPossible =
      std::min(size.width, size.height) > 0 && std::max(size.width, size.height) <= kLongestSide;
  return isPossible ? size : PictureSize{0, 0};
}

// ---- BMP

namespace {

constexpr int kBmpHead = 54, kBmpPalette = 1024;

struct BmpHead {
  int32_t width, height, bits;
};

BmpHead ReadBmpHead(const uint8_t* bytes) {
  return {Load<int32_t>(bytes + 18), Load<int32_t>(bytes + 22), Load<uint16_t>(bytes + 28)};
}

bool IsBmp(std::span<const uint8_t> bytes) {
  return bytes.size() >= kBmpHead && bytes[0] == 'B' && bytes[1] == 'M';
}

bool IsPng(std::span<const uint8_t> bytes) {
  return bytes.size() >= 24 && std::memcmp(bytes.data(), "\x89PNG\r\n\x1a\n", 8) == 0;
}

// Rows bottom-up, pixels always right behind the head and the palette. Null for a size that the bytes don't
// hold.
KRBitmap* DecodeBmp(std::span<const uint8_t> bytes) {
  BmpHead head = ReadBmpHead(bytes.data());
  if (head.width <= 0 || head.height <= 0 || (head.bits != 8 && head.bits != 24 && head.bits != 32))
    return nullptr;
  int64_t rowBytes = (int64_t{head.width} * (head.bits / 8) + 3) & ~int64_t{3};
  int64_t columns = head.bits == 8 ? rowBytes : head.width;
  size_t start = head.bits == 8 ? kBmpHead + kBmpPalette : kBmpHead;
  if (bytes.size() < start || rowBytes > static_cast<int64_t>(bytes.size() - start) / head.height)
    return nullptr;

  KRBitmap* bitmap = NewPictureBitmap(columns, head.height);
  if (!bitmap) {
    KRDebugFunction(kSource, __LINE__, "malloc error");
    return nullptr;
  }
  const uint8_t* palette = bytes.data() + kBmpHead;
  for (int row = 0; row < head.height; ++row) {
    const uint8_t* from = bytes.data() + start + rowBytes * (head.height - 1 - row);
    auto* to = reinterpret_cast<uint32_t*>(bitmap->bmBits + size_t{bitmap->bmPitch} * row);
    if (head.bits == 32) std::memcpy(to, from, size_t{4} * head.width);
    if (head.bits == 24)
      for (int x = 0; x < head.width; ++x, from += 3)
        to[x] = 0xff000000 | from[2] << 16 | from[1] << 8 | from[0];
    if (head.bits == 8)
      for (int x = 0; x < head.width; ++x) to[x] = 0xff000000 | Load<uint32_t>(palette + 4 * from[x]);
  }
  return bitmap;
}

// Whether width x height pixels stand in `room` bytes.
bool Holds(int64_t room, int64_t width, int64_t height, int bytesPerPixel) {
  return width > 0 && height > 0 && width <= INT32_MAX / bytesPerPixel &&
         height <= room / (width * bytesPerPixel);
}

}  // namespace

int KRCheckImgBufIsBMP32(void* buffer, int32_t length, KRBitmap* bitmap) {
  auto* bytes = static_cast<uint8_t*>(buffer);
  if (!bytes || length < kBmpHead || !IsBmp({bytes, size_t{1} * length})) return 0;
  BmpHead head = ReadBmpHead(bytes);
  if (head.bits != 32 || !Holds(length - kBmpHead, head.width, head.height, 4)) return 0;
  *bitmap = HeaderOver(bytes + kBmpHead, head.width, head.height, 4);
  for (int top = 0, bottom = head.height - 1; top < bottom; ++top, --bottom) {
    uint8_t* upper = bitmap->bmBits + size_t{bitmap->bmPitch} * top;
    std::swap_ranges(upper, upper + bitmap->bmPitch, bitmap->bmBits + size_t{bitmap->bmPitch} * bottom);
  }
  return 1;
}

int KRImageLoadBitmapFromBitmapBuffer(KRBitmap* bitmap, const void* buffer, int32_t length) {
  *bitmap = {};
  auto* bytes = static_cast<const uint8_t*>(buffer);
  if (!bytes || length < kBmpHead) return -1;
  if (Load<uint32_t>(bytes + 14) == 12) {
    KRDebugFunction(kSource, __LINE__, "not support\n");
    return -2;
  }
  BmpHead head = ReadBmpHead(bytes);
  if (!Holds(length - kBmpHead, head.width, head.height, 4)) return -1;
  KRBitmap upright = HeaderOver(nullptr, head.width, head.height, 4);
  upright.bmBits = static_cast<uint8_t*>(std::malloc(size_t{upright.bmPitch} * head.height));
  if (!upright.bmBits) {
    KRDebugFunction(kSource, __LINE__, "Error with malloc \n");
    return -1;
  }
  for (int row = 0; row < head.height; ++row)
    std::memcpy(upright.bmBits + size_t{upright.bmPitch} * row,
                bytes + kBmpHead + size_t{upright.bmPitch} * (head.height - 1 - row), upright.bmPitch);
  *bitmap = upright;
  return 0;
}

// ---- Loading by content

namespace {

// What the log says about a file of each ending.
struct LoadTexts {
  const char *open, *tooShort, *read;
  int minimum;
  const char *png, *jpeg, *bmp, *other;
};
constexpr LoadTexts kBmpTexts = {"load bmp file open error\n",
                                 "load bmp file length <= 279 return false\n",
                                 "bmp download  read error\n",
                                 280,
                                 "bmp to png nWidth = %d,nHeight = %d\n",
                                 "bmp to jpg nWidth = %d,nHeight = %d\n",
                                 "BMPPPPPPPPPP bmp.BiBitCount = %d",
                                 "bmp to other file download error\n"};
constexpr LoadTexts kPngTexts = {
    "load png file open error\n",
    "load png file length <= 0 return false\n",
    "Read png File ERROR\n",
    1,
    "png nWidth = %d,nHeight = %d\n",
    "jpg nWidth = %d,nHeight = %d\n",
    "load png but is bmp bmp.BiBitCount = %d, bmp.BiHeight = %d, bmp.BiWidth = %d\n",
    "png download error\n"};
constexpr LoadTexts kJpegTexts = {
    "load jpg file open error\n",
    "load jpg file length <= 0 return false\n",
    "Read jpg File ERROR\n",
    1,
    "jpg to png nWidth = %d,nHeight = %d\n",
    "jpg nWidth = %d,nHeight = %d\n",
    "load jpg but is bmp bmp.BiBitCount = %d, bmp.BiHeight = %d, bmp.BiWidth = %d\n",
    "jpg download error\n"};

void TakeCompressed(KRImage& image, void* bytes, int32_t length, PictureType type, PictureSize size) {
  image.mBitmap = bytes;
  image.mDataSize = length;
  image.mType = type;
  image.mWidth = size.width;
  image.mHeight = size.height;
  image.mBitsPerPixel = 32;
  image.mPalette = nullptr;
  image.mPaletteSize = 0;
  image.mColorTable = nullptr;
}

void TakeBitmap(KRImage& image, KRBitmap* bitmap) {
  TakeCompressed(image, bitmap, 0, kPictureBitmap,
                 {static_cast<int32_t>(bitmap->bmWidth), static_cast<int32_t>(bitmap->bmHeight)});
}

// PNG and JPEG bytes go into the record as they are, a BMP is decoded.
int TakeFile(KRImage& image, HeapBlock<void> block, int32_t length, const LoadTexts& texts) {
  std::span<const uint8_t> bytes(static_cast<const uint8_t*>(block.get()), length);
  image.mDataSize = 0;
  if (IsPng(bytes)) {
    TakeCompressed(image, block.release(), length, kPicturePng, PngSize(bytes.data()));
    DebugLog(kSource, __LINE__, texts.png, image.mWidth, image.mHeight);
    return 1;
  }
  if (length >= 4 && isJPEG(bytes.data())) {
    PictureSize size;
    GetJPGSize(&size, bytes.data(), length);
    TakeCompressed(image, block.release(), length, kPictureJpeg, size);
    DebugLog(kSource, __LINE__, texts.jpeg, image.mWidth, image.mHeight);
    return 1;
  }
  if (!IsBmp(bytes)) {
    KRDebugFunction(kSource, __LINE__, texts.other);
    return 0;
  }
  BmpHead head = ReadBmpHead(bytes.data());
  DebugLog(kSource, __LINE__, texts.bmp, head.bits, head.height, head.width);
  KRBitmap* bitmap = DecodeBmp(bytes);
  if (!bitmap) return 0;
  TakeBitmap(image, bitmap);
  return 1;
}

HeapBlock<void> ReadPicture(const char* path, const LoadTexts& texts, int32_t& length) {
  FileHandle file(KRFileOpen(path));
  length = file ? KRFileLength(file.get()) : 0;
  const char* problem = !file ? texts.open : length < texts.minimum ? texts.tooShort : nullptr;
  HeapBlock<void> block(problem ? nullptr : ReadWhole(file.get(), kPictureFile).release());
  if (!problem && !block) problem = texts.read;
  if (problem) KRDebugFunction(kSource, __LINE__, problem);
  return block;
}

// A path has the ending when the first place where it occurs is the path's end.
bool EndsWith(const KRString& path, const char* ending) {
  return path.mLength >= 4 && KRString_FindPChar(&path, ending, 1) == path.mLength - 4;
}

const LoadTexts* TextsOf(const KRString& path) {
  if (EndsWith(path, ".bmp")) return &kBmpTexts;
  if (EndsWith(path, ".png")) return &kPngTexts;
  if (EndsWith(path, ".jpg")) return &kJpegTexts;
  return nullptr;
}

bool TakePath(KRImage* image, const char* path) {
  if (!image || !path) {
    KRDebugFunction(kSource, __LINE__, "pThis = NULL || file = NULL\n");
    return false;
  }
  KRDebugFunction(kSource, __LINE__, path);
  KRString_AssignPChar(&image->mPath, path);
  return true;
}

}  // namespace

int KRImageLoadSync(KRImage* image, const char* path) {
  if (!TakePath(image, path)) return 0;
  std::string opened = path;
  if (IsLinuxServer) opened = gbk::ToUtf8(opened).value_or(opened);
  if (EndsWith(image->mPath, ".gif")) return OpenAnimation(image, opened.c_str());
  const LoadTexts* texts = TextsOf(image->mPath);
  if (!texts) return 1;
  int32_t length = 0;
  HeapBlock<void> block = ReadPicture(opened.c_str(), *texts, length);
  return block ? TakeFile(*image, std::move(block), length, *texts) : 0;
}

int KRImageLoadSyncCreateMD5(KRImage* image, const char* path, int withMd5) {
  if (!TakePath(image, path)) return 0;
  if (EndsWith(image->mPath, ".gif")) {
    image->mGif = new Gif89aDecoder;
    if (NewGif89a_Load(image->mGif, path)) return NewGif89a_FirstImage(image->mGif, image);
    KRDebugFunction(kSource, __LINE__, "enter newgif89a_load error");
    delete image->mGif;
    image->mGif = nullptr;
    return 0;
  }
  if (!TextsOf(image->mPath)) return 1;
  int32_t length = 0;
  HeapBlock<void> block = ReadPicture(path, kPngTexts, length);
  if (!block) return 0;
  std::memset(image->szMD5, 0, sizeof image->szMD5);
  if (withMd5 > 0) MD5FileData(block.get(), length, image->szMD5);
  return TakeFile(*image, std::move(block), length, kPngTexts);
}

int KRImageLoadPicFromBuff(KRImage* image, void* buffer, int32_t length) {
  if (!image || !buffer || length <= 0) return 0;
  HeapBlock<void> block(buffer);
  if (length < 8) {
    KRDebugFunction(kSource, __LINE__, "Read jpg File ERROR\n");
    return 0;
  }
  return TakeFile(*image, std::move(block), length, kJpegTexts);
}

int KRImageLoadPng(KRImage* image, void* buffer, int32_t length) {
  auto* bytes = static_cast<const uint8_t*>(buffer);
  if (!image || !bytes || length <= 0 || !IsPng({bytes, size_t{1} * length})) return 0;
  TakeCompressed(*image, buffer, length, kPicturePng, PngSize(bytes));
  return 1;
}

int KRImageLoad32BMP(KRImage* image, const char* path) { return KRImageLoadSync(image, path); }

// ---- Pixel blocks of the servers

namespace {

constexpr uint32_t kBlockHead = 12;

// The header of a picture block's pixels, without pixels when the block doesn't hold them.
KRBitmap ReadBlock(void* block, uint64_t size, int bytesPerPixel) {
  if (!block || size < kBlockHead) return {};
  auto* bytes = static_cast<uint8_t*>(block);
  uint32_t height = Load<uint32_t>(bytes + 4), width = Load<uint32_t>(bytes + 8);
  if (!Holds(static_cast<int64_t>(size) - kBlockHead, width, height, bytesPerPixel)) return {};
  return HeaderOver(bytes + kBlockHead, width, height, bytesPerPixel);
}

// Binds the record to pixels that it doesn't own.
bool Bind(KRImage& image, const KRBitmap& pixels) {
  if (!PixelsOf(image)) {
    std::free(image.mBitmap);
    image.mBitmap = std::malloc(sizeof(KRBitmap));
    image.mDataSize = 0;
  }
  if (!image.mBitmap) {
    KRDebugFunction(kSource, __LINE__, "malloc error\n");
    return false;
  }
  *static_cast<KRBitmap*>(image.mBitmap) = pixels;
  image.mWidth = pixels.bmWidth;
  image.mHeight = pixels.bmHeight;
  image.mBitsPerPixel = pixels.bmBitsPerPixel;
  image.mPalette = nullptr;
  image.mPaletteSize = pixels.bmBitsPerPixel == 16 ? 256 : 0;
  image.mColorTable = nullptr;
  return true;
}

constexpr int kPhotos = 8, kPacketHead = kPhotos * 8;

using PacketSlots = std::array<HeapBlock<uint8_t>, 9>;
PacketSlots gPackets, gPacketsEx;
HeapBlock<uint8_t> gSinglePacket;

// Entry: u32 present, u32 offset of the block, counted from behind the entries.
void BindPhotos(KRImage** images, void* packet, uint32_t size, int bytesPerPixel, HeapBlock<uint8_t>& slot,
                int32_t* count) {
  if (count) {
    KRDebugFunction(kSource, __LINE__, "pCount != NULL");
    *count = 0;
  }
  if (slot.get() != packet) slot.reset(static_cast<uint8_t*>(packet));
  for (uint32_t i = 0; i < kPhotos; ++i) {
    if (!images[i]) images[i] = KRImageCreate();
    if (!images[i]) continue;
    if (KRBitmap* old = PixelsOf(*images[i])) old->bmBits = nullptr;
    if (size < kPacketHead || !Load<uint32_t>(&slot.get()[i * 8])) continue;
    uint64_t offset = uint64_t{kPacketHead} + Load<uint32_t>(&slot.get()[i * 8 + 4]);
    if (offset >= size) continue;
    KRBitmap pixels = ReadBlock(&slot.get()[offset], size - offset, bytesPerPixel);
    if (!pixels.bmBits || !Bind(*images[i], pixels) || !count) continue;
    KRDebugFunction(kSource, __LINE__, "1 pCount != NULL");
    ++*count;
  }
}

int BindOrForget(KRImage** images, void* packet, uint32_t size, PacketSlots& slots, int slot,
                 int32_t* count) {
  if (!packet) {
    for (HeapBlock<uint8_t>& kept : slots) kept.reset();
    return static_cast<int>(slots.size());
  }
  if (slot < 0 || slot >= static_cast<int>(slots.size())) return 0;
  BindPhotos(images, packet, size, 4, slots[slot], count);
  return 1;
}

}  // namespace

int KRImageLoadBitmap(KRImage* image, void* block, uint32_t size) {
  KRBitmap pixels = ReadBlock(block, size, 4);
  return image && pixels.bmBits && Bind(*image, pixels) ? 1 : -1;
}

int KRImageLoadBitmapActor(KRImage* image, const void* block, uint32_t size) {
  KRBitmap pixels = ReadBlock(const_cast<void*>(block), size, 2);
  KRBitmap* copy = image && pixels.bmBits ? CopyOf(pixels) : nullptr;
  if (!copy) return -1;
  std::free(image->mBitmap);
  image->mBitmap = copy;
  return Bind(*image, KRBitmap(*copy)) ? 1 : -1;
}

int KRImageLoadBitmapOnePacket(KRImage* image, const void* block, uint32_t size) {
  return KRImageLoadBitmapActor(image, block, size);
}

int KRImageLoadBitmap2(KRBitmap* bitmap, void* block, uint32_t size) {
  constexpr uint32_t kHead = 64;
  if (!bitmap) {
    KRDebugFunction(kSource, __LINE__, "malloc error\n");
    return 0;
  }
  *bitmap = {};
  auto* bytes = static_cast<uint8_t*>(block);
  if (!bytes || size < kHead) return 0;
  uint32_t height = Load<uint32_t>(bytes + 24), width = Load<uint32_t>(bytes + 28);
  if (!Holds(size - kHead, width, height, 4)) return 0;
  *bitmap = HeaderOver(bytes + kHead, width, height, 4);
  return 1;
}

int KRImageLoadBitmapQuean(KRImage** images, void* packet, uint32_t size, int slot, int32_t* count) {
  return BindOrForget(images, packet, size, gPackets, slot, count);
}

int KRImageLoadBitmapQueanEx(KRImage** images, void* packet, uint32_t size, int slot, int32_t* count) {
  return BindOrForget(images, packet, size, gPacketsEx, slot, count);
}

int KRImageLoadBitmapSingleQuean(KRImage** images, void* packet, uint32_t size) {
  if (packet) BindPhotos(images, packet, size, 2, gSinglePacket, nullptr);
  return 1;
}

}  // namespace ktv
