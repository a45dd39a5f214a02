/*
 * Wraps drawing contexts in KRHDC records that carry colours, pen and position, and copies pixels
 * between contexts. The blits take one of two global locks, one for the OSD variants and one for
 * the others, before they call BitBltDirect or BitBltDirectEx. Pictures with ready pixels are
 * drawn from their bitmap; KRFillBoxWithPng can also decode a picture's file, through
 * kept_pictures. BMP files are unpacked pixel by pixel into a new context. KRHDC_SetHwnd has to
 * come before KRHDC_Create, or the record has no hdc; KRHDC_Destroy frees the record and, if the
 * record owns it, the hdc.
 */
#include "widget/krdc.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>

#include "device/log.h"
#include "platform/board.h"
#include "widget/classic_drawing.h"
#include "widget/kept_pictures.h"
#include "widget/screen_device.h"
#include "widget/screens.h"

namespace ktv {

constexpr char kSource[] = "widget/krdc";

// ---- Contexts

static void* ggHwnd = nullptr;

// calloc sets the fields that aren't named here to 0, so ownsDC is 0 and hdc null until the caller
// fills them. The memory goes back by std::free in KRHDC_Destroy, which runs no destructor.
static KRHDC* NewContext() {
  auto* context = static_cast<KRHDC*>(std::calloc(1, sizeof(KRHDC)));
  if (!context) return nullptr;
  context->pixelFormat = 2;
  context->bitsPerPixel = 32;
  context->drawFunction = 3;
  return context;
}

// Every context that isn't just a wrapper starts with these.
static void SetDefaults(KRHDC* context, uint32_t foreground) {
  context->foreground = foreground;
  context->background = 0;
  context->lineWidth = 1;
  context->drawFunction = 3;
}

// Borrows hdc: ownsDC stays 0, so KRHDC_Destroy frees the record and leaves hdc to its owner.
KRHDC* KRHDC_CompatibleCreate(HDC hdc) {
  KRHDC* context = NewContext();
  if (context) context->hdc = hdc;
  return context;
}

KRHDC* KRHDC_OSD_MemCreate(HDC base, const KRRect* rectangle) {
  KRHDC* context = NewContext();
  if (context) KRHDC_OSD_InitMem(base, context, rectangle);
  return context;
}

// right and bottom are exclusive here: {10, 20, 110, 70} makes a context of 100 by 50. owner keeps
// the address of rectangle, not a copy.
int KRHDC_OSD_InitMem(HDC base, KRHDC* context, const KRRect* rectangle) {
  context->ownsDC = 1;
  context->penDirty = 0;
  context->owner = const_cast<KRRect*>(rectangle);
  context->hdc =
      CreateCompatibleDCEx(base, rectangle->right - rectangle->left, rectangle->bottom - rectangle->top);
  if (!context->hdc) return 0;
  SetDefaults(context, 0xffffff);
  return 1;
}

KRHDC* KRHDC_MemCreate(void* owner) {
  KRHDC* context = NewContext();
  if (context) KRHDC_InitMem(context, owner);
  return context;
}

int KRHDC_InitMem(KRHDC* context, void* owner) {
  context->ownsDC = 1;
  context->penDirty = 0;
  context->owner = owner;
  context->hdc = CreateCompatibleDC(ghDC);
  if (!context->hdc) return 0;
  SetDefaults(context, 0xffffffff);
  return 1;
}

KRHDC* KRHDC_Create(void* ignored) {
  KRHDC* context = NewContext();
  if (!context) return nullptr;
  KRHDC_Init(context, ignored);
  KRHDC_SetPos(context, 0, 0);
  return context;
}

// The hdc comes from GetDC and isn't marked as owned, so KRHDC_Destroy doesn't delete it. The
// result is 1 even without a window; hdc is null then. bitsPerPixel goes from NewContext's 32 to
// 16, while pixelFormat stays.
int KRHDC_Init(KRHDC* context, void*) {
  KRDebugFunction(kSource, __LINE__, ggHwnd ? "ggHwnd != NULL" : "ggHwnd == NULL");
  context->hdc = ggHwnd ? GetDC(ggHwnd) : nullptr;
  context->ownsDC = 0;
  context->bitsPerPixel = 16;
  SetDefaults(context, 0xffffff);
  return 1;
}

void* KRHDC_SetHwnd(void* window) { return ggHwnd = window; }

int KRHDC_SetPos(KRHDC* context, int x, int y) {
  if (!context) return 0;
  context->posX = x;
  context->posY = y;
  return 1;
}

int KRHDC_Destroy(KRHDC* context) {
  if (!context) return 1;
  DebugLog(kSource, __LINE__, "dc =%ld", reinterpret_cast<long>(context->hdc));
  if (context->ownsDC) DeleteCompatibleDC(context->hdc);
  std::free(context);
  return 1;
}

int KRHDC_setForeground(KRHDC* context, uint32_t colour) {
  if (!context) return 0;
  context->foreground = colour;
  context->foregroundPixel = KRHDC_RGB2Pixel(context, colour);
  return 1;
}

int KRHDC_setBackground(KRHDC* context, uint32_t colour) {
  if (!context) return 0;
  context->background = colour;
  context->backgroundPixel = KRHDC_RGB2Pixel(context, colour);
  return 1;
}

int KRHDC_setLineWidth(KRHDC* context, int width) {
  if (!context) return 0;
  context->lineWidth = width;
  context->penDirty = 1;
  return 1;
}

int KRHDC_setLineStyle(KRHDC* context, int style) {
  if (!context) return 0;
  context->lineStyle = style;
  context->penDirty = 1;
  return 1;
}

// Format 0 packs 5-6-5 bits, 1 and 3 pack 5-5-5, and the rest, with the 2 that NewContext sets,
// pass the colour unchanged. 0xff8040 becomes 0xfc08 in format 0 and 0x7e08 in format 1: the low
// bits of each part are cut off, not rounded.
uint32_t KRHDC_ConvertColor(const KRHDC* context, uint32_t colour) {
  if (!context) return 0;
  if (context->pixelFormat == 0)
    return (colour & 0xf80000) >> 8 | (colour & 0xfc00) >> 5 | (colour & 0xf8) >> 3;
  if (context->pixelFormat != 1 && context->pixelFormat != 3) return colour;
  if (colour & 0xff000000) return 0x8fff;
  return (colour & 0xf80000) >> 9 | (colour & 0xf800) >> 6 | (colour & 0xf8) >> 3;
}

// The text colour becomes the foreground, so points drawn after this have it too. The font is
// copied into the record.
int KRHDC_setTextFont(KRHDC* context, const KRTextFont* font) {
  if (!context || !font) return 0;
  KRHDC_setForeground(context, font->textColour);
  context->textFont = *font;
  return 1;
}

int KRHDC_getTextExtentExPoint(KRHDC*, void*, void*, void*) { return 1; }
int KRHDC_getTextExtentPoint(KRHDC*, void*, void*, void*) { return 1; }

// ---- Points and boxes

int KRHDC_drawPoint(KRHDC* context, int x, int y) {
  if (!context) {
    KRDebugFunction(kSource, __LINE__, "pThis == NULL");
    return 0;
  }
  SetPixel(context->hdc, x, y, context->foreground);
  return 1;
}

int KRHDC_drawPointWithColor(KRHDC* context, int x, int y, uint32_t colour) {
  if (!context) return 0;
  SetPixel(context->hdc, x, y, KRHDC_RGB2Pixel(context, colour));
  return 1;
}

int KRHDC_drawPoints(KRHDC* context, const KRPoint* points, int count) {
  if (!context) return 0;
  for (int i = 0; i < count; ++i) KRHDC_drawPoint(context, points[i].x, points[i].y);
  return 1;
}

int KRHDC_drawPointsRel(KRHDC* context, const KRPoint* steps, int count) {
  if (!context) return 0;
  int x = 0, y = 0;
  for (int i = 0; i < count; ++i) KRHDC_drawPoint(context, x += steps[i].x, y += steps[i].y);
  return 1;
}

int KRHDC_drawLine(KRHDC*, int, int, int, int) { return 1; }

int KRHDC_drawLines(KRHDC* context, const KRPoint* points, int count) {
  if (!context) return 0;
  if (context->penDirty) KRHDC_updatePen(context);
  for (int i = 1; i < count; ++i)
    KRHDC_drawLine(context, points[i - 1].x, points[i - 1].y, points[i].x, points[i].y);
  return 1;
}

int KRHDC_drawRectangle(KRHDC* context, int, int, int, int) { return context != nullptr; }
int KRHDC_drawRectangle1(KRHDC* context, const KRRect*) { return context != nullptr; }
int KRHDC_drawRaiseRectangle(KRHDC* context, const KRRect*) { return context != nullptr; }
int KRHDC_drawSunkRectangle(KRHDC* context, const KRRect*) { return context != nullptr; }
int KRHDC_drawRectangles(KRHDC* context, const KRRect*, int) { return context != nullptr; }

int KRHDC_fillRectangle(KRHDC* context, int x, int y, int width, int height) {
  if (!context) return 0;
  FillBox(context->hdc, x, y, x + width, y + height);
  return 1;
}

// right and bottom belong to the box here: {0, 0, 9, 9} passes on a width and height of 10.
// KRHDC_fillRectangles takes them as exclusive and passes on 9. rectangle must not be null.
int KRHDC_fillRectangle1(KRHDC* context, const KRRect* rectangle) {
  return KRHDC_fillRectangle(context, rectangle->left, rectangle->top, rectangle->right - rectangle->left + 1,
                             rectangle->bottom - rectangle->top + 1);
}

int KRHDC_fillRectangles(KRHDC* context, const KRRect* rectangles, int count) {
  if (!context) return 0;
  for (const KRRect* box = rectangles; box < rectangles + count; ++box)
    KRHDC_fillRectangle(context, box->left, box->top, box->right - box->left, box->bottom - box->top);
  return 1;
}

int KRHDC_fillArc(KRHDC* context, int, int, int, int) { return context != nullptr; }
int KRHDC_fillArcs(KRHDC* context, const KRRect*, int) { return context != nullptr; }
int KRHDC_fillPolygon(KRHDC*, const KRPoint*, int) { return 1; }
int KRHDC_setClipRegion(KRHDC* context, const void*) { return context != nullptr; }
int KRHDC_setClipRectangle(KRHDC* context, const KRRect*) { return context != nullptr; }
int KRHDC_setClipRectangle1(KRHDC* context, const KRRect*) { return context != nullptr; }
int KRHDC_updatePen(KRHDC*) { return 1; }
int KRHDC_updateBrush(KRHDC*) { return 1; }
int KRHDC_setFunction(KRHDC*, int) { return 1; }
int KRHDC_InvertArea(KRHDC*, const KRRect*) { return 1; }

// ---- Blits

static int Copy(CriticalSection& lock, HDC to, int x, int y, int width, int height, HDC from, int fromX,
                int fromY) {
  LockGuard held(lock);
  if (to && from) BitBltDirect(to, x, y, width, height, from, fromX, fromY);
  return 1;
}

int KRBitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int) {
  return Copy(CritSec_DrawString, to, x, y, width, height, from, fromX, fromY);
}
int KROsdBitBlt(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int) {
  return Copy(CritSec_OsdDrawString, to, x, y, width, height, from, fromX, fromY);
}
int KRSetDCAlpha(HDC to, int x, int y, int width, int height, HDC from, int fromX, int fromY, int) {
  return Copy(CritSec_DrawString, to, x, y, width, height, from, fromX, fromY);
}

