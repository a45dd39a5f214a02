/*
 * Shortens GBK texts to a number of bytes and turns pictures into memory contexts. The text
 * functions measure with gbk::Cut, which stops before a character that would cross the limit, and
 * differ in what they do with that character: leave it out, drop it or take it in whole. For
 * pictures, KRInitDcWithPngPic loads a record and hands it to ReplaceWithPicture, which builds the
 * new context through ContextOf and deletes the caller's old one only after that has worked.
 */
#include "widget/fitting.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>

#include "device/gbk.h"
#include "device/krstring.h"
#include "device/log.h"
#include "widget/screens.h"

namespace ktv {

constexpr char kSource[] = "test/CommFunction.c";

// ---- Texts

static bool CanFit(const KRString* text, int n) {
  if (text && n > 0) return true;
  KRDebugFunction(kSource, __LINE__, "ERROR: KRAutoTruncateString argument error.");
  return false;
}

int KRAutoTruncateString(KRString* text, int n, int apply, int dots) {
  if (!CanFit(text, n)) return -1;
  if (text->mLength <= n) return 0;
  // With a one-byte character and two two-byte ones, 5 bytes in all, n = 4 keeps 3 bytes and
  // returns 0, while n = 3 keeps 3 and returns 1. The dots come on top of n.
  int kept = static_cast<int>(gbk::Cut(View(text), n).size());
  if (apply) {
    KRString_Truncate(text, kept);
    if (dots) KRString_AppendPChar(text, "..");
  }
  return kept == n;
}

int KRAutoTruncateStringBefor(KRString* text, int position, int apply, int prefix) {
  if (!CanFit(text, position)) return -1;
  if (text->mLength <= position) return 0;
  const size_t kept = gbk::Cut(View(text), size_t(position)).size();
  const bool whole = kept == size_t(position);
  if (apply) {
    // A character lying across the position is dropped whole: position 2 in a one-byte, a two-byte
    // and a one-byte character keeps only the last. The tail is copied because the view points
    // into the text that is overwritten next.
    const std::string tail(View(text).substr(whole ? kept : kept + gbk::LengthAt(View(text), kept)));
    KRString_AssignPChar(text, prefix ? "..." : "");
    KRString_AppendPCharN(text, tail.data(), static_cast<int32_t>(tail.size()));
  }
  return whole;
}

void KRInsertSpecialStringToSrcStr(char* destination, int32_t size, const char* source, const char* separator,
                                   int n) {
  if (!destination || size <= 0 || !source || n <= 0) return;
  std::string pieces;
  for (std::string_view rest = source; !rest.empty();) {
    std::string_view piece = gbk::Cut(rest, n);
    // When n is smaller than the next character, Cut returns nothing; taking that character whole
    // keeps the loop moving.
    if (piece.empty()) piece = rest.substr(0, gbk::LengthAt(rest, 0));
    if (!pieces.empty()) pieces += separator;
    pieces += piece;
    rest.remove_prefix(piece.size());
  }
  // One byte is reserved for the terminator, and a result that is too long loses whole characters
  // at its end.
  std::string_view fitting = gbk::Cut(pieces, size - 1);
  std::memcpy(destination, fitting.data(), fitting.size());
  destination[fitting.size()] = 0;
}

void KRSetMsgBoxStringForMultiLine(const char* source, KRString* destination, int n) {
  if (!source || !destination || n <= 0) return;
  std::string_view rest = source;
  while (rest.size() >= static_cast<size_t>(n)) {
    size_t length = gbk::Cut(rest, n).size();
    // Here a crossing character stays on the line, which may exceed n. Three two-byte characters
    // with n = 3 give a line of 4 bytes and a tab, then the last 2 bytes without one.
    if (length < static_cast<size_t>(n)) length += gbk::LengthAt(rest, length);
    KRString_AppendPCharN(destination, rest.data(), static_cast<int32_t>(length));
    KRString_AppendChar(destination, '\t');
    rest.remove_prefix(length);
  }
  if (!rest.empty()) KRString_AppendPCharN(destination, rest.data(), static_cast<int32_t>(rest.size()));
}

int KRHDC_drawStringEx(KRHDC* context, KRRect* rectangle, const KRString* text, int mode) {
  if (mode == 0) return KRHDC_drawString_BF(context, rectangle, text, 0);
  if (mode == 1) return KRHDC_drawString_NewFont(context, rectangle, text);
  return 0;
}

// ---- Pictures

int LoadPngPicFromDataBuffer(KRImage* image, void* bytes, int32_t count) {
  // The result is 1 in both cases, as the record owns the bytes either way and the caller must not
  // free them.
  if (KRImageLoadPng(image, bytes, count)) return 1;
  image->mBitmap = bytes;  // is freed with the record, and shows nothing
  image->mDataSize = count;
  image->mWidth = image->mHeight = 0;
  image->mType = kPicturePng;
  return 1;
}

int HstBitmapLoad(KRBitmap* bitmap, void* bytes, int32_t count) {
  constexpr int kHead = 54;
  if (!bitmap) {
    KRDebugFunction(kSource, __LINE__, "pBitmap error\n");
    return -1;
  }
  *bitmap = {};
  if (!bytes || count < kHead) return -1;
  int32_t size[2];
  // Width and height are neighbours at byte 18 of a BMP header; that offset isn't a multiple of
  // four, so they are copied out, not read in place.
  std::memcpy(size, static_cast<const char*>(bytes) + 18, sizeof size);
  int64_t width = size[0], height = size[1];
  // Dividing avoids a product that could overflow. 100 x 50 needs 20000 bytes of pixels: a count
  // of 20054 allows 50 rows and passes, 20053 allows 49 and fails.
  if (width <= 0 || height <= 0 || height > (count - kHead) / (4 * width)) return -1;
  bitmap->bmBitsPerPixel = 32;
  bitmap->bmBytesPerPixel = 4;
  bitmap->bmWidth = size[0];
  bitmap->bmHeight = size[1];
  bitmap->bmPitch = size[0] * 4;
  bitmap->bmBits = static_cast<uint8_t*>(bytes) + kHead;
  return 0;
}

int KRInitDcWithPngPic(const char* picture, HDC* context, int32_t* width, int32_t* height) {
  if (!context) {
    KRDebugFunction(kSource, __LINE__, "ERROR: KRInitDcWithPngPic Error: phdc is NULL");
    return 0;
  }
  if (!picture || !*picture) {
    KRDebugFunction(kSource, __LINE__, "ERROR: KRInitDcWithPngPic Error: pcPicName is NULL");
    return 0;
  }
  DebugLog(kSource, __LINE__, "KRInitDcWithPngPic: %s", picture);
  PicturePtr image(KRImageCreate());
  bool loaded = KRImageLoadSync(image.get(), picture);
  if (!loaded || !image->mBitmap) {
    KRDebugFunction(kSource, __LINE__, loaded ? "ERROR: mBitmap == NULL" : "ERROR: KRImageLoadSync == NULL");
    return 0;
  }
  return ReplaceWithPicture(context, *image, width, height);
}

static HDC ContextOf(const KRImage& image) {
  constexpr int kWidest = 3840, kHighest = 2160;  // of what is drawn at all
  if (image.mWidth <= kWidest && image.mHeight <= kHighest) {
    // Pictures beyond the limits, or whose file can't be kept, are drawn at once into a context
    // with its own surface.
    if (HDC made = CreatePictureDC(image)) return made;
  }
  HDC made = CreateCompatibleDCEx(ghDC, image.mWidth, image.mHeight);
  KRFillBoxWithPng(made, 0, 0, image.mWidth, image.mHeight, &image);
  return made;
}

int ReplaceWithPicture(HDC* context, const KRImage& image, int32_t* width, int32_t* height) {
  HDC made = ContextOf(image);
  if (!made) return 0;
  if (width) *width = image.mWidth;
  if (height) *height = image.mHeight;
  // The old context goes last, so a failure above leaves the caller's in place. *context must hold
  // null or a live context, as it is read here.
  DeleteCompatibleDC(*context);
  *context = made;
  return 1;
}

}  // namespace ktv
