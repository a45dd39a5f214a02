/*
 * Splits a text into lines, paints them once into a tall context and copies the scrolled part into
 * a pane. Fill must come before Draw has anything to show; ScrollBy moves the window between 0 and
 * MostScrolled.
 */
#include "ui/lists/text_sheet.h"

#include <algorithm>

#include "device/gbk.h"
#include "ui/window/canvas.h"
#include "widget/krdc.h"

namespace ktv {

std::vector<std::string_view> LinesOf(std::string_view text) {
  constexpr size_t kLongestLine = 64;
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    // A CR LF pair ends one line and leaves an empty one between the two characters, which is
    // skipped. The views point into the text, so it must outlive them.
    const size_t end = std::min(text.find_first_of("\r\n"), text.size());
    if (end > 0) lines.push_back(gbk::Cut(text.substr(0, end), kLongestLine));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return lines;
}

void TextSheet::Clear() {
  sheet_.reset();
  lines_ = 0;
  scrolled_ = 0;
}

void TextSheet::Fill(std::span<const std::string_view> lines, int width, int middle) {
  Clear();
  lines = lines.first(std::min<size_t>(lines.size(), kMostLines));
  if (lines.empty()) return;
  sheet_.reset(CreateCompatibleDCEx(nullptr, width, int(lines.size()) * kPitch));
  if (!sheet_) return;
  // Set after the context exists, so a failed Fill leaves zero lines and nothing to scroll.
  lines_ = int(lines.size());
  Canvas canvas(sheet_.get());
  for (int i = 0; i < lines_; ++i) {
    if (middle)
      canvas.WriteCentred(middle, i * kPitch, lines[size_t(i)], {});
    else
      canvas.Write(0, i * kPitch, lines[size_t(i)], {}, width);
  }
}

// Ten lines with six visible give 4 * 28 = 112 pixels; fewer lines than visible give 0.
int TextSheet::MostScrolled() const { return std::max((lines_ - visible_) * kPitch, 0); }

void TextSheet::ScrollBy(int distance) { scrolled_ = std::clamp(scrolled_ + distance, 0, MostScrolled()); }

void TextSheet::Draw(HDC to, const KRRect& pane) const {
  if (!sheet_) return;
  const int w = std::min(pane.right - pane.left, WidthOf(sheet_));
  const int h = std::min(pane.bottom - pane.top, HeightOf(sheet_) - scrolled_);
  KRBitBltEx(to, pane.left, pane.top, w, h, 49, sheet_.get(), 0, scrolled_, w, h, to, pane.left, pane.top, w,
             h, 0, 255);
}

}  // namespace ktv