namespace {

struct Area {
  HDC hdc;
  int x, y, width, height;

  // The origin may lie outside: the board clips there.
  bool Fits() const {
    // The sums are made in 64 bits: x and width of 2,000,000,000 add up to 4,000,000,000 and are
    // refused, where int would overflow. With x -10 and width 100 the end is 90, which fits a
    // device 1280 wide.
    return width > 0 && height > 0 && hdc && hdc->psd && int64_t{x} + width <= hdc->psd->xvirtres &&
           int64_t{y} + height <= hdc->psd->yvirtres;
  }
};

int Compose(CriticalSection& lock, const Area& to, int mode, const Area& first, const Area& second,
            int blend1, int blend2) {
  LockGuard held(lock);
  // One area that doesn't fit stops the whole operation, still with 1 as the result. second is
  // checked whatever the mode, so a caller with a single source must pass a fitting area there
  // too.
  if (to.Fits() && first.Fits() && second.Fits())
    BitBltDirectEx(to.hdc, to.x, to.y, to.width, to.height, mode, first.hdc, first.x, first.y, first.width,
                   first.height, second.hdc, second.x, second.y, second.width, second.height, blend1, blend2);
  return 1;
}

}  // namespace

int KRBitBltEx(HDC to, int x, int y, int width, int height, int mode, HDC first, int x1, int y1, int width1,
               int height1, HDC second, int x2, int y2, int width2, int height2, int blend1, int blend2) {
  return Compose(CritSec_DrawString, {to, x, y, width, height}, mode, {first, x1, y1, width1, height1},
                 {second, x2, y2, width2, height2}, blend1, blend2);
}

