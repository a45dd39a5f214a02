/*
 * Draws and measures strings that mix one-byte and two-byte characters, in two ways. The first
 * takes a Walk through the text, which reads a character, follows font switches and draws into a
 * cell before the next is read. The second, behind the NewFont functions, loads the glyphs into
 * context.glyphs and then computes their places on one endless line or in columns, with
 * LineBreaker folding that line into the rectangle. Both end in PlotGlyph. The functions that draw
 * or measure a whole string call PrepareText and then hold a TextScope while they set face sizes
 * and use glyphs.
 */
#include "widget/text.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "device/log.h"
#include "widget/glyph_slots.h"
#include "widget/glyphs.h"
#include "widget/screen_device.h"

namespace ktv {

// ---- What all text drawers share

// "#5#" switches to font index 5. Guests write such things too: a digit that is no font index is plain text.
Character CharacterAt(const KRString& text, int32_t offset, bool withFontSwitches) {
  // Reads beyond the end give 0, so a switch or a second byte cut off by the end of the text needs
  // no test of its own.
  auto byte = [&](int32_t at) { return at < text.mLength ? static_cast<uint8_t>(text.mStr[at]) : 0; };
  int first = byte(offset), second = byte(offset + 1);
  if (withFontSwitches && first == '#' && second >= '0' && second < '0' + kFontIndexCount &&
      byte(offset + 2) == '#')
    return {Character::kFontSwitch, static_cast<uint16_t>(second - '0'), 3};
  // A first byte of 0x80 or more takes the next one with it, whatever that is: B0 A1 becomes
  // 0xB0A1. At the last byte the length is 1, so that the offset doesn't run past the end.
  if (first >= 0x80)
    return {Character::kTwoByte, static_cast<uint16_t>(first << 8 | second),
            std::min(2, text.mLength - offset)};
  return {first < 0x20 ? Character::kControl : Character::kOneByte, static_cast<uint16_t>(first), 1};
}

Character AsLetter(const Character& character, int fontIndex) {
  constexpr struct {
    uint16_t first, last;
  } kAlphabets[] = {{0xA6A1, 0xA6D8}, {0xA7A1, 0xA7F1}, {0xA8A1, 0xA8C0}};  // Greek, Cyrillic, accents
  const bool isLetter = fontIndex / 3 == 0 && character.kind == Character::kTwoByte &&
                        std::ranges::any_of(kAlphabets, [&](const auto& alphabet) {
                          return alphabet.first <= character.code && character.code <= alphabet.last;
                        });
  // Letters become one-byte characters so that they take the width of their ink and not a whole
  // cell. The code turns into a code point, as GlyphOf uses one-byte codes without converting
  // them. The length stays 2, because offsets count bytes of the text.
  return isLetter ? Character{Character::kOneByte, CodePoint(0, character.code), character.length}
                  : character;
}

bool PrepareText(KRHDC* context) {
  if (!context) {
    KRDebugFunction("widget/krdc", __LINE__, "pThis is NULL scm");
    return false;
  }
  KRTextFont& font = context->textFont;
  if (font.fontIndex < 0 || font.fontIndex >= kFontIndexCount) {
    KRDebugFunction("widget/krdc", __LINE__, "drawstring fontid error");
    return false;
  }
  if (font.pixelSize == 0) font.pixelSize = FONTSIZESELECT(font.fontIndex);
  return true;
}

void PlotGlyph(HDC hdc, const Glyph& glyph, int x, int y, uint32_t colour, const PlotArea& area,
               uint32_t opacity) {
  if (!hdc || !hdc->psd || !ToDrawInto(hdc->psd)->addr) return;
  // Clips in the glyph's own columns and rows: at x = -3 a glyph 10 wide starts with column 3. On
  // the left the device's edge is the limit, as the area is used for top, right and bottom.
  int firstColumn = std::max(0, -x),
      lastColumn = std::min(glyph.width, std::min(area.right, hdc->psd->clipw) - x);
  int firstRow = std::max(0, std::max(area.top, 0) - y);
  int lastRow = std::min(glyph.rows, std::min(area.bottom, hdc->psd->cliph) - y);
  colour &= 0xffffff;
  for (int row = firstRow; row < lastRow; ++row) {
    const uint8_t* coverage = glyph.coverage.data() + size_t{1} * row * glyph.width;
    uint32_t* pixels = PixelsOf(hdc, 0, y + row) + x;
    for (int column = firstColumn; column < lastColumn;
         ++column) {  // without branches: the compiler takes 8 at once
      // Coverage 200 with opacity 128 gives 100. The pixel is replaced by the colour with this
      // alpha, not blended with what lay there; alpha 0 keeps the old pixel.
      uint32_t alpha = coverage[column] * opacity / 255;
      pixels[column] = alpha ? colour | alpha << 24 : pixels[column];
    }
  }
}

int draw_bitmap(KRHDC* context, const Glyph& glyph, int bx, int by, int left, int top, int clipRight,
                int clipBottom, uint32_t colour, int vertical) {
  if (vertical) {
    PlotGlyph(context->hdc, glyph, left + bx, top - by, colour);
  } else {
    PlotGlyph(context->hdc, glyph, left, by, colour, {top, clipRight, clipBottom - 1});
  }
  return 1;
}

int draw_bitmap_fang(KRHDC* context, const Glyph& glyph, int bx, int by, int left, int top, int clipRight,
                     int clipBottom, uint32_t colour, int vertical) {
  return draw_bitmap(context, glyph, bx, by, left, top, clipRight, clipBottom, colour, vertical);
}

int my_draw_bitmap(KRHDC* context, const Glyph& glyph, int x, int y, uint32_t colour) {
  PlotGlyph(context->hdc, glyph, x, y, colour);
  return 1;
}

int newdraw_bitmap(KRHDC* context, const Glyph& glyph, int x, int y, int xOffset, int, uint32_t colour) {
  return my_draw_bitmap(context, glyph, xOffset + x, y, colour);
}

void SetPixel16(int byteOffset, void* buffer, int row, uint16_t value) {
  // The offset within the row counts bytes, and a row has 800 of them: row 2, offset 10 writes at
  // byte 1610. memcpy spares the address from having to be aligned.
  std::memcpy(static_cast<uint8_t*>(buffer) + 800 * row + byteOffset, &value, sizeof value);
}

// ---- Character by character

namespace {

// How a character lies in its cell.
struct CellRule {
  int face;
  int baseline;            // above the cell's bottom
  bool endsRight = false;  // the ink ends at the cell's right edge instead of starting at its left one
};
// One-byte characters of Japanese and Korean texts come from the faces of those languages.
struct CellStyle {
  CellRule chinese, chineseOneByte, japanese, japaneseOneByte, korean, koreanOneByte;
};
constexpr CellStyle kWrapped = {{0, 3}, {0, 3}, {1, 5}, {1, 5}, {2, 5}, {2, 5}};
constexpr CellStyle kRightAligned = {{0, 3, true}, {0, 3, true}, {1, 7}, {1, 7, true}, {2, 5}, {2, 5, true}};
// One-byte characters of group 0 come from face 3, so that face needs its size set besides the one
// that Walk sets.
constexpr CellStyle kFixedPitch = {{0, 3}, {3, 3}, {1, 7}, {1, 7}, {2, 5}, {2, 5}};
constexpr CellStyle kNewFont = {{3, 3}, {3, 3}, {1, 7}, {1, 7}, {2, 5}, {2, 5}};

const CellRule& RuleOf(const CellStyle& style, int group, bool oneByte) {
  if (group == 1) return oneByte ? style.japaneseOneByte : style.japanese;
  if (group == 2) return oneByte ? style.koreanOneByte : style.korean;
  return oneByte ? style.chineseOneByte : style.chinese;
}

const Glyph* GlyphOf(const KRHDC& context, int face, uint16_t code, bool oneByte) {
  uint32_t codePoint = oneByte ? code : CodePoint(context.textFont.fontIndex / 3, code);
  return FindGlyph(face, GlyphIndexOf(face, codePoint));
}

// What a character takes up: the ink starts at the pen and its left bearing follows it. A "j" that reaches
// back under the character before it takes its whole width.
int InkEdge(const Glyph* glyph) { return glyph ? std::max(0, glyph->left) + glyph->width : 0; }

// Small letters would lose their upper ends where those of the default sizes lie high.
int BaselineOf(const CellRule& rule, int size) {
  constexpr int kLowest = 3;
  // A baseline of 5 at size 20 becomes min(5, max(4, 3)) = 4, and at size 12 it becomes 3. Rules
  // that ask for 3 keep it at any size.
  return std::min(rule.baseline, std::max(size / 5, kLowest));
}

const Glyph* PlotInCell(KRHDC& context, const KRRect& cell, uint16_t code, bool oneByte, uint32_t colour,
                        const CellStyle& style) {
  const CellRule& rule = RuleOf(style, context.textFont.fontIndex / 3, oneByte);
  const Glyph* glyph = GlyphOf(context, rule.face, code, oneByte);
  if (!glyph) return nullptr;
  int x = rule.endsRight ? cell.right - InkEdge(glyph) : cell.left;
  // For a cell from 100 to 124, a baseline of 4 and a glyph whose top is 18, the ink starts at row
  // 124 - 18 - 4 = 102. What would reach above the cell is cut off by the area's top.
  const int y = cell.bottom - glyph->top - BaselineOf(rule, cell.bottom - cell.top);
  PlotGlyph(context.hdc, *glyph, x, y, colour, {cell.top});
  return glyph;
}

// One text on its way through a context, from the lock to the last character.
class Walk {
 public:
  Walk(KRHDC* context, const KRString* text) : context_(*context), text_(text) {
    // PrepareText must have accepted the context before this, as it is dereferenced here and the
    // font index picks the face. A null text leaves the walk not ready, and Next then gives false
    // at once.
    ready_ = text && SetFaceSize(context->textFont.fontIndex / 3, context->textFont.pixelSize);
  }

