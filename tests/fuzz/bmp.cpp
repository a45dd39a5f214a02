// sources: src/widget/image.cpp src/widget/gif.cpp src/device/kr*.cpp src/device/md5.cpp src/device/gbk.cpp
// Any bytes as a BMP, PNG or JPEG in memory; what comes out is read to its last pixel.
#include <cstdlib>
#include <cstring>
#include <vector>

#include "pictures_alone.h"
#include "widget/image.h"

static void ReadAll(const ktv::KRBitmap* bitmap) {
  if (!bitmap || !bitmap->bmBits) return;
  std::vector<uint8_t> row(bitmap->bmPitch);
  for (uint32_t y = 0; y < bitmap->bmHeight; ++y)
    std::memcpy(row.data(), bitmap->bmBits + size_t{bitmap->bmPitch} * y, row.size());
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 4) return 0;
  void* copy = std::malloc(size);
  std::memcpy(copy, data, size);
  std::memcpy(copy, data[0] & 1 ? "BM" : "\xff\xd8", 2);
  ktv::KRBitmap bitmap = {};
  if (ktv::KRImageLoadBitmapFromBitmapBuffer(&bitmap, copy, int32_t(size)) == 0) ReadAll(&bitmap);
  std::free(bitmap.bmBits);
  bitmap = {};
  if (ktv::KRCheckImgBufIsBMP32(copy, int32_t(size), &bitmap)) ReadAll(&bitmap);

  ktv::PicturePtr image(ktv::KRImageCreate());
  ktv::KRImageLoadPicFromBuff(image.get(), copy, int32_t(size));
  ReadAll(PixelsOf(*image));
  return 0;
}
