// How singers look on their cards.
#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <string>

#include "device/gbk.h"
#include "ui/songs/singer_view.h"
#include "ui/window/canvas.h"

namespace ktv {

namespace {

constexpr TextStyle kName{.size = 20, .laidOut = true}, kSecondForm{.size = 12, .laidOut = true};

// The blank closest to the middle, where a long name is broken; npos: there is none.
size_t BreakOf(std::string_view name) {
  size_t best = name.npos;
  auto away = [&](size_t at) { return std::abs(int(at) - int(name.size() / 2)); };
  for (size_t at = name.find(' ', 1); at != name.npos; at = name.find(' ', at + 1))
    if (best == name.npos || away(at) <= away(best)) best = at;
  return best;
}

struct Line {
  std::string_view text, second;  // the second form stands small behind the text
};

void WriteLine(Canvas& canvas, const Line& line, int x, int y, int width) {
  const int main = canvas.Width(line.text, kName), small = canvas.Width(line.second, kSecondForm);
  if (main > width) {
    std::string cut(canvas.Fit(line.text, kName, width - canvas.Width("...", kName)));
    canvas.Write(x, y, cut + "...", kName, x + width + kName.size);
    return;
  }
  const bool both = main + small <= width;
  const int left = x + (width - main - (both ? small : 0)) / 2;
  canvas.Write(left, y, line.text, kName, left + main + kName.size);
  if (both) canvas.Write(left + main, y + 6, line.second, kSecondForm, left + main + small + kName.size);
}

size_t FirstBlankOf(std::string_view name) { return name.find(' ', 1); }

void DrawName(std::string_view name, size_t (*breakOf)(std::string_view), HDC to, int x, int y, int width,
              int height) {
  Canvas canvas(to);
  const size_t mark = name.find("==", 1);
  const std::string_view main = name.substr(0, mark);
  std::string second;
  if (mark != name.npos && mark + 2 < name.size()) second = "(" + std::string(name.substr(mark + 2)) + ")";
  second = canvas.Shortened(second, kSecondForm, width);

  Line lines[2] = {{main, second}, {}};
  const int mainWidth = canvas.Width(main, kName), secondWidth = canvas.Width(second, kSecondForm);
  if (const size_t at = breakOf(main); mainWidth > width && at != main.npos) {
    lines[0] = {main.substr(0, at), {}};
    lines[1] = {main.substr(at + 1), second};
  } else if (!second.empty() && mainWidth + secondWidth > width) {
    lines[0] = {main, {}};
    lines[1] = {{}, second};
  }
  const bool isOne = lines[1].text.empty() && lines[1].second.empty();
  WriteLine(canvas, lines[0], x, isOne ? y + (height - kName.size) / 2 - 3 : y + 2, width);
  if (!isOne) WriteLine(canvas, lines[1], x, y + height / 2 - 2, width);
}

// 0: the character has no narrow form here.
char NarrowFormOf(std::string_view character) {
  constexpr char kRowOfWideForms = '\xa3';  // ASCII once more, 0x80 higher
  if (character.size() != 2 || character[0] != kRowOfWideForms || uint8_t(character[1]) < 0x80) return 0;
  const char ascii = char(character[1] & 0x7f);
  return std::isalnum(ascii) || std::string_view(":?.+_").find(ascii) != std::string_view::npos ? ascii : 0;
}

}  // namespace

void DrawActorName(std::string_view name, HDC to, int x, int y, int width, int height) {
  DrawName(name, BreakOf, to, x, y, width, height);
}

void DrawActorName_pre(std::string_view name, HDC to, int x, int y, int width, int height) {
  DrawName(name, FirstBlankOf, to, x, y, width, height);
}

void ChangeStringQuanJiao2BanJiao(std::string& text) {
  std::string narrow;
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view character = gbk::Next(rest);
    if (const char ascii = NarrowFormOf(character))
      narrow += ascii;
    else
      narrow += character;
  }
  text = narrow;
}

}  // namespace ktv
