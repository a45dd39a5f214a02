// The devices behind drawing contexts: the panel's picture, the TV's plane and pictures in memory, with their
// drivers and colour maps. Only this folder and whoever hands a surface to the board needs it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "device/lock.h"
#include "widget/dc.h"

namespace ktv {

struct GdiObject;    // widget/classic_drawing.h
struct PictureFile;  // widget/kept_pictures.h
struct ScreenDevice;

struct RgbEntry {
  uint8_t r, g, b;
};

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
extern int32_t g_flipSurfaceHandle;  // what the panel shows when it returns from 3-D

// The fill colour, one for each thread: SetBrushColor on any context counts for every later fill of the
// thread.
extern thread_local uint32_t gr_foreground;

// The GDI lock guards pixel memory, the mouse lock the cursor; the GDI lock is taken first.
extern CriticalSection __mg_gdilock;
extern CriticalSection __mg_mouselock;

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

// What draws into a device asks for it so, and gets its pixels.
void TakePixels(ScreenDevice* psd);
inline bool IsPictureFile(const ScreenDevice& psd) { return __atomic_load_n(&psd.file, __ATOMIC_ACQUIRE); }
inline ScreenDevice* ToDrawInto(ScreenDevice* psd) {
  if (psd && IsPictureFile(*psd)) TakePixels(psd);
  return psd;
}

}  // namespace ktv
