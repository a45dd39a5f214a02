#include "osd/drawing.h"

#include <algorithm>
#include <cmath>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/krstring.h"
#include "device/worker.h"
#include "osd/nodes.h"
#include "widget/fitting.h"
#include "widget/gif.h"
#include "widget/krdc.h"
#include "widget/osd_text.h"
#include "widget/texts.h"

namespace ktv {

namespace {

constexpr uint32_t kBorderColour = 0xFF000000;

int TextHeight(const OsdTextStyle& style) {
  return style.size * 5 / 4 + 6;
}  // with what hangs below the line

// A context that is ready for a text of a style.
class Writer {
 public:
  Writer(HDC hdc, std::string_view text, const OsdTextStyle& style)
      : context_(KRHDC_CompatibleCreate(hdc)),
        text_(KRString_Create()),
        outlined_(style.outlined && style.language == 0) {
    KRString_AssignPCharN(text_.get(), text.data(), int32_t(text.size()));
    // The middle font of the language's group.
    KRTextFont font = {style.language * 3 + 1, style.size, style.colour, style.colour};
    KRHDC_setTextFont(context_.get(), &font);
    if (hdc) KRHDC_setForeground(context_.get(), style.colour);
  }

  void Draw(int x, int y) {
    KRRect place = {x, y, context_->hdc->psd->xres, context_->hdc->psd->yres};
    if (outlined_)
      KRDrwBorderString_New(context_.get(), &place, text_.get(), kBorderColour);
    else
      KROsd_DrwBorderString_New(context_.get(), &place, text_.get());
  }
  int Width() {
    KRRect endless = {0, 0, INT32_MAX / 2, 0};
    if (outlined_)
      return KROsd_NewGetLength_DrwBorderString(context_.get(), &endless, text_.get(), kBorderColour);
    int32_t endX = 0, bytes = 0;
    return KROsd_DrwBorderString_GetDrawLen(context_.get(), &endless, text_.get(), &endX, &bytes);
  }

 private:
  HeapBlock<KRHDC> context_;  // it owns nothing else
  KRStringPtr text_;
  bool outlined_;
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

}  // namespace

MemoryDC NewOsdPicture(int width, int height) {
  return MemoryDC(CreateCompatibleDCEx(nullptr, width, height));
}

MemoryDC LoadOsdPicture(const std::string& pathOrUrl) {
  HDC picture = nullptr;
  KRInitDcWithPngPic(pathOrUrl.c_str(), &picture, nullptr, nullptr);
  return MemoryDC(picture);
}

MemoryDC OsdPictureOf(const KRImage& image) {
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

void FillRoundedBox(HDC hdc, const KMRect& box, int radius, uint32_t colour) {
  radius = std::min({radius, box.w / 2, box.h / 2});
  for (int y = 0; y < box.h; ++y) {
    uint32_t* row = PixelsOf(hdc, box.x, box.y + y);
    const int fromEdge = std::min(y, box.h - 1 - y), corner = fromEdge < radius ? radius : 0;
    std::fill_n(row + corner, box.w - 2 * corner, colour);
    for (int x = 0; x < corner; ++x) {
      // How much of the corner's pixel lies inside the circle.
      const double distance = std::hypot(radius - x - 0.5, radius - fromEdge - 0.5);
      const double inside = std::clamp(radius + 0.5 - distance, 0.0, 1.0);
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

void DrawCentredOsdText(HDC hdc, const KMRect& box, std::string_view text, const OsdTextStyle& style) {
  text = FitOsdText(text, style, box.w);
  const int width = OsdTextWidth(text, style);
  DrawOsdText(hdc, box.x + (box.w - width) / 2, box.y + (box.h - style.size) / 2 - style.size / 8, text,
              style);
}

}  // namespace ktv
