// The categories whose tabs have no room in the bar: columns of three, from the right edge leftwards.

#include <algorithm>

#include "ui/services/films/films.h"
#include "ui/services/films/home.h"
#include "ui/services/films/look.h"
#include "ui/window/buttons.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"

namespace ktv::films {

namespace {

constexpr int kTop = 133, kBottom = 331, kRight = 1278, kMargin = 18 + 11;
constexpr int kFirstRow = 187, kRowPitch = 40, kTextHeight = 20;
constexpr size_t kRows = 3;

// As many columns as the screen has room for.
std::vector<int> ColumnWidths() {
  std::vector<int> widths;
  int room = kRight - 2 * kMargin;
  for (size_t first = home.tabs; first < home.categories.size(); first += kRows) {
    size_t longest = 0;
    for (size_t n = first; n < std::min(first + kRows, home.categories.size()); ++n)
      longest = std::max(longest, home.categories[n].szName.size());
    const int width = int(longest / 2) * kTextHeight + 15;
    if ((room -= width) < 0) break;
    widths.push_back(width);
  }
  return widths;
}

Picture Background(int width) {
  const auto& [left, middle, right] = gNewMovieMoreNavi_Pic;
  HDC to = CreateCompatibleDCEx(ghDC, width, kBottom - kTop);
  if (!to) return nullptr;
  ClearArea(to, {0, 0, width, kBottom - kTop});
  LayAt(to, 0, 0, left.hDC);
  if (const int between = width - left.nWidth - right.nWidth; between > 0)
    LayScaled(to, {left.nWidth, 0, between, middle.nHeight}, middle.hDC);
  LayAt(to, width - right.nWidth, 0, right.hDC);
  return OwnPicture(to);
}

void PrepareWorkForMovieNaviTopMenu(WindowRecord& menu, const std::vector<int>& widths) {
  int left = kRight - kMargin;
  size_t n = home.tabs;
  for (int width : widths) {
    left -= width;
    for (int row = 0; row < int(kRows) && n < home.categories.size(); ++row, ++n) {
      const int top = kFirstRow + row * kRowPitch - (TabHeight() - kTextHeight) / 2;
      Hotspot& button = AddArea(menu, kFirstTab + uint32_t(n), {left, top, width, TabHeight()});
      button.wFlags |= kWithHeldFrame;
      button.hBitmap = TabPicture(home.categories[n].szName, width);
    }
  }
}

int Draw(WindowRecord& menu, int) {
  for (Hotspot& button : menu.Hotspots())
    SetLive(button, int(button.dwID - kFirstTab) == gnMovieNaviSelected ? kHeld : kNormal);
  BeginPopUp(menu);
  return 1;
}

// The category that is shown takes no press.
void Press(WindowRecord& menu, uint32_t, int x, int y) {
  const Hotspot* button = ButtonAt(menu, x, y);
  if (button && button->wState != kHeld) PressButtonAt(menu, x, y);
}

int Choose(WindowRecord& menu, uint32_t command) {
  const size_t n = command - kFirstTab;
  ClosePopUp(menu);
  if (n < home.categories.size()) ChooseCategory(n, n == 0);
  return 1;
}

}  // namespace

}  // namespace ktv::films

void ktv::TopMenuMovieNaviMoreCreate(WindowRecord& menu) {
  using namespace films;
  const std::vector<int> widths = ColumnWidths();
  int width = 2 * kMargin;
  for (int column : widths) width += column;
  menu.pHotspot = std::make_shared<HotspotList>();
  menu.hBGBitmap = Background(width);
  SetUpPopUp(menu, {.place = {kRight - width, kTop, kRight, kBottom}, .shadows = {18, 27, 18, 18}},
             {.LBtnDown = Press, .HandleLBtnUp = Choose, .Draw = Draw});
  PrepareWorkForMovieNaviTopMenu(menu, widths);
}