int KROsdBitBltEx(HDC to, int x, int y, int width, int height, int mode, HDC first, int x1, int y1,
                  int width1, int height1, HDC second, int x2, int y2, int width2, int height2, int blend1,
                  int blend2) {
  return Compose(CritSec_OsdDrawString, {to, x, y, width, height}, mode, {first, x1, y1, width1, height1},
                 {second, x2, y2, width2, height2}, blend1, blend2);
}

int KRHDC_drawArea(KRHDC* to, int x, int y, int width, int height, KRHDC* from, int fromX, int fromY) {
  return to && from ? KRBitBlt(to->hdc, x, y, width, height, from->hdc, fromX, fromY) : 0;
}

// ---- Picture boxes

int KRFillBoxWithBitmap(HDC hdc, int x, int y, int width, int height, const KRBitmap* bitmap) {
  return bitmap ? KRFillBoxWithBitmapPart(hdc, x, y, width, height, bitmap->bmWidth, bitmap->bmHeight, bitmap,
                                          0, 0)
                : 1;
}

// Locks, then leaves the work to KRFillBoxWithBitmapPart16, which takes no lock. KRFillBoxWithPng
// already holds CritSec_DrawString and calls the inner one, so the lock isn't asked for twice.
int KRFillBoxWithBitmapPart(HDC hdc, int x, int y, int width, int height, int bitmapWidth, int bitmapHeight,
                            const KRBitmap* bitmap, int fromX, int fromY) {
  LockGuard held(CritSec_DrawString);
  return KRFillBoxWithBitmapPart16(hdc, x, y, width, height, bitmapWidth, bitmapHeight, bitmap, fromX, fromY);
}

