/*
 * Decodes GIF pictures into the 32-bit bitmap of a KRImage in three separate ways: the board's
 * decoder, giflib, and an LZW decoder written out below. Each way keeps its place in the record
 * (hGifDecoder; mGifFileType with mGifReadPos; mGif), so a call goes on where the last one
 * stopped. OpenAnimation must come before GifLibGetNextImage, GifLibGetImage before further calls
 * of DumpScreen2RGBA, and KRImageLoad16 before KRImageGetNext. The first two ways draw into a
 * bitmap that lasts from frame to frame, while the third allocates a new one for each image.
 * CloseGif ends all three.
 */
#include "widget/gif.h"

#include <gif_lib.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <span>

#include "device/krstring.h"
#include "device/log.h"
#include "platform/board.h"

namespace ktv {

constexpr char kSource[] = "krevice/krimage";
constexpr int kLongestSide = 8192;  // no picture of a server or a phone is larger

// Handles from -9 to 0 count as no decoder; CloseGif stores -1 to mark a closed one.
static bool IsValidDecoder(int32_t handle) { return handle > 0 || handle < -9; }

// Makes sure that the record has a bitmap of this size, cleared when it is new.
static KRBitmap* BitmapOfSize(KRImage& image, int width, int height) {
  KRBitmap* bitmap = PixelsOf(image);
  // The old bitmap is kept only if its pixels lie straight behind its header in the same block.
  // Keeping it is what lets a frame build on the one before.
  if (bitmap && static_cast<int>(bitmap->bmWidth) == width && static_cast<int>(bitmap->bmHeight) == height &&
      bitmap->bmBits == reinterpret_cast<uint8_t*>(bitmap + 1))
    return bitmap;
  bool allowed = width > 0 && height > 0 && width <= kLongestSide && height <= kLongestSide;
  // The old bitmap goes even when the new size is refused, so after a null result the record has
  // no picture at all.
  std::free(image.mBitmap);
  image.mDataSize = 0;
  image.mBitmap = bitmap = allowed ? NewPictureBitmap(width, height) : nullptr;
  return bitmap;
}

static void DescribeFrames(KRImage& image, int width, int height) {
  image.mWidth = width;
  image.mHeight = height;
  image.mBitsPerPixel = 32;
  image.mPalette = nullptr;
  image.mPaletteSize = 256;
}

// Each handle and pointer is reset once it is released, so a second call finds nothing left to
// close.
void CloseGif(KRImage* image) {
  delete image->mGif;
  image->mGif = nullptr;
  std::free(image->mGifData);
  image->mGifData = nullptr;
  int error = 0;
  if (image->mGifFileType &&
      DGifCloseFile(static_cast<GifFileType*>(image->mGifFileType), &error) == GIF_ERROR)
    std::printf("close gif file error = %d\n", error);
  image->mGifFileType = nullptr;
  if (IsValidDecoder(image->hGifDecoder)) KM_GIF_DecoderClose(image->hGifDecoder);
  image->hGifDecoder = -1;
}

// ---- The board's decoder

int OpenAnimation(KRImage* image, const char* path) {
  int32_t width = 0, height = 0;
  if (IsValidDecoder(image->hGifDecoder)) KM_GIF_DecoderClose(image->hGifDecoder);
  image->hGifDecoder = KM_GIF_DecoderOpen(path, &width, &height);
  if (!IsValidDecoder(image->hGifDecoder)) return 0;
  image->mType = kPictureBitmap;
  // With both counts at 0 they are equal, so the first frame read is numbered 1.
  image->nFrameCnt = image->nMaxFrameCnt = 0;
  DescribeFrames(*image, width, height);
  return BitmapOfSize(*image, width, height) ? GifLibGetNextImage(image) : 0;
}

// Copies the decoder's next frame into the bitmap that OpenAnimation made. Once the handle is
// valid the result is 1, even when no frame came; only the counts tell the difference.
int GifLibGetNextImage(KRImage* image) {
  if (!image || !IsValidDecoder(image->hGifDecoder)) return 0;
  void* pixels = nullptr;
  int32_t count = KM_GIF_DecoderReadFrame(image->hGifDecoder, &pixels, &image->nFrameDelay);
  const KRBitmap* bitmap = PixelsOf(*image);
  // The count is in bytes and must fit pitch times height, or the copy would run past the bitmap.
  if (count > 0 && pixels && bitmap && count <= int64_t{bitmap->bmPitch} * bitmap->bmHeight) {
    std::memcpy(bitmap->bmBits, pixels, count);
    image->nFrameCnt = image->nFrameCnt == image->nMaxFrameCnt ? 1 : image->nFrameCnt + 1;
    return 1;
  }
  DebugLog(kSource, __LINE__, "gif nRet == %d, pImage->nMaxFrameCnt = %d\n", count, image->nMaxFrameCnt);
  // A read without a usable frame marks the end: after five frames the maximum becomes 5, and the
  // next good read finds both counts equal and starts again at 1.
  image->nMaxFrameCnt = image->nFrameCnt;
  return 1;
}

// ---- giflib

static int disposal = 0;

// The disposal method of the graphic control extension read last through giflib. It outlives the
// call because it applies to the frame already drawn, when the next one is about to be read.
int DumpScreenAfterAction() { return disposal; }

// giflib's read callback. A short count at the end of the data is how giflib learns that the read
// failed.
static int ReadGifDataFromMem(GifFileType* gif, GifByteType* buffer, int count) {
  auto* image = static_cast<KRImage*>(gif->UserData);
  int left = image->mGifDataSize - image->mGifReadPos;
  if (count > left) {
    DebugLog(kSource, __LINE__, "get gif len > file size nLen = %d, nReadLen = %d\n", count, left);
    count = std::max(0, left);
  }
  std::memcpy(buffer, static_cast<const uint8_t*>(image->mGifData) + image->mGifReadPos, count);
  image->mGifReadPos += count;
  return count;
}

// Starts the GIF in mGifData from its beginning and draws the first frame. giflib keeps the
// record's address as its user data, so the record must not move while the file is open.
int GifLibGetImage(KRImage* image) {
  if (!image || !image->mGifData) return 0;
  int error = 0;
  if (image->mGifFileType &&
      DGifCloseFile(static_cast<GifFileType*>(image->mGifFileType), &error) == GIF_ERROR)
    DebugLog(kSource, __LINE__, "GifLibGetImage close gif file error = %d\n", error);
  image->nFrameCnt = 0;
  // This must be reset before DGifOpen, which reads the file's header through the callback at
  // once.
  image->mGifReadPos = 0;
  image->mGifFileType = DGifOpen(image, ReadGifDataFromMem, &error);
  if (!image->mGifFileType) {
    KRDebugFunction(kSource, __LINE__, "get image error 1 pImage->mGifFileType = NULL\n");
    return 0;
  }
  if (DumpScreen2RGBA(image->mGifFileType, image)) return 1;
  KRDebugFunction(kSource, __LINE__, "get image error 2 GifLibGetNextImage return false\n");
  return 0;
}

namespace {

// Gives false so that a caller can log and leave in one statement; in DumpScreen2RGBA this becomes
// 0.
bool Failed(const char* call, const GifFileType* gif) {
  DebugLog(kSource, __LINE__, "%s error = %d\n", call, gif->Error);
  return false;
}

// Reads an extension; a graphic control one says how the next frame is laid.
bool ReadExtension(GifFileType* gif, GraphicsControlBlock& control) {
  int code = 0;
  GifByteType* bytes = nullptr;
  if (DGifGetExtension(gif, &code, &bytes) == GIF_ERROR) return Failed("DGifGetExtension", gif);
  if (code == GRAPHICS_EXT_FUNC_CODE) {
    if (!bytes) {
      gif->Error = D_GIF_ERR_IMAGE_DEFECT;
      return Failed("Extension == NULL", gif);
    }
    // giflib hands over a sub-block with its length in the first byte, so the content begins at
    // the second.
    if (DGifExtensionToGCB(bytes[0], bytes + 1, &control) == GIF_ERROR)
      return Failed("DGifExtensionToGCB", gif);
    disposal = control.DisposalMode;
  }
  // The remaining sub-blocks must be read off before the next record can be; giflib sets the
  // pointer to null at the closing empty block.
  while (bytes)
    if (DGifGetExtensionNext(gif, &bytes) == GIF_ERROR) return Failed("DGifGetExtensionNext", gif);
  return true;
}

// Lays the next image over the frame; its transparent pixels keep what is there.
bool ReadImage(GifFileType* gif, const GraphicsControlBlock& control, KRBitmap& frame) {
  if (DGifGetImageDesc(gif) == GIF_ERROR) return Failed("DGifGetImageDesc", gif);
  const GifImageDesc& place = gif->Image;
  // The row writer does no bounds check of its own and relies on this one. On a screen 100 wide,
  // an image at left 60 with width 50 would reach 110 and is refused.
  if (place.Left < 0 || place.Top < 0 || place.Left + place.Width > gif->SWidth ||
      place.Top + place.Height > gif->SHeight) {
    KRDebugFunction(kSource, __LINE__, "Image is not confined to screen dimension, aborted.\n");
    return false;
  }
  const ColorMapObject* colours = place.ColorMap ? place.ColorMap : gif->SColorMap;
  if (!colours) {
    KRDebugFunction(kSource, __LINE__, "Gif Image does not have a colormap\n");
    return false;
  }
  std::vector<GifPixelType> line(place.Width);
  auto readRow = [&](int row) {
    if (DGifGetLine(gif, line.data(), place.Width) == GIF_ERROR) return Failed("DGifGetLine", gif);
    auto* pixels =
        reinterpret_cast<uint32_t*>(frame.bmBits + size_t{frame.bmPitch} * (place.Top + row)) + place.Left;
    for (int x = 0; x < place.Width; ++x) {
      // Without a transparent colour the control holds -1, which no pixel index equals. An index
      // beyond the colour map is skipped too, so the map is never read past its end.
      if (line[x] == control.TransparentColor || line[x] >= colours->ColorCount) continue;
      const GifColorType& colour = colours->Colors[line[x]];
      pixels[x] = 0xff000000 | colour.Red << 16 | colour.Green << 8 | colour.Blue;
    }
    return true;
  };
  // Rows arrive in file order, and an interlaced image sends them in four passes. For a height of
  // 10 they are 0, 8, then 4, then 2, 6, then 1, 3, 5, 7, 9.
  constexpr int kStarts[] = {0, 4, 2, 1}, kSteps[] = {8, 8, 4, 2}, kNoStarts[] = {0}, kNoSteps[] = {1};
  std::span<const int> starts = place.Interlace ? std::span<const int>(kStarts) : kNoStarts;
  std::span<const int> steps = place.Interlace ? std::span<const int>(kSteps) : kNoSteps;
  for (size_t pass = 0; pass < starts.size(); ++pass)
    for (int row = starts[pass]; row < place.Height; row += steps[pass])
      if (!readRow(row)) return false;
  return true;
}

}  // namespace

// Reads records up to and including the next image. At the trailer it also returns 1 but leaves
// nFrameCnt as it was, which is how a caller can tell the end from a new frame.
int DumpScreen2RGBA(void* handle, KRImage* image) {
  auto* gif = static_cast<GifFileType*>(handle);
  if (gif->SWidth == 0 || gif->SHeight == 0) {
    KRDebugFunction(kSource, __LINE__, "Image of width or height 0\n");
    return 0;
  }
  KRBitmap* frame = BitmapOfSize(*image, gif->SWidth, gif->SHeight);
  if (!frame) {
    KRDebugFunction(kSource, __LINE__, "Failed to allocate memory required, aborted.\n");
    return 0;
  }
  auto clear = [&] { std::memset(frame->bmBits, 0, size_t{frame->bmPitch} * frame->bmHeight); };
  if (image->nFrameCnt == 0) {
    disposal = DISPOSAL_UNSPECIFIED;
    clear();
  }
  // A graphic control extension holds for one image only, so each call starts with no delay and no
  // transparent colour.
  GraphicsControlBlock control = {DISPOSAL_UNSPECIFIED, false, 0, NO_TRANSPARENT_COLOR};
  for (;;) {
    GifRecordType type;
    if (DGifGetRecordType(gif, &type) == GIF_ERROR) return Failed("DGifGetRecordType", gif);
    if (type == TERMINATE_RECORD_TYPE) return 1;
    if (type == EXTENSION_RECORD_TYPE) {
      // This has to come before ReadExtension, which overwrites the disposal of the frame on show
      // with that of the next.
      if (disposal == DISPOSE_BACKGROUND) clear();
      if (!ReadExtension(gif, control)) return 0;
    }
    if (type != IMAGE_DESC_RECORD_TYPE) continue;
    image->mType = kPictureBitmap;
    DescribeFrames(*image, gif->SWidth, gif->SHeight);
    // GIF counts delays in hundredths of a second: 12 becomes 120 milliseconds.
    image->nFrameDelay = control.DelayTime * 10;
    if (!ReadImage(gif, control, *frame)) return 0;
    ++image->nFrameCnt;
    return 1;
  }
}

// ---- The toolkit's own decoder

namespace {

// Six bytes of signature and version, then seven of screen descriptor.
constexpr size_t kScreenHead = 13;
constexpr int kMaxCodes = 4096;

int Load16(const uint8_t* bytes) { return bytes[0] | bytes[1] << 8; }

// What the decoder reads from; every read is checked and gives 0 behind the end.
class Reader {
 public:
  // The position is a reference to mReadPos, so reading moves the decoder itself and the next call
  // goes on from there.
  explicit Reader(Gif89aDecoder& decoder) : data_(decoder.mFileData), at_(decoder.mReadPos) {}

