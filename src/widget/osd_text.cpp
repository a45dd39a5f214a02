/*
 * Draws or measures one line of text: in cells, over a fat black copy of each glyph, or with a
 * coloured outline. The string functions call PrepareText first and then walk the text with a pen;
 * at each character a step looks up the glyph, plots it if asked and gives the way to the next
 * one. Measuring runs the same steps without plotting, so lengths agree with what is drawn. The
 * single-character functions use these steps too, without PrepareText or a walk.
 */
#include "widget/osd_text.h"

#include <algorithm>

#include "widget/glyphs.h"
#include "widget/screen_device.h"

namespace ktv {

namespace {

constexpr int kCellSize = 28;       // of the fixed-size texts
constexpr int kCellBaseline = 22;   // row of the context
constexpr int kSplitAt = 4000;      // width of a caption's first context
constexpr int kMissingGlyph = 524;  // what the venue's font shows for a character that it lacks
constexpr int kNothingGlyph = 1;

// Walks along one line with a pen. `step` draws or measures the character at x and gives the way to the next
// one; `arrived` gets the x and the byte offset behind it, and ends the text with false. -1: a face can't be
// used.
template <typename StepFunction, typename Arrived>
int WalkLine(KRHDC& context, const KRRect& rectangle, const KRString* text, int pixelSize, StepFunction step,
             Arrived arrived) {
  // This refers to the context's own field, so a font switch in the text stays in the context when
  // the walk returns. Three indices share a face: 0 to 2 use face 0, 3 to 5 face 1.
  int32_t& fontIndex = context.textFont.fontIndex;
  if (!text || !SetFaceSize(fontIndex / 3, pixelSize)) return -1;
  int x = rectangle.left;
  // Only the start of a character is held against the right edge, so the last one may reach beyond
  // it.
  for (int32_t offset = 0; offset < text->mLength && x <= rectangle.right;) {
    Character character = CharacterAt(*text, offset, !context.keepsSwitches);
    offset += character.length;
    if (character.kind == Character::kFontSwitch) {
      fontIndex = character.code;
      // The new face needs the size as well. A failure here gives -1 although earlier characters
      // may already be drawn.
      if (!SetFaceSize(fontIndex / 3, pixelSize)) return -1;
      continue;
    }
    int next = x + step(AsLetter(character, fontIndex), x);
    // On a refusal x stays in front of the character just handled, so the result leaves it out.
    if (!arrived(next, offset)) break;
    x = next;
  }
  return x;
}

bool GoOn(int, int32_t) { return true; }

// Two-byte codes are converted by the font's group; a single byte already counts as the code
// point. Control characters give null, so callers must check.
const Glyph* GlyphOf(const KRHDC& context, const Character& character,
                     GlyphShape shape = GlyphShape::kPlain) {
  if (character.kind == Character::kControl) return nullptr;
  int group = context.textFont.fontIndex / 3;
  uint32_t codePoint =
      character.kind == Character::kTwoByte ? CodePoint(group, character.code) : character.code;
  return FindGlyph(group, GlyphIndexOf(group, codePoint), shape);
}

int CellWidth(const Character& character, int size) {
  return character.kind == Character::kTwoByte ? size : size / 2;
}

// ---- Fixed size

void PlotInRow(const KRHDC& context, const Glyph& glyph, int x, int top, int width, int size, uint32_t colour,
               int shift = 0, int wider = 0) {
  // The baseline counts from row 0 of the context, not from `top`: a glyph whose own top is 20
  // starts at row 22 - 20 = 2. `shift` lowers the glyph, `wider` extends the area.
  PlotArea area = {top, x + width + wider, top + size + wider - 1};
  PlotGlyph(context.hdc, glyph, x, kCellBaseline - glyph.top + shift, colour, area);
}

void DrawInCell(const KRHDC& context, const Character& character, const KRRect& cell, uint32_t colour,
                bool withBorder) {
  const int width = cell.right - cell.left, height = cell.bottom - cell.top;
  const Glyph* fat = withBorder ? GlyphOf(context, character, GlyphShape::kFat) : nullptr;
  const Glyph* glyph = GlyphOf(context, character);
  // The fat copy goes first so that the glyph lands on top of it, 2 rows lower. Without a fat copy
  // the glyph is placed as in plain text.
  if (fat) PlotInRow(context, *fat, cell.left, cell.top, width, height, 0, 0, 4);
  if (glyph) PlotInRow(context, *glyph, cell.left, cell.top, width, height, colour, fat ? 2 : 0, fat ? 2 : 0);
}

KRRect CellAt(int x, int top, int width, int height) { return {x, top, x + width, top + height}; }

int DrawCells(KRHDC* context, const KRRect* rectangle, const KRString* text, bool withBorder) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  // The pen moves 28 or 14 pixels even when no glyph was found, so a missing character leaves a
  // gap.
  auto step = [&](const Character& character, int x) {
    int width = CellWidth(character, kCellSize);
    DrawInCell(*context, character, CellAt(x, rectangle->top, width, kCellSize), context->foreground,
               withBorder);
    return width;
  };
  return WalkLine(*context, *rectangle, text, kCellSize, step, GoOn) >= 0;
}

// ---- A fat black copy under each glyph

// Chinese glyphs keep their bearing, the others start at the pen.
void DrawWithFatCopy(const KRHDC& context, const Glyph& glyph, const Glyph& fat, int x, int top, int bottom,
                     uint32_t colour) {
  if (context.textFont.fontIndex / 3 == 0) x += glyph.left;
  // Both shapes are placed by the plain glyph's top. With bottom 40 and top 20 the fat one starts
  // at row 17, the plain one at row 20.
  int y = bottom - glyph.top - 3;
  PlotGlyph(context.hdc, fat, x, y, 0, {top});
  PlotGlyph(context.hdc, glyph, x + 2, y + 3, colour, {top});
}

// The glyph that was drawn, or null.
const Glyph* DrawAtPen(const KRHDC& context, const Character& character, const KRRect& cell,
                       uint32_t colour) {
  const Glyph* glyph = GlyphOf(context, character);
  if (!glyph) return nullptr;
  // Face 0 is placed from the bottom of the cell; the other faces keep the fixed baseline of
  // PlotInRow, wherever the cell lies.
  if (context.textFont.fontIndex / 3 == 0)
    PlotGlyph(context.hdc, *glyph, cell.left, cell.bottom - glyph->top - 3, colour, {cell.top});
  else
    PlotInRow(context, *glyph, cell.left, cell.top, cell.right - cell.left, cell.bottom - cell.top, colour);
  return glyph;
}

// Needs both shapes: if either is missing, nothing is drawn and `advance` keeps its value. The
// glyph's own advance is in 64ths of a pixel, so 1280 moves the pen by 20.
void StepWithFatCopy(const KRHDC& context, const Character& character, const KRRect& cell, uint32_t colour,
                     bool draw, int32_t* advance) {
  const Glyph* fat = GlyphOf(context, character, GlyphShape::kFat);
  const Glyph* glyph = fat ? GlyphOf(context, character) : nullptr;
  if (!glyph) return;
  if (draw) DrawWithFatCopy(context, *glyph, *fat, cell.left, cell.top, cell.bottom, colour);
  *advance = glyph->advance >> 6;
}

template <typename Arrived>
int WalkWithFatCopies(KRHDC* context, const KRRect* rectangle, const KRString* text, bool draw,
                      Arrived arrived) {
  TextScope scope;
  int size = context->textFont.pixelSize;
  // Lives across the steps: a character without a glyph moves the pen as far as the one before it,
  // or by 0 at the start of the text.
  int32_t advance = 0;
  auto step = [&](const Character& character, int x) {
    StepWithFatCopy(*context, character, CellAt(x, rectangle->top, size, size), context->foreground, draw,
                    &advance);
    return advance;
  };
  return WalkLine(*context, *rectangle, text, size, step, arrived);
}

}  // namespace

