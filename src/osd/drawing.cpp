#include "osd/drawing.h"

#include <algorithm>
#include <cmath>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/krstring.h"
#include "device/worker.h"
#include "osd/large_pictures.h"
#include "osd/nodes.h"
#include "widget/fitting.h"
#include "widget/gif.h"
#include "widget/krdc.h"
#include "widget/osd_text.h"
#include "widget/texts.h"

namespace ktv {

namespace {

int TextHeight(const OsdTextStyle& style) {
  return style.size * 5 / 4 + 6;
}  // with what hangs below the line

// A context that is ready for a text of a style.
class Writer {
 public:
  Writer(HDC hdc, std::string_view text, const OsdTextStyle& style)
      : context_(KRHDC_CompatibleCreate(hdc)),
        text_(KRString_Create()),
        outlined_(style.outlined && style.language == 0),
        plain_(style.plain),
        outline_(style.outline) {
    KRString_AssignPCharN(text_.get(), text.data(), int32_t(text.size()));
    // The middle font of the language's group.
    KRTextFont font = {style.language * 3 + 1, style.size, style.colour, style.colour};
    KRHDC_setTextFont(context_.get(), &font);
    if (hdc) KRHDC_setForeground(context_.get(), style.colour);
  }

  void Draw(int x, int y) {
    KRRect place = {x, y, context_->hdc->psd->xres, context_->hdc->psd->yres};
    if (plain_)
      KRHDC_drawString_NewFont_BF(context_.get(), &place, text_.get(), 1, 0);
    else if (outlined_)
      KRDrwBorderString_New(context_.get(), &place, text_.get(), outline_);
    else
      KROsd_DrwBorderString_New(context_.get(), &place, text_.get());
  }
  int Width() {
    KRRect endless = {0, 0, INT32_MAX / 2, 0};
    if (plain_) return KRHDC_drawStr_NewFont_GetLength(context_.get(), &endless, text_.get());
    if (outlined_) return KROsd_NewGetLength_DrwBorderString(context_.get(), &endless, text_.get(), outline_);
    int32_t endX = 0, bytes = 0;
    return KROsd_DrwBorderString_GetDrawLen(context_.get(), &endless, text_.get(), &endX, &bytes);
  }

