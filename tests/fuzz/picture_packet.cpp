// sources: src/widget/image.cpp src/widget/gif.cpp src/device/kr*.cpp src/device/md5.cpp src/device/gbk.cpp
// Any bytes as a packet of photos and as single blocks; what is bound is read to its last pixel.
#include <cstdlib>
#include <cstring>
#include <vector>

#include "pictures_alone.h"
#include "widget/image.h"

static void ReadAll(const ktv::KRImage* image) {
  const ktv::KRBitmap* bitmap = image ? PixelsOf(*image) : nullptr;
  if (!bitmap || !bitmap->bmBits) return;
  std::vector<uint8_t> row(bitmap->bmPitch);
  for (uint32_t y = 0; y < bitmap->bmHeight; ++y)
    std::memcpy(row.data(), bitmap->bmBits + size_t{bitmap->bmPitch} * y, row.size());
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static ktv::KRImage* photos[8] = {};
  auto copy = [&] { return std::memcpy(std::malloc(size + 1), data, size); };
  int32_t count = 0;
  if (size > 0 && data[0] & 1)
    ktv::KRImageLoadBitmapQuean(photos, copy(), uint32_t(size), 0, &count);
  else
    ktv::KRImageLoadBitmapSingleQuean(photos, copy(), uint32_t(size));
  for (const ktv::KRImage* photo : photos) ReadAll(photo);

  void* block = copy();
  ktv::PicturePtr bound(ktv::KRImageCreate()), copied(ktv::KRImageCreate());
  ktv::KRImageLoadBitmap(bound.get(), block, uint32_t(size));
  ktv::KRImageLoadBitmapActor(copied.get(), block, uint32_t(size));
  ReadAll(bound.get());
  std::free(block);
  ReadAll(copied.get());
  return 0;
}