int KRFillBoxWithBitmapPart16(HDC hdc, int x, int y, int width, int height, int bitmapWidth, int bitmapHeight,
                              const KRBitmap* bitmap, int fromX, int fromY) {
  if (hdc && bitmap)
    FillBoxWithBitmapPartDirect(hdc, x, y, width, height, bitmapWidth, bitmapHeight, bitmap, fromX, fromY);
  return 1;
}

int KRHDC_draw8BitImage(HDC hdc, int x, int y, int width, int height, int, int, const KRBitmap* bitmap,
                        int fromX, int fromY) {
  return KRFillBoxWithBitmapPart16(hdc, x, y, width, height, 0, 0, bitmap, fromX, fromY);
}

// Ready pixels go the way of bitmaps; without them the picture's file is decoded. 0 means that no
// surface could be had; missing arguments and oversized boxes or pictures give 1 with nothing
// drawn.
int KRFillBoxWithPng(HDC hdc, int x, int y, int width, int height, const KRImage* image) {
  if (!hdc || !hdc->psd || !image) return 1;
  LockGuard held(CritSec_DrawString);
  if (width > 3840 || image->mWidth > 3840 || height > 2160 || image->mHeight > 2160) {
    KRDebugFunction(kSource, __LINE__, "KRFillBoxWithPng error !!!!!!!!!!!!!!!!!!!!!! return");
    DebugLog(kSource, __LINE__, "width = %d, image->mWidth = %d, height = %d, pBitmap->bmHeight = %d", width,
             image->mWidth, height, image->mHeight);
    return 1;
  }
  if (const KRBitmap* bitmap = PixelsOf(*image))
    return KRFillBoxWithBitmapPart16(hdc, x, y, width, height, bitmap->bmWidth, bitmap->bmHeight, bitmap, 0,
                                     0);

  // This use ends with the call, but the decoded pixels stay in kept_pictures while there is room,
  // so drawing the same file again soon needs no new decoding. surface is declared after file, so
  // the reading ends before the use does.
  const PictureFileUse file = KeepPictureFile(*image);
  const SurfaceToRead surface(file);
  if (!surface) return 0;
  const ScreenDevice& device = *hdc->psd;
  // A box larger than the device shrinks: a width of 1000 becomes 800 on a device 800 wide, and
  // 2000 becomes 1280 on one 1920 wide. The image's own size limits it next. Both rectangles have
  // the same size, so nothing is scaled.
  if (device.xvirtres < width) width = std::min(device.xvirtres, 1280);
  if (device.yvirtres < height) height = std::min(device.yvirtres, 720);
  width = std::min(width, image->mWidth);
  height = std::min(height, image->mHeight);
  KMRect to = {x, y, width, height}, from = {0, 0, width, height};
  KM_SurfaceCopy(SurfaceOf(hdc), &to, surface, &from);
  return 1;
}

