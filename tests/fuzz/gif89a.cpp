// sources: src/widget/image.cpp src/widget/gif.cpp src/device/kr*.cpp src/device/md5.cpp src/device/gbk.cpp
// Any bytes behind a GIF's signature, through the toolkit's decoder and through giflib, for some frames.
#include <cstdlib>
#include <cstring>
#include <string>

#include "pictures_alone.h"
#include "widget/gif.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (size < 12) return 0;
  std::string block(reinterpret_cast<const char*>(data), size);
  std::memcpy(&block[4], "GIF89a", 6);
  block[11] = 0;  // screens of at most 255 x 255 pixels, or it spends its time on clearing them
  if (size > 13) block[13] = 0;

  ktv::PicturePtr own(ktv::KRImageCreate());
  if (ktv::KRImageLoad16(own.get(), block.data(), uint32_t(size)))
    for (int i = 0; i < 5 && ktv::KRImageGetNext(own.get()); ++i) {
    }

  ktv::PicturePtr composed(ktv::KRImageCreate());
  composed->mGifDataSize = int32_t(size) - 4;
  composed->mGifData = std::malloc(size);
  std::memcpy(composed->mGifData, &block[4], size - 4);
  if (ktv::GifLibGetImage(composed.get()))
    for (int i = 0; i < 5 && ktv::DumpScreen2RGBA(composed->mGifFileType, composed.get()); ++i) {
    }
  return 0;
}