  bool Ready() const { return ready_; }
  int Offset() const { return offset_; }  // behind the last character

  // The next character that is no font switch; false at the end of the text or when the new face can't be
  // used.
  bool Next(Character& character, int32_t end = INT32_MAX) {
    while (ready_ && offset_ < std::min(end, text_->mLength)) {
      character = CharacterAt(*text_, offset_, !context_.keepsSwitches);
      offset_ += character.length;
      if (character.kind != Character::kFontSwitch) {
        character = AsLetter(character, context_.textFont.fontIndex);
        return true;
      }
      // A switch is written into the context and stays there after the walk. If the new face can't
      // take the size, the walk ends and Ready turns false, which gives drawers such as
      // KRHDC_drawString_BF the result 0.
      context_.textFont.fontIndex = character.code;
      ready_ = SetFaceSize(character.code / 3, context_.textFont.pixelSize);
    }
    return false;
  }

  int Size() const { return context_.textFont.pixelSize; }

  // How far a one-byte character moves the pen; `glyph` is what was drawn for it.
  int Advance(const Character& character, const Glyph* glyph) const {
    if (character.kind == Character::kTwoByte) return Size();
    if (character.kind == Character::kControl) return 0;
    return character.code == ' ' ? Size() / 2 : InkEdge(glyph);
  }