  int Left() const { return static_cast<int>(data_.size()) - at_; }
  bool AtEnd() const { return Left() <= 0; }
  int Byte() { return AtEnd() ? 0 : data_[at_++]; }
  int Word() {
    int low = Byte();
    return low | Byte() << 8;
  }
  void Skip(int count) { at_ = std::min<int64_t>(int64_t{at_} + count, data_.size()); }
  // Ends at the empty sub-block, or at the end of the data, where Byte gives 0 as well.
  void SkipSubBlocks() {
    while (int size = Byte()) Skip(size);
  }
  // May return fewer bytes than asked for near the end. The span points into mFileData and holds
  // only while that isn't reassigned.
  std::span<const uint8_t> Take(int count) {
    int start = at_;
    Skip(count);
    return {data_.data() + start, static_cast<size_t>(at_ - start)};
  }

 private:
  const std::vector<uint8_t>& data_;
  int32_t& at_;
};

// Codes of growing width, the lowest bit first, across the data's sub-blocks. -1: the data has ended.
class CodeReader {
 public:
  explicit CodeReader(Reader& reader) : reader_(reader) {}

  // Collects whole bytes above the bits still held, then takes the code from the bottom. With
  // width 3 the bytes 0x44 0x01 give 4, 0 and 5; the last code has two bits from the first byte
  // and one from the second.
  int Next(int width) {
    for (; count_ < width; count_ += 8) {
      if (left_ == 0) left_ = ended_ ? 0 : reader_.Byte();
      if (left_ == 0) {
        // The empty sub-block has been consumed. Remembering this keeps later calls from reading
        // into the next record.
        ended_ = true;
        return -1;
      }
      if (reader_.AtEnd()) return -1;
      bits_ |= static_cast<uint32_t>(reader_.Byte()) << count_;
      --left_;
    }
    int code = bits_ & ((1u << width) - 1);
    bits_ >>= width;
    count_ -= width;
    return code;
  }

