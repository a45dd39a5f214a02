// PNG and JPEG pictures as surfaces. They come from servers and guests' phones: sizes are checked before
// memory is taken, and what is cut or garbled gives no surface.
#include <spng.h>
#include <turbojpeg.h>

#include <cstring>
#include <memory>

#include "platform/pixels.h"
#include "platform/surface.h"

namespace ktv {
namespace {

constexpr int kMostSide = 8192;
constexpr size_t kMostChunk = 4 << 20, kMostChunks = 16 << 20;  // of texts and colour profiles inside a PNG

SurfaceRef ReadPng(const void* bytes, size_t count) {
  std::unique_ptr<spng_ctx, decltype(&spng_ctx_free)> png(spng_ctx_new(0), spng_ctx_free);
  if (!png) return nullptr;
  spng_set_image_limits(png.get(), kMostSide, kMostSide);
  spng_set_chunk_limits(png.get(), kMostChunk, kMostChunks);
  spng_set_png_buffer(png.get(), bytes, count);
  spng_ihdr header;
  if (spng_get_ihdr(png.get(), &header)) return nullptr;
  SurfaceRef surface = MakeSurface(header.width, header.height);
  if (!surface) return nullptr;
  size_t size = size_t(header.width) * header.height * 4;
  if (spng_decode_image(png.get(), surface->Row(0), size, SPNG_FMT_RGBA8, SPNG_DECODE_TRNS)) return nullptr;
  Rows().swapRedAndBlue(surface->Row(0), size / 4);
  return surface;
}

// Pictures made for print hold four inks, each 255 where there is none.
void MixInks(Surface& picture) {
  auto* pixel = reinterpret_cast<uint8_t*>(picture.Row(0));
  for (size_t i = 0; i < size_t(picture.width) * picture.height; ++i, pixel += 4) {
    const int cyan = pixel[0], magenta = pixel[1], yellow = pixel[2], black = pixel[3];
    pixel[0] = uint8_t(yellow * black / 255);
    pixel[1] = uint8_t(magenta * black / 255);
    pixel[2] = uint8_t(cyan * black / 255);
    pixel[3] = 255;
  }
}

SurfaceRef DecodeJpeg(tjhandle jpeg, const unsigned char* data, size_t count) {
  int width, height, sampling, colours;
  if (!jpeg || tjDecompressHeader3(jpeg, data, count, &width, &height, &sampling, &colours)) return nullptr;
  if (width > kMostSide || height > kMostSide) return nullptr;
  SurfaceRef surface = MakeSurface(width, height);
  if (!surface) return nullptr;
  auto* pixels = reinterpret_cast<unsigned char*>(surface->Row(0));
  const bool inks = colours == TJCS_CMYK || colours == TJCS_YCCK;
  // Cameras leave stray bytes between the parts, which only warns; a cut file warns as well, but is no
  // picture.
  bool whole = tjDecompress2(jpeg, data, count, pixels, width, width * 4, height,
                             inks ? TJPF_CMYK : TJPF_BGRA, TJFLAG_LIMITSCANS) == 0 ||
               (tjGetErrorCode(jpeg) == TJERR_WARNING && !strstr(tjGetErrorStr2(jpeg), "Premature end"));
  if (!whole) return nullptr;
  if (inks) MixInks(*surface);
  return surface;
}

SurfaceRef ReadJpeg(const void* bytes, size_t count) {
  // A decoder costs little to keep and something to make. After a faulty picture it would take the next one
  // for the rest of that.
  static thread_local std::unique_ptr<void, decltype(&tjDestroy)> jpeg(nullptr, tjDestroy);
  if (!jpeg) jpeg.reset(tjInitDecompress());
  SurfaceRef surface = DecodeJpeg(jpeg.get(), static_cast<const unsigned char*>(bytes), count);
  if (!surface) jpeg.reset();
  return surface;
}

}  // namespace
}  // namespace ktv

using namespace ktv;

int32_t SP_Surface_CreateFromPicture(int32_t, const void* bytes, int32_t count) {
  constexpr uint8_t kPng[] = {0x89, 'P', 'N', 'G'}, kJpeg[] = {0xff, 0xd8};
  if (!bytes || count < int32_t(sizeof kPng)) return 0;
  if (!memcmp(bytes, kPng, sizeof kPng)) return AddSurface(ReadPng(bytes, count));
  if (!memcmp(bytes, kJpeg, sizeof kJpeg)) return AddSurface(ReadJpeg(bytes, count));
  return 0;
}
