// Picture records: loading by ending and content, copies, and files and server blocks whose sizes lie.
#include "widget/image.h"

#include <gtest/gtest.h>

#include "device/gbk.h"
#include "widget/fitting.h"
#include "widget/picture_files.h"

namespace ktv {
namespace {

// Builds small pictures in memory, hands them to the KRImage loaders as files or heap blocks, and
// compares type, size and pixels of the record with the source. PNG and JPEG records keep the
// file's bytes, counted by mDataSize, while BMP and GIF records hold a KRBitmap that PixelsOf
// finds. PicturePtr frees the records; the tests of release and of photo packets hold raw pointers
// instead. Order matters where state is shared: the server flag must be put back, and later photo
// packets reuse the records of earlier ones.
const Pixels kSmall(30, 7, [](int x, int y) {
  // The colour depends on both coordinates, so that swapped, shifted or upside-down rows show up.
  // Pixel (1, 0) is 31 * 8 * 2963 = 734824, which gives 0xff0b3668.
  return 0xff000000 | (x * 31 + y * 17) * (x + 3 * y + 7) * 2963 % 0x1000000;
});

// bmPitch counts bytes and a pixel takes 4 of them. Nothing is checked against the bitmap's size,
// so x and y must lie inside it.
uint32_t PixelOf(const KRBitmap* bitmap, int x, int y) {
  uint32_t pixel;
  std::memcpy(&pixel, bitmap->bmBits + y * bitmap->bmPitch + x * 4, 4);
  return pixel;
}

TEST(Pictures, LoadByEndingThenByContent) {
  const Bytes png = PngOf(kSmall), jpeg = JpegOf(kSmall), bmp = BmpOf(kSmall, 24);
  const Bytes gif = GifOf(30, 7, {{0, 0, 30, 7, false, 0, 5, -1, [](int, int) { return 3; }}});
  const struct {
    const char* name;
    Bytes bytes;
    int result, type;
    // True where the record keeps the file as it is: mDataSize is then the file's length and there
    // are no pixels. Otherwise mDataSize stays 0 and PixelsOf finds a bitmap.
    bool compressed;
  } files[] = {
      {"a.png", png, 1, kPicturePng, true},     {"b.bmp", png, 1, kPicturePng, true},
      {"c.JPG", jpeg, 1, kPictureJpeg, true},   {"d.png", jpeg, 1, kPictureJpeg, true},
      {"e.bmp", bmp, 1, kPictureBitmap, false}, {"f.jpg", bmp, 1, kPictureBitmap, false},
      {"g.gif", gif, 1, kPictureBitmap, false},
  };
  Folder folder;
  for (const auto& file : files) {
    PicturePtr image(KRImageCreate());
    std::string path = folder.Write(file.name, file.bytes);
    EXPECT_EQ(KRImageLoadSync(image.get(), path.c_str()), file.result) << file.name;
    EXPECT_EQ(View(&image->mPath), path);
    EXPECT_EQ(image->mType, file.type) << file.name;
    EXPECT_EQ(image->mWidth, 30) << file.name;
    EXPECT_EQ(image->mHeight, 7) << file.name;
    EXPECT_EQ(image->mDataSize, file.compressed ? int(file.bytes.size()) : 0) << file.name;
    EXPECT_EQ(PixelsOf(*image) != nullptr, !file.compressed) << file.name;
  }
  // These hold no picture: a strange ending is no error, a strange file is.
  const std::pair<const char*, int> empty[] = {{"a.jpeg", 1}, {"a.png?v=1", 1},   {"a.png.png", 1},
                                               {"z.png", 0},  {"z.bmp", 0},       {"z.jpg", 0},
                                               {"z.gif", 0},  {"missing.gif", 0}, {"gone.png", 0}};
  // Each file is 400 times the first letter of its name, which is no picture format. The names
  // that are not written here test paths without a file.
  for (const char* name : {"a.jpeg", "a.png.png", "z.png", "z.bmp", "z.jpg", "z.gif"})
    folder.Write(name, Bytes(400, name[0]));
  // A result of 1 does not promise a picture: whoever loads a file must look at mBitmap too.
  for (auto [name, result] : empty) {
    PicturePtr image(KRImageCreate());
    EXPECT_EQ(KRImageLoadSync(image.get(), (folder.path + "/" + name).c_str()), result) << name;
    EXPECT_EQ(image->mBitmap, nullptr) << name;
  }
}

TEST(Pictures, BmpRowsAreTurnedUprightAndUnpadded) {
  // Three pixels make a row that needs padding: 9 bytes become 12 at 24 bits, and 3 become 4 at 8
  // bits. The alpha of 0x20 shows whether a reader keeps it, and the low byte x * 9 + y differs
  // for every pixel.
  const Pixels odd(
      3, 5, [](int x, int y) { return uint32_t(0x20000000 | (x + 1) << 20 | (y + 1) << 8 | (x * 9 + y)); });
  for (int bits : {8, 24, 32}) {
    PicturePtr image(KRImageCreate());
    Bytes bmp = BmpOf(odd, bits);
    ASSERT_EQ(KRImageLoadPicFromBuff(image.get(), BlockOf(bmp), bmp.size()), 1);
    const KRBitmap* bitmap = PixelsOf(*image);
    ASSERT_TRUE(bitmap);
    EXPECT_EQ(image->mWidth, bits == 8 ? 4 : 3) << "8-bit pictures are as wide as their padded rows";
    for (int y = 0; y < 5; ++y) {
      for (int x = 0; x < 3; ++x) {
        uint32_t pixel = odd.At(x, y);
        // Only 32-bit files keep their alpha. Pixel (2, 1) is 0x20300213: it stays so at 32 bits,
        // becomes 0xff300213 at 24, and at 8 bits its low byte 0x13 turns into the grey
        // 0xff131313.
        uint32_t expected = bits == 32   ? pixel
                            : bits == 24 ? pixel | 0xff000000
                                         : 0xff000000 | (pixel & 255) * 0x10101;
        EXPECT_EQ(PixelOf(bitmap, x, y), expected) << bits << " " << x << " " << y;
      }
    }
    // The padding column is part of an 8-bit picture but shows nothing, not even opaque black.
    EXPECT_EQ(bits == 8 ? PixelOf(bitmap, 3, 2) : 0, 0u);
  }
}

TEST(Pictures, BmpSizesThatLieAreRefusedByEveryReader) {
  // Some sizes ask for slightly more than the file holds, such as one row or one column. Others
  // overflow: 65536 x 65536 and (1 << 30) x 4 bytes are both 2^32, which is 0 in 32 bits and would
  // seem to fit. Zero and negative sides are refused as well, so no top-down BMP is accepted.
  const std::pair<int32_t, int32_t> sizes[] = {{0, 7},
                                               {30, 0},
                                               {-30, 7},
                                               {30, -7},
                                               {30, 8},
                                               {31, 7},
                                               {1 << 30, 1},
                                               {1, INT32_MAX},
                                               {INT32_MAX, 1},
                                               {65536, 65536},
                                               {INT32_MIN, INT32_MIN}};
  for (auto [width, height] : sizes) {
    for (int bits : {8, 24, 32}) {
      Bytes bmp = BmpOf(kSmall, bits);
      // A BMP header has its width at byte 18 and its height at byte 22. The pixels behind it stay
      // those of the 30 x 7 picture.
      std::memcpy(&bmp[18], &width, 4);
      std::memcpy(&bmp[22], &height, 4);
      if (bits == 8 && width == 31) continue;  // its padded row is there
      PicturePtr image(KRImageCreate());
      EXPECT_EQ(KRImageLoadPicFromBuff(image.get(), BlockOf(bmp), bmp.size()), 0) << bits << " " << width;
      EXPECT_EQ(image->mBitmap, nullptr);
      if (bits != 32) continue;
      KRBitmap bitmap;
      // The readers report refusal differently: this one with 0, the next two with -1.
      EXPECT_EQ(KRCheckImgBufIsBMP32(bmp.data(), bmp.size(), &bitmap), 0);
      EXPECT_EQ(KRImageLoadBitmapFromBitmapBuffer(&bitmap, bmp.data(), bmp.size()), -1);
      EXPECT_EQ(HstBitmapLoad(&bitmap, bmp.data(), bmp.size()), -1);
      EXPECT_EQ(bitmap.bmBits, nullptr);
    }
  }
}

TEST(Pictures, BitmapHeadersOverBmpsInMemory) {
  Bytes bmp = BmpOf(kSmall, 32);
  KRBitmap stored, copy, turned;
  ASSERT_EQ(HstBitmapLoad(&stored, bmp.data(), bmp.size()), 0);
  // BMP rows begin at the bottom, so row 0 of this header is row 6 of the picture.
  EXPECT_EQ(PixelOf(&stored, 4, 0), kSmall.At(4, 6)) << "rows in stored order";
  ASSERT_EQ(KRImageLoadBitmapFromBitmapBuffer(&copy, bmp.data(), bmp.size()), 0);
  // The copy has pixels of its own that the caller must free. The other two headers are not given
  // to an owner.
  HeapBlock<uint8_t> owner(copy.bmBits);
  ASSERT_EQ(KRCheckImgBufIsBMP32(bmp.data(), bmp.size(), &turned), 1);
  for (int y = 0; y < 7; ++y) {
    EXPECT_EQ(PixelOf(&copy, 4, y), kSmall.At(4, y));
    EXPECT_EQ(PixelOf(&turned, 4, y), kSmall.At(4, y));
  }
}

TEST(Pictures, JpegSizeComesFromTheLowestFrameHeader) {
  // Thirteen bytes: the marker, then a segment whose length of 11 counts itself. Height comes
  // before width, as in JPEG files, and each is one byte behind a zero high byte. The lengths
  // given to Bytes are needed because the literals contain zeros.
  auto frame = [](char code, char height, char width) {
    return Bytes("\xff") + code + Bytes("\0\x0b\x08\0", 4) + height + Bytes(1, '\0') + width +
           Bytes("\1\1\x11\0", 4);
  };
  // The segment's length of 15 covers its own 2 bytes and a complete 13-byte frame of 1 x 1. A
  // reader that searches for markers instead of skipping segments would take that size.
  const Bytes start = "\xff\xd8", thumbnail = Bytes("\xff\xe1\0\x0f", 4) + frame('\xc0', 1, 1);
  const struct {
    // With several frames the lowest marker code wins, and the first among equals: c2, c0, c0
    // gives the middle one. The frame cut to 8 bytes lacks the low byte of its width, so it yields
    // -1 for both sides.
    Bytes bytes;
    int width, height;
  } cases[] = {{start + frame('\xc2', 10, 20), 20, 10},
               {start + frame('\xc2', 10, 20) + frame('\xc0', 30, 40) + frame('\xc0', 50, 60), 40, 30},
               {start + frame('\xc1', 10, 20) + frame('\xc2', 30, 40), 20, 10},
               {start + thumbnail + frame('\xc0', 30, 40), 40, 30},
               {start + Bytes(40, 'x'), -1, -1},
               {start + frame('\xc0', 30, 40).substr(0, 8), -1, -1},
               {start + "\xff", -1, -1}};
  for (const auto& c : cases) {
    HeapBlock<void> exact(std::malloc(c.bytes.size()));  // so that a read behind the end is seen
    std::memcpy(exact.get(), c.bytes.data(), c.bytes.size());
    PictureSize size;
    GetJPGSize(&size, exact.get(), c.bytes.size());
    EXPECT_EQ(size.width, c.width);
    EXPECT_EQ(size.height, c.height);
  }
}

TEST(Pictures, ASizeThatNoPictureHasCountsAsNone) {
  Bytes png = PngOf(kSmall);
  // Byte 16 is the highest of the width in a PNG header, so the width becomes 0xd100001e, which is
  // negative as a signed number. The load still returns 1; just the size is 0.
  png[16] = '\xd1';
  PicturePtr image(KRImageCreate());
  EXPECT_EQ(KRImageLoadPicFromBuff(image.get(), BlockOf(png), png.size()), 1);
  EXPECT_EQ(image->mWidth, 0);
  EXPECT_EQ(image->mHeight, 0);
}

TEST(Pictures, CopiesOutliveTheirSource) {
  Bytes png = PngOf(kSmall), bmp = BmpOf(kSmall, 32);
  PicturePtr compressed(KRImageCreate()), decoded(KRImageCreate());
  KRImageLoadPicFromBuff(compressed.get(), BlockOf(png), png.size());
  KRImageLoadPicFromBuff(decoded.get(), BlockOf(bmp), bmp.size());
  decoded->mType = 0;  // as pictures saved from the screen are
  Bytes block;
  // A block starts with its own length, 12 bytes of header and 8 for two pixels, and has its width
  // in the third word.
  for (uint32_t word : {12u + 8, 1u, 2u, 0xff112233u, 0xff445566u}) Append(block, word);
  PicturePtr bound(KRImageCreate());
  ASSERT_EQ(KRImageLoadBitmap(bound.get(), block.data(), block.size()), 1);

  PicturePtr copies[] = {PicturePtr(KRImageCreate()), PicturePtr(KRImageCreate()),
                         PicturePtr(KRImageCreate())};
  KRCopyImage(compressed.get(), copies[0].get());
  KRCopyImage(decoded.get(), copies[1].get());
  KRCopyImage(bound.get(), copies[2].get());
  compressed.reset();
  decoded.reset();
  bound.reset();
  // Overwriting the block after the sources are gone shows a copy that still points into it: its
  // pixel would read 0x78787878.
  block.assign(block.size(), 'x');
  EXPECT_EQ(Bytes(static_cast<char*>(copies[0]->mBitmap), copies[0]->mDataSize), png);
  EXPECT_EQ(PixelOf(PixelsOf(*copies[1]), 29, 6), kSmall.At(29, 6));
  EXPECT_EQ(PixelOf(PixelsOf(*copies[2]), 1, 0), 0xff445566u);
}

TEST(Pictures, RecordsCountTheirUsersAndWaitForLoads) {
  // Held by a raw pointer, because the calls below release the record themselves. With two users
  // the first KRUnLoadImage leaves it alive, and a pending load turns KRImageDestroy into a mere
  // request. After the last KRUnLoadImage it must not be touched.
  KRImage* image = KRImageCreate();
  image->mRefCount = 2;
  EXPECT_EQ(KRUnLoadImage(image), 1);
  image->mPending = 1;
  EXPECT_EQ(KRImageDestroy(image), 1);
  EXPECT_EQ(image->mDeleteRequested, 1);
  image->mPending = 0;
  EXPECT_EQ(KRUnLoadImage(image), 1);  // released: the leak check would see it
  EXPECT_EQ(KRImageDestroy(nullptr), 0);
}

TEST(Pictures, ServersWithUtf8NamesAreAskedInUtf8) {
  Folder folder;
  folder.Write(reinterpret_cast<const char*>(u8"歌手.png"), PngOf(kSmall));
  // This literal must not hold the same bytes as the UTF-8 name above, for the first load is
  // expected to miss the file.
  std::string path = folder.path + "/歌手.png";
  PicturePtr before(KRImageCreate()), after(KRImageCreate());
  EXPECT_EQ(KRImageLoadSync(before.get(), path.c_str()), 0);
  SetIsLinuxServerFlag(2);
  EXPECT_EQ(CheckIsLinuxServer(), 0);
  EXPECT_EQ(KRImageLoadSync(after.get(), path.c_str()), 1);
  // The flag is global and would change how later tests open their files.
  SetIsLinuxServerFlag(0);
  // Only the request is converted; the record keeps the path as the caller gave it.
  EXPECT_EQ(View(&after->mPath), path);
}

TEST(Pictures, DigestsNameTheWholeFile) {
  Folder folder;
  std::string path = folder.Write("a.png", PngOf(kSmall));
  PicturePtr with(KRImageCreate()), without(KRImageCreate());
  EXPECT_EQ(KRImageLoadSyncCreateMD5(with.get(), path.c_str(), 1), 1);
  EXPECT_EQ(std::strspn(with->szMD5, "0123456789abcdef"), 32u);
  EXPECT_EQ(KRImageLoadSyncCreateMD5(without.get(), path.c_str(), 0), 1);
  EXPECT_STREQ(without->szMD5, "");
}

TEST(Pictures, WholeFilesEndInAZeroByte) {
  Folder folder;
  char* bytes = nullptr;
  int32_t length = 0;
  ASSERT_EQ(KRFileLoadSync(&bytes, folder.Write("ten", "0123456789").c_str(), &length), 1);
  HeapBlock<char> owner(bytes);
  EXPECT_STREQ(bytes, "0123456789");
  EXPECT_EQ(length, 10);
  // The first block already belongs to owner, so bytes may be overwritten. An empty file counts as
  // a failure and leaves a null pointer.
  EXPECT_EQ(KRFileLoadSync(&bytes, folder.Write("none", "").c_str(), &length), 0);
  EXPECT_EQ(bytes, nullptr);
}

// The slots start as null and the loader fills them. Destroying a slot that was never filled is
// harmless, since KRImageDestroy accepts null.
struct Photos {
  KRImage* images[8] = {};
  ~Photos() {
    for (KRImage* image : images) KRImageDestroy(image);
  }
};

// A packet is a table of 8 entries of 8 bytes, then one picture of 20 bytes. Offsets count from
// the end of the table, so 0 means byte 64. Two pixels follow whatever the width says, which lets
// a test claim a width that is not there.
Bytes PacketOf(std::initializer_list<std::pair<int, uint32_t>> photos, uint32_t width, uint32_t colour) {
  Bytes packet(64, '\0');
  for (auto [i, offset] : photos) {
    uint32_t entry[] = {1, offset};
    std::memcpy(&packet[i * 8], entry, sizeof entry);
  }
  for (uint32_t word : {20u, 1u, width, colour, colour}) Append(packet, word);
  return packet;
}

TEST(PhotoPackets, BindWhatTheyHoldAndNothingBehindIt) {
  Photos photos;
  int32_t count = 7;
  // The last three begin behind the packet, reach past it, and wrap around.
  Bytes packet = PacketOf({{0, 0}, {3, 0}, {4, 200}, {5, 4}, {6, 0xffffffff}}, 2, 0xff0000ff);
  EXPECT_EQ(KRImageLoadBitmapQuean(photos.images, BlockOf(packet), packet.size(), 0, &count), 1);
  EXPECT_EQ(count, 2);
  for (int i = 0; i < 8; ++i) {
    // Slots without a picture get a record too, just without pixels.
    ASSERT_TRUE(photos.images[i]);
    const KRBitmap* bitmap = PixelsOf(*photos.images[i]);
    EXPECT_EQ(bitmap && bitmap->bmBits, i == 0 || i == 3) << i;
  }
  EXPECT_EQ(PixelOf(PixelsOf(*photos.images[3]), 1, 0), 0xff0000ffu);

  packet = PacketOf({{1, 0}}, 2, 0xff00ff00);
  KRImageLoadBitmapQuean(photos.images, BlockOf(packet), packet.size(), 0, &count);
  EXPECT_EQ(count, 1);
  EXPECT_EQ(PixelsOf(*photos.images[0])->bmBits, nullptr) << "its packet is gone";
  EXPECT_EQ(PixelOf(PixelsOf(*photos.images[1]), 0, 0), 0xff00ff00u);
  // 0x40000001 * 4 is 4 in 32 bits, the size of a single pixel, which would fit into the packet.
  packet = PacketOf({{1, 0}}, 0x40000001, 0);
  KRImageLoadBitmapQuean(photos.images, BlockOf(packet), packet.size(), 0, &count);
  EXPECT_EQ(count, 0) << "width x 4 passes 32 bits";
  EXPECT_EQ(KRImageLoadBitmapQuean(nullptr, nullptr, 0, 0, nullptr), 9);
}

}  // namespace
}  // namespace ktv