// Cuts the box to what the image still has to the right of fromX and below fromY: of an image 100
// wide, fromX 80 and width 50 leave 20. When 0 or less is left nothing is drawn, and the result is
// still 1.
static int DrawPixels(KRHDC* context, KRImage* image, int x, int y, int width, int height, int fromX,
                      int fromY, const KRBitmap& bitmap) {
  width = std::min(width, image->mWidth - fromX);
  height = std::min(height, image->mHeight - fromY);
  if (width > 0 && height > 0)
    FillBoxWithBitmapPartDirect(context->hdc, x, y, width, height, bitmap.bmWidth, bitmap.bmHeight, &bitmap,
                                fromX, fromY);
  return 1;
}

static KRBitmap* DrawablePixels(const KRHDC* context, const KRImage* image) {
  const char* missing = !context            ? "KRHDC_drawImage !pThis"
                        : !image            ? "KRHDC_drawImage !image"
                        : !PixelsOf(*image) ? "KRHDC_drawImage !mBitmap"
                                            : nullptr;
  if (!missing) return PixelsOf(*image);
  KRDebugFunction(kSource, __LINE__, missing);
  return nullptr;
}

int KRHDC_drawImage(KRHDC* context, KRImage* image, int x, int y, int width, int height, int fromX, int fromY,
                    int keyFlag) {
  KRBitmap* bitmap = DrawablePixels(context, image);
  if (!bitmap) return 0;
  // Marks the bitmap that the image refers to, so the colour key 0 stays for later draws of the
  // same image, also for those without keyFlag.
  if (keyFlag) {
    bitmap->bmType = kBitmapColorKey;
    bitmap->bmColorKey = 0;
  }
  LockGuard held(CritSec_DrawString);
  return DrawPixels(context, image, x, y, width, height, fromX, fromY, *bitmap);
}