  const Glyph* Measure(const Character& character) const {
    if (character.kind == Character::kControl) return nullptr;
    return GlyphOf(context_, context_.textFont.fontIndex / 3, character.code,
                   character.kind == Character::kOneByte);
  }

  // Draws into the cell with its top-left corner there and gives the way to the next one.
  int Draw(const Character& character, int x, int y, uint32_t colour,
           const CellStyle& style = kWrapped) const {
    if (character.kind == Character::kControl) return 0;
    bool oneByte = character.kind == Character::kOneByte;
    KRRect cell = {x, y, x + (oneByte ? Size() / 2 : Size()), y + Size()};
    return Advance(character, PlotInCell(context_, cell, character.code, oneByte, colour, style));
  }

 private:
  KRHDC& context_;
  const KRString* text_;
  int32_t offset_ = 0;
  bool ready_;
};

bool StartLine(KRRect& rectangle, int size) {
  // There must be room for the present line and another. With size 24, top 0 and bottom 50 the top
  // moves to 26, and the next call fails as 50 < 26 + 48. The caller's rectangle is changed, so it
  // tells where the last line lies.
  if (rectangle.bottom < rectangle.top + 2 * size) return false;
  rectangle.top += size + 2;
  return true;
}

// Characters below each other; no window uses it.
template <typename ColourOf>
int DrawColumn(KRHDC& context, const KRRect& rectangle, Walk& walk, ColourOf colourOf) {
  int y = rectangle.top;
  Character character;
  while (y <= rectangle.bottom && walk.Next(character)) {
    walk.Draw(character, rectangle.left, y, colourOf(character));
    // The step down comes from the font index, not from the size in the context, and is read after
    // Next because a switch may have changed the index.
    int cell = FONTSIZE(context.textFont.fontIndex);
    y += character.kind == Character::kTwoByte ? cell : cell / 2;
  }
  return walk.Ready();
}

}  // namespace

int KRHDC_drawString_BF(KRHDC* context, KRRect* rectangle, const KRString* text, int vertical) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  Walk walk(context, text);
  if (vertical)
    return DrawColumn(*context, *rectangle, walk, [&](const Character&) { return context->foreground; });

