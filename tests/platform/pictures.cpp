// Pictures and animations as they come from servers and phones: whole, cut, garbled and far too large.
#include <arpa/inet.h>
#include <gif_lib.h>
#include <gtest/gtest.h>
#include <spng.h>
#include <sys/socket.h>
#include <turbojpeg.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "platform/board.h"

namespace {

using Bytes = std::vector<uint8_t>;

// The pixels must already lie in the layout the header names, 8 bits a channel and rows without
// gaps, because SPNG_FMT_PNG makes the encoder take them unconverted. For 3 x 2 pixels with alpha
// that is 3 * 2 * 4 = 24 bytes.
Bytes PngOf(int width, int height, const void* pixels, size_t size, spng_color_type type) {
  spng_ctx* png = spng_ctx_new(SPNG_CTX_ENCODER);
  spng_set_option(png, SPNG_ENCODE_TO_BUFFER, 1);
  spng_ihdr header = {uint32_t(width), uint32_t(height), 8, uint8_t(type), 0, 0, 0};
  spng_set_ihdr(png, &header);
  EXPECT_EQ(spng_encode_image(png, pixels, size, SPNG_FMT_PNG, SPNG_ENCODE_FINALIZE), 0);
  int error;
  size_t count;
  // The buffer now belongs to the caller, so it is copied and then released with free();
  // spng_ctx_free would not do that.
  auto* data = static_cast<uint8_t*>(spng_get_png_buffer(png, &count, &error));
  Bytes bytes(data, data + count);
  free(data);
  spng_ctx_free(png);
  return bytes;
}

// Quality 95 and full colour resolution (4:4:4) keep the decoded colours close enough to compare
// within a small tolerance. The pitch of 0 stands for rows without padding, and the null data
// pointer lets the library allocate the result, which is why tjFree must release it.
Bytes JpegOf(int width, int height, const Bytes& pixels, int format = TJPF_RGB) {
  tjhandle jpeg = tjInitCompress();
  unsigned char* data = nullptr;
  unsigned long count = 0;
  EXPECT_EQ(tjCompress2(jpeg, pixels.data(), width, 0, height, format, &data, &count, TJSAMP_444, 95, 0), 0);
  Bytes bytes(data, data + count);
  tjFree(data);
  tjDestroy(jpeg);
  return bytes;
}

int32_t Open(const Bytes& bytes) {
  return SP_Surface_CreateFromPicture(0, bytes.data(), int32_t(bytes.size()));
}

// Opens a picture and holds its surface for as long as the object lives, so a failed check in a
// test still gives the surface back. Copying one would destroy the same handle twice. If nothing
// opens, the pixels stay null unless the calls fill them in, and the tests check for that before
// they read.
struct Opened {
  int32_t handle;
  KMSurfaceInfo info = {};
  uint32_t* pixels = nullptr;
  explicit Opened(const Bytes& bytes) : handle(Open(bytes)) {
    KMSurfaceMemory memory = {};
    KM_GetSurfaceInfo(handle, &info);
    KM_GetSurfaceMemory(handle, &memory);
    pixels = static_cast<uint32_t*>(memory.address);
  }
  ~Opened() { KM_DestorySurface(handle); }
};

TEST(Pictures, KeepStraightColoursAndGoByContent) {
  const uint8_t rgba[] = {255, 0, 0, 128, 0, 0, 255, 255, 10, 20, 30, 0,
                          1,   2, 3, 4,   5, 6, 7,   8,   9,  10, 11, 12};
  // Straight colours are not multiplied by their alpha. The first pixel is red 255 with alpha 128
  // and has to come out as 0x80ff0000; multiplied it would be 0x80800000.
  Opened png(PngOf(3, 2, rgba, sizeof rgba, SPNG_COLOR_TYPE_TRUECOLOR_ALPHA));
  ASSERT_TRUE(png.pixels);
  EXPECT_EQ(png.info.width, 3);
  EXPECT_EQ(png.info.height, 2);
  EXPECT_EQ(png.pixels[0], 0x80ff0000u);
  EXPECT_EQ(png.pixels[1], 0xff0000ffu);
  // Index 5 is the last pixel of the second row, the bytes 9, 10, 11, 12. Finding it there also
  // shows that the rows of three follow each other without padding.
  EXPECT_EQ(png.pixels[5], 0x0c090a0bu);

  Bytes orange;
  for (int i = 0; i < 19 * 7; ++i) orange.insert(orange.end(), {250, 130, 10});
  Bytes inks;  // the same for print, three quarters as bright
  for (int i = 0; i < 19 * 7; ++i) inks.insert(inks.end(), {250, 130, 10, 191});
  // The fourth ink value scales the other three: 250 * 191 / 255 is about 187 (0xbb), 130 gives 97
  // (0x61) and 10 gives 7. Both pictures go through the same call, so only their content can tell
  // the kinds apart.
  const std::pair<Bytes, uint32_t> pictures[] = {{JpegOf(19, 7, orange), 0xfffa820a},
                                                 {JpegOf(19, 7, inks, TJPF_CMYK), 0xffbb6107}};
  for (const auto& [bytes, colour] : pictures) {
    Opened jpeg(bytes);
    ASSERT_TRUE(jpeg.pixels);
    EXPECT_EQ(jpeg.info.width, 19);
    // JPEG loses a little, so each channel may be off by 3. The pixel checked is the last one; 19
    // and 7 are no multiples of 8, so it lies in a block that the picture fills only in part.
    for (int shift = 0; shift < 32; shift += 8)
      EXPECT_NEAR(jpeg.pixels[19 * 7 - 1] >> shift & 255, colour >> shift & 255, 3);
  }
}

TEST(Pictures, CutOrGarbledOrHugeOnesGiveNoSurface) {
  // The fixed seed makes every run garble the same bytes, so a crash can be repeated.
  std::mt19937 random(5);
  // Noise hardly compresses, so the files stay long and the cuts at a half and at nine tenths fall
  // into the pixel data instead of the headers.
  Bytes noise(64 * 64 * 3);
  for (uint8_t& byte : noise) byte = random();
  const Bytes whole[] = {PngOf(64, 64, noise.data(), noise.size(), SPNG_COLOR_TYPE_TRUECOLOR),
                         JpegOf(64, 64, noise)};
  for (const Bytes& picture : whole) {
    EXPECT_GT(Opened(picture).handle, 0);
    // Nothing at all, less than a PNG signature, and less than the 33 bytes of signature and
    // header chunk come first; the last two lengths leave the headers whole and cut the pixels.
    for (size_t length : {size_t(0), size_t(3), size_t(30), picture.size() / 2, picture.size() * 9 / 10})
      EXPECT_EQ(Open(Bytes(picture.begin(), picture.begin() + length)), 0) << length;
    for (int i = 0; i < 300; ++i) {  // any result, but no crash
      Bytes garbled = picture;
      for (int k = 0; k < 5; ++k) garbled[random() % garbled.size()] = random();
      // A garbled picture may still open, for example when only colours changed. The destructor
      // then frees its surface, so 300 rounds don't pile up memory.
      Opened opened(garbled);
    }
    EXPECT_GT(Opened(picture).handle, 0) << "the next good one is read again";
  }
  // 9,000 x 9,000 pixels of nothing are a small file.
  Bytes line(9000 * 9000 / 8 + 9000);
  spng_ctx* png = spng_ctx_new(SPNG_CTX_ENCODER);
  spng_set_option(png, SPNG_ENCODE_TO_BUFFER, 1);
  // One bit a pixel makes a row 9000 / 8 = 1125 bytes and the whole input about 10 MB of zeros,
  // which deflate to very little. As 32 bit pixels the same picture would need 9000 * 9000 * 4 =
  // 324 MB, so the size has to be judged by the header and not by the length of the file.
  spng_ihdr header = {9000, 9000, 1, SPNG_COLOR_TYPE_GRAYSCALE, 0, 0, 0};
  spng_set_ihdr(png, &header);
  ASSERT_EQ(spng_encode_image(png, line.data(), 9000 * 1125, SPNG_FMT_PNG, SPNG_ENCODE_FINALIZE), 0);
  int error;
  size_t count;
  void* data = spng_get_png_buffer(png, &count, &error);
  EXPECT_EQ(SP_Surface_CreateFromPicture(1, data, int32_t(count)), 0);
  free(data);
  spng_ctx_free(png);
}

// An animation of 4 x 2 pixels: red everywhere; one blue pixel that restores what was there; one green pixel
// that is cleared after its time; one that draws nothing.
std::string MakeGif(const std::string& folder) {
  std::string path = folder + "/a.gif";
  int error;
  GifFileType* gif = EGifOpenFileName(path.c_str(), false, &error);
  GifColorType colours[4] = {{0, 0, 0}, {255, 0, 0}, {0, 255, 0}, {0, 0, 255}};
  // The number of colours must be a power of two. The screen descriptor takes its own copy of the
  // map, so this one is freed separately at the end.
  ColorMapObject* map = GifMakeMapObject(4, colours);
  // Graphics control extensions belong to GIF89. The version goes out with the screen descriptor,
  // so it must be set before that.
  EGifSetGifVersion(gif, true);
  EGifPutScreenDesc(gif, 4, 2, 2, 0, map);
  struct Frame {
    int x, y, width, height, colour, disposal, delay;
  };
  for (Frame frame : {Frame{0, 0, 4, 2, 1, DISPOSE_DO_NOT, 5}, Frame{1, 1, 1, 1, 3, DISPOSE_PREVIOUS, 7},
                      Frame{2, 0, 1, 1, 2, DISPOSE_BACKGROUND, 9}, Frame{0, 0, 1, 1, 0, DISPOSE_DO_NOT, 0}}) {
    // Index 0 is transparent in every frame. Only the last frame uses that colour, which is how it
    // draws nothing. Delays are in hundredths of a second, so the 5 written here is read back as
    // 50 ms.
    GraphicsControlBlock control = {frame.disposal, false, frame.delay, 0};
    GifByteType block[4];
    EGifGCBToExtension(&control, block);
    // The control block applies to the image that follows it, so it has to be written before the
    // image's descriptor.
    EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, 4, block);
    EGifPutImageDesc(gif, frame.x, frame.y, frame.width, frame.height, false, nullptr);
    std::vector<GifPixelType> line(frame.width, frame.colour);
    for (int y = 0; y < frame.height; ++y) EGifPutLine(gif, line.data(), frame.width);
  }
  GifFreeMapObject(map);
  EGifCloseFile(gif, &error);
  return path;
}