int KRHDC_drawImage_Actor(KRHDC* context, KRImage* image, int x, int y, int width, int height, int fromX,
                          int fromY, int) {
  const KRBitmap* bitmap = DrawablePixels(context, image);
  if (!bitmap) return 0;
  // A copy of the record is marked plain, so a colour key that KRHDC_drawImage left there has no
  // effect, and the image's own record stays unchanged.
  KRBitmap plain = *bitmap;
  plain.bmType = kBitmapPlain;
  return DrawPixels(context, image, x, y, width, height, fromX, fromY, plain);
}

int KRDrawImage(HDC hdc, int x, int y, int width, int height, GdiObject* bitmap, int fromX, int fromY) {
  if (!hdc || !bitmap) return 1;
  LockGuard held(CritSec_DrawString);
  if (MemoryDC picture{CreateCompatibleDCEx(hdc, 1, 1)}) {
    GdiObject* before = SelectObject(picture.get(), bitmap);
    BitBlt(hdc, x, y, width, height, picture.get(), fromX, fromY, 0);
    // The caller's bitmap has to be out of the context before MemoryDC deletes it at the end of
    // this block.
    SelectObject(picture.get(), before);
  }
  usleep(1000);
  return 1;
}

// ---- BMP files with a palette, for the caption bar's frames

namespace {

struct PaletteBmp {
  uint32_t start = 0;  // of the pixels
  int32_t width = 0, height = 0, bits = 0;
  uint32_t compression = 0;
  uint32_t palette[256] = {};
};

template <typename T>
T Load(const std::string& bytes, size_t at) {
  // Beyond the end of the file the value is 0, so ReadHead can go over a short or empty file
  // before ProblemOf looks at its length. The bytes are taken as they lie, which needs a
  // little-endian machine, as BMP numbers are.
  T value = {};
  if (at + sizeof value <= bytes.size()) std::memcpy(&value, &bytes[at], sizeof value);
  return value;
}

// An old "core" head is 12 bytes long and has palette entries of 3 bytes.
PaletteBmp ReadHead(const std::string& file) {
  PaletteBmp bmp;
  bool core = Load<uint32_t>(file, 14) == 12;
  bmp.start = Load<uint32_t>(file, 10);
  bmp.width = core ? Load<uint16_t>(file, 18) : Load<int32_t>(file, 18);
  bmp.height = core ? Load<uint16_t>(file, 20) : Load<int32_t>(file, 22);
  bmp.bits = Load<uint16_t>(file, core ? 24 : 28);
  bmp.compression = core ? 0 : Load<uint32_t>(file, 30);
  if (bmp.bits > 8) return bmp;
  uint32_t colours = core ? 0 : Load<uint32_t>(file, 46);
  // No count in the head means the full set: 4 bits give 16 colours. A count above 256 is cut in
  // the loop, as palette has no more room.
  if (colours == 0) colours = 1u << bmp.bits;
  // The palette follows the file head of 14 bytes and the info head of 12 or 40.
  size_t at = core ? 26 : 54, entry = core ? 3 : 4;
  for (uint32_t i = 0; i < std::min(colours, 256u); ++i, at += entry) {
    // The file stores blue, green, red: bytes 0x40, 0x80, 0xff become 0xffff8040. Black stays 0,
    // without the top byte.
    uint32_t colour =
        Load<uint8_t>(file, at) | Load<uint8_t>(file, at + 1) << 8 | Load<uint8_t>(file, at + 2) << 16;
    bmp.palette[i] = colour ? 0xff000000 | colour : 0;
  }
  return bmp;
}

// Why the file can't be shown, or null.
const char* ProblemOf(const PaletteBmp& bmp, const std::string& file, int64_t rowBytes) {
  if (file.size() < 54) return "Can't read file\n";
  if (bmp.bits != 1 && bmp.bits != 4 && bmp.bits != 8 && bmp.bits != 24)
    return "Error: bits per pixel must be 1, 4, 8 or 24\n";
  if (bmp.compression == 1) return "Error with BI_RLE8 \n";
  if (bmp.compression == 2) return "Error with BI_RLE4 \n";
  // The order matters: height is above 0 before it divides, and start is within the file before
  // the unsigned subtraction. Dividing avoids a product that could overflow. With rows of 32
  // bytes, height 10 and start 54, a file of 374 bytes passes and one of 373 doesn't. A negative
  // height, the mark of a top row stored first, is refused.
  bool whole = bmp.width > 0 && bmp.height > 0 && bmp.start <= file.size() &&
               rowBytes <= static_cast<int64_t>(file.size() - bmp.start) / bmp.height;
  return whole ? nullptr : "Error fread\n";
}

uint32_t PixelAt(const PaletteBmp& bmp, const uint8_t* row, int x) {
  if (bmp.bits == 24) {
    uint32_t colour = row[3 * x] | row[3 * x + 1] << 8 | row[3 * x + 2] << 16;
    return colour ? 0xff000000 | colour : 0;
  }
  // The leftmost pixel sits in the highest bits of a byte. With 4 bits, x 3 starts at bit 12: byte
  // 1, shifted by 8 - 4 - 4 = 0, so its low half is the palette index.
  int bit = x * bmp.bits;
  return bmp.palette[row[bit / 8] >> (8 - bmp.bits - bit % 8) & ((1 << bmp.bits) - 1)];
}

std::string ReadFile(const char* path, const char*& problem) {
  std::string bytes;
  std::unique_ptr<FILE, int (*)(FILE*)> file(path ? std::fopen(path, "rb") : nullptr, std::fclose);
  problem = file ? nullptr : "Can't open file\n";
  char block[65536];
  while (size_t got = file ? std::fread(block, 1, sizeof block, file.get()) : 0) bytes.append(block, got);
  return bytes;
}

}  // namespace