 private:
  HeapBlock<KRHDC> context_;  // it owns nothing else
  KRStringPtr text_;
  bool outlined_, plain_;
  uint32_t outline_;
};

// A share of the colour over what is there.
uint32_t Mixed(uint32_t under, uint32_t colour, double share) {
  const double over = (colour >> 24) * share, below = (under >> 24) * (1 - share), alpha = over + below;
  if (alpha < 1) return 0;
  uint32_t mixed = uint32_t(alpha) << 24;
  for (int shift = 0; shift < 24; shift += 8)
    mixed |= uint32_t(((colour >> shift & 255) * over + (under >> shift & 255) * below) / alpha) << shift;
  return mixed;
}

// How much of a pixel of a round corner lies inside; the distances are those from the box's edges.
double InsideCorner(int radius, int fromSide, int fromTop) {
  const double distance = std::hypot(radius - fromSide - 0.5, radius - fromTop - 0.5);
  return std::clamp(radius + 0.5 - distance, 0.0, 1.0);
}

void CutSide(int32_t& a, int32_t& length, int32_t& b, int32_t& otherLength, int low, int high) {
  const int64_t before = std::max<int64_t>(int64_t{low} - a, 0),
                behind = std::max<int64_t>(int64_t{a} + length - high, 0);
  if (length <= 0 || before + behind >= length) {
    length = 0;
    return;
  }
  const int otherBefore = int(before * otherLength / length);
  const int otherBehind = int(behind * otherLength / length);
  a += int(before);
  length -= int(before + behind);
  b += otherBefore;
  otherLength -= otherBefore + otherBehind;
}

}  // namespace

KMRect WholeOf(HDC picture) { return {0, 0, picture->psd->xres, picture->psd->yres}; }

void CutToBounds(KMRect& rect, KMRect& other, const KMRect& bounds) {
  CutSide(rect.x, rect.w, other.x, other.w, bounds.x, bounds.x + bounds.w);
  CutSide(rect.y, rect.h, other.y, other.h, bounds.y, bounds.y + bounds.h);
}

void LayPicture(HDC to, KMRect place, HDC picture, KMRect part, int opacity) {
  constexpr int kOver = 81;  // with an opacity
  if (!to || !picture) return;
  CutToBounds(part, place, WholeOf(picture));
  CutToBounds(place, part, WholeOf(to));
  if (place.w <= 0 || place.h <= 0 || part.w <= 0 || part.h <= 0) return;
  KROsdBitBltEx(to, place.x, place.y, place.w, place.h, kOver, picture, part.x, part.y, part.w, part.h,  //
                to, place.x, place.y, place.w, place.h, 0, opacity);
}

void LayPicture(HDC to, const KMRect& place, HDC picture, int opacity) {
  if (picture) LayPicture(to, place, picture, WholeOf(picture), opacity);
}

void LayPicture(HDC to, int x, int y, HDC picture) {
  if (picture) LayPicture(to, {x, y, picture->psd->xres, picture->psd->yres}, picture);
}

MemoryDC InShapeOf(HDC picture, HDC shape) {
  constexpr int kInside = 33;
  if (!picture || !shape) return nullptr;
  const KMRect from = WholeOf(picture), size = WholeOf(shape);
  MemoryDC shaped = NewOsdPicture(size.w, size.h);
  if (shaped)
    KROsdBitBltEx(shaped.get(), 0, 0, size.w, size.h, kInside, picture, 0, 0, from.w, from.h,  //
                  shape, 0, 0, size.w, size.h, 0, 0);
  return shaped;
}

void RoundCorners(HDC hdc, const KMRect& box, int radius) {
  radius = std::min({radius, box.w / 2, box.h / 2});
  for (int y = 0; y < radius; ++y) {
    for (int x = 0; x < radius; ++x) {
      const double inside = InsideCorner(radius, x, y);
      for (int row : {box.y + y, box.y + box.h - 1 - y}) {
        for (int column : {box.x + x, box.x + box.w - 1 - x}) {
          uint32_t& pixel = *PixelsOf(hdc, column, row);
          pixel = uint32_t((pixel >> 24) * inside) << 24 | (pixel & 0xFFFFFF);
        }
      }
    }
  }
}

MemoryDC NewOsdPicture(int width, int height) {
  return MemoryDC(CreateCompatibleDCEx(nullptr, width, height));
}

MemoryDC LoadOsdPicture(const std::string& pathOrUrl) {
  const PicturePtr image(KRImageCreate());
  if (pathOrUrl.empty() || !KRImageLoadSync(image.get(), pathOrUrl.c_str())) return nullptr;
  return OsdPictureOf(*image);
}

MemoryDC OsdPictureOf(const KRImage& image) {
  if (IsTooLargeToDraw(image)) return ScaledDown(image);
  HDC picture = nullptr;
  if (image.mBitmap) ReplaceWithPicture(&picture, image, nullptr, nullptr);
  return MemoryDC(picture);
}

void ShowOsdImage(Worker& self, KRImage& image, const OsdShowing& showing) {
  constexpr int kUsualDelay = 90, kLook = 100;
  const int64_t end = MonotonicMs() + showing.milliseconds;
  bool runs = true;
  while (MonotonicMs() < end && showing.isWanted()) {
    const int64_t start = MonotonicMs();
    int delay = kLook;
    if (runs) {
      KROsd_ShowWholePicture(showing.slot, OsdPictureOf(image), showing.x, showing.y);
      delay = image.nFrameDelay > 0 ? image.nFrameDelay : kUsualDelay;
      const bool isLast = image.nMaxFrameCnt != 0 && image.nFrameCnt >= image.nMaxFrameCnt;
      runs = !isLast && GifLibGetNextImage(&image);
    }
    const int64_t next = std::min(start + delay, end);
    if (!self.Wait(int(std::max<int64_t>(next - MonotonicMs(), 0)))) break;
  }
  KROsd_ReleaseOsdNode(showing.slot);
}

bool WaitWhile(Worker& self, const SharedInt& isWanted, int milliseconds) {
  constexpr int kLook = 50;
  const int64_t end = MonotonicMs() + milliseconds;
  for (int64_t left; isWanted && (left = end - MonotonicMs()) > 0;) {
    if (!self.Wait(int(std::min<int64_t>(left, kLook)))) return false;
  }
  return !self.Stopping();
}

void FillRoundedBox(HDC hdc, const KMRect& box, int radius, uint32_t colour) {
  radius = std::min({radius, box.w / 2, box.h / 2});
  for (int y = 0; y < box.h; ++y) {
    uint32_t* row = PixelsOf(hdc, box.x, box.y + y);
    const int fromEdge = std::min(y, box.h - 1 - y), corner = fromEdge < radius ? radius : 0;
    std::fill_n(row + corner, box.w - 2 * corner, colour);
    for (int x = 0; x < corner; ++x) {
      const double inside = InsideCorner(radius, x, fromEdge);
      for (uint32_t* pixel : {row + x, row + box.w - 1 - x}) *pixel = Mixed(*pixel, colour, inside);
    }
  }
}

int OsdLanguage(int language) {
  if (language >= 0 && language <= 2) return language;
  return gi8LanguageID > 2 ? std::min(gi8LanguageID - 2, 2) : 0;
}

int DrawOsdText(HDC hdc, int x, int y, std::string_view text, const OsdTextStyle& style) {
  if (!hdc || text.empty()) return x;
  // Text replaces the pixels under its soft edges: drawn alone and laid over, it leaves no gaps in what lies
  // below.
  const int width = OsdTextWidth(text, style), border = 4;
  const int room = std::min(width + border, hdc->psd->xres - x),
            height = std::min(TextHeight(style), hdc->psd->yres - y);
  MemoryDC line = NewOsdPicture(room, height);
  if (!line) return x;
  Writer(line.get(), text, style).Draw(0, 0);
  KROsdBitBltEx(hdc, x, y, room, height, 49, line.get(), 0, 0, room, height, hdc, x, y, room, height, 0, 255);
  return x + width;
}

int OsdTextWidth(std::string_view text, const OsdTextStyle& style) {
  return text.empty() ? 0 : Writer(nullptr, text, style).Width();
}

std::string_view FitOsdText(std::string_view text, const OsdTextStyle& style, int width) {
  size_t tooMany = gbk::Count(text), fitting = 0;
  if (OsdTextWidth(text, style) <= width) return text;
  while (tooMany - fitting > 1) {
    size_t middle = (tooMany + fitting) / 2;
    (OsdTextWidth(gbk::CutCharacters(text, middle), style) <= width ? fitting : tooMany) = middle;
  }
  return gbk::CutCharacters(text, fitting);
}

std::string_view FitOsdWords(std::string_view text, const OsdTextStyle& style, int width) {
  const std::string_view fitting = FitOsdText(text, style, width);
  if (fitting.size() == text.size() || gbk::IsLead(text[fitting.size()])) return fitting;
  size_t end = 0;  // behind the last character that may end a line
  for (std::string_view rest = fitting; !rest.empty();) {
    const std::string_view character = gbk::Next(rest);
    if (character.size() == 2 || character == " ") end = fitting.size() - rest.size();
  }
  return text.substr(0, end ? end : fitting.size());
}

std::string ShortenOsdText(std::string_view text, const OsdTextStyle& style, int width) {
  constexpr char kRest[] = "..";
  if (OsdTextWidth(text, style) <= width) return std::string(text);
  const std::string_view fitting = FitOsdText(text, style, width - OsdTextWidth(kRest, style));
  return fitting.empty() ? "" : std::string(fitting) + kRest;
}

void DrawCentredOsdText(HDC hdc, const KMRect& box, std::string_view text, const OsdTextStyle& style) {
  text = FitOsdText(text, style, box.w);
  const int width = OsdTextWidth(text, style);
  DrawOsdText(hdc, box.x + (box.w - width) / 2, box.y + (box.h - style.size) / 2 - style.size / 8, text,
              style);
}

}  // namespace ktv
