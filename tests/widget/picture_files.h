// Pictures as files, made by the libraries that everybody else uses.
#pragma once

#include <gif_lib.h>
#include <gtest/gtest.h>
#include <png.h>
#include <turbojpeg.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <vector>

namespace ktv {

using Bytes = std::string;

// 0xAARRGGBB, top-down.
struct Pixels {
  int width, height;
  std::vector<uint32_t> pixels;

  // Fills row by row, which is the layout At relies on: pixel (x, y) lies at y * width + x.
  Pixels(int w, int h, const std::function<uint32_t(int, int)>& at) : width(w), height(h) {
    for (int y = 0; y < h; ++y)
      for (int x = 0; x < w; ++x) pixels.push_back(at(x, y));
  }
  Pixels(int w, int h, uint32_t colour) : width(w), height(h), pixels(size_t(w) * h, colour) {}
  uint32_t At(int x, int y) const { return pixels[size_t(y) * width + x]; }
};

template <typename T>
void Append(Bytes& bytes, T value) {
  // Writes the value's bytes as they lie in memory, which gives the little-endian fields of a BMP
  // on a little-endian machine. The type sets the width of the field, hence the explicit uint16_t
  // below.
  bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

// bits 8 has the palette grey levels 0 to 255 of the blue channel.
inline Bytes BmpOf(const Pixels& picture, int bits) {
  Bytes bytes = "BM";
  // These words are file size, reserved, pixel offset, header size, width and height. The size
  // stays 0. With 8 bits the palette's 256 entries of 4 bytes move the pixels from 54 to 1078.
  for (uint32_t word :
       {0u, 0u, bits == 8 ? 1078u : 54u, 40u, uint32_t(picture.width), uint32_t(picture.height)})
    Append(bytes, word);
  Append<uint16_t>(bytes, 1);
  Append<uint16_t>(bytes, bits);
  bytes.append(24, '\0');
  for (uint32_t i = 0; bits == 8 && i < 256; ++i) Append(bytes, i * 0x10101);
  // A positive height means that the bottom row is stored first. Rows are padded to multiples of 4
  // with 0xee instead of 0, so that a reader who takes padding for pixels is noticed: 30 bytes get
  // two more.
  for (int y = picture.height - 1; y >= 0; --y) {
    for (int x = 0; x < picture.width; ++x) {
      uint32_t pixel = picture.At(x, y);
      // Takes the low bytes of 0xAARRGGBB: blue alone as palette index, blue, green and red for 24
      // bits, and alpha as well for 32.
      bytes.append(reinterpret_cast<char*>(&pixel), bits / 8);
    }
    while (bits != 32 && (bytes.size() - (bits == 8 ? 1078 : 54)) % 4) bytes += '\xee';
  }
  return bytes;
}

inline Bytes PngOf(const Pixels& picture) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = picture.width;
  image.height = picture.height;
  image.format = PNG_FORMAT_BGRA;
  // An upper bound to allocate by; the write call replaces it with the true length, to which the
  // string is then cut.
  png_alloc_size_t size = PNG_IMAGE_PNG_SIZE_MAX(image);
  Bytes bytes(size, '\0');
  EXPECT_TRUE(png_image_write_to_memory(&image, bytes.data(), &size, 0, picture.pixels.data(), 0, nullptr));
  bytes.resize(size);
  return bytes;
}

inline Bytes JpegOf(const Pixels& picture) {
  tjhandle jpeg = tjInitCompress();
  // A null pointer and size 0 let TurboJPEG allocate the output, which is why tjFree releases it
  // after the copy. JPEG is lossy, so decoded pixels can differ slightly from the picture.
  unsigned char* data = nullptr;
  unsigned long size = 0;
  EXPECT_EQ(tjCompress2(jpeg, reinterpret_cast<const uint8_t*>(picture.pixels.data()), picture.width, 0,
                        picture.height, TJPF_BGRX, &data, &size, TJSAMP_444, 95, 0),
            0);
  Bytes bytes(reinterpret_cast<char*>(data), size);
  tjFree(data);
  tjDestroy(jpeg);
  return bytes;
}

struct GifFrame {
  int left, top, width, height;
  bool interlaced;
  int disposal, delay, transparent;  // hundredths of a second; a colour index or -1
  // Called with coordinates inside the frame, not on the whole canvas.
  std::function<int(int, int)> at;   // colour index
};

// Colour index i is 0xff000000 + i * 0x010204.
inline Bytes GifOf(int width, int height, const std::vector<GifFrame>& frames) {
  Bytes bytes;
  int error = 0;
  // Captures nothing, so that it can serve as a C callback; the string travels in UserData.
  // Returning less than count would tell the library that writing failed.
  auto write = [](GifFileType* gif, const GifByteType* data, int count) {
    static_cast<Bytes*>(gif->UserData)->append(reinterpret_cast<const char*>(data), count);
    return count;
  };
  GifFileType* gif = EGifOpen(&bytes, write, &error);
  GifColorType colours[64];
  // The largest entry is 4 * 63 = 252, so 64 colours still fit into bytes.
  for (int i = 0; i < 64; ++i) colours[i] = {GifByteType(i), GifByteType(2 * i), GifByteType(4 * i)};
  ColorMapObject* map = GifMakeMapObject(64, colours);
  // Chooses GIF89a, the version that has the graphics control blocks written before the frames.
  EGifSetGifVersion(gif, true);
  EGifPutScreenDesc(gif, width, height, 6, 0, map);
  for (const GifFrame& frame : frames) {
    GraphicsControlBlock control = {frame.disposal, false, frame.delay, frame.transparent};
    GifByteType block[4];
    EGifGCBToExtension(&control, block);
    EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, sizeof block, block);
    EGifPutImageDesc(gif, frame.left, frame.top, frame.width, frame.height, frame.interlaced, nullptr);
    std::vector<int> rows;
    // The library writes lines in the order it gets them, so the interlaced order is made here.
    // Ten rows go out as 0, 8, then 4, then 2, 6, then 1, 3, 5, 7, 9.
    constexpr int kStarts[] = {0, 4, 2, 1}, kSteps[] = {8, 8, 4, 2};
    for (int pass = 0; frame.interlaced && pass < 4; ++pass)
      for (int y = kStarts[pass]; y < frame.height; y += kSteps[pass]) rows.push_back(y);
    for (int y = 0; !frame.interlaced && y < frame.height; ++y) rows.push_back(y);
    for (int y : rows) {
      std::vector<GifPixelType> line;
      for (int x = 0; x < frame.width; ++x) line.push_back(frame.at(x, y));
      EGifPutLine(gif, line.data(), frame.width);
    }
  }
  GifFreeMapObject(map);
  // Closing writes the end of the file, so bytes is complete only after this.
  EGifCloseFile(gif, &error);
  return bytes;
}
// Holds for the palette's indices 0 to 63: 20 gives 0xff142850.
constexpr uint32_t GifColour(int index) { return 0xff000000 + index * 0x010204; }

// A folder of its own for a test's files.
struct Folder {
  std::string path = "/tmp/picturesXXXXXX";
  // mkdtemp writes the chosen name over the six X in place, so path is the real folder from here
  // on.
  Folder() { EXPECT_TRUE(mkdtemp(path.data())); }
  ~Folder() { std::filesystem::remove_all(path); }
  std::string Write(const std::string& name, const Bytes& bytes) const {
    // The stream is a temporary and closes at the end of the statement, so the file is complete
    // when its path is returned.
    std::ofstream(path + "/" + name, std::ios::binary) << bytes;
    return path + "/" + name;
  }
};

// A malloc block with a copy, for those who take over what they get.
inline void* BlockOf(const Bytes& bytes) {
  // The extra byte keeps the request above zero for empty input. The caller owns the block.
  return std::memcpy(std::malloc(bytes.size() + 1), bytes.data(), bytes.size());
}

}  // namespace ktv