  int x = rectangle->left;
  Character character;
  while (x < rectangle->right && walk.Next(character)) {
    x += walk.Draw(character, x, rectangle->top, context->foreground);
    if (x < rectangle->right) continue;
    if (!StartLine(*rectangle, walk.Size())) break;
    x = rectangle->left;
  }
  return walk.Ready();
}

int KRHDC_DrawColorStr_BF(KRHDC* context, KRRect* rectangle, const KRString* text, uint32_t colourA,
                          uint32_t colourB, int countA, int countB, int vertical) {
  if (!context || context->textFont.fontIndex < 0 || context->textFont.fontIndex >= kFontIndexCount) return 0;
  PrepareText(context);
  TextScope scope;
  Walk walk(context, text);
  auto colourOf = [&](const Character& character) {
    // The first countA bytes get colourA, the next countB bytes colourB and the rest colourA
    // again. Bytes of font switches don't count, as Next swallows them. With 1 byte left a
    // two-byte character still gets the current colour and takes the count to -1, which is as good
    // as 0 here.
    int& left = countA > 0 ? countA : countB;
    uint32_t colour = countA > 0 || countB <= 0 ? colourA : colourB;
    if (left > 0) left -= character.length;
    return colour;
  };
  if (vertical) return DrawColumn(*context, *rectangle, walk, colourOf);

  int x = rectangle->left;
  Character character;
  while (x <= rectangle->right && walk.Next(character)) {
    // Asked once before any wrapping, because each call uses up part of the counts.
    uint32_t colour = colourOf(character);
    bool cut = character.kind == Character::kTwoByte && x + walk.Size() > rectangle->right;
    // A two-byte character that doesn't fit moves to a new line. If it is too wide even there,
    // `cut` stays set and the pen moves on without drawing.
    if (cut && x > rectangle->left) {
      if (!StartLine(*rectangle, walk.Size())) break;
      x = rectangle->left;
      cut = x + walk.Size() > rectangle->right;
    }
    x += cut ? walk.Size() : walk.Draw(character, x, rectangle->top, colour);
    if (x < rectangle->right) continue;
    if (!StartLine(*rectangle, walk.Size())) break;
    x = rectangle->left;
  }
  return walk.Ready();
}

int KRHDC_drawString_Use_StaticLength(KRHDC* context, KRRect* rectangle, const KRString* text) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  Walk walk(context, text);
  // Walk has set the size for the group's face; kFixedPitch also draws from face 3.
  if (!walk.Ready() || !SetFaceSize(3, walk.Size())) return 0;
  int x = rectangle->left;
  Character character;
  while (x < rectangle->right && walk.Next(character)) {
    if (character.kind != Character::kTwoByte) {
      walk.Draw(character, x, rectangle->top, context->foreground, kFixedPitch);
      // One-byte characters, control ones included, take exactly half the size whatever their ink:
      // 12 at size 24.
      x += walk.Size() / 2;
      continue;
    }
    if (x + walk.Size() > rectangle->right) {
      if (x == rectangle->left || !StartLine(*rectangle, walk.Size())) break;
      x = rectangle->left;
    }
    walk.Draw(character, x, rectangle->top, context->foreground, kFixedPitch);
    x += walk.Size();
    if (x < rectangle->right) continue;
    if (!StartLine(*rectangle, walk.Size())) break;
    x = rectangle->left;
  }
  return walk.Ready();
}

