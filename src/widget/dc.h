// Drawing contexts: the screen devices behind them, fills, pixels, copies between contexts, bitmaps and
// pictures, and pen strokes. Pixels are 0xAARRGGBB everywhere; nothing here blends but BitBltDirectEx and the
// pen.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "device/krrect.h"
#include "device/lock.h"

namespace ktv {

struct KRImage;      // widget/image.h
struct PictureFile;  // widget/kept_pictures.h
struct ScreenDevice;

struct RgbEntry {
  uint8_t r, g, b;
};

// ---- Screen devices

enum ScreenDeviceFlags : uint32_t { kScreenDevice = 1, kMemoryDevice = 2, kDeviceReady = 4 };

// The operations that a device takes over from its driver.
struct SubDriver {
  int (*init)(ScreenDevice* psd, const SubDriver* drv);
  void (*DrawPixel)(ScreenDevice* psd, int x, int y, uint32_t colour);
  uint32_t (*ReadPixel)(ScreenDevice* psd, int x, int y);
  void (*DrawHorzLine)(ScreenDevice* psd, int dir, int x1, int x2, int y, uint32_t colour);
  void (*DrawVertLine)(ScreenDevice* psd, int dir, int x, int y1, int y2, uint32_t colour);
  void (*FillArea)(ScreenDevice* psd, int x1, int y1, int x2, int y2, uint32_t colour);
  void (*Blit)(ScreenDevice* dst, int dx, int dy, int w, int h, ScreenDevice* src, int sx, int sy, int op);
};

// One drawable area: its layout, its pixels and the platform's surface that owns them.
struct ScreenDevice {
  int32_t xres = 0, yres = 0;
  int32_t xvirtres = 0, yvirtres = 0;
  int32_t planes = 0;
  int32_t bpp = 0;
  int32_t linelen = 0;
  int32_t size = 0;
  uint32_t ncolors = 0;
  int32_t pixtype = 0;
  uint32_t flags = 0;       // ScreenDeviceFlags
  uint8_t* addr = nullptr;  // row 0, column 0
  int32_t clipw = 0, cliph = 0;
  int32_t pitch = 0;  // bytes from one row to the next
  uint32_t bytespp = 0;

  ScreenDevice* (*Open)(ScreenDevice* psd) = nullptr;
  void (*Close)(ScreenDevice* psd) = nullptr;
  int (*SetPalette)(ScreenDevice* psd, int first, std::span<const RgbEntry> palette) = nullptr;
  SubDriver driver{};
  ScreenDevice* (*AllocateMemGC)(const ScreenDevice* psd) = nullptr;
  int (*MapMemGC)(ScreenDevice* mempsd, int w, int h, int planes, int bpp, int linelen, int size,
                  void* addr) = nullptr;
  void (*FreeMemGC)(ScreenDevice* mempsd) = nullptr;