int KROsd_DrwString(KRHDC* context, const KRRect* rectangle, const KRString* text) {
  return DrawCells(context, rectangle, text, false);
}

int KROsd_DrwBorderString(KRHDC* context, const KRRect* rectangle, const KRString* text) {
  return DrawCells(context, rectangle, text, true);
}

int KROsd_DrwString_New(KRHDC* context, const KRRect* rectangle, const KRString* text) {
  if (!PrepareText(context)) return 0;
  TextScope scope;
  int size = context->textFont.pixelSize, ink = 0;
  auto step = [&](const Character& character, int x) {
    const int width = CellWidth(character, size);
    const KRRect cell = CellAt(x, rectangle->top, width, size);
    if (const Glyph* glyph = DrawAtPen(*context, character, cell, context->foreground)) {
      ink = character.code == ' ' ? width : glyph->left + glyph->width;
    }
    // One-byte characters move at least half the size: at size 32, ink that ends at 21 gives 21,
    // ink that ends at 5 gives 16. Without a glyph the ink of an earlier character still counts.
    return character.kind == Character::kTwoByte ? size : std::max(width, ink);
  };
  return WalkLine(*context, *rectangle, text, size, step, GoOn) >= 0;
}

int KROsd_DrwBorderString_New(KRHDC* context, const KRRect* rectangle, const KRString* text) {
  return PrepareText(context) && WalkWithFatCopies(context, rectangle, text, true, GoOn) >= 0;
}