void KRHDC_drawStr_Right_Aligned(KRHDC* context, KRRect* rectangle, const KRString* text, int vertical) {
  if (!PrepareText(context) || !text || vertical) return;
  KRStringPtr reversed(KRString_Create());
  // The text is walked backwards from the right edge, so no width has to be known beforehand.
  KRStr_InvertedOrder(reversed.get(), text);
  TextScope scope;
  Walk walk(context, reversed.get());
  int x = rectangle->right, y = rectangle->top;
  Character character;
  while (walk.Next(character)) {
    if (character.kind == Character::kControl) continue;
    int size = walk.Size();
    bool oneByte = character.kind == Character::kOneByte;
    KRRect cell = {x - size, y, x, y + size};
    const Glyph* glyph =
        PlotInCell(*context, cell, character.code, oneByte, context->foreground, kRightAligned);
    x -= oneByte ? std::max(walk.Advance(character, glyph), size / 2) : size;
    if (x > rectangle->left) continue;
    if (!StartLine(*rectangle, size)) break;
    y = rectangle->top;
    x = rectangle->right;
  }
}

int KRHDC_drawString_GetStringLength(KRHDC* context, const KRRect* rectangle, const KRString* text,
                                     int32_t* endX, int vertical) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  Walk walk(context, text);
  int x = vertical ? rectangle->top : rectangle->left,
      limit = vertical ? rectangle->bottom : rectangle->right;
  Character character;
  while (x < limit && walk.Next(character)) {
    int advance = walk.Advance(character, walk.Measure(character));
    x += advance;
    if (x >= limit) {
      x -= character.kind == Character::kTwoByte ? advance : std::max(advance, walk.Size() / 2);
      if (endX) *endX = x;
      // Gives the byte offset of the character that doesn't fit. At size 24 between 0 and 60 the
      // third two-byte character would reach 72, so the result is 4 and endX 48.
      return walk.Offset() - character.length;
    }
    if (endX) *endX = x;
  }
  // When the whole text fits, the result is one more than its length, which sets it apart from an
  // offset inside the text. An empty text gives 1; 0 stands for failure or for a first character
  // that doesn't fit.
  return walk.Ready() ? walk.Offset() + 1 : 0;
}

int KRHDC_drawStr_GetLength(KRHDC* context, const KRString* text, int limit, int32_t* position,
                            int prefixOnly, int vertical) {
  if (!PrepareText(context) || vertical) return 0;
  TextScope scope;
  Walk walk(context, text);
  int x = 0, edge = 0;
  int32_t end = prefixOnly && position ? *position : INT32_MAX;
  Character character;
  while (walk.Next(character, end)) {
    const Glyph* glyph = walk.Measure(character);
    if (glyph) {
      if (!prefixOnly && x + InkEdge(glyph) > limit) {
        if (position) *position = walk.Offset() - character.length;
        return edge;
      }
      // edge is where the ink ends and x where the next character begins, so the gap after the
      // last character isn't part of the result.
      edge = x + InkEdge(glyph);
    }
    int advance = walk.Advance(character, glyph);
    // One-byte characters take at least two thirds of the size, 16 at size 24, which is wider than
    // Walk::Advance alone makes narrow ones.
    x += character.kind == Character::kOneByte ? std::max(advance, 2 * walk.Size() / 3) : advance;
  }
  if (!walk.Ready()) return 0;
  if (position) *position = walk.Offset();
  return edge;
}

int DrawChar(KRHDC* context, int left, int top, int right, int bottom, uint16_t code, int oneByte,
             uint32_t colour, int) {
  // Unlike the whole-string functions this takes no TextScope and sets no face size. The result is
  // 1 even when the face has no such glyph.
  PlotInCell(*context, {left, top, right, bottom}, code, oneByte, colour, kWrapped);
  return 1;
}

int DrawChar_Right_Aligned(KRHDC* context, int left, int top, int right, int bottom, uint16_t code,
                           int oneByte, uint32_t colour, int) {
  PlotInCell(*context, {left, top, right, bottom}, code, oneByte, colour, kRightAligned);
  return right;
}

int DrawChar_StaticLength(KRHDC* context, int left, int top, int right, int bottom, uint16_t code,
                          int oneByte, uint32_t colour, int) {
  PlotInCell(*context, {left, top, right, bottom}, code, oneByte, colour, kFixedPitch);
  return 1;
}

int DrawChar_NewFont(KRHDC* context, int left, int top, int right, int bottom, uint16_t code, int oneByte,
                     uint32_t colour, int) {
  PlotInCell(*context, {left, top, right, bottom}, code, oneByte, colour, kNewFont);
  return 1;
}

