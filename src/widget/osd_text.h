// Text that stays readable over any picture: with a border, for what lies over the room's video.
//
// One line from (left, top) rightwards until the pen passes right. Every function takes CritSec_DrawString
// and gives 0 when it is refused.
#pragma once

#include <cstdint>

#include "widget/text.h"

namespace ktv {

// 28 pixels high, in cells.
int KROsd_DrwString(KRHDC* context, const KRRect* rectangle, const KRString* text);
int KROsd_DrwBorderString(KRHDC* context, const KRRect* rectangle, const KRString* text);

// At the context's pixel size, in its foreground; the border is a fat black copy of each glyph.
int KROsd_DrwString_New(KRHDC* context, const KRRect* rectangle, const KRString* text);
int KROsd_DrwBorderString_New(KRHDC* context, const KRRect* rectangle, const KRString* text);

// The pen x reached. endX and byteCount tell where a text must be split so that its first part ends by x
// 4,000.
int KROsd_DrwBorderString_GetDrawLen(KRHDC* context, const KRRect* rectangle, const KRString* text,
                                     int32_t* endX, int32_t* byteCount);

// A round border of 3 pixels in its own colour, the glyph filled in the font's textColour.
int KRDrwBorderString_New(KRHDC* context, const KRRect* rectangle, const KRString* text,
                          uint32_t borderColour);
int KROsd_NewGetLength_DrwBorderString(KRHDC* context, const KRRect* rectangle, const KRString* text,
                                       uint32_t borderColour);  // the pen x reached
int KROsd_NewGetNum_DrwBorderString(KRHDC* context, const KRRect* rectangle, const KRString* text,
                                    uint32_t borderColour);  // bytes that fit

// ---- One character in the cell (x1, y1, x2, y2); the caller holds CritSec_DrawString and has set the face's
// size. `code` is two bytes of the context's code page, or one byte with oneByte set.

int KROsd_DrawChar(KRHDC* context, int x1, int y1, int x2, int y2, uint16_t code, int oneByte,
                   uint32_t colour);  // on the baseline of the fixed-size texts, whatever the cell
int KROsd_DrawBorderChar(KRHDC* context, int x1, int y1, int x2, int y2, uint16_t code, int oneByte,
                         uint32_t colour);
int KROsd_DrawChar_New(KRHDC* context, int x1, int y1, int x2, int y2, uint16_t code, int oneByte,
                       uint32_t colour);
// These store the way to the next character; without a glyph they leave it as it was.
int KROsd_DrawBorderChar_New(KRHDC* context, int x1, int y1, int x2, int y2, uint16_t code, int oneByte,
                             uint32_t colour, int32_t* advance);
int KROsd_DrawBorderChar_GetLen(KRHDC* context, int x1, int y1, int x2, int y2, uint16_t code, int oneByte,
                                uint32_t colour, int32_t* advance);
// Filled in the font's textColour; two-byte codes are GBK whatever the font. 0 when there is nothing to draw.
int KRDrawBorderChar_New(KRHDC* context, int x, int y, uint16_t code, int oneByte, uint32_t borderColour,
                         int32_t* advance);
int KROsd_Get_DrawNewBorderChar_Length(KRHDC* context, uint16_t code, int oneByte, int32_t* advance);

}  // namespace ktv
