/*
 * Measures, cuts and draws texts in the font that their script needs. The writing methods first
 * cut a line to its room, then hand it to WriteIn, which draws it on a private sheet and blends
 * that over the target. The sheet is kept between calls and replaced when a text needs a larger
 * one.
 */
#include "ui/window/canvas.h"

#include <algorithm>
#include <cctype>

#include "device/box.h"
#include "device/gbk.h"
#include "widget/texts.h"

namespace ktv {

namespace {

constexpr int kMargin = 4;  // ink reaches a little out of its box

TextFace FaceOf(const TextStyle& style, Script script) {
  // Japanese and Korean names need their own font, so only the size class is kept from the style's
  // index: font 4 becomes class 1.
  const bool bringsFont = script == Script::kJapanese || script == Script::kKorean;
  return {.way = style.laidOut ? TextFace::kLaidOut : TextFace::kByCharacter,
          .font = bringsFont ? FontOf(script, style.font % 3) : style.font,
          .size = style.size,
          .colour = style.colour,
          .hasSwitches = script == Script::kMixed,
          .isRoomy = style.isRoomy};
}

// A text that is too wide for its place loses its end.
Words Fitting(TextWriter& writer, const Words& words, const TextStyle& style, int width) {
  TextFace face = FaceOf(style, words.script);
  // The cut goes by the plain widths here, even for a style that asks for the roomy measure.
  face.isRoomy = false;
  return {writer.Fit(words.text, face, width), words.script};
}

}  // namespace

int LanguageFont(int sizeClass) {
  const int language = gi8LanguageID;
  // From language 3 on, each language has three fonts in a row: language 3 uses 3 to 5, language 4
  // uses 6 to 8. The last font is the upper limit.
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
  // The dots come on top of the limit, so the result can be two bytes longer than `bytes`.
  return std::string(gbk::Cut(text, bytes)) + "..";
}

// `line` must be the beginning of `text`, since the character behind it is read from there. "Hello
// wor" from "Hello world" becomes "Hello ", with the blank kept so that the rest begins at a word.
// Without a blank the line stays as it is.
std::string_view WholeWords(std::string_view line, std::string_view text) {
  const bool inWord = !line.empty() && line.size() < text.size() && isalnum(uint8_t(text[line.size()])) &&
                      isalnum(uint8_t(line.back()));
  const size_t blank = inWord ? line.rfind(' ') : line.npos;
  return blank == line.npos ? line : line.substr(0, blank + 1);
}

Canvas::Canvas(HDC to) : to_(to) {}
Canvas::~Canvas() = default;

void Canvas::WriteNarrow(int middle, int y, std::string_view text, TextStyle style, int width, int smallest) {
  const int usual = style.size;
  while (style.size > smallest && Width(text, style) > width) style.size -= 2;
  // A smaller text moves down by half the difference, so it keeps its vertical middle: from 24 to
  // 20 is 2 pixels.
  WriteCentred(middle, y + (usual - style.size) / 2, Fit(text, style, width), style);
}

void Canvas::WriteIn(const KRRect& box, const Words& words, const TextStyle& style) {
  if (!to_ || words.text.empty()) return;
  // Text replaces the pixels under its soft edges, so it is drawn alone and laid over what is there.
  // The last character of a line that goes on below may begin just before the box's edge.
  const bool wraps = box.bottom - box.top >= 2 * style.size;
  // The sheet reaches past the box for ink, but not past the target: a wrapping box 100 wide at
  // size 24 gets 124 pixels.
  const int width = std::min(box.right - box.left + (wraps ? style.size : kMargin), WidthOf(to_) - box.left);
  const int height = std::min(box.bottom - box.top + style.size / 2, HeightOf(to_) - box.top);
  // A box that begins left of or above the target is not drawn at all.
  if (width <= 0 || height <= 0 || box.left < 0 || box.top < 0) return;
  if (!sheet_ || WidthOf(sheet_) < width || HeightOf(sheet_) < height) {
    sheet_.reset(CreateCompatibleDCEx(nullptr, std::max(width, 640), std::max(height, 48)));
    if (!sheet_) return;
  } else {
    SetBrushColor(sheet_.get(), 0);
    // Only the part that is laid over the target below needs clearing; old ink elsewhere on the
    // sheet is never copied.
    FillBox(sheet_.get(), 0, 0, width, height);
  }
  // Lines break at the box's own width, not at the wider sheet's.
  const KRRect place = {0, 0, box.right - box.left, box.bottom - box.top};
  writer_.Draw(sheet_.get(), place, words.text, FaceOf(style, words.script));
  KRBitBltEx(to_, box.left, box.top, width, height, 49, sheet_.get(), 0, 0, width, height, to_, box.left,
             box.top, width, height, 0, 255);
}

int Canvas::Write(int x, int y, const Words& words, const TextStyle& style, int right) {
  WriteIn({x, y, right, y + style.size}, Fitting(writer_, words, style, right - x + kMargin), style);
  // The whole text is measured, not the cut one: 300 pixels from x 100 return 400, even if `right`
  // is 300.
  return x + Width(words, style);
}

void Canvas::WriteRight(int right, int y, const Words& words, const TextStyle& style) {
  // The room ends at x 0, so a long text is cut and does not begin outside the target.
  const Words fitting = Fitting(writer_, words, style, right);
  WriteIn({right - Width(fitting, style), y, right + style.size, y + style.size}, fitting, style);
}

void Canvas::WriteCentred(int middle, int y, const Words& words, const TextStyle& style) {
  // The room is twice the distance to the nearer edge. At 200 of 1280 that is 401 pixels, and as
  // 401 / 2 rounds down to 200, the text begins exactly at 0.
  const Words fitting = Fitting(writer_, words, style, 2 * std::min(middle, WidthOf(to_) - middle) + 1);
  const int width = Width(fitting, style), left = middle - width / 2;
  WriteIn({left, y, left + width + style.size, y + style.size}, fitting, style);
}

int Canvas::Width(const Words& words, const TextStyle& style) {
  return writer_.Width(words.text, FaceOf(style, words.script));
}

std::string_view Canvas::Fit(std::string_view text, const TextStyle& style, int width) {
  return writer_.Fit(text, FaceOf(style, Script::kChinese), width);
}

std::string Canvas::Shortened(std::string_view text, const TextStyle& style, int width) {
  return writer_.Shortened(text, FaceOf(style, Script::kChinese), width);
}

SongName Canvas::Shortened(const SongName& name, const TextStyle& style, int width) {
  return {writer_.Shortened(name.text, FaceOf(style, name.script), width), name.script};
}

std::string Canvas::Limited(std::string_view text, const TextStyle& style, size_t bytes) {
  return Limited(SongName(text, Script::kChinese), style, bytes).text;
}

SongName Canvas::Limited(const SongName& name, const TextStyle& style, size_t bytes) {
  const std::string_view byBytes = CutName(name, bytes);
  const std::string_view byWidth =
      writer_.Fit(name.text, FaceOf(style, name.script), int(bytes) * style.size / 2);
  // Both are beginnings of the same name, so the longer one shows more. Twenty bytes at size 24
  // allow 240 pixels, which is ten Chinese characters but more narrow letters.
  const std::string_view shown = byWidth.size() > byBytes.size() ? byWidth : byBytes;
  return {std::string(shown) + (shown.size() < name.text.size() ? ".." : ""), name.script};
}

}  // namespace ktv