int KROsd_DrwBorderString_GetDrawLen(KRHDC* context, const KRRect* rectangle, const KRString* text,
                                     int32_t* endX, int32_t* byteCount) {
  if (!PrepareText(context)) return 0;
  return std::max(0, WalkWithFatCopies(context, rectangle, text, false, [&](int x, int32_t offset) {
                    // Beyond the limit the walk goes on without recording, so the result covers
                    // the later characters too. With character ends at 3980 and 4012, endX stays
                    // 3980. If the first end is already beyond, endX and byteCount are never
                    // written.
                    if (x > kSplitAt) return true;
                    if (endX) *endX = x;
                    if (byteCount) *byteCount = offset;
                    return true;
                  }));
}

// ---- A round border

namespace {

// `coverage` weighs the text against the border: 0 under and 200 over at a coverage of 128 give
// 25600 / 255 = 100. The alphas add up and stop at 255.
uint32_t OverBorder(uint32_t border, uint32_t text, int coverage) {
  uint32_t alpha = std::min(255u, (border >> 24) + coverage), colour = alpha << 24;
  for (int shift = 0; shift < 24; shift += 8) {
    int under = border >> shift & 255, over = text >> shift & 255;
    colour |= static_cast<uint32_t>((under * 255 + (over - under) * coverage) / 255) << shift;
  }
  return colour;
}

void PlotOutlined(HDC hdc, const Glyph& glyph, int left, int top, uint32_t text, uint32_t border) {
  if (!hdc || !hdc->psd || !ToDrawInto(hdc->psd)->addr) return;
  // The loop bounds do the clipping: with `top` at -3 the first row drawn is 3, and nothing is
  // written at or beyond cliph and clipw.
  for (int row = std::max(0, -top); row < std::min(glyph.rows, hdc->psd->cliph - top); ++row) {
    uint32_t* pixels = PixelsOf(hdc, 0, top + row);
    for (int column = std::max(0, -left); column < std::min(glyph.width, hdc->psd->clipw - left); ++column) {
      size_t at = size_t{1} * row * glyph.width + column;
      // Skipped pixels keep the picture below. The others replace it, alpha included, rather than
      // blend with it.
      if (!glyph.border[at] && !glyph.coverage[at]) continue;
      uint32_t under = glyph.border[at] ? (border & 0xffffff) | uint32_t{glyph.border[at]} << 24 : 0;
      pixels[left + column] = OverBorder(under, text, glyph.coverage[at]);
    }
  }
}

// Index 3 maps to face 3, not to face 1 as the division would give; 4 and 5 still give 1.
int OutlinedFace(int fontIndex) { return fontIndex == 3 ? 3 : fontIndex / 3; }

// Draws when there is a border colour. False: there is nothing to draw, and `width` stays.
bool StepOutlined(const KRHDC& context, const Character& character, int x, int top, const uint32_t* border,
                  int32_t* width) {
  if (character.kind == Character::kControl) return false;
  const int face = OutlinedFace(context.textFont.fontIndex);
  const bool twoBytes = character.kind == Character::kTwoByte;
  uint32_t index = GlyphIndexOf(face, twoBytes ? CodePoint(0, character.code) : character.code);
  // A character that the face lacks has index 0 and is shown as glyph 524 if there is one, but its
  // left and top still come from glyph 0.
  uint32_t shown = index ? index : HasGlyph(face, kMissingGlyph) ? kMissingGlyph : 0;
  const Glyph* own = FindGlyph(face, index);
  const Glyph* outlined = shown == kNothingGlyph ? nullptr : FindGlyph(face, shown, GlyphShape::kOutlined);
  if (!own || !outlined) return false;
  // The baseline lies one pixel size below `top`: at size 40 a glyph whose own top is 30 begins 10
  // rows down.
  if (border)
    PlotOutlined(context.hdc, *outlined, x + own->left, top + context.textFont.pixelSize - own->top,
                 context.textFont.textColour, *border);
  *width = own->left + outlined->inkColumns;
  return true;
}

// Walks as KRDrwBorderString_New does. Two-byte characters are GBK whatever the face.
template <typename Arrived>
int WalkOutlined(KRHDC* context, const KRRect* rectangle, const KRString* text, const uint32_t* border,
                 Arrived arrived) {
  if (!PrepareText(context)) return -1;
  TextScope scope;
  const int size = context->textFont.pixelSize;
  if (!text || !SetFaceSize(OutlinedFace(context->textFont.fontIndex), size)) return -1;

  int x = rectangle->left;
  int32_t drawn = 0;  // the width of the last glyph
  for (int32_t offset = 0; offset < text->mLength && x <= rectangle->right;) {
    const Character character = AsLetter(CharacterAt(*text, offset, false), context->textFont.fontIndex);
    offset += character.length;
    // The result isn't needed: without a glyph `drawn` keeps the previous width, and a one-byte
    // character moves the pen by that.
    StepOutlined(*context, character, x, rectangle->top, border, &drawn);
    // At size 40 a two-byte character takes 45 and a space 20, whatever their ink.
    int next = x + (character.kind == Character::kTwoByte ? size + 5
                    : character.code == ' '               ? size / 2
                                                          : drawn);
    if (!arrived(next, offset)) break;
    x = next;
  }
  return x;
}

}  // namespace

