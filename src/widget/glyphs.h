// What the text drawers of this folder share: the walk through a text, and rendered glyphs, which are kept
// between texts because pages are redrawn while they move. Called with CritSec_DrawString held, but for
// PrepareText.
#pragma once

#include <cstdint>
#include <vector>

#include "device/krstring.h"
#include "device/lock.h"
#include "widget/krdc.h"

namespace ktv {

enum class GlyphShape : uint32_t {
  kPlain,
  kFat,       // about 3.5 pixels wider and higher, from the same origin
  kOutlined,  // `coverage` is the glyph, `border` a round border of 3 pixels around it
};

struct Glyph {
  int32_t left = 0, top = 0;  // from the pen to the bitmap's corner, up is positive
  int32_t width = 0, rows = 0;
  int32_t advance = 0;  // 26.6 fixed point
  std::vector<uint8_t> coverage;
  std::vector<uint8_t> border;
  int32_t inkColumns = 0;  // of an outlined glyph: its rightmost column that isn't empty

  bool HasInk() const { return width > 0 && rows > 0; }
  int RoundedAdvance() const { return (advance + 32) >> 6; }
};

// ---- A text

struct Character {
  enum Kind { kOneByte, kTwoByte, kControl, kFontSwitch } kind;
  uint16_t code;   // a font switch: the new font index
  int32_t length;  // bytes
};
Character CharacterAt(const KRString& text, int32_t offset, bool withFontSwitches = true);
// A Greek or Russian letter, or one with an accent, has two bytes in the Chinese code page. It is written as
// the other letters are.
Character AsLetter(const Character& character, int fontIndex);

bool PrepareText(KRHDC* context);  // false (and logged): nothing can be drawn; else the font has a pixel size

// Holds the drawing lock for one text; glyphs found in it stay valid until it ends.
class TextScope {
 public:
  TextScope();

 private:
  LockGuard lock_;
};

bool SetFaceSize(int face, int pixelSize);  // of every later glyph of that face; logs a refusal
uint32_t GlyphIndexOf(int face, uint32_t codePoint);
bool HasGlyph(int face, uint32_t glyphIndex);

// Null when the face can't render it.
const Glyph* FindGlyph(int face, uint32_t glyphIndex, GlyphShape shape = GlyphShape::kPlain);

// A glyph turned about the text's origin, with the pen (26.6, up is positive) moved on by its turned advance.
struct Turn {
  int32_t xx, xy, yx, yy;  // 16.16 fixed point
};
bool RenderTurnedGlyph(int face, uint32_t glyphIndex, const Turn& turn, int32_t& penX, int32_t& penY,
                       Glyph& glyph);

void SetGlyphCacheLimit(size_t bytes);  // 0: every text is rendered anew

// ---- Plotting

struct PlotArea {  // right and bottom excluded
  int32_t top = 0, right = INT32_MAX, bottom = INT32_MAX;
};

// Replaces the pixel under every covered one by the colour with the coverage, scaled by opacity / 255, as
// alpha.
void PlotGlyph(HDC hdc, const Glyph& glyph, int x, int y, uint32_t colour, const PlotArea& area = {},
               uint32_t opacity = 255);

// The same by the cell of a character. In columns the first row lies `by` above `top`. They give 1.
int draw_bitmap(KRHDC* context, const Glyph& glyph, int bx, int by, int left, int top, int clipRight,
                int clipBottom, uint32_t colour, int vertical);
int draw_bitmap_fang(KRHDC* context, const Glyph& glyph, int bx, int by, int left, int top, int clipRight,
                     int clipBottom, uint32_t colour, int vertical);
int my_draw_bitmap(KRHDC* context, const Glyph& glyph, int x, int y, uint32_t colour);
int newdraw_bitmap(KRHDC* context, const Glyph& glyph, int x, int y, int xOffset, int spare, uint32_t colour);
void SetPixel16(int byteOffset, void* buffer, int row, uint16_t value);  // of a buffer with rows of 800 bytes

}  // namespace ktv