  // Moves the reader behind the image's closing empty sub-block, so that NextImage finds a
  // record's first byte there.
  void SkipRest() {
    if (ended_) return;
    reader_.Skip(left_);
    reader_.SkipSubBlocks();
  }

 private:
  Reader& reader_;
  uint32_t bits_ = 0;
  int count_ = 0;
  int left_ = 0;  // bytes of the current sub-block
  bool ended_ = false;
};

// Places the pixels of one image, top-down whatever order they come in.
class FrameWriter {
 public:
  FrameWriter(KRBitmap& bitmap, const uint32_t (&palette)[256], bool interlaced)
      : bitmap_(bitmap), palette_(palette), interlaced_(interlaced) {}

  void Put(uint8_t index) {
    // Pixels beyond the last row are dropped, so surplus codes do no harm to memory behind the
    // bitmap.
    if (row_ >= bitmap_.bmHeight) return;
    reinterpret_cast<uint32_t*>(bitmap_.bmBits + size_t{bitmap_.bmPitch} * row_)[column_] = palette_[index];
    if (++column_ < bitmap_.bmWidth) return;
    column_ = 0;
    if (!interlaced_) {
      ++row_;
      return;
    }
    constexpr uint32_t kSteps[] = {8, 8, 4, 2}, kStarts[] = {0, 4, 2, 1};
    // Passes without a row are stepped over. With a height of 3, row 0 leads to 8, then to 4, both
    // too far, then to row 2; after it 6 is too far and row 1 follows.
    row_ += kSteps[pass_];
    while (row_ >= bitmap_.bmHeight && pass_ < 3) row_ = kStarts[++pass_];
  }

