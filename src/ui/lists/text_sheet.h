// Lines of text that scroll up and down in a pane of a pop-up. They are painted once; a frame copies the part
// that is seen.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

std::vector<std::string_view> LinesOf(std::string_view text);  // without empty ones, each cut to 64 bytes

class TextSheet {
 public:
  static constexpr int kPitch = 28, kMostLines = 180;

  explicit TextSheet(int visible) : visible_(visible) {}  // so many lines show at rest at the end

  void Clear();
  // Changed only while nobody scrolls. `middle`: the lines are centred there, 0: they begin at the left.
  void Fill(std::span<const std::string_view> lines, int width, int middle = 0);
  int Lines() const { return lines_; }
  bool CanScroll() const { return lines_ > visible_; }
  void ScrollBy(int distance);  // ends at the first and the last line
  int Scrolled() const { return scrolled_; }
  int MostScrolled() const;
  void Draw(HDC to, const KRRect& pane) const;

 private:
  int visible_, lines_ = 0;
  SharedInt scrolled_{0};  // pixels
  MemoryDC sheet_;
};

}  // namespace ktv
