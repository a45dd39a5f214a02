// Drawing contexts: making and releasing them, their attributes, fills and single pixels.

#include "widget/dc.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "device/log.h"
#include "platform/board.h"
#include "widget/classic_drawing.h"
#include "widget/image.h"
#include "widget/kept_pictures.h"
#include "widget/screen_device.h"

namespace ktv {

namespace {

constexpr int kSolid = 0, kNullBrush = 1, kNullPen = 5;

// GetStockObject takes a position in this array as its index, and kWhiteBrush and kBlackPen are
// positions too, so moving or inserting an entry changes what callers get. The stock flag makes
// DeleteObject pass these over; they are static and must not reach free().
GdiObject stockObjects[] = {
    {.type = kGdiBrush, .stock = 1, .style = kSolid, .colour = 0xFFFFFF},
    {.type = kGdiBrush, .stock = 1, .style = kSolid, .colour = 0xC0C0C0},
    {.type = kGdiBrush, .stock = 1, .style = kSolid, .colour = 0x808080},
    {.type = kGdiBrush, .stock = 1, .style = kSolid, .colour = 0x202020},
    {.type = kGdiBrush, .stock = 1, .style = kSolid, .colour = 0},
    {.type = kGdiBrush, .stock = 1, .style = kNullBrush, .colour = 0},
    {.type = kGdiPen, .stock = 1, .style = kSolid, .colour = 0xFFFFFF},
    {.type = kGdiPen, .stock = 1, .style = kSolid, .colour = 0},
    {.type = kGdiPen, .stock = 1, .style = kNullPen, .colour = 0},
};
constexpr int kWhiteBrush = 0, kBlackPen = 7;

// Stands in for a bitmap until SelectObject puts a real one into a memory context. As a stock
// object it survives ReleaseDC, though many contexts point to it at once.
GdiObject default_bitmap = {
    .type = kGdiBitmap, .stock = 1, .width = 1, .height = 1, .planes = 1, .bpp = 32, .linelen = 1, .size = 1};

uint32_t sysColors[] = {0xC0C0C0, 0x808000, 0x000080, 0x800080, 0x800080, 0x688DA2, 0x808080, 0x804000,
                        0xC0C0C0, 0xFFFFFF, 0,        0,        0,        0xFFFFFF, 0xC0C0C0, 0xC0C0C0,
                        0x808080, 0x000080, 0xFFFFFF, 0xBBCCD5, 0xC0C0C0, 0xA0A0A0, 0x688DA2, 0x808080,
                        0x808080, 0x404040, 0,        0xC0C0C0, 0xDDE6EA};

// The context borrows the device and starts with stock objects, so it can be released without
// anything ever having been selected into it.
HDC NewContext(ScreenDevice* psd, void* hwnd) {
  return new DrawingContext{.psd = psd,
                            .hwnd = hwnd,
                            .flags = 0,
                            .bkmode = 2,
                            .textalign = 0,
                            .bkcolor = 0xFFFFFF,
                            .textcolor = 0,
                            .brush = &stockObjects[kWhiteBrush],
                            .pen = &stockObjects[kBlackPen],
                            .bitmap = &default_bitmap,
                            .ptx = 0,
                            .pty = 0};
}

// Tells contexts that own their device, which FreeMemGC must release, from those that borrow one
// of the shared static devices.
bool HasMemoryDevice(HDC hdc) { return hdc->psd && hdc->psd->flags & kMemoryDevice; }

// Header and pixels share one block: SelectObject finds the pixels at object + 1, and a single
// free() in DeleteObject releases both. The extra bytes are not cleared.
GdiObject* NewObject(const GdiObject& values, int extraBytes = 0) {
  auto* object = static_cast<GdiObject*>(std::malloc(sizeof(GdiObject) + extraBytes));
  if (object) *object = values;
  return object;
}

template <typename T>
T Exchange(T DrawingContext::*field, HDC hdc, T value) {
  T previous = hdc->*field;
  hdc->*field = value;
  return previous;
}

}  // namespace

HDC GetDC(void* hwnd) { return NewContext(&scrdev, hwnd); }

HDC GetWindowDC(void* hwnd) {
  // The window device is a copy of the screen's with another surface behind it. NewMemoryContext
  // takes its allocator, planes and depth from this copy, so it has to be filled before a memory
  // context is made.
  windowdev = scrdev;
  windowdev.surface = &ghWindowSurface;
  g_flipSurfaceHandle = ghWindowSurface;
  return NewContext(&windowdev, hwnd);
}

HDC CreateOsdDC(void* hwnd) { return NewContext(&osd_scrdev, hwnd); }

HDC GetOSDDC(void* hwnd) { return CreateOsdDC(hwnd); }

// Hands back the context it was given, so there is still one context to release, not two.
HDC CreateCompatibleDC(HDC hdc) { return hdc; }

static HDC NewMemoryContext(int w, int h, void* pixels) {
  ScreenDevice* device = windowdev.AllocateMemGC(&windowdev);
  // Rows are packed at four bytes a pixel: 1280 x 720 gives a line of 5120 bytes and a size of
  // 3686400. Null pixels are allowed, as CreatePictureDC passes them.
  device->MapMemGC(device, w, h, windowdev.planes, windowdev.bpp, w * 4, w * 4 * h, pixels);
  return NewContext(device, nullptr);
}

HDC CreateCompatibleDCEx(HDC, int w, int h) {
  // The pixels belong to a board surface, not to the heap. When that surface turns out to have no
  // address it is destroyed here, since no context exists yet that could do so later.
  int32_t surface = KM_CreateSurface(w, h);
  if (!IsValidSurface(surface)) {
    DebugLog("test/km_sys", __LINE__, "surface = NULL\n");
    return nullptr;
  }
  KMSurfaceMemory memory{};
  KM_GetSurfaceMemory(surface, &memory);
  if (!memory.address) {
    DebugLog("test/km_sys", __LINE__, "mem.buffer = NULL");
    KM_DestorySurface(surface);
    return nullptr;
  }
  HDC made = NewMemoryContext(w, h, memory.address);
  // The device keeps a pointer to the handle, not the handle itself, so it needs storage that
  // outlives this call. SurfaceOf reads it from there.
  made->psd->surface = new int32_t(surface);
  return made;
}

HDC CreatePictureDC(const KRImage& image) {
  constexpr int kLongestSide = 8192;  // more is never decoded
  if (image.mWidth > kLongestSide || image.mHeight > kLongestSide) return nullptr;
  // The hold on the picture's file is taken before the context is made, so a failure here leaves
  // nothing to undo.
  PictureFileUse file = KeepPictureFile(image);
  if (!file) return nullptr;
  HDC made = NewMemoryContext(image.mWidth, image.mHeight, nullptr);
  // release() passes the hold from the local guard to the device; otherwise it would end with this
  // function while the context still relies on it. No pixels have been supplied at this point.
  made->psd->file = file.release();
  return made;
}

int ReleaseDC(void*, HDC hdc) {
  // Memory contexts are refused, because deleting only the context would leave its device behind;
  // they go through DeleteCompatibleDC.
  if (!hdc || HasMemoryDevice(hdc)) return 0;
  // Objects still selected are freed along with the context. A caller that wants to keep its own
  // brush or pen must select the previous one back first.
  DeleteObject(hdc->brush);
  DeleteObject(hdc->pen);
  DeleteObject(hdc->bitmap);
  delete hdc;
  return 1;
}

int DeleteCompatibleDC(HDC hdc) {
  if (!hdc || !HasMemoryDevice(hdc)) return 0;
  hdc->psd->FreeMemGC(hdc->psd);
  // ReleaseDC tests the device's flags, and the old device has just been freed. Pointing at the
  // screen's device keeps that test off freed memory and lets the release go through.
  hdc->psd = &scrdev;
  return ReleaseDC(nullptr, hdc);
}

int DeleteDC(HDC hdc) { return DeleteCompatibleDC(hdc); }

void DeleteMemDC(HDC hdc) {
  if (!hdc || !hdc->psd || !HasMemoryDevice(hdc)) return;
  hdc->psd->FreeMemGC(hdc->psd);
  // Only the device goes; the context itself remains for ReleaseDC. Until then it must not be
  // passed to functions that read psd unchecked, such as WidthOf.
  hdc->psd = nullptr;
}

int SetMemDCColorKey(HDC, int, uint32_t) { return 1; }

int WidthOf(HDC hdc) { return hdc ? hdc->psd->xres : 0; }
int HeightOf(HDC hdc) { return hdc ? hdc->psd->yres : 0; }

int32_t SurfaceOf(HDC hdc) {
  const ScreenDevice* device = hdc ? ToDrawInto(hdc->psd) : nullptr;
  // A device without a surface gives 0 like a null context, and IsValidSurface rejects 0.
  return device && device->surface ? *device->surface : 0;
}

uint32_t* PixelsOf(HDC hdc, int x, int y) {
  const ScreenDevice& device = *ToDrawInto(hdc->psd);
  // The pitch counts bytes while x counts pixels, hence the cast between the two steps. With a
  // pitch of 5120, pixel (10, 2) lies 10240 + 40 bytes from the start. Neither the context nor the
  // coordinates are checked.
  return reinterpret_cast<uint32_t*>(device.addr + std::ptrdiff_t{y} * device.pitch) + x;
}

// ---- Graphics objects

GdiObject* GetStockObject(int index) {
  return index >= 0 && index < static_cast<int>(std::size(stockObjects)) ? &stockObjects[index] : nullptr;
}

GdiObject* SelectObject(HDC hdc, GdiObject* object) {
  if (!hdc || !object) return nullptr;
  switch (object->type) {
    case kGdiBrush:
      return Exchange(&DrawingContext::brush, hdc, object);
    case kGdiPen:
      return Exchange(&DrawingContext::pen, hdc, object);
    case kGdiBitmap:
      break;
    default:
      return nullptr;
  }
  // A bitmap needs a memory device, which is remapped onto the pixels behind the header. This
  // happens before the exchange, so a failed mapping leaves the previous bitmap recorded as
  // selected.
  if (!HasMemoryDevice(hdc) || !hdc->psd->MapMemGC(hdc->psd, object->width, object->height, object->planes,
                                                   object->bpp, object->linelen, object->size, object + 1)) {
    return nullptr;
  }
  return Exchange(&DrawingContext::bitmap, hdc, object);
}

int DeleteObject(GdiObject* object) {
  if (!object || object->stock) return 0;
  std::free(object);
  return 1;
}

GdiObject* CreateSolidBrush(uint32_t colour) {
  return NewObject({.type = kGdiBrush, .stock = 0, .style = kSolid, .colour = colour});
}

GdiObject* CreatePen(int style, int, uint32_t colour) {
  return NewObject({.type = kGdiPen, .stock = 0, .style = style, .colour = colour});
}

GdiObject* CreateCompatibleBitmap(HDC hdc, int w, int h) {
  GdiObject bitmap = {.type = kGdiBitmap, .stock = 0, .width = w, .height = h};
  if (!hdc) return nullptr;
  bitmap.planes = hdc->psd->planes;
  bitmap.bpp = hdc->psd->bpp;
  // The device works out the line length and byte count for its own depth; NewObject then adds
  // that many bytes behind the header.
  if (w < 1 || h < 1 || !GdCalcMemGCAlloc(hdc->psd, w, h, 0, 0, &bitmap.size, &bitmap.linelen))
    return nullptr;
  return NewObject(bitmap, bitmap.size);
}

// ---- Attributes

uint32_t SetTextColor(HDC hdc, uint32_t colour) {
  return hdc ? Exchange(&DrawingContext::textcolor, hdc, colour) : 0xFFFFFFFF;
}
uint32_t SetBkColor(HDC hdc, uint32_t colour) {
  return hdc ? Exchange(&DrawingContext::bkcolor, hdc, colour) : 0xFFFFFFFF;
}
int SetBkMode(HDC hdc, int mode) { return hdc ? Exchange(&DrawingContext::bkmode, hdc, mode) : 0; }
int SetROP2(HDC, int) { return 0; }
uint32_t GetPixel(HDC, int, int) { return 0; }

uint32_t GetSysColor(int index) {
  return index >= 0 && index < static_cast<int>(std::size(sysColors)) ? sysColors[index] : 0;
}

uint32_t SetSysColor(int index, uint32_t colour) {
  // An index out of range changes nothing and returns 0, which is also a colour found in the
  // table.
  if (index < 0 || index >= static_cast<int>(std::size(sysColors))) return 0;
  return std::exchange(sysColors[index], colour);
}

// ---- Fills, pixels and blit

uint32_t SetBrushColor(HDC hdc, uint32_t colour) {
  return GdSetForegroundColor(hdc ? hdc->psd : nullptr, colour);
}

int FillBox(HDC hdc, int left, int top, int right, int bottom) {
  // Corners become a position and a size: 10, 20, 110, 70 fills 100 x 50 pixels from (10, 20).
  if (hdc) GdFillRect(hdc->psd, left, top, right - left, bottom - top);
  return 1;
}

int FillRect(HDC hdc, const KRRect* rect, const GdiObject* brush) {
  // The brush's colour stays set for the thread afterwards, so a later FillBox without its own
  // SetBrushColor uses it too.
  SetBrushColor(hdc, brush->colour);
  return FillBox(hdc, rect->left, rect->top, rect->right, rect->bottom);
}

int OsdClearBox(HDC hdc, int left, int top, int right, int bottom) {
  if (!hdc) return 1;
  // An empty or reversed box returns its own extent: left 50 and right 40 give -10. Nothing is
  // drawn then.
  if (right - left <= 0) return right - left;
  if (bottom - top <= 0) return bottom - top;
  // The driver gets corners here, not a width and height, with the right and bottom held to the
  // clip size. Going to it directly with 0 leaves the thread's fill colour as it was.
  hdc->psd->driver.FillArea(hdc->psd, left, top, std::min(right, hdc->psd->clipw),
                            std::min(bottom, hdc->psd->cliph), 0);
  return 1;
}

int SetPixel(HDC hdc, int x, int y, uint32_t colour) {
  if (!hdc || !ToDrawInto(hdc->psd)->addr) return 0;
  // The driver is called only for points inside the clip size. The result is 0 whether or not the
  // pixel was drawn, so callers can't learn it from there.
  if (x < 0 || y < 0 || x >= hdc->psd->clipw || y >= hdc->psd->cliph) return 0;
  hdc->psd->driver.DrawPixel(hdc->psd, x, y, colour);
  return 0;
}

int BitBlt(HDC dst, int x, int y, int w, int h, HDC src, int sx, int sy, int op) {
  // Neither context may be null; both devices are read without a test.
  dst->psd->driver.Blit(dst->psd, x, y, w, h, src->psd, sx, sy, op);
  return 1;
}

}  // namespace ktv
