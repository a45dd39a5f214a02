/*
 * Draws into pictures in memory: other pictures stretched or cut to a place, boxes with round
 * corners, and lines of text. Pictures laid over one another are first cut to the bounds of both,
 * in proportion. Text is measured, shortened and drawn with the same face, so a width holds only
 * for the style and script it was measured with. A loaded image is shown from a worker's thread,
 * which hands each frame to a slot and frees the slot at the end.
 */
#include "osd/drawing.h"

#include <algorithm>
#include <cmath>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/worker.h"
#include "osd/large_pictures.h"
#include "osd/nodes.h"
#include "widget/fitting.h"
#include "widget/gif.h"
#include "widget/krdc.h"
#include "widget/text_line.h"
#include "widget/texts.h"

namespace ktv {

namespace {

int TextHeight(const OsdTextStyle& style) {
  return style.size * 5 / 4 + 6;
}  // with what hangs below the line

// plain wins over outlined, and outlined counts for Chinese alone; what remains gets the usual
// border.
TextFace FaceOf(const OsdTextStyle& style, Script script) {
  return {.way = style.plain                                    ? TextFace::kLaidOut
                 : style.outlined && script == Script::kChinese ? TextFace::kOutlined
                                                                : TextFace::kBordered,
          .font = FontOf(script, 1),
          .size = style.size,
          .colour = style.colour,
          .outline = style.outline,
          .hasSwitches = script == Script::kMixed};
}

// A share of the colour over what is there.
uint32_t Mixed(uint32_t under, uint32_t colour, double share) {
  // Each colour weighs by its alpha, so a transparent pixel doesn't tint the edge. Half a share of
  // 0x80000000 over opaque white gives 64 + 127.5, an alpha of 191, and channels of 169. A full
  // share replaces the pixel, even with a translucent colour.
  const double over = (colour >> 24) * share, below = (under >> 24) * (1 - share), alpha = over + below;
  // Keeps the division below from a zero alpha.
  if (alpha < 1) return 0;
  uint32_t mixed = uint32_t(alpha) << 24;
  for (int shift = 0; shift < 24; shift += 8)
    mixed |= uint32_t(((colour >> shift & 255) * over + (under >> shift & 255) * below) / alpha) << shift;
  return mixed;
}

// How much of a pixel of a round corner lies inside; the distances are those from the box's edges.
double InsideCorner(int radius, int fromSide, int fromTop) {
  // Measured from the pixel's centre to that of the circle, with a soft edge one pixel wide. At
  // radius 10 the pixel 0, 0 is 13.4 away and gets 0; the pixel 3, 2 is 9.9 away and gets 0.57.
  const double distance = std::hypot(radius - fromSide - 0.5, radius - fromTop - 0.5);
  return std::clamp(radius + 0.5 - distance, 0.0, 1.0);
}

// Cuts one axis of a pair of boxes. With a = -10, length 100, b = 0, otherLength 50 and low 0, ten
// are lost in front: a becomes 0, length 90, b 5 and otherLength 45.
void CutSide(int32_t& a, int32_t& length, int32_t& b, int32_t& otherLength, int low, int high) {
  const int64_t before = std::max<int64_t>(int64_t{low} - a, 0),
                behind = std::max<int64_t>(int64_t{a} + length - high, 0);
  // Nothing is left, or length is zero and couldn't divide below. The other side stays as it was,
  // so callers have to look at both lengths.
  if (length <= 0 || before + behind >= length) {
    length = 0;
    return;
  }
  // Both shares come from the old length, so they are taken before it changes.
  const int otherBefore = int(before * otherLength / length);
  const int otherBehind = int(behind * otherLength / length);
  a += int(before);
  length -= int(before + behind);
  b += otherBefore;
  otherLength -= otherBefore + otherBehind;
}

}  // namespace

KMRect WholeOf(HDC picture) { return {0, 0, WidthOf(picture), HeightOf(picture)}; }

void CutToBounds(KMRect& rect, KMRect& other, const KMRect& bounds) {
  CutSide(rect.x, rect.w, other.x, other.w, bounds.x, bounds.x + bounds.w);
  CutSide(rect.y, rect.h, other.y, other.h, bounds.y, bounds.y + bounds.h);
}

void LayPicture(HDC to, KMRect place, HDC picture, KMRect part, int opacity) {
  constexpr int kOver = 81;  // with an opacity
  if (!to || !picture) return;
  // First the part is cut to its picture, which shrinks the place, then the place to the target,
  // which shrinks the part again. The second cut can only make the part smaller, so it stays
  // inside the picture.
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
  if (picture) LayPicture(to, {x, y, WidthOf(picture), HeightOf(picture)}, picture);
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
  // At most half of each side, so that the corners don't overlap and no pixel is faded twice.
  radius = std::min({radius, box.w / 2, box.h / 2});
  for (int y = 0; y < radius; ++y) {
    for (int x = 0; x < radius; ++x) {
      const double inside = InsideCorner(radius, x, y);
      // The four corners are mirror images: one distance serves a pixel in each. Only the alpha is
      // scaled, the colour stays.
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
    // Taken before the frame is drawn, so that drawing counts as part of the delay: with 90 ms and
    // 30 spent drawing, 60 are waited.
    const int64_t start = MonotonicMs();
    int delay = kLook;
    if (runs) {
      KROsd_ShowWholePicture(showing.slot, OsdPictureOf(image), showing.x, showing.y);
      delay = image.nFrameDelay > 0 ? image.nFrameDelay : kUsualDelay;
      // A frame count of 0 sets no limit; then the animation ends when no next image can be had.
      // From there on the loop only looks every 100 ms whether it is still wanted.
      const bool isLast = image.nMaxFrameCnt != 0 && image.nFrameCnt >= image.nMaxFrameCnt;
      runs = !isLast && GifLibGetNextImage(&image);
    }
    const int64_t next = std::min(start + delay, end);
    // A stopping worker leaves the loop too, and the slot is still released below.
    if (!self.Wait(int(std::max<int64_t>(next - MonotonicMs(), 0)))) break;
  }
  KROsd_ReleaseOsdNode(showing.slot);
}

bool WaitWhile(Worker& self, const SharedInt& isWanted, int milliseconds) {
  constexpr int kLook = 50;
  const int64_t end = MonotonicMs() + milliseconds;
  // Sleeps in short pieces to notice a cleared flag: 120 ms become 50, 50 and 20.
  for (int64_t left; isWanted && (left = end - MonotonicMs()) > 0;) {
    if (!self.Wait(int(std::min<int64_t>(left, kLook)))) return false;
  }
  return !self.Stopping();
}

void FillRoundedBox(HDC hdc, const KMRect& box, int radius, uint32_t colour) {
  radius = std::min({radius, box.w / 2, box.h / 2});
  for (int y = 0; y < box.h; ++y) {
    uint32_t* row = PixelsOf(hdc, box.x, box.y + y);
    // Only rows nearer to the top or bottom than the radius have corners. A box 36 high with
    // radius 18 has them in every row, which makes its ends half circles.
    const int fromEdge = std::min(y, box.h - 1 - y), corner = fromEdge < radius ? radius : 0;
    std::fill_n(row + corner, box.w - 2 * corner, colour);
    for (int x = 0; x < corner; ++x) {
      const double inside = InsideCorner(radius, x, fromEdge);
      for (uint32_t* pixel : {row + x, row + box.w - 1 - x}) *pixel = Mixed(*pixel, colour, inside);
    }
  }
}

Script OsdScript(int language) {
  if (language >= 0 && language <= 2) return Script(language);
  // Any other number, such as -1, follows the interface: gi8LanguageID 3 gives script 1, 4 and
  // above give 2, the rest Chinese.
  return gi8LanguageID > 2 ? Script(std::min(gi8LanguageID - 2, 2)) : Script::kChinese;
}

int DrawOsdText(HDC hdc, int x, int y, const Words& words, const OsdTextStyle& style) {
  if (!hdc || words.text.empty()) return x;
  // Text replaces the pixels under its soft edges: drawn alone and laid over, it leaves no gaps in what lies
  // below.
  const int width = OsdTextWidth(words, style), border = 4;
  // Cut at the right and lower edges of the target. The few pixels beyond the width leave room for
  // the text's border.
  const int room = std::min(width + border, WidthOf(hdc) - x),
            height = std::min(TextHeight(style), HeightOf(hdc) - y);
  MemoryDC line = NewOsdPicture(room, height);
  if (!line) return x;
  const int lineHeight = style.plain ? style.size : height;  // without room for a second one
  TextWriter().Draw(line.get(), {0, 0, room, lineHeight}, words.text, FaceOf(style, words.script));
  KROsdBitBltEx(hdc, x, y, room, height, 49, line.get(), 0, 0, room, height, hdc, x, y, room, height, 0, 255);
  // Without the border, so that another text can follow directly.
  return x + width;
}

int OsdTextWidth(const Words& words, const OsdTextStyle& style) {
  return TextWriter().Width(words.text, FaceOf(style, words.script));
}

Words FitOsdText(const Words& words, const OsdTextStyle& style, int width) {
  return {TextWriter().Fit(words.text, FaceOf(style, words.script), width), words.script};
}

// Not the letters of the code page's own alphabets, such as é and я.
static bool IsChineseAt(std::string_view text, size_t at) {
  const auto byte = [&](size_t n) { return uint8_t(text[n]); };
  // The second byte is read only once the character is known to have two. The bytes A7 F1, the
  // letter я, are therefore no place to break.
  return gbk::LengthAt(text, at) == 2 && (byte(at) < 0xA6 || byte(at) > 0xA8 || byte(at + 1) < 0xA1);
}

bool MayBreak(std::string_view text, size_t at) {
  return at == 0 || at >= text.size() || text[at - 1] == ' ' || IsChineseAt(text, at) ||
         IsChineseAt(text, gbk::Before(text, at));
}

Words FitOsdWords(const Words& words, const OsdTextStyle& style, int width) {
  const std::string_view text = words.text, fitting = FitOsdText(words, style, width).text;
  // Goes back to the last place to break: if "hello wo" fits of "hello world", "hello " is
  // returned, blank included. A word too long for the line would lead back to 0; then it is cut
  // where the room ends.
  size_t end = fitting.size();
  while (!MayBreak(text, end)) end = gbk::Before(text, end);
  return {end ? text.substr(0, end) : fitting, words.script};
}

std::string ShortenOsdText(std::string_view text, const OsdTextStyle& style, int width) {
  return TextWriter().Shortened(text, FaceOf(style, Script::kChinese), width);
}

SongName ShortenOsdText(const SongName& name, const OsdTextStyle& style, int width) {
  return {TextWriter().Shortened(name.text, FaceOf(style, name.script), width), name.script};
}

void DrawCentredOsdText(HDC hdc, const KMRect& box, const Words& words, const OsdTextStyle& style) {
  const Words fitting = FitOsdText(words, style, box.w);
  const int width = OsdTextWidth(fitting, style);
  // Lifted by an eighth of the size: in a box 36 high, size 28 starts at 4 - 3 = 1.
  DrawOsdText(hdc, box.x + (box.w - width) / 2, box.y + (box.h - style.size) / 2 - style.size / 8, fitting,
              style);
}

}  // namespace ktv