int GetStringLastLength(KRHDC* context, int x, uint16_t code, int oneByte) {
  return x + InkEdge(GlyphOf(*context, context->textFont.fontIndex / 3, code, oneByte));
}

// ---- Laid out as a whole

namespace {

int NewFontFace(int fontIndex) { return fontIndex < 3 ? 3 : fontIndex / 3; }

void LoadGlyphs(KRHDC& context, const KRString& text, int (*faceOf)(int fontIndex)) {
  // The count stays 0 until the end, so a face that can't be used leaves an empty list rather than
  // half of one.
  context.glyphCount = 0;
  // Switches change this local index, so unlike a Walk the loading leaves the context's font
  // alone.
  int fontIndex = context.textFont.fontIndex, count = 0;
  for (int32_t offset = 0; offset < text.mLength && count < kMaxGlyphs;) {
    Character character = CharacterAt(text, offset, !context.keepsSwitches);
    if (character.kind == Character::kFontSwitch) {
      fontIndex = character.code;
      if (!SetFaceSize(faceOf(fontIndex), context.textFont.pixelSize)) return;
    } else {
      int face = faceOf(fontIndex);
      bool twoBytes = character.kind == Character::kTwoByte;
      uint32_t index =
          GlyphIndexOf(face, twoBytes ? CodePoint(fontIndex / 3, character.code) : character.code);
      // A slot is kept even when its image is null; the layout loops pass over it. Its offset
      // counts bytes of the text with the switches included.
      context.glyphs[count++] = {FindGlyph(face, index), face, index, offset};
    }
    offset += character.length;
  }
  context.glyphCount = count;
}

// Takes a glyph that starts beyond the right edge to the next line, as far from its start as it was from the
// first glyph that went over.
struct LineBreaker {
  const KRRect& rectangle;
  int size;
  int lines = 2;
  int gap = 2;
  int32_t width = INT32_MAX, height = INT32_MAX;  // of the device
  int lineStart = rectangle.left;

  // Changes x and y from the endless line to the rectangle; false ends the drawing. With left 0,
  // right 100, size 24 and gap 2, a first glyph over at 103 goes to 0 and 26 rows down, and one at
  // 150 goes to 47. One at 210 gives 107, which is over again: with three lines a second step
  // takes it to 4, with two it is refused.
  bool Place(int& x, int& y) {
    if (x < rectangle.right) return true;
    if (lines == 1) return false;
    if (lineStart < rectangle.right) lineStart = x;
    if (rectangle.bottom < rectangle.top + 2 * size) return false;
    for (int line = 1; line < lines && x >= rectangle.right; ++line) {
      x += rectangle.left - lineStart;
      y += size + gap;
    }
    // The device's bounds are tested here for wrapped glyphs; those of the first line have
    // returned already and are left to PlotGlyph's clipping.
    return x < rectangle.right && x <= width && y <= height;
  }
};

// Calls visit(slot, x, y) for each glyph with ink, where y is its first row and all stand on one endless
// line. It stops when visit gives false.
template <typename Visit>
void ForEachInk(const KRHDC& context, const KRRect& rectangle, Visit visit) {
  int pen = rectangle.left;
  for (int i = 0; i < context.glyphCount; ++i) {
    const KRGlyphSlot& slot = context.glyphs[i];
    if (!slot.image) continue;
    int x = pen + slot.image->left, y = rectangle.top + context.textFont.pixelSize - slot.image->top;
    pen += slot.image->RoundedAdvance();
    if (slot.image->HasInk() && !visit(slot, x, y)) return;
  }
}

// The same for glyphs below each other, in columns from the rectangle's right edge to its left one.
template <typename Visit>
void ForEachInColumns(const KRHDC& context, const KRRect& rectangle, int columns, Visit visit) {
  const int size = context.textFont.pixelSize;
  int x = rectangle.right - size, y = rectangle.top;
  if (x < rectangle.left || y + size > rectangle.bottom) return;
  for (int i = 0; i < context.glyphCount; ++i) {
    const KRGlyphSlot& slot = context.glyphs[i];
    if (!slot.image) continue;
    if (y + size > rectangle.bottom) {
      x -= size + 5;
      y = rectangle.top;
      if (--columns == 0 || x < rectangle.left) return;
    }
    // The baseline lies a fifth of the size above the cell's bottom, and the glyph is centred
    // across the column. Spaces take half a size.
    const int baseline = y + size - size / 5;
    if (slot.image->HasInk()) visit(slot, x + (size - slot.image->width) / 2, baseline - slot.image->top);
    y += slot.image->HasInk() ? size : size / 2;
  }
}

bool LayOut(KRHDC& context, const KRString* text) {
  if (!text || !SetFaceSize(NewFontFace(context.textFont.fontIndex), context.textFont.pixelSize))
    return false;
  // If a switch inside the text picks a face that fails, the list is empty and the result still
  // true, so the drawers then draw nothing and give 1.
  KRHDC_String_load_NewFont(context, *text);
  return true;
}

template <typename ColourOf>
int DrawLaidOut(KRHDC* context, const KRString* text, LineBreaker breaker, ColourOf colourOf,
                uint32_t opacity = 255) {
  if (!LayOut(*context, text)) return 0;
  ForEachInk(*context, breaker.rectangle, [&](const KRGlyphSlot& slot, int x, int y) {
    if (!breaker.Place(x, y)) return false;
    PlotGlyph(context->hdc, *slot.image, x, y, colourOf(slot), {}, opacity);
    return true;
  });
  return 1;
}

int DrawLaidOut(KRHDC* context, const KRString* text, const LineBreaker& breaker, uint32_t opacity = 255) {
  return DrawLaidOut(
      context, text, breaker, [&](const KRGlyphSlot&) { return context->foreground; }, opacity);
}

}  // namespace

