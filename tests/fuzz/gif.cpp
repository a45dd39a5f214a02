// sources: src/platform/gif.cpp src/platform/surface.cpp src/platform/pixels.cpp
// Any bytes as an animation, played one and a half times.
#include <sys/mman.h>
#include <unistd.h>

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/board.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const int file = memfd_create("gif", 0);
  static const std::string path = "/proc/self/fd/" + std::to_string(file);
  if (ftruncate(file, 0) || pwrite(file, data, size, 0) != ssize_t(size)) return 0;
  int32_t width, height, delay, frames = 0;
  int32_t gif = KM_GIF_DecoderOpen(path.c_str(), &width, &height);
  void* pixels;
  while (KM_GIF_DecoderReadFrame(gif, &pixels, &delay) > 0 && ++frames < 50) {
  }
  KM_GIF_DecoderReadFrame(gif, &pixels, &delay);
  KM_GIF_DecoderClose(gif);
  return 0;
}
