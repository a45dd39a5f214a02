// The toolkit's drawing context, and the blits and picture boxes through which every window is drawn.
//
// The usual way: wrap a context with KRHDC_CompatibleCreate, set a font, draw texts (widget/text.h), destroy
// the wrapper. Blits and picture boxes take plain contexts. No function here may be called with the lock held
// that it takes: CritSec_DrawString, or CritSec_OsdDrawString for the KROsd forms.
#pragma once

#include <cstdint>

#include "device/krrect.h"
#include "widget/dc.h"
#include "widget/font.h"
#include "widget/image.h"

namespace ktv {

struct GdiObject;  // widget/classic_drawing.h
struct Glyph;      // widget/glyphs.h

// One character of a text that is laid out as a whole.
struct KRGlyphSlot {
  const Glyph* image;  // null: its face has none
  int32_t face;
  uint32_t glyphIndex;
  int32_t textOffset;
};
constexpr int kMaxGlyphs = 512;  // of one text

// One malloc block, released by KRHDC_Destroy.
struct KRHDC {
  void* owner;
  int32_t pixelFormat;  // 0: 5-6-5, 1 and 3: 5-5-5, else colours pass unchanged
  int32_t bitsPerPixel;
  HDC hdc;
  int32_t ownsDC;
  int32_t penDirty;
  KRTextFont textFont;
  uint32_t foreground;  // text colour 0xAARRGGBB
  uint32_t foregroundPixel, backgroundPixel;
  uint32_t background;
  int32_t lineWidth, lineStyle;
  int32_t drawFunction;
  int32_t posX, posY;
  int32_t keepsSwitches;           // 1: "#5#" in a text is no font switch, it is written
  KRGlyphSlot glyphs[kMaxGlyphs];  // while a text is being drawn
  int32_t glyphCount;
};

// ---- Contexts

KRHDC* KRHDC_CompatibleCreate(HDC hdc);                         // wraps any context and leaves it alive
KRHDC* KRHDC_OSD_MemCreate(HDC base, const KRRect* rectangle);  // with a memory context of its own
int KRHDC_OSD_InitMem(HDC base, KRHDC* context, const KRRect* rectangle);
KRHDC* KRHDC_MemCreate(void* owner);
int KRHDC_InitMem(KRHDC* context, void* owner);
KRHDC* KRHDC_Create(void* ignored);
int KRHDC_Init(KRHDC* context, void* ignored);
void* KRHDC_SetHwnd(void* window);
int KRHDC_SetPos(KRHDC* context, int x, int y);
int KRHDC_Destroy(KRHDC* context);

int KRHDC_setForeground(KRHDC* context, uint32_t colour);
int KRHDC_setBackground(KRHDC* context, uint32_t colour);
int KRHDC_setLineWidth(KRHDC* context, int width);
int KRHDC_setLineStyle(KRHDC* context, int style);
uint32_t KRHDC_ConvertColor(const KRHDC* context, uint32_t colour);
int KRHDC_setTextFont(KRHDC* context, const KRTextFont* font);
int KRHDC_getTextExtentExPoint(KRHDC* context, void*, void*, void*);
int KRHDC_getTextExtentPoint(KRHDC* context, void*, void*, void*);

// ---- Points and filled boxes; lines, arcs, polygons and clipping are accepted and do nothing

int KRHDC_drawPoint(KRHDC* context, int x, int y);
int KRHDC_drawPointWithColor(KRHDC* context, int x, int y, uint32_t colour);
int KRHDC_drawPoints(KRHDC* context, const KRPoint* points, int count);
int KRHDC_drawPointsRel(KRHDC* context, const KRPoint* steps, int count);
int KRHDC_drawLine(KRHDC* context, int x1, int y1, int x2, int y2);
int KRHDC_drawLines(KRHDC* context, const KRPoint* points, int count);
int KRHDC_drawRectangle(KRHDC* context, int x, int y, int width, int height);
int KRHDC_drawRectangle1(KRHDC* context, const KRRect* rectangle);
int KRHDC_drawRaiseRectangle(KRHDC* context, const KRRect* rectangle);
int KRHDC_drawSunkRectangle(KRHDC* context, const KRRect* rectangle);
int KRHDC_drawRectangles(KRHDC* context, const KRRect* rectangles, int count);
int KRHDC_fillRectangle(KRHDC* context, int x, int y, int width,
                        int height);                                // in the colour of SetBrushColor
int KRHDC_fillRectangle1(KRHDC* context, const KRRect* rectangle);  // right and bottom edge included
int KRHDC_fillRectangles(KRHDC* context, const KRRect* rectangles, int count);  // and here excluded
int KRHDC_fillArc(KRHDC* context, int x, int y, int width, int height);
int KRHDC_fillArcs(KRHDC* context, const KRRect* rectangles, int count);
int KRHDC_fillPolygon(KRHDC* context, const KRPoint* points, int count);
int KRHDC_setClipRegion(KRHDC* context, const void* region);
int KRHDC_setClipRectangle(KRHDC* context, const KRRect* rectangle);
int KRHDC_setClipRectangle1(KRHDC* context, const KRRect* rectangle);
int KRHDC_updatePen(KRHDC* context);
int KRHDC_updateBrush(KRHDC* context);
int KRHDC_setFunction(KRHDC* context, int function);
int KRHDC_InvertArea(KRHDC* context, const KRRect* area);

// ---- Blits. They copy or compose and always return 1.

int KRBitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int ignored = 0);
int KROsdBitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int ignored = 0);
int KRSetDCAlpha(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY,
                 int ignored = 0);

