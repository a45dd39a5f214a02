// The screen devices: opening the panel's picture and the TV's plane, and the 32-bit driver that draws into
// them.

#include "widget/screen_device.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstring>

#include "device/box.h"
#include "device/log.h"
#include "platform/board.h"
#include "widget/classic_drawing.h"
#include "widget/dc.h"
#include "widget/decoder_windows.h"
#include "widget/kept_pictures.h"
#include "widget/pen.h"

namespace ktv {

namespace {

constexpr int kPixelBytes = 4;
constexpr int kTrueColour32 = 3;
constexpr int kCopy = 0;

// Unlike gr_foreground this is one value for the whole process, so a thread that sets it changes
// op 16 of Combine for the others too.
uint32_t gr_background = 0;

int BytesPerPixelOf(int bpp) { return ((bpp + 3) & ~3) / 8; }

template <typename Pixel>
Pixel* PixelAt(ScreenDevice* psd, int x, int y) {
  // ToDrawInto comes first because a device that still stands for a picture file has no pixels
  // until TakePixels has run. Neither x nor y is checked, so callers keep them inside the device.
  return reinterpret_cast<Pixel*>(ToDrawInto(psd)->addr + std::ptrdiff_t{y} * psd->pitch) + x;
}

void SetGeometry(ScreenDevice* psd, int w, int h, int bpp) {
  psd->xres = psd->xvirtres = psd->clipw = w;
  psd->yres = psd->yvirtres = psd->cliph = h;
  psd->bpp = bpp;
  psd->bytespp = BytesPerPixelOf(bpp);
  psd->pitch = w * static_cast<int>(psd->bytespp);
}

// A size of 0 makes linear32_init work it out from yres and linelen, which here counts bytes: 720
// * 5120 = 3686400 for the panel.
void SetScreenGeometry(ScreenDevice* psd, int w, int h) {
  SetGeometry(psd, w, h, 32);
  psd->planes = 1;
  psd->linelen = psd->pitch;
  psd->size = 0;
  psd->ncolors = 0xFFFFFFFF;
  psd->pixtype = kTrueColour32;
  psd->flags = kScreenDevice | kDeviceReady;
}

// Combines destination d and source s bit by bit, alpha included. With d = 1100 and s = 1010 in
// binary, op 12 gives 0100. Codes without a case, such as 15 or 18, leave the destination as it
// was.
uint32_t Combine(int op, uint32_t d, uint32_t s) {
  switch (op) {
    case 0:
    case 17:
    case 19:
    case 23:
      return s;
    case 1:
      return d ^ s;
    case 2:
      return d | s;
    case 3:
      return d & s;
    case 4:
    case 21:
    case 22:
    case 25:
      return 0;
    case 5:
      return 0xFFFFFFFF;
    case 6:
      return ~(d ^ s);
    case 7:
      return ~(d | s);
    case 8:
      return ~(d & s);
    case 9:
      return ~d;
    case 10:
      return ~s;
    case 11:
      return d | ~s;
    case 12:
      return d & ~s;
    case 13:
      return ~d | s;
    case 14:
      return ~d & s;
    case 16:
      return d ^ s ^ gr_background;
    default:
      return d;
  }
}

int linear32_init(ScreenDevice* psd, const SubDriver*) {
  if (psd->size == 0) psd->size = psd->yres * psd->linelen;
  return 1;
}

int linear16_init(ScreenDevice* psd, const SubDriver* drv) {
  // The size must be worked out before linelen is halved, since it is the product of the rows and
  // the bytes in a row.
  linear32_init(psd, drv);
  psd->linelen /= 2;  // pixels
  return 1;
}

template <typename Pixel>
void DrawPixel(ScreenDevice* psd, int x, int y, uint32_t colour) {
  *PixelAt<Pixel>(psd, x, y) = static_cast<Pixel>(colour);
}

template <typename Pixel>
uint32_t ReadPixel(ScreenDevice* psd, int x, int y) {
  return *PixelAt<Pixel>(psd, x, y);
}

template <typename Pixel>
void Blit(ScreenDevice* dst, int dx, int dy, int w, int h, ScreenDevice* src, int sx, int sy, int op) {
  // Moving down from sy = 0 to dy = 10 with h = 30 begins at row 29, so rows 10 to 29 are read
  // before they are overwritten.
  const bool upward = sy < dy;  // rows of one device may overlap
  for (int i = 0; i < h; ++i) {
    const int row = upward ? h - 1 - i : i;
    Pixel* d = PixelAt<Pixel>(dst, dx, dy + row);
    const Pixel* s = PixelAt<Pixel>(src, sx, sy + row);
    if (op == kCopy) {
      // memmove allows an overlap within the row. A negative width has to become 0 first, as it
      // would turn into a huge size_t.
      std::memmove(d, s, sizeof(Pixel) * std::max(w, 0));
    } else {
      for (int x = 0; x < w; ++x) d[x] = static_cast<Pixel>(Combine(op, d[x], s[x]));
    }
  }
}

void linear16_drawhorzline(ScreenDevice* psd, int, int x1, int x2, int y, uint32_t colour) {
  for (int x = std::min(x1, x2); x <= std::max(x1, x2); ++x) DrawPixel<uint16_t>(psd, x, y, colour);
}

void linear16_drawvertline(ScreenDevice* psd, int, int x, int y1, int y2, uint32_t colour) {
  for (int y = std::min(y1, y2); y <= std::max(y1, y2); ++y) DrawPixel<uint16_t>(psd, x, y, colour);
}

// The surface's pixels, all transparent when `clear` is set; null when the board gives none.
uint8_t* PixelsOfFramebuffer(int32_t surface, bool clear) {
  KMSurfaceMemory memory{};
  KM_GetSurfaceMemory(surface, &memory);
  auto* pixels = static_cast<uint8_t*>(memory.address);
  if (!pixels || reinterpret_cast<intptr_t>(pixels) == -1) return nullptr;
  // The length is fixed at 3686400 bytes, so `clear` suits surfaces of at least 1280 x 720 pixels.
  // fb_open leaves it unset for the TV's plane, which may be 720 x 480.
  if (clear) std::memset(pixels, 0, std::size_t{1280} * 720 * kPixelBytes);
  return pixels;
}

}  // namespace

ScreenDevice scrdev = {.Open = fb_open,
                       .Close = [](ScreenDevice*) {},
                       .SetPalette = fb_setpalette,
                       .AllocateMemGC = gen_allocatememgc,
                       .MapMemGC = fb_mapmemgc,
                       .FreeMemGC = gen_freememgc};
ScreenDevice windowdev;
ScreenDevice osd_scrdev = {.SetPalette = fb_setpalette,
                           .AllocateMemGC = gen_allocatememgc,
                           .MapMemGC = fb_osd_mapmemgc,
                           .FreeMemGC = gen_freememgc};

int32_t ghWindowSurface = 0;
int32_t ghVGASecondSurface = 0;
int32_t ghTVWindowSurface = 0;
int32_t g_flipSurfaceHandle = 0;
thread_local uint32_t gr_foreground = 0;
pthread_mutex_t __mg_gdilock = PTHREAD_MUTEX_INITIALIZER;
pthread_mutex_t __mg_mouselock = PTHREAD_MUTEX_INITIALIZER;

int InitNative() { return scrdev.Open(&scrdev) != nullptr; }

void TermNative() { scrdev.Close(&scrdev); }

extern const SubDriver fblinear32 = {linear32_init,         DrawPixel<uint32_t>,   ReadPixel<uint32_t>,
                                     linear32_drawhorzline, linear32_drawvertline, gen_fillrect,
                                     Blit<uint32_t>};
// For devices of 16-bit pixels, of which this box has none.
extern const SubDriver fblinear16 = {linear16_init,         DrawPixel<uint16_t>,   ReadPixel<uint16_t>,
                                     linear16_drawhorzline, linear16_drawvertline, gen_fillrect,
                                     Blit<uint16_t>};

const SubDriver* select_fb_subdriver() { return &fblinear32; }

int set_subdriver(ScreenDevice* psd, const SubDriver* drv, int doinit) {
  psd->driver = *drv;
  return !doinit || drv->init(psd, drv) != 0;
}

// Brings up the board first, then the panel's picture, the cursor's plane and the TV's plane. A
// null result can come from half way through, and nothing done until then is undone here.
ScreenDevice* fb_open(ScreenDevice* psd) {
  KM_RegsiterDEBUGCallbackFunction(KRDebugFunction);
  KM_KTV_sys_init();
  DebugLog("test/km_sys", __LINE__, "gHDMIOutPutMode == %d\n", gHDMIOutPutMode.load());
  KM_SetHDMIOutPutMode(gHDMIOutPutMode);
  if (gHDMI == 1080) gHDMI = 720;  // the planes never have 1080 lines
  KM_MpegDecoderNtscPalSwitch(0);
  KM_InitWindowShow();
  SP_VideoWindow_Drop(1);

  SetScreenGeometry(psd, 1280, 720);
  if (!set_subdriver(psd, select_fb_subdriver(), 1)) {
    DebugLog("test/km_sys", __LINE__, "Driver initialize failed type visual  bpp \n");
    return nullptr;
  }
  ghWindowSurface = KM_GetGraphicsFramebufferSurface(0, 0);
  DebugLog("test/km_sys", __LINE__, "GHWINDOWSURFACE:%d", ghWindowSurface);
  KM_SetGraphicsFramebuffer(0, 0, ghWindowSurface);
  psd->addr = PixelsOfFramebuffer(ghWindowSurface, true);
  psd->surface = &ghWindowSurface;
  if (!psd->addr) return nullptr;

  ghVGASecondSurface = KM_GetGraphicsFramebufferSurface(0, 1);
  std::printf("ghVGASecondSurface ======= %d\n", ghVGASecondSurface);
  KM_SetGraphicsFramebuffer(0, 1, ghWindowSurface);  // the board lays the cursor's plane over it by itself
  PixelsOfFramebuffer(ghVGASecondSurface, true);

  ghTVWindowSurface = KM_GetGraphicsFramebufferSurface(1, 0);
  DebugLog("test/km_sys", __LINE__, "GHTVWINDOWSURFACE:%d", ghTVWindowSurface);
  KM_SetGraphicsFramebuffer(1, 0, ghTVWindowSurface);
  // 1080 has already been lowered to 720 above, so anything but 0 gives the plane 1280 x 720.
  if (gHDMI == 0) {
    SetScreenGeometry(&osd_scrdev, 720, 480);
  } else {
    SetScreenGeometry(&osd_scrdev, 1280, 720);
  }
  if (!set_subdriver(&osd_scrdev, &fblinear32, 1)) {
    DebugLog("test/km_sys", __LINE__, "Driver initialize failed type visual  bpp \n");
    return nullptr;
  }
  osd_scrdev.addr = PixelsOfFramebuffer(ghTVWindowSurface, false);
  osd_scrdev.surface = &ghTVWindowSurface;
  return psd;
}

// ---- Memory devices

ScreenDevice* gen_allocatememgc(const ScreenDevice* psd) {
  // The copy takes over layout, driver and functions. Its flags turn from 5 into 6 when the source
  // is a ready screen device: (5 | 2) & ~1.
  auto* device = new ScreenDevice(*psd);
  device->flags = (device->flags | kMemoryDevice) & ~kScreenDevice;
  // With pixels, surface and file reset, the copy can be freed without touching those of the
  // source.
  device->addr = nullptr;
  device->surface = nullptr;
  device->file = nullptr;
  return device;
}

void initmemgc(ScreenDevice* mempsd, int w, int h, int planes, int bpp, int linelen, int size, void* addr) {
  // pitch comes from the width and the depth, not from the linelen passed in, so rows at addr have
  // to be packed.
  SetGeometry(mempsd, w, h, bpp);
  mempsd->planes = planes;
  mempsd->linelen = linelen;
  mempsd->size = size;
  mempsd->addr = static_cast<uint8_t*>(addr);
}

int fb_mapmemgc(ScreenDevice* mempsd, int w, int h, int planes, int bpp, int linelen, int size, void* addr) {
  initmemgc(mempsd, w, h, planes, bpp, linelen, size, addr);
  return set_subdriver(mempsd, select_fb_subdriver(), 1);
}

int fb_osd_mapmemgc(ScreenDevice* mempsd, int w, int h, int planes, int bpp, int linelen, int size,
                    void* addr) {
  initmemgc(mempsd, w, h, planes, bpp, linelen, size, addr);
  return set_subdriver(mempsd, &fblinear32, 1);
}

void gen_freememgc(ScreenDevice* mempsd) {
  // Null and the static screen devices are left alone, since gen_allocatememgc is what sets
  // kMemoryDevice.
  if (!mempsd || !(mempsd->flags & kMemoryDevice)) return;
  if (mempsd->surface) {
    KM_DestorySurface(*mempsd->surface);
    // The handle's storage has to come from new. The pixels at addr aren't freed here.
    delete mempsd->surface;
  }
  PictureFileUse(mempsd->file);
  delete mempsd;
}

// ---- Fills and colours

void gen_fillrect(ScreenDevice* psd, int x1, int y1, int x2, int y2, uint32_t colour) {
  // x2 and y2 lie just outside the area: 10, 20, 30, 50 becomes a box at 10, 20 of 20 x 30.
  // ToDrawInto runs before the surface is tested, because a picture's context may get its surface
  // there.
  if (x2 <= x1 || y2 <= y1 || !ToDrawInto(psd)->surface) return;
  KMRect area{x1, y1, x2 - x1, y2 - y1};
  KM_SurfaceFill(*psd->surface, &area, colour);
}

void GdFillRect(ScreenDevice* psd, int x, int y, int w, int h) {
  if (w <= 0 || h <= 0) return;
  // With clipw 1280, x = 1200 and w = 200 the right edge becomes 1280. A start beyond the edge
  // gives x2 <= x1, which gen_fillrect ignores. The colour is the calling thread's.
  psd->driver.FillArea(psd, x, y, std::min(x + w, psd->clipw), std::min(y + h, psd->cliph), gr_foreground);
}

uint32_t GdSetForegroundColor(ScreenDevice*, uint32_t colour) { return gr_foreground = colour; }
uint32_t GdSetBackgroundColor(ScreenDevice*, uint32_t colour) { return gr_background = colour; }

void GdBlit(ScreenDevice* dst, int dx, int dy, int w, int h, ScreenDevice* src, int sx, int sy, int op) {
  // Nothing is converted: devices that differ in planes or depth are left undrawn. The
  // destination's driver then handles both sides, and nothing here clips the area.
  if (dst->planes != src->planes || dst->bpp != src->bpp) return;
  dst->driver.Blit(dst, dx, dy, w, h, src, sx, sy, op);
}

int GdCalcMemGCAlloc(const ScreenDevice* psd, int w, int h, int planes, int bpp, int* size, int* linelen) {
  if (planes == 0) planes = psd->planes;
  if (bpp == 0) bpp = psd->bpp;
  auto store = [&](int line, int lineBytes) {
    *linelen = line;
    *size = h * lineBytes;
    return 1;
  };
  auto packed = [&](int bits) {
    int bytes = ((w * bits + 7) / 8 + 3) & ~3;
    return store(bytes, bytes);
  };
  if (planes == 4) return packed(4);
  if (planes != 1) {
    *size = *linelen = 0;
    return 0;
  }
  switch (bpp) {
    case 1:
    case 2:
    case 4:
    case 8:
      return packed(bpp);
    case 16:
    case 24:
    case 32:
      // From 16 bits on, linelen counts pixels instead of bytes: 100 pixels of 32 bits give 100,
      // while the size uses 400 for a row.
      return store(w, w * bpp / 8);
    default:
      // size and linelen keep what they held, so they mean something only after a result of 1.
      return 0;
  }
}

uint32_t KM_MapRGB(const ScreenDevice*, int r, int g, int b) {
  // Black is tested before the mask. Otherwise 255, 128, 0 gives the opaque 0xFFFF8000.
  if (r == 0 && g == 0 && b == 0) return 0;
  return 0xFF000000 | uint32_t(r & 0xFF) << 16 | uint32_t(g & 0xFF) << 8 | uint32_t(b & 0xFF);
}

int GAL_FindColor(std::span<const RgbEntry> palette, int r, int g, int b) {
  int best = 0, least = INT_MAX;
  for (std::size_t i = 0; i < palette.size() && least > 0; ++i) {
    const int dr = palette[i].r - r, dg = palette[i].g - g, db = palette[i].b - b;
    const int distance = dr * dr + dg * dg + db * db;
    // With a strict comparison the first of equally near entries wins. An exact match ends the
    // search, and an empty palette gives 0.
    if (distance < least) least = distance, best = static_cast<int>(i);
  }
  return best;
}

int GAL_FindDitheredColor(int bpp, int r, int g, int b) {
  // Packs 2 bits of red, 3 of green and 3 of blue: 200, 100, 50 gives 192 | 24 | 1 = 217.
  return bpp == 8 ? (r & 0xC0) | (g >> 5) << 3 | b >> 5 : 0;
}

uint8_t* _mem_set_pixel(uint8_t* p, int n, uint32_t value) {
  if (n < 1 || n > 4) return p;
  std::memcpy(p, &value, n);
  return p + n;
}

int KM_BytesPerPixel(HDC hdc) { return static_cast<int>((hdc ? hdc->psd : &scrdev)->bytespp); }

int KM_GAL_GetBoxSize(HDC hdc, int w, int h, uint32_t* pitch) {
  const ScreenDevice* psd = hdc ? hdc->psd : &scrdev;
  int line = w * static_cast<int>(psd->bytespp);
  if (psd->bpp == 1) line = (line + 7) >> 3;
  if (psd->bpp == 4) line = (line + 1) >> 1;
  line = (line + 3) & ~3;
  if (pitch) *pitch = static_cast<uint32_t>(line);
  return h * line;
}

}  // namespace ktv
