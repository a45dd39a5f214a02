// Surfaces against memset, memcpy and pixman; pictures against the decoding libraries; a 3-D frame against bare GL.
#include <pixman.h>

#include <cstring>
#include <random>
#include <vector>

#include "measure.h"
#include "platform/board.h"

using namespace ktv::benchmarks;

namespace {

constexpr int kWidth = 1280, kHeight = 720;

struct Picture {
  int32_t handle;
  int width, height;
  uint32_t* pixels;

  Picture(int w, int h) : handle(KM_CreateSurface(w, h)), width(w), height(h) {
    KMSurfaceMemory memory;
    KM_GetSurfaceMemory(handle, &memory);
    pixels = static_cast<uint32_t*>(memory.address);
    memset(pixels, 0, size_t(w) * h * 4);
  }
  ~Picture() { KM_DestorySurface(handle); }
  size_t Bytes() const { return size_t(width) * height * 4; }
  pixman_image_t* ForPixman() const { return pixman_image_create_bits(PIXMAN_a8r8g8b8, width, height, pixels, width * 4); }
};

// Noise with every alpha: the hardest picture for a blend.
void Mix(Picture& picture, bool premultiplied) {
  std::mt19937 random(3);
  for (int i = 0; i < picture.width * picture.height; ++i) {
    uint32_t a = random() % 254 + 1, most = premultiplied ? a : 255;
    picture.pixels[i] = a << 24 | random() % (most + 1) << 16 | random() % (most + 1) << 8 | random() % (most + 1);
  }
}

bool Surfaces() {
  Picture a(kWidth, kHeight), b(kWidth, kHeight), small(kWidth / 2, kHeight / 2);
  std::vector<uint8_t> from(a.Bytes(), 1), to(a.Bytes(), 2);
  bool good = Compare("fill", 1.3, [&] { KM_SurfaceFill(a.handle, nullptr, 0xff336699); },
                      [&] { memset(to.data(), 0x33, to.size()); });
  good &= Compare("copy", 1.3, [&] { KM_SurfaceCopy(a.handle, nullptr, b.handle, nullptr); },
                  [&] { memcpy(to.data(), from.data(), to.size()); });

  Picture weighed(kWidth, kHeight), weighedSmall(kWidth / 2, kHeight / 2), target(kWidth, kHeight);
  Mix(b, false);
  Mix(small, false);
  Mix(weighed, true);
  Mix(weighedSmall, true);
  pixman_image_t *source = weighed.ForPixman(), *half = weighedSmall.ForPixman(), *canvas = target.ForPixman();
  pixman_transform_t scale;
  pixman_transform_init_scale(&scale, pixman_fixed_1 / 2, pixman_fixed_1 / 2);
  pixman_image_set_transform(half, &scale);
  pixman_image_set_filter(half, PIXMAN_FILTER_BILINEAR, nullptr, 0);
  auto over = [&](pixman_image_t* picture) {
    return [=] { pixman_image_composite32(PIXMAN_OP_OVER, picture, nullptr, canvas, 0, 0, 0, 0, 0, 0, kWidth, kHeight); };
  };
  for (uint32_t colour : {0xff102030u, 0x80102030u}) {
    bool opaque = colour >> 24 == 255;
    KM_SurfaceFill(a.handle, nullptr, colour);
    KM_SurfaceFill(target.handle, nullptr, colour);
    auto blend = [&](const Picture& picture) {
      return [&] { KM_SurfaceBlit(a.handle, nullptr, 49, picture.handle, nullptr, a.handle, nullptr, 255, 0); };
    };
    good &= Compare(opaque ? "blend on an opaque picture" : "blend on a half transparent one", 1.5, blend(b), over(source));
    good &= Compare(opaque ? "the same from half size" : "the same from half size ", 1.5, blend(small), over(half));
  }
  for (pixman_image_t* image : {source, half, canvas}) pixman_image_unref(image);
  return good;
}

}  // namespace

int main() { return Surfaces() ? 0 : 1; }