// The first source is laid over the second into the destination, each scaled to it. The second source is
// often the destination itself. Modes and blend values are those of KM_SurfaceBlit (platform/board.h): 49 (0,
// 0) lays a picture over by its alpha, 1 (0, 255) copies, 1 (0, 0) clears. An area that reaches past its
// context draws nothing.
int KRBitBltEx(HDC to, int x, int y, int width, int height, int mode,  //
               HDC first, int x1, int y1, int width1, int height1,     //
               HDC second, int x2, int y2, int width2, int height2, int blend1, int blend2);
int KROsdBitBltEx(HDC to, int x, int y, int width, int height, int mode,  //
                  HDC first, int x1, int y1, int width1, int height1,     //
                  HDC second, int x2, int y2, int width2, int height2, int blend1, int blend2);
int KRHDC_drawArea(KRHDC* to, int x, int y, int width, int height, KRHDC* from, int fromX, int fromY);

// ---- Picture boxes: copied as they are, never scaled, nothing blended

int KRFillBoxWithBitmap(HDC hdc, int x, int y, int width, int height, const KRBitmap* bitmap);
int KRFillBoxWithBitmapPart(HDC hdc, int x, int y, int width, int height, int bitmapWidth, int bitmapHeight,
                            const KRBitmap* bitmap, int fromX, int fromY);
int KRFillBoxWithBitmapPart16(HDC hdc, int x, int y, int width, int height, int bitmapWidth, int bitmapHeight,
                              const KRBitmap* bitmap, int fromX, int fromY);
int KRHDC_draw8BitImage(HDC hdc, int x, int y, int width, int height, int, int, const KRBitmap* bitmap,
                        int fromX, int fromY);

// Any picture, PNG and JPEG too. 0: it can't be decoded.
int KRFillBoxWithPng(HDC hdc, int x, int y, int width, int height, const KRImage* image);

// Pictures with decoded pixels only. With the key flag the picture's black is transparent from then on.
int KRHDC_drawImage(KRHDC* context, KRImage* image, int x, int y, int width, int height, int fromX, int fromY,
                    int keyFlag);
int KRHDC_drawImage_Actor(KRHDC* context, KRImage* image, int x, int y, int width, int height, int fromX,
                          int fromY, int ignored);
int KRDrawImage(HDC hdc, int x, int y, int width, int height, GdiObject* bitmap, int fromX, int fromY);

// A BMP file with a palette as a new memory context of the given size, black transparent. Null on error.
HDC CreateDCFromBitmap(const char* path, int width, int height);

}  // namespace ktv
