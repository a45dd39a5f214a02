// How singers look on their cards.
#include <algorithm>
#include <cstdlib>
#include <string>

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

}  // namespace

void DrawActorName(std::string_view name, HDC to, int x, int y, int width, int height) {
  Canvas canvas(to);
  const size_t mark = name.find("==", 1);
  const std::string_view main = name.substr(0, mark);
  std::string second;
  if (mark != name.npos && mark + 2 < name.size()) second = "(" + std::string(name.substr(mark + 2)) + ")";

  Line lines[2] = {{main, second}, {}};
  const int mainWidth = canvas.Width(main, kName), secondWidth = canvas.Width(second, kSecondForm);
  if (const size_t at = BreakOf(main); mainWidth > width && at != main.npos) {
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

}  // namespace ktv
