// Classic drawing: pens, brushes and the like, as the board's toolkit has them. Nothing on the panel or the
// TV uses it; widget/dc.h and widget/krdc.h are the living way.
#pragma once

#include "widget/dc.h"

namespace ktv {

enum GdiObjectType : int32_t { kGdiPen = 1, kGdiBrush = 2, kGdiBitmap = 7 };

struct GdiObject {
  int32_t type;
  int32_t stock;      // 1: never freed
  int32_t style = 0;  // pens and brushes: 0 solid; null style is 5 for a pen, 1 for a brush
  uint32_t colour = 0;
  int32_t width = 0, height = 0, planes = 0, bpp = 0, linelen = 0,
          size = 0;  // bitmaps; their pixels follow the record
};

GdiObject* GetStockObject(int index);
GdiObject* SelectObject(HDC hdc, GdiObject* object);
int DeleteObject(GdiObject* object);
GdiObject* CreateSolidBrush(uint32_t colour);
GdiObject* CreatePen(int style, int width, uint32_t colour);
GdiObject* CreateCompatibleBitmap(HDC hdc, int w, int h);

HDC GetOSDDC(void* hwnd);
HDC CreateCompatibleDC(HDC hdc);  // the argument itself: do not delete it
int ReleaseDC(void* hwnd, HDC hdc);
int DeleteDC(HDC hdc);
void DeleteMemDC(HDC hdc);  // releases its picture and keeps the record
int SetMemDCColorKey(HDC hdc, int flag, uint32_t key);

uint32_t SetTextColor(HDC hdc, uint32_t colour);
uint32_t SetBkColor(HDC hdc, uint32_t colour);
int SetBkMode(HDC hdc, int mode);
int SetROP2(HDC hdc, int mode);
uint32_t GetPixel(HDC hdc, int x, int y);
uint32_t GetSysColor(int index);
uint32_t SetSysColor(int index, uint32_t colour);

int FillRect(HDC hdc, const KRRect* rect, const GdiObject* brush);
int SetPixel(HDC hdc, int x, int y, uint32_t colour);
int BitBlt(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy, int op);
int GetBitmapFromDC(HDC hdc, int x, int y, int w, int h, KRBitmap* bmp);
int KM_GAL_GetBox(HDC hdc, const KRRect* rect, KRBitmap* bmp);  // rect holds left, top, width, height
int KM_GAL_GetBoxSize(HDC hdc, int w, int h, uint32_t* pitch);
int KM_BytesPerPixel(HDC hdc);
void UnloadBitmap(KRBitmap* bmp);

using LinePlot = void (*)(HDC hdc, int dx, int dy, int x, int y, uint32_t colour);
void LineGenerator(HDC hdc, int x1, int y1, int x2, int y2, LinePlot plot);
int LineClipper(const KRRect* rect, int* x1, int* y1, int* x2, int* y2);
int FloorDiv(int a, int b);
int CeilDiv(int a, int b);
inline int CreateSurfacePen(int pen) { return pen; }  // the first ReFreshSurfacePen makes it

void SetRect(KRRect* rect, int left, int top, int right, int bottom);
void InflateRect(KRRect* rect, int dx, int dy);
void NormalizeRect(KRRect* rect);
int PtInRect(const KRRect* rect, int x, int y);  // right and bottom are outside

// For diagnosis: how many pictures of the panel's size (200 at most) fit beside what the program holds. They
// stay.
int ShowSurfaceMem();
inline void ShowSurfaceMem2() {}  // these three have nothing to show on this board
inline void SaveSurfaceToBitmap() {}
inline void ShowNativeSurfaceMem() {}

}  // namespace ktv
