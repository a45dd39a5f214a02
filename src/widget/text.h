// Text into drawing contexts, and its measures. For this folder only: others write through the doors that
// widget/text_line.h names.
//
// Two families: KRHDC_drawString_BF and its relatives wrap and cut at the cell width of a character;
// the NewFont functions lay a text out by the glyphs' own advances, over at most two lines, in a face of
// their own. Each writes the text colour with the glyph's coverage as alpha: lay the context over the picture
// to blend. Every function takes CritSec_DrawString. 1 done (also when room ended the text), 0 refused.
#pragma once

#include <cstdint>

#include "device/krrect.h"
#include "device/krstring.h"
#include "widget/krdc.h"

namespace ktv {

// ---- Character by character. A font switch inside the text stays in the context.

// Wraps at the right edge while another line fits; the rectangle's top moves to the last line used.
int KRHDC_drawString_BF(KRHDC* context, KRRect* rectangle, const KRString* text, int vertical);

// Where the text must be cut to fit on one line: a byte index, or the length plus one when everything fits.
int KRHDC_drawString_GetStringLength(KRHDC* context, const KRRect* rectangle, const KRString* text,
                                     int32_t* endX, int vertical);

// The width of the text, or of its first *position bytes with prefixOnly. Else it stops before the character
// whose ink would pass the limit, and *position says where.
int KRHDC_drawStr_GetLength(KRHDC* context, const KRString* text, int limit, int32_t* position,
                            int prefixOnly, int vertical);

// Ends at the right edge. A text of two lines shows its end on the first.
void KRHDC_drawStr_Right_Aligned(KRHDC* context, KRRect* rectangle, const KRString* text, int vertical);

// countA bytes in colour A, countB bytes in colour B, the rest in colour A.
int KRHDC_DrawColorStr_BF(KRHDC* context, KRRect* rectangle, const KRString* text, uint32_t colourA,
                          uint32_t colourB, int countA, int countB, int vertical);

// Characters at a fixed pitch.
int KRHDC_drawString_Use_StaticLength(KRHDC* context, KRRect* rectangle, const KRString* text);

// ---- Laid out as a whole. A font switch holds for the text only; at most 512 characters are drawn.

int KRHDC_drawString_NewFont(KRHDC* context, const KRRect* rectangle, const KRString* text);
int KRHDC_drawString_NewFontWithAlpha(KRHDC* context, const KRRect* rectangle, const KRString* text);
int KRHDC_drawString_NewFont_BF(KRHDC* context, const KRRect* rectangle, const KRString* text, int mode,
                                int vertical);  // mode 1: one line only
int KRHDC_drawString_NewFont1(KRHDC* context, const KRRect* rectangle, const KRString* text, int degrees);
int KRHDC_drawString_NewFont_LineFeed(KRHDC* context, const KRRect* rectangle, const KRString* text);
int KRHDC_DrawColorStr_NewFont(KRHDC* context, const KRRect* rectangle, const KRString* text,
                               uint32_t colourA, uint32_t colourB, int start, int count,
                               int vertical);  // bytes [start, start + count) in B

int KRHDC_drawStr_NewFont_GetLength(KRHDC* context, const KRRect* rectangle, const KRString* text);  // pixels
int KRHDC_drawStr_NewFont_GetLength_BF(KRHDC* context, const KRRect* rectangle, const KRString* text,
                                       int vertical);  // vertical: the height of the first column
int KRHDC_drawStr_NewFont_GetWordNum(KRHDC* context, const KRRect* rectangle,
                                     const KRString* text);  // bytes that fit

// ---- One character in a cell; the caller holds CritSec_DrawString

int DrawChar(KRHDC* context, int left, int top, int right, int bottom, uint16_t code, int oneByte,
             uint32_t colour, int vertical);
int DrawChar_Right_Aligned(KRHDC* context, int left, int top, int right, int bottom, uint16_t code,
                           int oneByte, uint32_t colour, int vertical);
int DrawChar_StaticLength(KRHDC* context, int left, int top, int right, int bottom, uint16_t code,
                          int oneByte, uint32_t colour, int vertical);
int DrawChar_NewFont(KRHDC* context, int left, int top, int right, int bottom, uint16_t code, int oneByte,
                     uint32_t colour, int vertical);
inline int DrawCharWithBMP() { return 1; }  // there are no characters as bitmaps
int GetStringLastLength(KRHDC* context, int x, uint16_t code,
                        int oneByte);  // right edge of the character's ink

}  // namespace ktv