int KRDrwBorderString_New(KRHDC* context, const KRRect* rectangle, const KRString* text,
                          uint32_t borderColour) {
  return WalkOutlined(context, rectangle, text, &borderColour, GoOn) >= 0;
}

int KROsd_NewGetLength_DrwBorderString(KRHDC* context, const KRRect* rectangle, const KRString* text,
                                       uint32_t) {
  return std::max(0, WalkOutlined(context, rectangle, text, nullptr, GoOn));
}

int KROsd_NewGetNum_DrwBorderString(KRHDC* context, const KRRect* rectangle, const KRString* text, uint32_t) {
  int32_t fitting = 0;
  int end = WalkOutlined(context, rectangle, text, nullptr, [&](int x, int32_t offset) {
    // Here the end of a character counts, not its start. From 0 to 100 at size 40, two-byte
    // characters end at 45, 90 and 135, so the third is refused and 4 bytes fit.
    if (x > rectangle->right) return false;
    fitting = offset;
    return true;
  });
  return end < 0 ? 0 : fitting;
}

// ---- Single characters

namespace {

Character CharacterOf(uint16_t code, int oneByte) {
  if (!oneByte) return {Character::kTwoByte, code, 2};
  return {code < 0x20 ? Character::kControl : Character::kOneByte, code, 1};
}

}  // namespace

// Gives 1 whether or not a glyph was found, as the other KROsd_Draw functions below do.
int KROsd_DrawChar(KRHDC* context, int x1, int y1, int x2, int y2, uint16_t code, int oneByte,
                   uint32_t colour) {
  DrawInCell(*context, CharacterOf(code, oneByte), {x1, y1, x2, y2}, colour, false);
  return 1;
}

int KROsd_DrawBorderChar(KRHDC* context, int x1, int y1, int x2, int y2, uint16_t code, int oneByte,
                         uint32_t colour) {
  DrawInCell(*context, CharacterOf(code, oneByte), {x1, y1, x2, y2}, colour, true);
  return 1;
}

int KROsd_DrawChar_New(KRHDC* context, int x1, int y1, int x2, int y2, uint16_t code, int oneByte,
                       uint32_t colour) {
  DrawAtPen(*context, CharacterOf(code, oneByte), {x1, y1, x2, y2}, colour);
  return 1;
}

int KROsd_DrawBorderChar_New(KRHDC* context, int x1, int y1, int x2, int y2, uint16_t code, int oneByte,
                             uint32_t colour, int32_t* advance) {
  StepWithFatCopy(*context, CharacterOf(code, oneByte), {x1, y1, x2, y2}, colour, true, advance);
  return 1;
}

int KROsd_DrawBorderChar_GetLen(KRHDC* context, int x1, int y1, int x2, int y2, uint16_t code, int oneByte,
                                uint32_t colour, int32_t* advance) {
  StepWithFatCopy(*context, CharacterOf(code, oneByte), {x1, y1, x2, y2}, colour, false, advance);
  return 1;
}

// The glyphs come from OutlinedFace, so that is the face whose size must be set: face 3 for font
// index 3.
int KRDrawBorderChar_New(KRHDC* context, int x, int y, uint16_t code, int oneByte, uint32_t borderColour,
                         int32_t* advance) {
  return StepOutlined(*context, CharacterOf(code, oneByte), x, y, &borderColour, advance);
}

// The null border makes this a pure measurement, so the position 0, 0 has no effect.
int KROsd_Get_DrawNewBorderChar_Length(KRHDC* context, uint16_t code, int oneByte, int32_t* advance) {
  return StepOutlined(*context, CharacterOf(code, oneByte), 0, 0, nullptr, advance);
}

}  // namespace ktv