void KRHDC_String_load_NewFont(KRHDC& context, const KRString& text) {
  LoadGlyphs(context, text, NewFontFace);
}

void KRHDC_String_load(KRHDC& context, const KRString& text) {
  // Group 0 comes from face 0 here, where KRHDC_String_load_NewFont takes face 3. Neither sets the
  // size of the starting face; LayOut does that before it loads.
  LoadGlyphs(context, text, [](int fontIndex) { return fontIndex / 3; });
}

int KRHDC_drawString_NewFont(KRHDC* context, const KRRect* rectangle, const KRString* text) {
  if (!PrepareText(context) || rectangle->left < 0 || rectangle->top < 0) return 0;
  TextScope scope;
  LineBreaker breaker = {*rectangle, context->textFont.pixelSize};
  if (context->hdc && context->hdc->psd) {
    breaker.width = context->hdc->psd->clipw;
    breaker.height = context->hdc->psd->cliph;
  }
  return DrawLaidOut(context, text, breaker);
}

int KRHDC_drawString_NewFontWithAlpha(KRHDC* context, const KRRect* rectangle, const KRString* text) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  // The top byte of the colour becomes the opacity: 0x80FF0000 gives 128. A 0 there counts as
  // opaque, so a plain 0xRRGGBB stays visible.
  uint32_t alpha = context->foreground >> 24;
  return DrawLaidOut(context, text, {*rectangle, context->textFont.pixelSize}, alpha ? alpha : 255);
}

int KRHDC_drawString_NewFont_BF(KRHDC* context, const KRRect* rectangle, const KRString* text, int mode,
                                int vertical) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  if (!vertical)
    return DrawLaidOut(context, text, {*rectangle, context->textFont.pixelSize, mode == 1 ? 1 : 2, 5});
  if (!LayOut(*context, text)) return 0;
  ForEachInColumns(*context, *rectangle, mode == 1 ? 1 : INT32_MAX,
                   [&](const KRGlyphSlot& slot, int x, int y) {
                     PlotGlyph(context->hdc, *slot.image, x, y, context->foreground);
                   });
  return 1;
}

int KRHDC_drawString_NewFont_LineFeed(KRHDC* context, const KRRect* rectangle, const KRString* text) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  return DrawLaidOut(context, text, {*rectangle, context->textFont.pixelSize, 3});
}

int KRHDC_DrawColorStr_NewFont(KRHDC* context, const KRRect* rectangle, const KRString* text,
                               uint32_t colourA, uint32_t colourB, int start, int count, int) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  return DrawLaidOut(context, text, {*rectangle, context->textFont.pixelSize}, [&](const KRGlyphSlot& slot) {
    // start and count are in bytes and include font switches: in "ab#5#cd" the c has offset 5.
    return slot.textOffset >= start && slot.textOffset < start + count ? colourB : colourA;
  });
}

