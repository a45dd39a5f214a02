/*
 * Makes a QrCode that owns its picture from an address, the bytes of a file or a context, and
 * draws it. A failure on the way gives a code with isKnown set and no picture; by that DrawQrBox
 * tells it from one that was made by default, and writes another notice.
 */
#include "ui/lists/qr_box.h"

#include <cstdlib>
#include <cstring>
#include <string>

#include "ui/lists/picture_store.h"
#include "ui/window/canvas.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/fitting.h"

namespace ktv {

namespace {

constexpr int kLargestSide = 2048;

// The sides are tested before a context is made. No bitmap, a side over 2048 or a failed
// ReplaceWithPicture gives a known code without a picture.
QrCode Of(const KRImage& image) {
  HDC context = nullptr;
  const bool isSound = image.mBitmap && image.mWidth <= kLargestSide && image.mHeight <= kLargestSide;
  if (!isSound || !ReplaceWithPicture(&context, image, nullptr, nullptr)) return {true, nullptr};
  return {true, OwnPicture(context)};
}

QrCode OfBitmap(std::span<const char> file) {
  KRBitmap bitmap = {};
  if (KRImageLoadBitmapFromBitmapBuffer(&bitmap, file.data(), int32_t(file.size())) != 0)
    return {true, nullptr};
  // Holds the loaded pixels from here on, so that both returns below release them.
  const HeapBlock<uint8_t> pixels(bitmap.bmBits);
  const int width = int(bitmap.bmWidth), height = int(bitmap.bmHeight);
  const HDC context = CreateCompatibleDCEx(ghDC, width, height);
  if (!context) return {true, nullptr};
  KRFillBoxWithBitmap(context, 0, 0, width, height, &bitmap);
  return {true, OwnPicture(context)};
}

}  // namespace

QrCode QrCode::FromAddress(std::string_view address) {
  const PicturePtr image = DownloadPicture(std::string(address));
  return image ? Of(*image) : QrCode{true, nullptr};
}

QrCode QrCode::FromBytes(std::span<const char> file) {
  if (std::string_view(file.data(), file.size()).starts_with("BM")) return OfBitmap(file);
  const PicturePtr image(KRImageCreate());
  // The loader gets a heap copy, as the span is a const view of the caller's bytes. Without a copy
  // nothing is loaded, and Of judges the image as it was created.
  if (void* copy = file.empty() ? nullptr : malloc(file.size()))
    KRImageLoadPicFromBuff(image.get(), memcpy(copy, file.data(), file.size()), int32_t(file.size()));
  return Of(*image);
}

QrCode QrCode::FromContext(HDC picture) {
  const HDC copy = picture ? CreateCompatibleDCEx(ghDC, WidthOf(picture), HeightOf(picture)) : nullptr;
  if (!copy) return {true, nullptr};
  KRBitBlt(copy, 0, 0, WidthOf(picture), HeightOf(picture), picture, 0, 0);
  return {true, OwnPicture(copy)};
}

bool DrawQrBox(HDC to, const QrCode& code, const QrBox& box) {
  constexpr int kNoticeSize = 30;
  if (!code.picture) {
    if (box.notice)
      Canvas(to).Write(box.notice->x, box.notice->y, code.isKnown ? "加载失败,请刷新!" : "竟然没取到数据?!",
                       {.font = LanguageFont(0), .size = kNoticeSize});
    return false;
  }
  const auto [x, y, width, height] = box.place;
  // The place is given by its size, but ClearArea takes edges. The white goes first, since the
  // code is laid over it.
  ClearArea(to, {x, y, x + width, y + height}, 0xFFFFFFFF);
  LayScaled(to, box.place, code.picture.get());
  if (box.corners != QrCorners::kSquare)
    PhoneAppendMediaQRCircle(to, x, y, width, height, box.corners == QrCorners::kLarge);
  return true;
}

}  // namespace ktv
