/*
 * Brings bitmaps to the TV by two ways. Files and web pictures become 32-bit drawings, are
 * enlarged for the TV's mode and are either laid onto a given context or returned in one of their
 * own. Bitmaps in memory go another way: HeadOf reads the header, the public function checks the
 * size, and ShowFromMemory turns the pixels into 32 bits and hands them straight to the plane.
 * SaveOsdBitmap writes the layout that Read expects, so the two must change together.
 */
#include "osd/status_pictures.h"

#include <cstdio>
#include <cstring>
#include <memory>
#include <vector>

#include "device/box.h"
#include "device/log.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/engine/engine.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "osd/drawing.h"
#include "widget/krdc.h"
#include "widget/osd_plane.h"
#include "widget/screens.h"

namespace ktv {

namespace {

constexpr char kSource[] = "osd/status_pictures";
constexpr int kHeaderSize = 54;
constexpr int kOver = 49;

using File = std::unique_ptr<FILE, int (*)(FILE*)>;

// Pictures are made for a TV of 480 lines.
int Scaled(int length) { return gHDMI == 1080 ? length * 2 : gHDMI ? length * 3 / 2 : length; }

void LayOver(HDC to, int x, int y, int width, int height, HDC picture) {
  // The target is also passed as the second source, so the picture is blended with what already
  // lies there while it is stretched.
  KROsdBitBltEx(to, x, y, width, height, kOver, picture, 0, 0, WidthOf(picture), HeightOf(picture),  //
                to, x, y, width, height, 0, 255);
}

// With the picture's own size; the place moves to the left where the picture grows by half.
void Show(HDC to, int x, int y, HDC picture, bool withEffectName) {
  const int width = WidthOf(picture), height = HeightOf(picture);
  // Keeps the right edge in place: at x 600 a picture 100 wide becomes 150 wide and begins at 550,
  // so it still ends at 700.
  if (gHDMI != 0 && gHDMI != 1080) x -= width / 2;
  LayOver(to, x, y, Scaled(width), Scaled(height), picture);
  // StatusBadges::Show sets these flags before it draws. The name is stretched to the same
  // rectangle as the picture, so the two stay aligned.
  const bool isEffectShown = gnYinXiaoShow || gnYinXiaoLastShowFlag;
  if (withEffectName && isEffectShown && gnSoundEffect == 0 && ghOsdYinXiaoDC) {
    LayOver(to, x, y, Scaled(width), Scaled(height), ghOsdYinXiaoDC);
  }
}

// 0, or the result of ShowBMPFile.
int Read(const char* path, MemoryDC& picture) {
  File file(fopen(path, "rb"), [](FILE* open) { return open ? fclose(open) : 0; });
  uint8_t header[kHeaderSize];
  if (!file || fread(header, sizeof header, 1, file.get()) != 1) {
    KRDebugFunction(kSource, __LINE__, file ? "Can't read file\n" : "Can't open file\n");
    return -1;
  }
  int32_t headerSize, width, height;
  // Copied byte by byte, since the fields at 14, 18 and 22 don't lie on multiples of four.
  memcpy(&headerSize, header + 14, 4);
  memcpy(&width, header + 18, 4);
  memcpy(&height, header + 22, 4);
  // A header of 12 bytes has 16-bit sizes in other places, so width and height would be read
  // wrongly.
  if (headerSize == 12) {
    KRDebugFunction(kSource, __LINE__, "not support\n");
    return -2;
  }
  constexpr int kMostPixels = 1920 * 1080;
  // Dividing avoids an overflow of width * height, and the test of width before it avoids a
  // division by zero. A width of 1920 allows a height up to 1080.
  if (width <= 0 || height <= 0 || height > kMostPixels / width) return -1;
  picture = NewOsdPicture(width, height);
  if (!picture) {
    KRDebugFunction(kSource, __LINE__, "Error with malloc \n");
    return -1;
  }
  // The file begins with the lowest row. A short file gives -1 with the picture partly filled; the
  // callers use it only after 0.
  for (int row = height - 1; row >= 0; --row) {
    if (fread(PixelsOf(picture.get(), 0, row), 4, width, file.get()) == size_t(width)) continue;
    KRDebugFunction(kSource, __LINE__, "Error fread\n");
    return -1;
  }
  return 0;
}

MemoryDC Load(const char* url) {
  MemoryDC picture = LoadOsdPicture(url);
  if (!picture) KRDebugFunction(kSource, __LINE__, "bmp is NULL");
  return picture;
}

MemoryDC AtSizeOfMode(MemoryDC picture) {
  // A null picture passes through, and in mode 0 the picture itself goes back without a copy.
  if (!picture || gHDMI == 0) return picture;
  const int width = Scaled(WidthOf(picture)), height = Scaled(HeightOf(picture));
  MemoryDC scaled = NewOsdPicture(width, height);
  if (scaled) LayOver(scaled.get(), 0, 0, width, height, picture.get());
  return scaled;
}

// ---- Bitmaps in memory

struct BitmapHead {
  int32_t width = 0, height = 0, bits = 0;  // 0: not a bitmap that can be read
  // Both places count from the start of the file; colourBytes is the length of one palette entry.
  size_t pixelsAt = 0, paletteAt = 0, colourBytes = 0;
};

BitmapHead HeadOf(std::span<const uint8_t> file) {
  constexpr size_t kFileHead = 14, kCoreHead = 12;
  auto number = [&](size_t at, size_t size) {
    uint32_t value = 0;
    // A field beyond the end reads as 0, so a file cut short ends up with sizes that
    // ShowFromMemory refuses.
    if (at + size <= file.size()) memcpy(&value, &file[at], size);
    return value;
  };
  const size_t pixelsAt = number(10, 4), headSize = number(14, 4);
  // The old header has 16-bit sizes and palette entries of 3 bytes; the newer one has 32-bit sizes
  // and entries of 4.
  if (headSize == kCoreHead)
    return {int32_t(number(18, 2)), int32_t(number(20, 2)),
            int32_t(number(24, 2)), pixelsAt,
            kFileHead + headSize,   3};
  // Any packing is refused: the empty head has 0 bits, which neither public function lets through
  // to the TV.
  if (const uint32_t packing = number(30, 4)) {
    KRDebugFunction(kSource, __LINE__, packing == 1 ? "Error with BI_RLE8 \n" : "Error with BI_RLE4 \n");
    return {};
  }
  return {int32_t(number(18, 4)), int32_t(number(22, 4)),
          int32_t(number(28, 2)), pixelsAt,
          kFileHead + headSize,   4};
}

// The caller has limited its size.
int ShowFromMemory(int x, int y, std::span<const uint8_t> file, const BitmapHead& head) {
  if (gKtv.mEmergency || head.width <= 0 || head.height <= 0 || (head.bits != 8 && head.bits != 24)) return 0;
  // Rows are filled up to a multiple of four bytes: 5 pixels of 24 bits take 15 bytes and fill 16.
  const size_t pixelBytes = size_t(head.bits) / 8, rowBytes = (head.width * pixelBytes + 3) / 4 * 4;
  std::vector<uint32_t> pixels;
  for (int row = 0; row < head.height; ++row) {
    for (int column = 0; column < head.width; ++column) {
      size_t at = head.pixelsAt + row * rowBytes + column * pixelBytes;
      // With 8 bits the byte is a palette index: index 5 with a palette at 54 and entries of 4
      // bytes leads to 74.
      if (head.bits == 8 && at < file.size()) at = head.paletteAt + file[at] * head.colourBytes;
      // Checks the pixel or the palette entry, whichever is read. Nothing has been drawn yet, so a
      // bad file leaves the TV as it was.
      if (at + 3 > file.size()) return 0;
      pixels.push_back(0xFF000000 | file[at + 2] << 16 | file[at + 1] << 8 | file[at]);
    }
  }
  return KM_OSD_ShowBMP2(pixels.data(), x, y, head.width, head.height);
}

}  // namespace

int ShowMemBMP1(HDC, int x, int y, std::span<const uint8_t> bitmap) {
  const BitmapHead head = HeadOf(bitmap);
  // Limits the size before ShowFromMemory gathers the pixels.
  const bool fits = (head.width == 720 && head.height == 480) || (head.width == 92 && head.height == 80);
  return fits ? ShowFromMemory(x, y, bitmap, head) : 0;
}

int ShowMemBMP2(HDC, int x, int y, std::span<const uint8_t> bitmap, int) {
  const BitmapHead head = HeadOf(bitmap);
  // Negative sizes pass this test, but ShowFromMemory refuses them.
  return head.bits == 24 && head.width <= 640 && head.height <= 360 ? ShowFromMemory(x, y, bitmap, head) : 0;
}

bool SaveOsdBitmap(const std::string& path, const uint32_t* pixels, int width, int height) {
  uint8_t header[kHeaderSize] = {};
  // The last word holds two 16-bit fields, 1 plane and 32 bits per pixel. The other header bytes
  // stay 0.
  const uint32_t words[] = {40, uint32_t(width), uint32_t(height), 1 | 32 << 16};
  memcpy(header + 14, words, sizeof words);
  File file(fopen(path.c_str(), "wb"), fclose);
  if (!file) return false;
  bool good = fwrite(header, sizeof header, 1, file.get()) == 1;
  for (int row = height - 1; row >= 0; --row) {
    // Goes on after a failed row but remembers it, so that the result tells of any failure.
    good &= fwrite(pixels + size_t(row) * width, 4, width, file.get()) == size_t(width);
  }
  if (!good) KRDebugFunction(kSource, __LINE__, "write OSD bitmap error");
  return good;
}

int ShowBMPFile(HDC hdc, int x, int y, const char* path) {
  MemoryDC picture;
  int result = Read(path, picture);
  // Draws only a picture that was read whole; otherwise the target stays untouched.
  if (result == 0) Show(hdc, x, y, picture.get(), true);
  return result;
}

int ShowBMPFileFromApache(HDC hdc, int x, int y, const char* url) {
  MemoryDC picture = Load(url);
  if (picture) Show(hdc, x, y, picture.get(), false);
  return picture != nullptr;
}

MemoryDC StatusPicture(const char* path) {
  MemoryDC picture;
  return Read(path, picture) == 0 ? AtSizeOfMode(std::move(picture)) : nullptr;
}

MemoryDC StatusPictureFromApache(const char* url) { return AtSizeOfMode(Load(url)); }

}  // namespace ktv
