// sources: src/platform/picture.cpp src/platform/surface.cpp src/platform/pixels.cpp
// An input is a picture itself, or scratches in a good one: a surface or none, in bounded time and memory,
// and the next good picture is read again.
#include <spng.h>
#include <turbojpeg.h>

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <vector>

#include "platform/board.h"
#include "scratched.h"

namespace {

using Bytes = std::vector<uint8_t>;

constexpr int kSide = 40;

Bytes Png(const Bytes& rgba, int interlace) {
  spng_ctx* png = spng_ctx_new(SPNG_CTX_ENCODER);
  spng_set_option(png, SPNG_ENCODE_TO_BUFFER, 1);
  spng_ihdr header = {kSide, kSide, 8, SPNG_COLOR_TYPE_TRUECOLOR_ALPHA, 0, 0, uint8_t(interlace)};
  spng_set_ihdr(png, &header);
  spng_encode_image(png, rgba.data(), rgba.size(), SPNG_FMT_PNG, SPNG_ENCODE_FINALIZE);
  size_t size = 0;
  int error;
  // The caller owns the buffer that spng hands out, so it is copied into the vector and then
  // freed, apart from the context.
  auto* data = static_cast<uint8_t*>(spng_get_png_buffer(png, &size, &error));
  Bytes bytes(data, data + size);
  free(data);
  spng_ctx_free(png);
  return bytes;
}

Bytes Jpeg(const Bytes& rgba, int format, int flags) {
  tjhandle jpeg = tjInitCompress();
  unsigned char* data = nullptr;
  unsigned long size = 0;
  // With data null and size 0 the library allocates the output, which is why tjFree releases it.
  // The pitch of 0 means rows without padding. RGBA and CMYK both take 4 bytes a pixel, so the
  // same input serves for either.
  tjCompress2(jpeg, rgba.data(), kSide, 0, kSide, format, &data, &size, TJSAMP_420, 90, flags);
  Bytes bytes(data, data + size);
  tjFree(data);
  tjDestroy(jpeg);
  return bytes;
}

std::vector<Bytes> Pictures() {
  Bytes rgba;
  // 40 x 40 pixels of 4 bytes make 6400 values. The largest square, 6399 * 6399, still fits an
  // int, and the cast keeps the low byte: i = 200 gives 800, stored as 32.
  for (int i = 0; i < kSide * kSide * 4; ++i) rgba.push_back(uint8_t(i * i / 50));
  return {Png(rgba, 0), Png(rgba, 1), Jpeg(rgba, TJPF_RGBA, 0), Jpeg(rgba, TJPF_RGBA, TJFLAG_PROGRESSIVE),
          Jpeg(rgba, TJPF_CMYK, 0)};
}

int32_t Open(const Bytes& bytes) {
  return SP_Surface_CreateFromPicture(0, bytes.data(), int32_t(bytes.size()));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Encoded once and kept, since doing it for every input would take most of the time.
  static const std::vector<Bytes> pictures = Pictures();
  // Kinds 0 to 4 scratch the picture of that number, and 5 to 7 pass the input on as it is. The
  // good picture opened afterwards is the remainder by 5, so kind 6 is followed by picture 1.
  size_t kind = size ? data[0] % 8 : 0;
  KM_DestorySurface(
      Open(kind < pictures.size() ? Scratched(pictures[kind], data, size) : Bytes(data, data + size)));
  int32_t good = Open(pictures[kind % pictures.size()]);
  // A failure here means that the damaged picture left something behind in the reader, as this one
  // is intact.
  if (good == 0) abort();
  KM_DestorySurface(good);
  return 0;
}
