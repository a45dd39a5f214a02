// Drawing contexts: a picture in memory, the panel's or the TV's, to be filled and copied. Pixels are
// 0xAARRGGBB everywhere; nothing here blends but BitBltDirectEx and the pen. Most windows copy with
// KRBitBltEx (widget/krdc.h).
#pragma once

#include <cstdint>
#include <memory>

#include "device/krrect.h"

namespace ktv {

struct KRImage;         // widget/image.h
struct DrawingContext;  // widget/screen_device.h
using HDC = DrawingContext*;

HDC GetDC(void* hwnd);
HDC GetWindowDC(void* hwnd);  // before the first memory context: those are made like its device
HDC CreateOsdDC(void* hwnd);
HDC CreateCompatibleDCEx(HDC hdc, int w, int h);                   // a memory context of its own, transparent
HDC CreateCompatibleDCExFromImage(HDC hdc, const KRImage* image);  // takes CritSec_DrawString
HDC CreatePictureDC(const KRImage& image);  // of a PNG or JPEG picture; blank when it can't be decoded
int DeleteCompatibleDC(HDC hdc);            // memory contexts only

struct MemoryDCDeleter {
  void operator()(HDC dc) const { DeleteCompatibleDC(dc); }
};
using MemoryDC = std::unique_ptr<DrawingContext, MemoryDCDeleter>;

int WidthOf(HDC hdc);  // 0 for null
int HeightOf(HDC hdc);
inline int WidthOf(const MemoryDC& dc) { return WidthOf(dc.get()); }
inline int HeightOf(const MemoryDC& dc) { return HeightOf(dc.get()); }

// To draw into. Who only reads takes SurfaceToRead (widget/kept_pictures.h).
int32_t SurfaceOf(HDC hdc);  // 0 for null
uint32_t* PixelsOf(HDC hdc, int x = 0, int y = 0);
inline bool IsValidSurface(int32_t handle) { return handle > 0 || handle < -10; }

// ---- Fills. The colour is one for each thread: set on any context, it counts for every later fill.

uint32_t SetBrushColor(HDC hdc, uint32_t colour);
int FillBox(HDC hdc, int left, int top, int right,
            int bottom);  // right and bottom excluded; replaces, never blends
int OsdClearBox(HDC hdc, int left, int top, int right, int bottom);

// ---- Copies between contexts, bitmaps and pictures

// A bitmap that this folder makes is one block from malloc, header and pixels: free() releases both.
struct KRBitmap {
  uint8_t bmType;  // 0 plain, 16: pixels equal to bmColorKey are not drawn
  uint8_t bmBitsPerPixel;
  uint8_t bmBytesPerPixel;
  uint8_t bmAlpha;
  uint32_t bmColorKey;
  uint32_t bmWidth;
  uint32_t bmHeight;
  uint32_t bmPitch;
  uint8_t* bmBits;
  uint32_t bmReserved;
};
constexpr uint8_t kBitmapPlain = 0, kBitmapColorKey = 16;

int BitBltDirect(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy);
// Source 1 over source 2 into the destination; mode and blend values as in KM_SurfaceBlit. A source may be
// null.
int BitBltDirectEx(HDC dst, int x, int y, int w, int h, int mode, HDC src1, int sx1, int sy1, int w1, int h1,
                   HDC src2, int sx2, int sy2, int w2, int h2, int b1, int b2);
int FillBoxWithBitmapPartDirect(HDC hdc, int x, int y, int w, int h, int bw, int bh, const KRBitmap* bmp,
                                int xo, int yo);
void SaveDCToMemAsBmp(HDC hdc, int x, int y, int w, int h, KRImage* image);
void KRChangePngToBmp(KRImage* image);          // takes CritSec_DrawString
int SaveDCToBitmap(HDC hdc, const char* path);  // a BMP file, for diagnosis

// ---- Pen strokes: a small picture stamped along a line

int ReFreshSurfacePen(HDC hdc, int w, int h);  // the pen is the top-left part of this context
HDC MoveToOnly(HDC hdc, int x, int y);
void MoveTo(HDC hdc, int x, int y);  // stamps the pen
void LineTo(HDC hdc, int x, int y);

}  // namespace ktv