int KRHDC_drawString_NewFont1(KRHDC* context, const KRRect* rectangle, const KRString* text, int degrees) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  if (!LayOut(*context, text)) return 0;
  double angle = degrees % 360 * 3.14159 / 180;
  auto fixed = [](double value) { return static_cast<int32_t>(value * 0x10000); };
  Turn turn = {fixed(std::cos(angle)), fixed(-std::sin(angle)), fixed(std::sin(angle)),
               fixed(std::cos(angle))};
  int size = context->textFont.pixelSize;
  LineBreaker breaker = {*rectangle, size};
  int32_t penX = rectangle->left * 64, penY = rectangle->top * 64;
  for (int i = 0; i < context->glyphCount; ++i) {
    const KRGlyphSlot& slot = context->glyphs[i];
    Glyph glyph;
    if (!slot.image || !RenderTurnedGlyph(slot.face, slot.glyphIndex, turn, penX, penY, glyph)) continue;
    // When glyph.top includes the pen's start, top + t, this comes to top + size - t, the same row
    // that ForEachInk gives for upright text.
    int x = glyph.left, y = size + 2 * rectangle->top - glyph.top;
    if (!breaker.Place(x, y)) break;
    PlotGlyph(context->hdc, glyph, x, y, context->foreground);
  }
  return 1;
}

int KRHDC_drawStr_NewFont_GetLength(KRHDC* context, const KRRect* rectangle, const KRString* text) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  if (!LayOut(*context, text)) return 0;
  int width = 0;
  ForEachInk(*context, *rectangle, [&](const KRGlyphSlot& slot, int x, int) {
    int end = x + slot.image->RoundedAdvance();
    // A glyph that ends beyond the right edge isn't counted, so the result never exceeds the
    // rectangle's width. Without room for a second line the walk stops there.
    if (end > rectangle->right) return rectangle->bottom >= rectangle->top + 2 * context->textFont.pixelSize;
    width = end - rectangle->left;
    return true;
  });
  return width;
}

int KRHDC_drawStr_NewFont_GetLength_BF(KRHDC* context, const KRRect* rectangle, const KRString* text,
                                       int vertical) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  if (!LayOut(*context, text)) return 0;
  if (vertical) {
    int height = 0;
    ForEachInColumns(*context, *rectangle, 1, [&](const KRGlyphSlot& slot, int, int y) {
      height = y + slot.image->rows - rectangle->top;
    });
    return height;
  }
  int width = 0;
  ForEachInk(*context, *rectangle, [&](const KRGlyphSlot& slot, int x, int) {
    // Goes by where a glyph starts, as LineBreaker does, so ink may count beyond the edge: x = 90
    // and width 20 in a rectangle from 0 to 100 give 110.
    if (x >= rectangle->right) return rectangle->bottom >= rectangle->top + 2 * context->textFont.pixelSize;
    width = x - rectangle->left + slot.image->width;
    return true;
  });
  return width;
}

int KRHDC_drawStr_NewFont_GetWordNum(KRHDC* context, const KRRect* rectangle, const KRString* text) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  if (!LayOut(*context, text) || context->glyphCount == 0) return 0;
  int lineStart = rectangle->left;
  bool second = false;
  int32_t fitting = text->mLength;
  // A full list may have cut the text short, so the result can't go beyond the last character that
  // was loaded. Its length is read again because the slot was filled without it.
  if (context->glyphCount == kMaxGlyphs) {
    int32_t last = context->glyphs[kMaxGlyphs - 1].textOffset;
    fitting = last + CharacterAt(*text, last, !context->keepsSwitches).length;
  }
  ForEachInk(*context, *rectangle, [&](const KRGlyphSlot& slot, int x, int) {
    if (x + slot.image->RoundedAdvance() <= rectangle->right) return true;
    // The first glyph over opens the second line. With left 0 and right 100, one at 90 with an
    // advance of 24 does so; one at 180 then lies at 90 and fits, and one at 204 lies at 114 and
    // doesn't.
    if (!second) lineStart = x;
    second = true;
    bool fits = rectangle->bottom >= rectangle->top + 2 * context->textFont.pixelSize &&
                x - lineStart + rectangle->left < rectangle->right;
    if (!fits) fitting = slot.textOffset;
    return fits;
  });
  return fitting;
}

}  // namespace ktv
