// sources: src/platform/gif.cpp src/platform/surface.cpp src/platform/pixels.cpp
// An input is an animation itself, or scratches in a good one. It is played one and a half times.
#include <sys/mman.h>
#include <unistd.h>

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/board.h"
#include "scratched.h"

// Three frames of several sizes, each of which restores what was there before.
static const std::vector<uint8_t> kGood = {
    71,  73,  70,  56,  57, 97, 9,   0,   7,   0,   240, 0,   0,   255, 0,   0,  0,   0,  0,   33,
    249, 4,   0,   5,   0,  0,  0,   33,  255, 11,  78,  69,  84,  83,  67,  65, 80,  69, 50,  46,
    48,  3,   1,   0,   0,  0,  44,  0,   0,   0,   0,   9,   0,   7,   0,   0,  2,   7,  132, 143,
    169, 203, 237, 92,  0,  0,  33,  249, 4,   0,   5,   0,   0,   0,   44,  3,  0,   2,  0,   5,
    0,   4,   0,   128, 0,  0,  255, 0,   0,   0,   2,   4,   132, 143, 153, 5,  0,   33, 249, 4,
    0,   5,   0,   0,   0,  44, 1,   0,   1,   0,   3,   0,   3,   0,   129, 0,  128, 0,  128, 192,
    0,   255, 255, 0,   0,  0,  0,   2,   4,   148, 131, 160, 5,   0,   59};

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  std::vector<uint8_t> scratched;
  if (size > 0 && data[0] != 'G') {
    scratched = Scratched(kGood, data, size);
    data = scratched.data();
    size = scratched.size();
  }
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
