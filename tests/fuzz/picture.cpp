// sources: src/platform/picture.cpp src/platform/surface.cpp src/platform/pixels.cpp
// Any bytes as a picture: a surface or none, in bounded time and memory.
#include <cstddef>
#include <cstdint>

#include "platform/board.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  KM_DestorySurface(SP_Surface_CreateFromPicture(0, data, int32_t(size)));
  return 0;
}
