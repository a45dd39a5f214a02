// The program's four typefaces, its code pages and the locks of all drawing.
//
// Text is a byte string: a byte with the top bit set starts a two-byte character, in GBK, Shift_JIS or KS C
// 5601 by the group of the font index. "#5#" inside a text switches to font index 5.
#pragma once

#include <cstdint>

#include "device/lock.h"

namespace ktv {

// Font index 0 to 8: group = index / 3 (Chinese, Japanese, Korean), size class = index % 3.
constexpr int kFontIndexCount = 9;

struct KRTextFont {
  int32_t fontIndex;
  int32_t pixelSize;      // 0: the default of the font index
  uint32_t textColour;    // 0xAARRGGBB
  uint32_t secondColour;  // callers fill it, nothing reads it
};

// ---- Locks, in the order in which they may nest with others: these come before the windowing layer's own.
// Screen drawing and all text; the plane over the video; its textures. None of them is recursive.
extern CriticalSection CritSec_DrawString;
extern CriticalSection CritSec_OsdDrawString;
extern CriticalSection CritSec_Osd3DDrawString;
int KRHDC_InitCriticalDrawString();  // once at start-up; they work before it too
int KRHDC_DelCriticalDrawString();

// ---- Faces: 0 Chinese, 1 Japanese, 2 Korean, 3 Chinese of the NewFont drawers

constexpr int kFaceCount = 4;

// Opens a face from a font file in memory (malloc). 1: the face owns the data now; 0: the caller keeps it.
int SetTrueTypeFont(int face, void* data, int32_t size);
int FreeTrueTypeFont();
int SetTrueTypeFontAngles(int value, double degrees);  // faces are never turned

int FONTSIZESELECT(int fontIndex);  // default pixel size
int FONTSIZE(int fontIndex);        // cell height of text in columns
int FONTOFFSETY(int fontIndex);

// ---- Colours

// The skin's font name and its eight text colours; returns the stored name.
const char* InitTrueTypeFont(const char* skinAddress, const char* name, uint32_t c1, uint32_t c2, uint32_t c3,
                             uint32_t c4, uint32_t c5, uint32_t c6, uint32_t c7, uint32_t c8);
uint32_t ColorID2RGB(int colourId);  // 1 to 8; any other id gives colour 1

struct KRHDC;
uint16_t KRHDC_RGB2Pixel(const KRHDC* context, uint32_t colour);  // 1-5-5-5 with the top bit set

// ---- Code pages: one two-byte character to its code point

uint16_t gbk_conv_to_uc16(const uint8_t* character, int length);  // unassigned: U+3000
uint16_t jisx0208_1_char_offset(uint16_t code);               // its cell in the table, or the table's size
uint16_t jisx0208_1_conv_to_uc16(uint16_t code, int length);  // unassigned: "?"
uint16_t ksc2unicode(uint16_t code);                          // unassigned: 0
uint16_t CodePoint(int group, uint16_t code);                 // by the group of a font index

// ---- Kept for completeness: no drawer uses them
int SetDotFont(int slot, const void* image, int32_t size);
int KRSetChartSet(int value);

}  // namespace ktv