TEST(Animations, ComposeWholeFramesAndStartAnew) {
  // mkdtemp writes the final name over the X's, so this must be a writable array and not a pointer
  // to a literal.
  char folder[] = "/tmp/gifXXXXXX";
  ASSERT_TRUE(mkdtemp(folder));
  std::string path = MakeGif(folder);
  int32_t width = 0, height = 0;
  int32_t gif = KM_GIF_DecoderOpen(path.c_str(), &width, &height);
  ASSERT_GT(gif, 0);
  EXPECT_EQ(width, 4);
  EXPECT_EQ(height, 2);
  constexpr uint32_t r = 0xffff0000, g = 0xff00ff00, b = 0xff0000ff;
  struct Frame {
    int delay;
    std::vector<uint32_t> pixels;
  };
  // Each entry is the whole canvas, not just the part a frame draws. Blue at (1, 1) is index 1 * 4
  // + 1 = 5 and is red again in the next frame. Green at (2, 0) is index 2 and is cleared to
  // transparent, so the last frame shows 0 there.
  const Frame frames[] = {{50, {r, r, r, r, r, r, r, r}},
                          {70, {r, r, r, r, r, b, r, r}},
                          {90, {r, r, g, r, r, r, r, r}},
                          {0, {r, r, 0, r, r, r, r, r}}};
  void* pixels = nullptr;
  int32_t delay = -1;
  // The read that returns 0 at the end also rewinds: the second round expects the first frame
  // again without opening the file anew.
  for (int round = 0; round < 2; ++round) {
    for (const Frame& frame : frames) {
      // The result is the size of the canvas in bytes, 4 * 2 pixels of 4 bytes, even for frames
      // that change a single pixel.
      ASSERT_EQ(KM_GIF_DecoderReadFrame(gif, &pixels, &delay), 32);
      EXPECT_EQ(delay, frame.delay);
      auto* first = static_cast<uint32_t*>(pixels);
      EXPECT_EQ(std::vector<uint32_t>(first, first + 8), frame.pixels);
    }
    EXPECT_EQ(KM_GIF_DecoderReadFrame(gif, &pixels, &delay), 0);
  }
  KM_GIF_DecoderClose(gif);
  EXPECT_EQ(KM_GIF_DecoderReadFrame(gif, &pixels, &delay), 0);

  // Cut inside its second frame: one frame, then the end.
  std::ifstream file(path, std::ios::binary);
  std::string bytes((std::istreambuf_iterator<char>(file)), {});
  // The bytes were read into memory first, since opening for writing empties the file. The stream
  // is a temporary, so it is flushed and closed at the end of this statement, before the decoder
  // opens the path.
  std::ofstream(path, std::ios::binary | std::ios::trunc).write(bytes.data(), 62);
  gif = KM_GIF_DecoderOpen(path.c_str(), &width, &height);
  ASSERT_GT(gif, 0);
  EXPECT_EQ(KM_GIF_DecoderReadFrame(gif, &pixels, &delay), 32);
  EXPECT_EQ(KM_GIF_DecoderReadFrame(gif, &pixels, &delay), 0);
  KM_GIF_DecoderClose(gif);
  EXPECT_EQ(KM_GIF_DecoderOpen("/no/such.gif", &width, &height), 0);
  unlink(path.c_str());
  rmdir(folder);
}