 private:
  KRBitmap& bitmap_;
  const uint32_t (&palette_)[256];
  bool interlaced_;
  int pass_ = 0;
  uint32_t row_ = 0, column_ = 0;
};

// LZW decoding: each table entry is an earlier code plus one more character. Codes below clear
// stand for themselves, and the entries begin behind clear and end.
bool DecodeCodes(Reader& reader, FrameWriter& writer) {
  int minimum = reader.Byte();
  if (minimum < 1 || minimum > 8) return false;
  const int clear = 1 << minimum, end = clear + 1;
  uint16_t prefix[kMaxCodes];
  uint8_t suffix[kMaxCodes], text[kMaxCodes + 1];
  int next = clear + 2, width = minimum + 1, previous = -1;

  CodeReader codes(reader);
  for (;;) {
    int code = codes.Next(width);
    if (code < 0) return false;
    if (code == end) {
      codes.SkipRest();
      return true;
    }
    if (code == clear) {
      next = clear + 2;
      width = minimum + 1;
      previous = -1;
      continue;
    }
    if (previous < 0) {
      // After a clear the table is empty, so the first code has to be a plain character. It adds
      // no entry, having no text before it.
      if (code > clear) return false;
      writer.Put(static_cast<uint8_t>(previous = code));
      continue;
    }
    // A code that isn't there yet stands for the text before it and that text's first character again.
    int length = 0;
    // For example, with a minimum of 2, the codes 4, 1, 6 meet entry 6 before it exists: the text
    // of 1 is written, then its first character again, giving three pixels of 1.
    bool known = code < next;
    for (int at = known ? code : previous; length < kMaxCodes; at = prefix[at]) {
      // Following the prefixes yields the text last character first, hence the writing from the
      // back below.
      text[length++] = at < clear ? static_cast<uint8_t>(at) : suffix[at];
      if (at < clear) break;
    }
    uint8_t first = text[length - 1];
    while (length > 0) writer.Put(text[--length]);
    if (!known) writer.Put(first);
    // A full table stays as it is, with 12-bit codes, until the next clear code.
    if (next < kMaxCodes) {
      prefix[next] = static_cast<uint16_t>(previous);
      suffix[next] = first;
      // The width grows once the next free entry no longer fits: with 3-bit codes, storing entry 7
      // makes next 8 and the width 4.
      if (++next == 1 << width && width < 12) ++width;
    }
    previous = known ? code : next - 1;
  }
}

void ReadPalette(std::span<const uint8_t> table, uint32_t (&palette)[256]) {
  for (size_t i = 0; i < 256 && i * 3 + 2 < table.size(); ++i)
    palette[i] = 0xff000000 | table[i * 3] << 16 | table[i * 3 + 1] << 8 | table[i * 3 + 2];
}

// One image from its descriptor on. A broken one leaves what was drawn so far.
bool DecodeImage(Gif89aDecoder& decoder, Reader& reader, KRImage& image) {
  reader.Skip(4);  // left and top: every image starts at the corner
  int width = reader.Word(), height = reader.Word(), flags = reader.Byte();
  uint32_t palette[256] = {};
  std::span<const uint8_t> table = decoder.mGlobalColorTable;
  // The image's own table replaces the global one and lies ahead of the codes, so it must be taken
  // first. Size bits of 7 mean 3 * 256 = 768 bytes.
  if (flags & 0x80) table = reader.Take(3 * (2 << (flags & 7)));
  ReadPalette(table, palette);

  // A code takes 3 bits or more and gives 4,096 pixels at most: a larger picture could never be filled.
  constexpr int64_t kMostPixelsOfAByte = 4096 * 8 / 3;
  if (width > kLongestSide || height > kLongestSide) return false;
  // With 100 bytes left the limit is 1,092,200 pixels: 1000 by 1000 passes, 2000 by 1000 is
  // refused before memory is allocated.
  if (int64_t{width} * height > kMostPixelsOfAByte * reader.Left()) return false;
  KRBitmap* bitmap = width && height ? NewPictureBitmap(width, height) : nullptr;
  if (!bitmap) return false;
  // The old picture is released only now, so an image refused above leaves it in place.
  std::free(image.mBitmap);
  image.mBitmap = bitmap;
  image.mDataSize = 0;
  image.mType = kPictureBitmap;
  DescribeFrames(image, decoder.mScreenWidth, decoder.mScreenHeight);
  size_t transparent = size_t{3} * decoder.mTransIndex;
  if (decoder.mTransFlag && transparent + 2 < table.size()) {
    image.mTransparent = 1;
    image.mColorKey = static_cast<int16_t>(table[transparent + 2] << 8);
  }
  FrameWriter writer(*bitmap, palette, flags & 0x40);
  return DecodeCodes(reader, writer);
}

// Reads an extension behind its introducer; false for one that no GIF has.
bool ReadExtension(Gif89aDecoder& decoder, Reader& reader) {
  int label = reader.Byte();
  if (label == 0xf9) {
    reader.Skip(1);
    int packed = reader.Byte();
    // The bits stay where they lie in the byte: method 2 is stored as 8, unlike the plain number
    // that giflib gives.
    decoder.mDisposal = packed & 0x1c;
    decoder.mTransFlag = packed & 1;
    decoder.mDelay = reader.Word();
    decoder.mTransIndex = reader.Byte();
  } else if (label == 0x01) {
    reader.Skip(13);
  } else if (label == 0xff) {
    reader.Skip(12);
  } else if (label != 0xfe) {
    return false;
  }
  // The skips above cover the size byte and the fixed fields. What is left is data sub-blocks, or
  // for a graphic control just the closing zero.
  reader.SkipSubBlocks();
  return true;
}

// Resets the decoder first, so a refused file leaves it empty. The bytes are copied, and mFileData
// begins behind the global colour table, which makes position 0 the first record.
int ReadGif(Gif89aDecoder& decoder, std::span<const uint8_t> bytes) {
  NewGif89a_Init(&decoder);
  if (bytes.size() < kScreenHead) return 0;
  if (std::memcmp(bytes.data(), "GIF87a", 6) != 0 && std::memcmp(bytes.data(), "GIF89a", 6) != 0) return 0;
  size_t table = bytes[10] & 0x80 ? size_t{3} * (2 << (bytes[10] & 7)) : 0;
  if (bytes.size() < kScreenHead + table) return 0;
  decoder.mScreenWidth = Load16(&bytes[6]);
  decoder.mScreenHeight = Load16(&bytes[8]);
  bytes = bytes.subspan(kScreenHead);
  decoder.mGlobalColorTable.assign(bytes.begin(), bytes.begin() + table);
  decoder.mFileData.assign(bytes.begin() + table, bytes.end());
  return 1;
}

}  // namespace

void NewGif89a_Init(Gif89aDecoder* decoder) { *decoder = {}; }
int NewGif89a_Stop(Gif89aDecoder*) { return 1; }
void NewGif89a_Destroy(Gif89aDecoder* decoder) { *decoder = {}; }

int NewGif89a_Load(Gif89aDecoder* decoder, const char* path) {
  char* bytes = nullptr;
  int32_t length = 0;
  if (!KRFileLoadSync(&bytes, path, &length)) return 0;
  HeapBlock<char> owner(bytes);
  return ReadGif(*decoder, {reinterpret_cast<uint8_t*>(bytes), static_cast<size_t>(length)});
}

// The block starts with a 32-bit length in the machine's byte order, then the GIF. The length is
// cut to what is there: 500 in a block of 104 bytes gives 100.
int NewGif89a_Load2(Gif89aDecoder* decoder, const void* block, uint32_t size) {
  uint32_t length = 0;
  if (size < sizeof length) return 0;
  std::memcpy(&length, block, sizeof length);
  auto* bytes = static_cast<const uint8_t*>(block) + sizeof length;
  return ReadGif(*decoder, {bytes, std::min<size_t>(length, size - sizeof length)});
}

int NewGif89a_FirstImage(Gif89aDecoder* decoder, KRImage* image) {
  decoder->mReadPos = 0;
  if (!NewGif89a_NextImage(decoder, image)) return 0;
  const std::vector<uint8_t>& data = decoder->mFileData;
  // A trailer straight behind the first image means a still picture, which needs no delay.
  if (decoder->mReadPos < static_cast<int32_t>(data.size()) && data[decoder->mReadPos] == ';')
    decoder->mDelay = 0;
  return 1;
}

// Gives one image per call and goes round: the call after the last image meets the trailer,
// returns to the start and decodes the first again.
int NewGif89a_NextImage(Gif89aDecoder* decoder, KRImage* image) {
  Reader reader(*decoder);
  bool again = false;  // a GIF without any image must not be walked for ever
  while (!reader.AtEnd()) {
    int kind = reader.Byte();
    if (kind == ',') return DecodeImage(*decoder, reader, *image);
    if (kind == '!') {
      if (!ReadExtension(*decoder, reader)) return 0;
    } else if ((kind == ';' || kind == 0) && !again) {
      // The reader shares this field, so the loop goes on from the first record.
      decoder->mReadPos = 0;
      again = true;
    } else {
      return 0;
    }
  }
  decoder->mReadPos = 0;
  return 0;
}

// Leaves the decoder in mGif for KRImageGetNext. It stays there even when the first image fails;
// only a block that ReadGif refuses removes it.
int KRImageLoad16(KRImage* image, const void* block, uint32_t size) {
  if (!image || !block) return 0;
  delete image->mGif;
  image->mGif = new Gif89aDecoder;
  if (NewGif89a_Load2(image->mGif, block, size)) return NewGif89a_FirstImage(image->mGif, image);
  KRDebugFunction(kSource, __LINE__, "KRImageLoad2 1");
  delete image->mGif;
  image->mGif = nullptr;
  return 0;
}

int KRImageLoad2(KRImage* image, const void* block, uint32_t size) {
  int loaded = KRImageLoad16(image, block, size);
  if (!image) return 0;
  // Only the first image is wanted here. Without the decoder, KRImageGetNext returns 0 for this
  // record.
  delete image->mGif;
  image->mGif = nullptr;
  return loaded;
}

// The caller owns the returned record; if decoding fails it is destroyed here and the result is
// null.
KRImage* KRLoadImage2(const void* block, uint32_t size, int pixelFormat) {
  KRImage* image = block ? KRImageCreate() : nullptr;
  if (!image) return nullptr;
  image->mPixelFormat = pixelFormat;
  if (KRImageLoad2(image, block, size)) return image;
  KRImageDestroy(image);
  return nullptr;
}

int KRImageGetNext(KRImage* image) {
  return image && image->mGif ? NewGif89a_NextImage(image->mGif, image) : 0;
}

}  // namespace ktv
