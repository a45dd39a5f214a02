/*
 * Paints numbers on balls cut from the skin's pictures. DrawBalls takes a ball from PictureOf,
 * which converts each picture once and keeps it until ForgetPictures, lays the right frame of it
 * with LayFrame and writes the number on top.
 */
#include "ui/services/lottery/balls.h"

#include <algorithm>
#include <map>

#include "device/gbk.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "widget/krdc.h"

namespace ktv::lottery {

static std::map<int, MemoryDC> pictures;

HDC PictureOf(int number) {
  MemoryDC& picture = pictures[number];
  // A picture that the skin lacks leaves an empty entry, so it is looked for again next time.
  if (!picture && gpPngPic[number]) picture.reset(CreateCompatibleDCExFromImage(ghDC, gpPngPic[number]));
  return picture.get();
}

void ForgetPictures() { pictures.clear(); }

void LayFrame(HDC to, KRPoint at, HDC frames, int height, int frame) {
  constexpr int kOver = 49, kOpaque = 255;
  // Cut at the right and bottom edges of the target.
  const int w = std::min(WidthOf(frames), WidthOf(to) - at.x), h = std::min(height, HeightOf(to) - at.y);
  if (w <= 0 || h <= 0) return;
  KRBitBltEx(to, at.x, at.y, w, h, kOver, frames, 0, frame * height, w, h, to, at.x, at.y, w, h, 0, kOpaque);
}

void LayButton(HDC to, KRPoint at, const Hotspot* button) {
  if (button && button->hBitmap)
    LayFrame(to, at, button->hBitmap.get(), button->rcHotspot.bottom - button->rcHotspot.top);
}

void DrawBalls(HDC to, std::span<const std::string> numbers, const BallStyle& style, const BallRow& row) {
  constexpr KRPoint kWideCharacter = {-2, -1};
  const HDC ball = PictureOf(style.picture);
  Canvas canvas(to);
  for (size_t n = 0; n < std::min(numbers.size(), row.most); ++n) {
    const std::string& number = numbers[n];
    // An empty number draws no ball but keeps its place in the row.
    if (number.empty()) continue;
    const int x = row.at.x + int(n) * (style.cell + row.gap);
    // A chosen row takes frame 1, so its style needs two frames.
    if (ball) LayFrame(to, {x, row.at.y}, ball, HeightOf(ball) / style.frames, row.isChosen);
    // A two-byte GBK character is longer than one byte too, but gets its own shift.
    const KRPoint moved = number.size() == 1       ? KRPoint{}
                          : gbk::IsLead(number[0]) ? kWideCharacter
                                                   : style.longer;
    canvas.Write(x + style.text.x + moved.x, row.at.y + style.text.y + moved.y, number,
                 {.size = style.size, .colour = row.colour, .laidOut = true});
  }
}

}  // namespace ktv::lottery