TEST(Animations, AreFetchedAndMayBeInterlaced) {
  char folder[] = "/tmp/gifXXXXXX";
  ASSERT_TRUE(mkdtemp(folder));
  std::string path = std::string(folder) + "/b.gif";
  int error;
  GifFileType* gif = EGifOpenFileName(path.c_str(), false, &error);
  GifColorType colours[8];
  // Colour i is blue of strength i, so each decoded pixel tells which row it was written for.
  for (int i = 0; i < 8; ++i) colours[i] = {0, 0, GifByteType(i)};
  ColorMapObject* map = GifMakeMapObject(8, colours);
  EGifPutScreenDesc(gif, 1, 8, 3, 0, map);
  EGifPutImageDesc(gif, 0, 0, 1, 8, true, nullptr);
  // An interlaced GIF stores every eighth row first, then those between from row 4, then from row
  // 2 by fours, then the odd ones. Each row carries its own number as its colour, so rows put back
  // in place read 0 to 7 from top to bottom.
  for (GifPixelType row : {0, 4, 2, 6, 1, 3, 5, 7}) EGifPutLine(gif, &row, 1);
  GifFreeMapObject(map);
  EGifCloseFile(gif, &error);
  std::ifstream file(path, std::ios::binary);
  std::string bytes((std::istreambuf_iterator<char>(file)), {});
  // The file is gone before the decoder starts, so the pixels can only come through the socket.
  unlink(path.c_str());
  rmdir(folder);

  int listener = socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in address = {};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof address;
  // The port is still 0 here, which lets the system pick a free one; getsockname reads it back for
  // the address.
  ASSERT_EQ(bind(listener, reinterpret_cast<sockaddr*>(&address), size), 0);
  // Listening begins before the thread starts, so a connection made before accept is called waits
  // in the queue instead of being refused.
  listen(listener, 1);
  getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
  std::thread server([&] {
    int peer = accept(listener, nullptr, nullptr);
    char request[2000];
    if (read(peer, request, sizeof request) > 0) {
      std::string reply =
          "HTTP/1.0 200 OK\r\nContent-Length: " + std::to_string(bytes.size()) + "\r\n\r\n" + bytes;
      EXPECT_EQ(write(peer, reply.data(), reply.size()), ssize_t(reply.size()));
    }
    close(peer);
  });
  std::string url = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/b.gif";
  int32_t width, height, delay;
  void* pixels;
  int32_t animation = KM_GIF_DecoderOpen(url.c_str(), &width, &height);
  // The thread is joined before the first ASSERT that follows it, because a failing ASSERT leaves
  // the function and destroying a thread that is still joinable ends the program.
  server.join();
  close(listener);
  ASSERT_GT(animation, 0);
  ASSERT_EQ(KM_GIF_DecoderReadFrame(animation, &pixels, &delay), 32);
  for (uint32_t i = 0; i < 8; ++i) EXPECT_EQ(static_cast<uint32_t*>(pixels)[i], 0xff000000 + i);
  KM_GIF_DecoderClose(animation);
}

}  // namespace
