// GIFs through the board's decoder, giflib and the toolkit's own decoder.
#include "widget/gif.h"

#include <gtest/gtest.h>

#include <random>

#include "widget/picture_files.h"

namespace ktv {
namespace {

// Builds small GIFs in memory, decodes them along different paths and compares pixels with the
// colours put in. Files and raw GIF data go through giflib, which composes frames on a screen;
// blocks with a length in front go to the toolkit's own decoder, which hands out each frame by
// itself. In both cases the picture record carries the decoder's state, so each further call moves
// the same image on by a frame.
uint32_t PixelOf(const KRImage& image, int x, int y) {
  const KRBitmap& bitmap = *PixelsOf(image);
  return reinterpret_cast<const uint32_t*>(bitmap.bmBits + y * bitmap.bmPitch)[x];
}

GifFrame Plain(int colour, int delay = 5) {
  return {0, 0, 4, 3, false, DISPOSE_DO_NOT, delay, -1, [colour](int, int) { return colour; }};
}

TEST(Gifs, RunInALoopAndTellTheirLength) {
  Folder folder;
  std::string path = folder.Write("a.gif", GifOf(4, 3, {Plain(1), Plain(2, 7), Plain(3)}));
  PicturePtr image(KRImageCreate());
  ASSERT_EQ(KRImageLoadSync(image.get(), path.c_str()), 1);
  for (int round = 0; round < 2; ++round) {
    for (int frame = 1; frame <= 3; ++frame) {
      EXPECT_EQ(PixelOf(*image, 3, 2), GifColour(frame)) << round;
      EXPECT_EQ(image->nFrameCnt, frame);
      // The file counts in hundredths of a second and this field in milliseconds: 7 becomes 70,
      // and 5 becomes 50.
      EXPECT_EQ(image->nFrameDelay, frame == 2 ? 70 : 50);
      // Stays 0 until the end was reached once, and then keeps the number of frames.
      EXPECT_EQ(image->nMaxFrameCnt, round * 3);
      EXPECT_EQ(GifLibGetNextImage(image.get()), 1);
    }
    EXPECT_EQ(image->nMaxFrameCnt, 3) << "the end is seen once";
    EXPECT_EQ(PixelOf(*image, 3, 2), GifColour(3)) << "and the last frame stays for it";
    // The call after frame 3 only reports the end, so it takes this fourth call to get back to
    // frame 1.
    GifLibGetNextImage(image.get());
  }
  PicturePtr none(KRImageCreate());
  EXPECT_EQ(GifLibGetNextImage(none.get()), 0);
}

// The own decoder's loaders expect the GIF's length as four bytes in front of it.
Bytes WithLength(const Bytes& gif) {
  Bytes block;
  Append<uint32_t>(block, gif.size());
  return block + gif;
}

TEST(Gifs, OwnDecoderReadsWhatGiflibWrites) {
  // A fixed seed gives the same 40 pictures in every run. Few colours make long repeats, and many
  // make the code table grow quickly.
  std::mt19937 random(3);
  for (int i = 0; i < 40; ++i) {
    int width = 1 + random() % 90, height = 1 + random() % 90, noise = 1 + random() % 63;
    std::vector<int> pixels(width * height);
    for (int& pixel : pixels) pixel = random() % noise;
    GifFrame frame = {
        0, 0, width, height, i % 2 == 1, 0, 50, -1, [&](int x, int y) { return pixels[y * width + x]; }};
    Bytes block = WithLength(GifOf(width, height, {frame}));
    PicturePtr image(KRImageCreate());
    ASSERT_EQ(KRImageLoad16(image.get(), block.data(), block.size()), 1);
    // The frame asks for 50, but a single frame has nothing to wait for.
    EXPECT_EQ(image->mGif->mDelay, 0) << "one frame";
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) ASSERT_EQ(PixelOf(*image, x, y), GifColour(pixels[y * width + x])) << i;
  }
}

TEST(Gifs, OwnDecoderStartsAnewAfterTheLastFrame) {
  GifFrame corner = {2, 1, 2, 2, false, 0, 50, 3, [](int, int) { return 9; }};
  Bytes block = WithLength(GifOf(4, 3, {Plain(1, 50), corner}));
  PicturePtr image(KRImageCreate());
  ASSERT_EQ(KRImageLoad16(image.get(), block.data(), block.size()), 1);
  EXPECT_EQ(image->mGif->mDelay, 50);
  // Loading has already decoded the first frame, so the first step gives the second one, and the
  // next wraps round.
  for (int colour : {9, 1, 9, 1}) {
    ASSERT_EQ(KRImageGetNext(image.get()), 1);
    EXPECT_EQ(PixelOf(*image, 0, 0), GifColour(colour));
    EXPECT_EQ(image->mWidth, 4) << "the screen's size";
    // The bitmap holds only the 2 x 2 frame, so its pixel (0, 0) is the one that belongs at (2, 1)
    // on the screen.
    EXPECT_EQ(PixelsOf(*image)->bmWidth, colour == 9 ? 2u : 4u) << "the frame's size";
  }
}

TEST(Gifs, GiflibLaysFramesOverEachOther) {
  // The colour is the column within the frame, and index 0 is transparent. Screen pixel (1, 1) is
  // column 0 and shows the frame below; (3, 2) is column 2.
  GifFrame hole = {1, 1, 3, 2, false, DISPOSE_BACKGROUND, 8, 0, [](int x, int) { return x; }};
  Bytes gif = GifOf(4, 3, {Plain(5), hole, {0, 0, 1, 1, false, 0, 0, -1, [](int, int) { return 7; }}});
  PicturePtr image(KRImageCreate());
  image->mGifData = BlockOf(gif);
  image->mGifDataSize = gif.size();
  ASSERT_EQ(GifLibGetImage(image.get()), 1);
  ASSERT_EQ(DumpScreen2RGBA(image->mGifFileType, image.get()), 1);
  EXPECT_EQ(image->nFrameDelay, 80);
  EXPECT_EQ(DumpScreenAfterAction(), DISPOSE_BACKGROUND);
  EXPECT_EQ(PixelOf(*image, 1, 1), GifColour(5)) << "transparent: the frame before";
  EXPECT_EQ(PixelOf(*image, 3, 2), GifColour(2));
  ASSERT_EQ(DumpScreen2RGBA(image->mGifFileType, image.get()), 1);
  EXPECT_EQ(PixelOf(*image, 0, 0), GifColour(7));
  // The second frame asked for its area to be cleared, which happens before the third is drawn.
  // That one covers only (0, 0).
  EXPECT_EQ(PixelOf(*image, 3, 2), 0u) << "cleared";
}

TEST(Gifs, CutAndEmptyOnesEnd) {
  Bytes gif = GifOf(40, 30, {{0, 0, 40, 30, false, 0, 5, -1, [](int x, int y) { return x * y % 64; }}});
  // Tries cuts at every seventh byte, from an empty GIF through the header and colours into the
  // pixel data.
  for (size_t length = 0; length < gif.size() - 4; length += 7) {
    Bytes block = WithLength(gif.substr(0, length));
    PicturePtr image(KRImageCreate());
    EXPECT_EQ(KRImageLoad2(image.get(), block.data(), block.size()), 0) << length;
  }
  Bytes lying = WithLength(gif.substr(0, 300));
  // Sets the third byte of the length, so 300 becomes 300 + 65536.
  lying[2] = 1;  // the length in front says more than there is
  // A heap block of exactly this size, so that reading further, as the length invites, would leave
  // the allocation.
  HeapBlock<void> exact(std::malloc(lying.size()));
  std::memcpy(exact.get(), lying.data(), lying.size());
  EXPECT_EQ(KRLoadImage2(exact.get(), lying.size(), 2), nullptr);
  Bytes empty =
      WithLength(gif.substr(0, 13 + 3 * 64) + ";");  // walks from the end to the start, but not for ever
  EXPECT_EQ(KRLoadImage2(empty.data(), empty.size(), 2), nullptr);
}

}  // namespace
}  // namespace ktv
