#include "ui/window/canvas.h"

#include <algorithm>

#include "device/box.h"
#include "device/gbk.h"
#include "device/krstring.h"
#include "widget/text.h"
#include "widget/texts.h"

namespace ktv {

namespace {

constexpr int kMargin = 4;  // ink reaches a little out of its box

KRString ViewOf(std::string_view text) {
  return {int32_t(text.size()), int32_t(text.size()), const_cast<char*>(text.data())};
}

}  // namespace

int LanguageFont(int sizeClass) {
  const int language = gi8LanguageID;
  return language < 3 ? sizeClass : std::min(3 * language - 6 + sizeClass, kFontIndexCount - 1);
}

// As the setting names them: green, orange, blue, magenta, purple, teal, red, pink, lime.
uint32_t HighlightColour() {
  constexpr uint32_t gDefineColor[] = {0xff5fd35f, 0xffffa030, 0xff5f9fff, 0xffff4fc0, 0xffb07fff,
                                       0xff30d0c0, 0xffff5050, 0xffff90b8, 0xffb8e030};
  const int chosen = gnDefineColorIndex;
  return gDefineColor[chosen >= 0 && chosen < int(std::size(gDefineColor)) ? chosen : 0];
}

std::string Shorten(std::string_view text, size_t bytes) {
  if (text.size() <= bytes) return std::string(text);
  return std::string(gbk::Cut(text, bytes)) + "..";
}

Canvas::Canvas(HDC to) : to_(to), text_(KRHDC_CompatibleCreate(nullptr)) {}
Canvas::~Canvas() = default;

void Canvas::Use(const TextStyle& style) {
  const KRTextFont font = {style.font, style.size, style.colour, 0xFF000000};
  KRHDC_setTextFont(text_.get(), &font);
}

void Canvas::WriteIn(const KRRect& box, std::string_view text, const TextStyle& style) {
  if (!to_ || !text_ || text.empty()) return;
  // Text replaces the pixels under its soft edges, so it is drawn alone and laid over what is there.
  // The last character of a line that goes on below may begin just before the box's edge.
  const bool wraps = box.bottom - box.top >= 2 * style.size;
  const int width =
      std::min(box.right - box.left + (wraps ? style.size : kMargin), to_->psd->xres - box.left);
  const int height = std::min(box.bottom - box.top + style.size / 2, to_->psd->yres - box.top);
  if (width <= 0 || height <= 0 || box.left < 0 || box.top < 0) return;
  if (!sheet_ || sheet_->psd->xres < width || sheet_->psd->yres < height) {
    sheet_.reset(CreateCompatibleDCEx(nullptr, std::max(width, 640), std::max(height, 48)));
    if (!sheet_) return;
  } else {
    SetBrushColor(sheet_.get(), 0);
    FillBox(sheet_.get(), 0, 0, width, height);
  }
  text_->hdc = sheet_.get();
  Use(style);
  KRRect place = {0, 0, box.right - box.left, box.bottom - box.top};
  const KRString view = ViewOf(text);
  if (style.laidOut)
    KRHDC_drawString_NewFont(text_.get(), &place, &view);
  else
    KRHDC_drawString_BF(text_.get(), &place, &view, 0);
  KRBitBltEx(to_, box.left, box.top, width, height, 49, sheet_.get(), 0, 0, width, height, to_, box.left,
             box.top, width, height, 0, 255);
}

int Canvas::Write(int x, int y, std::string_view text, const TextStyle& style, int right) {
  if (text.empty()) return x;
  WriteIn({x, y, right, y + style.size}, text, style);
  return x + Width(text, style);
}

void Canvas::WriteRight(int right, int y, std::string_view text, const TextStyle& style) {
  const int width = Width(text, style);
  WriteIn({right - width, y, right + style.size, y + style.size}, text, style);
}

void Canvas::WriteCentred(int middle, int y, std::string_view text, const TextStyle& style) {
  const int width = Width(text, style);
  WriteIn({middle - width / 2, y, middle - width / 2 + width + style.size, y + style.size}, text, style);
}

int Canvas::Width(std::string_view text, const TextStyle& style) {
  if (!text_ || text.empty()) return 0;
  Use(style);
  const KRString view = ViewOf(text);
  const KRRect endless = {0, 0, INT32_MAX / 2, style.size};
  if (!style.laidOut) {  // not KRHDC_drawStr_GetLength: it gives letters and digits more room than they take
    int32_t end = 0;
    KRHDC_drawString_GetStringLength(text_.get(), &endless, &view, &end, 0);
    return end;
  }
  return KRHDC_drawStr_NewFont_GetLength(text_.get(), &endless, &view);
}

std::string Canvas::Shortened(std::string_view text, const TextStyle& style, int width) {
  if (Width(text, style) <= width) return std::string(text);
  return std::string(Fit(text, style, width - Width("..", style))) + "..";
}

std::string_view Canvas::Fit(std::string_view text, const TextStyle& style, int width) {
  if (!text_ || text.empty()) return text;
  Use(style);
  const KRString view = ViewOf(text);
  int32_t position = int32_t(text.size());
  KRHDC_drawStr_GetLength(text_.get(), &view, width, &position, 0, 0);
  return text.substr(0, std::min<size_t>(position, text.size()));
}

}  // namespace ktv
