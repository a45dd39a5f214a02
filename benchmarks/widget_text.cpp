// A page full of text and a page full of pictures, drawn again and again while it moves.
#include <png.h>

#include <string>

#include "device/krstring.h"
#include "measure.h"
#include "platform/board.h"
#include "platform/plat.h"
#include "widget/glyphs.h"
#include "widget/screen_device.h"
#include "widget/screens.h"
#include "widget/text.h"

using namespace ktv;

static std::string Noise(int side) {
  // The buffer is twice the size of the raw pixels, 720,000 bytes for a side of 300, as a picture
  // that hardly shrinks may come out larger than its pixels.
  std::string pixels(side * side * 4, 0), bytes(pixels.size() * 2, 0);
  for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = char(i * i >> 7);
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = image.height = side;
  image.format = PNG_FORMAT_BGRA;
  png_alloc_size_t size = bytes.size();
  // `size` goes in as the room there is and comes back as the bytes written, to which the buffer
  // is then cut.
  png_image_write_to_memory(&image, bytes.data(), &size, 0, pixels.data(), 0, nullptr);
  bytes.resize(size);
  return bytes;
}

int main() {
  InitNative();
  ghDC = GetWindowDC(nullptr);
  // Every face gets the same font file, so whichever one the text asks for is there.
  for (int face = 0; face < kFaceCount; ++face) {
    char* data = nullptr;
    int32_t size = 0;
    KRFileLoadSync(&data, "/usr/share/fonts/truetype/wqy/wqy-microhei.ttc", &size);
    if (!SetTrueTypeFont(face, data, size)) benchmarks::GiveUp("There is no font");
  }
  MemoryDC page(CreateCompatibleDCEx(ghDC, 1280, 720));
  KRHDC* context = KRHDC_CompatibleCreate(page.get());
  KRTextFont font = {0, 24, 0xffffffff, 0xff000000};
  KRHDC_setTextFont(context, &font);

  // 15 lines of 20 characters, 300 in all
  std::vector<KRStringPtr> lines;
  for (int line = 0; line < 15; ++line) {
    lines.emplace_back(KRString_Create());
    for (int i = 0; i < 20; ++i) {
      // Two bytes make one GB2312 character. The first depends on the line, 0xB0 to 0xBE, and the
      // second on the place, 0xA1 to 0xB4, so no character occurs twice and each needs a glyph of
      // its own.
      KRString_AppendChar(lines.back().get(), 0xb0 + line);
      KRString_AppendChar(lines.back().get(), 0xa1 + i);
    }
  }
  auto movePage = [&](bool newFont) {  // 20 frames
    // Every frame draws all 15 lines again, 300 drawings for the 20 frames.
    for (int i = 0; i < 20 * 15; ++i) {
      int line = i % 15;
      KRRect box = {0, line * 40, 1280, line * 40 + 30};
      if (newFont)
        KRHDC_drawString_NewFont(context, &box, lines[line].get());
      else
        KRHDC_drawString_BF(context, &box, lines[line].get(), 0);
    }
  };
  bool good = true;
  for (bool newFont : {false, true}) {
    auto kept = [&] {
      // The limit is shared by both ways of drawing, so each sets its own before it starts. 32 MB
      // are to hold the glyphs from one frame to the next.
      SetGlyphCacheLimit(32 << 20);
      movePage(newFont);
    };
    auto anew = [&] {
      // With no room in the cache, glyphs are rendered again for every frame.
      SetGlyphCacheLimit(0);
      movePage(newFont);
    };
    good &= benchmarks::Compare(
        newFont ? "page of text, laid out / rendered anew" : "page of text / rendered anew", 0.3, kept, anew);
  }

  std::string png = Noise(300);
  // Decoded once here, so the first of the two functions below only draws.
  PicturePtr picture(KRImageCreate());
  KRImageLoadPng(picture.get(), png.data(), int32_t(png.size()));
  good &= benchmarks::Compare(
      "PNG drawn again / decoded again", 0.3,
      [&] { KRFillBoxWithPng(page.get(), 0, 0, 300, 300, picture.get()); },
      [&] { KM_DestorySurface(SP_Surface_CreateFromPicture(1, png.data(), int32_t(png.size()))); });
  // Reached also after a slow result, since &= lets every comparison run.
  benchmarks::End(good);
}