// Null on failure, with the reason in the log for a file that can't be used; otherwise the caller
// owns the result.
HDC CreateDCFromBitmap(const char* path, int width, int height) {
  const char* problem = nullptr;
  std::string file = ReadFile(path, problem);
  PaletteBmp bmp = ReadHead(file);
  // Rows are padded to 4 bytes: 10 pixels of 4 bits are 40 bits, rounded up to 64, so 8 bytes.
  int64_t rowBytes = (int64_t{bmp.width} * bmp.bits + 31) / 32 * 4;
  if (!problem) problem = ProblemOf(bmp, file, rowBytes);
  if (problem) {
    KRDebugFunction(kSource, __LINE__, problem);
    return nullptr;
  }

  int columns = (bmp.width + 3) & ~3;
  MemoryDC picture(CreateCompatibleDCEx(ghDC, columns, bmp.height));
  MemoryDC result(CreateCompatibleDCEx(ghDC, width, height));
  if (!picture || !result) return nullptr;
  for (int y = 0; y < bmp.height; ++y) {
    // The file holds the bottom row first: with height 10, y 0 reads row 9.
    auto* row = reinterpret_cast<const uint8_t*>(file.data()) + bmp.start + rowBytes * (bmp.height - 1 - y);
    uint32_t* pixels = PixelsOf(picture.get(), 0, y);
    for (int x = 0; x < bmp.width; ++x) pixels[x] = PixelAt(bmp, row, x);
  }
  // Brings the picture to width by height. result is also passed as the second source, because
  // Compose needs three fitting areas.
  KRBitBltEx(result.get(), 0, 0, width, height, 0x31, picture.get(), 0, 0, columns, bmp.height, result.get(),
             0, 0, width, height, 0, 0);
  return result.release();
}

}  // namespace ktv