  int32_t* surface = nullptr;   // where the surface's handle is kept
  PictureFile* file = nullptr;  // what a picture's context shows until somebody draws into it: no pixels yet
};

extern ScreenDevice scrdev;      // the panel's picture, 1280 x 720
extern ScreenDevice windowdev;   // its copy, from which every memory device is made
extern ScreenDevice osd_scrdev;  // the plane over the TV's video

extern int32_t ghWindowSurface;      // the panel's picture
extern int32_t ghVGASecondSurface;   // the cursor's plane over it
extern int32_t ghTVWindowSurface;    // the TV's display plane
extern int32_t g_flipSurfaceHandle;  // what the panel shows when it returns from 3-D

// The fill colour, one for each thread: SetBrushColor on any context counts for every later fill of the
// thread.
extern thread_local uint32_t gr_foreground;

// The GDI lock guards pixel memory, the mouse lock the cursor; the GDI lock is taken first.
extern CriticalSection __mg_gdilock;
extern CriticalSection __mg_mouselock;

inline bool IsValidSurface(int32_t handle) { return handle > 0 || handle < -10; }

int InitNative();  // opens the screen device and the board's display; 0 on failure
void TermNative();
ScreenDevice* fb_open(ScreenDevice* psd);
const SubDriver* select_fb_subdriver();
int set_subdriver(ScreenDevice* psd, const SubDriver* drv, int doinit);
ScreenDevice* gen_allocatememgc(const ScreenDevice* psd);
void initmemgc(ScreenDevice* mempsd, int w, int h, int planes, int bpp, int linelen, int size, void* addr);
int fb_mapmemgc(ScreenDevice* mempsd, int w, int h, int planes, int bpp, int linelen, int size, void* addr);
int fb_osd_mapmemgc(ScreenDevice* mempsd, int w, int h, int planes, int bpp, int linelen, int size,
                    void* addr);
void gen_freememgc(ScreenDevice* mempsd);
void gen_fillrect(ScreenDevice* psd, int x1, int y1, int x2, int y2, uint32_t colour);
void GdFillRect(ScreenDevice* psd, int x, int y, int w, int h);  // clamped to the right and bottom edge
uint32_t GdSetForegroundColor(ScreenDevice* psd, uint32_t colour);
uint32_t GdSetBackgroundColor(ScreenDevice* psd, uint32_t colour);
void GdBlit(ScreenDevice* dst, int dx, int dy, int w, int h, ScreenDevice* src, int sx, int sy, int op);
int GdCalcMemGCAlloc(const ScreenDevice* psd, int w, int h, int planes, int bpp, int* size, int* linelen);
uint32_t KM_MapRGB(const ScreenDevice* psd, int r, int g, int b);  // black is the transparent 0
extern const SubDriver fblinear32;
extern const SubDriver fblinear16;

int GAL_FindColor(std::span<const RgbEntry> palette, int r, int g, int b);  // the nearest entry
int GAL_FindDitheredColor(int bpp, int r, int g, int b);
uint8_t* _mem_set_pixel(uint8_t* p, int n, uint32_t value);  // n bytes; gives the place behind them

// The colour map of a Linux framebuffer that somebody has opened. 1, or 0 when the device refuses.
extern int gPaletteDevice;
extern int fade;  // percent of its brightness that a colour gets
int ioctl_getpalette(int first, std::span<RgbEntry> palette);
int ioctl_setpalette(int first, std::span<const RgbEntry> palette);
int set_directcolor_palette();  // every value stands for itself
int fb_setpalette(ScreenDevice* psd, int first, std::span<const RgbEntry> palette);

// ---- Drawing contexts

enum GdiObjectType : int32_t { kGdiPen = 1, kGdiBrush = 2, kGdiBitmap = 7 };

struct GdiObject {
  int32_t type;
  int32_t stock;      // 1: never freed
  int32_t style = 0;  // pens and brushes: 0 solid; null style is 5 for a pen, 1 for a brush
  uint32_t colour = 0;
  int32_t width = 0, height = 0, planes = 0, bpp = 0, linelen = 0,
          size = 0;  // bitmaps; their pixels follow the record
};

struct DrawingContext {
  ScreenDevice* psd;
  void* hwnd;
  uint32_t flags;
  int32_t bkmode;
  uint32_t textalign;
  uint32_t bkcolor;
  uint32_t textcolor;
  GdiObject* brush;
  GdiObject* pen;
  GdiObject* bitmap;
  int32_t ptx, pty;  // where the pen stands
};
using HDC = DrawingContext*;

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

HDC GetDC(void* hwnd);
HDC GetWindowDC(void* hwnd);  // fills `windowdev`: before the first memory context
HDC CreateOsdDC(void* hwnd);
HDC GetOSDDC(void* hwnd);
HDC CreateCompatibleDC(HDC hdc);                                   // the argument itself: do not delete it
HDC CreateCompatibleDCEx(HDC hdc, int w, int h);                   // a memory context of its own, transparent
HDC CreateCompatibleDCExFromImage(HDC hdc, const KRImage* image);  // takes CritSec_DrawString
HDC CreatePictureDC(const KRImage& image);  // of a PNG or JPEG picture; blank when it can't be decoded
int ReleaseDC(void* hwnd, HDC hdc);
int DeleteCompatibleDC(HDC hdc);  // memory contexts only
int DeleteDC(HDC hdc);
void DeleteMemDC(HDC hdc);  // releases its picture and keeps the record
int SetMemDCColorKey(HDC hdc, int flag, uint32_t key);

struct MemoryDCDeleter {
  void operator()(DrawingContext* dc) const { DeleteCompatibleDC(dc); }
};
using MemoryDC = std::unique_ptr<DrawingContext, MemoryDCDeleter>;

// What draws into a device asks for it so, and gets its pixels. Who only reads takes SurfaceToRead
// (widget/kept_pictures.h).
void TakePixels(ScreenDevice* psd);
inline bool IsPictureFile(const ScreenDevice& psd) { return __atomic_load_n(&psd.file, __ATOMIC_ACQUIRE); }
inline ScreenDevice* ToDrawInto(ScreenDevice* psd) {
  if (psd && IsPictureFile(*psd)) TakePixels(psd);
  return psd;
}
inline int32_t SurfaceOf(HDC hdc) {
  const ScreenDevice* device = hdc ? ToDrawInto(hdc->psd) : nullptr;
  return device && device->surface ? *device->surface : 0;
}
inline uint32_t* PixelsOf(HDC hdc, int x = 0, int y = 0) {
  const ScreenDevice& device = *ToDrawInto(hdc->psd);
  return reinterpret_cast<uint32_t*>(device.addr + std::ptrdiff_t{y} * device.pitch) + x;
}

GdiObject* GetStockObject(int index);
GdiObject* SelectObject(HDC hdc, GdiObject* object);
int DeleteObject(GdiObject* object);
GdiObject* CreateSolidBrush(uint32_t colour);
GdiObject* CreatePen(int style, int width, uint32_t colour);
GdiObject* CreateCompatibleBitmap(HDC hdc, int w, int h);

uint32_t SetTextColor(HDC hdc, uint32_t colour);
uint32_t SetBkColor(HDC hdc, uint32_t colour);
int SetBkMode(HDC hdc, int mode);
int SetROP2(HDC hdc, int mode);
uint32_t GetPixel(HDC hdc, int x, int y);
uint32_t GetSysColor(int index);
uint32_t SetSysColor(int index, uint32_t colour);

uint32_t SetBrushColor(HDC hdc, uint32_t colour);
int FillBox(HDC hdc, int left, int top, int right,
            int bottom);  // right and bottom excluded; replaces, never blends
int FillRect(HDC hdc, const KRRect* rect, const GdiObject* brush);
int OsdClearBox(HDC hdc, int left, int top, int right, int bottom);
int SetPixel(HDC hdc, int x, int y, uint32_t colour);
int BitBlt(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy, int op);

// ---- Copies between contexts, bitmaps and pictures

int BitBltDirect(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy);
// Source 1 over source 2 into the destination; mode and blend values as in KM_SurfaceBlit. A source may be
// null.
int BitBltDirectEx(HDC dst, int x, int y, int w, int h, int mode, HDC src1, int sx1, int sy1, int w1, int h1,
                   HDC src2, int sx2, int sy2, int w2, int h2, int b1, int b2);
int FillBoxWithBitmapPartDirect(HDC hdc, int x, int y, int w, int h, int bw, int bh, const KRBitmap* bmp,
                                int xo, int yo);
void SaveDCToMemAsBmp(HDC hdc, int x, int y, int w, int h, KRImage* image);
void KRChangePngToBmp(KRImage* image);  // takes CritSec_DrawString
int GetBitmapFromDC(HDC hdc, int x, int y, int w, int h, KRBitmap* bmp);
int KM_GAL_GetBox(HDC hdc, const KRRect* rect, KRBitmap* bmp);  // rect holds left, top, width, height
void UnloadBitmap(KRBitmap* bmp);
int SaveDCToBitmap(HDC hdc, const char* path);  // a BMP file, for diagnosis
// For diagnosis: how many pictures of the panel's size (200 at most) fit beside what the program holds. They
// stay.
int ShowSurfaceMem();
inline void ShowSurfaceMem2() {}  // these three have nothing to show on this board
inline void SaveSurfaceToBitmap() {}
inline void ShowNativeSurfaceMem() {}
int KM_BytesPerPixel(HDC hdc);
int KM_GAL_GetBoxSize(HDC hdc, int w, int h, uint32_t* pitch);

// ---- Pen strokes: a small picture stamped along a line

int ReFreshSurfacePen(HDC hdc, int w, int h);         // the pen is the top-left part of this context
inline int CreateSurfacePen(int pen) { return pen; }  // the first ReFreshSurfacePen makes it
HDC MoveToOnly(HDC hdc, int x, int y);
void MoveTo(HDC hdc, int x, int y);  // stamps the pen
void LineTo(HDC hdc, int x, int y);

using LinePlot = void (*)(HDC hdc, int dx, int dy, int x, int y, uint32_t colour);
void LineGenerator(HDC hdc, int x1, int y1, int x2, int y2, LinePlot plot);
int LineClipper(const KRRect* rect, int* x1, int* y1, int* x2, int* y2);
int FloorDiv(int a, int b);
int CeilDiv(int a, int b);

void SetRect(KRRect* rect, int left, int top, int right, int bottom);
void InflateRect(KRRect* rect, int dx, int dy);
void NormalizeRect(KRRect* rect);
int PtInRect(const KRRect* rect, int x, int y);  // right and bottom are outside

}  // namespace ktv
