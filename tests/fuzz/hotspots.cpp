// sources: src/ui/window/hotspot_file.cpp src/widget/image.cpp src/widget/gif.cpp src/device/kr*.cpp
// src/device/md5.cpp src/device/gbk.cpp Any bytes as a hotspot file, in each of its layouts. Pictures are
// read to their last byte in place of being drawn.
#include "ui/window/hotspots.h"

#include <cstdlib>
#include <vector>

#include "pictures_alone.h"
#include "ui/window/skin_files.h"
#include "widget/image.h"
#include "widget/screen_device.h"
#include "widget/screens.h"

namespace ktv {
HDC ghDC = nullptr, ghScrMemBackgroundDC = nullptr;
// Frees what CreatePictureDC allocated, so each context must come through here once.
int DeleteCompatibleDC(HDC dc) {
  delete dc;
  return 1;
}
// Reads the picture's memory so that a size larger than its buffer is noticed. Decoded pixels
// count as pitch times height, otherwise the raw data size applies. One byte in 64 is enough to
// find a bad range, and the last is read separately: for 130 bytes that is 0, 64, 128 and 129. The
// volatile variable keeps the compiler from dropping the reads.
HDC CreatePictureDC(const KRImage& image) {
  const KRBitmap* pixels = PixelsOf(image);
  const char* bytes = static_cast<const char*>(pixels ? pixels->bmBits : image.mBitmap);
  const size_t size = pixels ? size_t{pixels->bmPitch} * pixels->bmHeight : size_t(image.mDataSize);
  volatile char last = 0;
  for (size_t at = 0; at < size; at += 64) last = bytes[at];
  if (size) last = bytes[size - 1];
  (void)last;
  return new DrawingContext();
}
int ReplaceWithPicture(HDC*, const KRImage&, int32_t*, int32_t*) { return 0; }
int GetSkinFileFromDB(const char*, char**, int) { return 0; }
}  // namespace ktv

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 1) return 0;
  // A copy of exactly the file's size, so that a memory checker can notice a read past its end.
  std::vector<char> file(data + 1, data + size);
  const int length = int(file.size());
  ktv::WindowRecord window;
  // The first byte chooses the reader; cases 0 and 1 differ only in the last argument.
  switch (data[0] % 4) {
    case 0:
      ktv::ParsePngHotspotFromHst(file.data(), length, window, 1);
      break;
    case 1:
      ktv::ParsePngHotspotFromHst(file.data(), length, window, 0);
      break;
    case 2:
      ktv::ParseHotspot(file.data(), length, window);
      break;
    case 3:
      ktv::ParseHotspotTest(file.data(), length, window);
      break;
  }
  return 0;
}
