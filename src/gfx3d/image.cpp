/*
 * Keeps pictures in surfaces and sends them to the texture of their slot. Updates into an image
 * end in CopyInto, which sends an area or the whole image, or in Replace, which drops the image's
 * own pixels and sends the context's. The display's textureOwners names the image whose picture a
 * texture holds; it decides whether an area can go up alone and whether a destroyed image may
 * clear the texture. Updates of the panel's images hold CritSec_DrawString, the lock under which
 * the panel's objects are drawn.
 */
#include "gfx3d/image.h"

#include <GLES2/gl2.h>

#include <algorithm>
#include <cstring>

#include "device/lock.h"
#include "device/log.h"
#include "gfx3d/shader.h"
#include "platform/plat.h"
#include "widget/font.h"
#include "widget/kept_pictures.h"
#include "widget/screen_device.h"

namespace ktv {

GFX3D_Image* gh3DImage[kSlots];

namespace {

void Log(int line, const char* text) { KRDebugFunction("gfx3d/image", line, text); }

// Binds the slot's texture in the calling thread. The texture holds the picture of the image that was last
// sent whole.
bool BindTexture(const GFX3D_Image& image) {
  // When binding fails, the upload is skipped and textureOwners stays as it was, so it still tells
  // whose picture the texture holds.
  if (!BindForTextures(image.display->plane)) return false;
  glBindTexture(GL_TEXTURE_2D, image.display->textureNames[image.slot]);
  return true;
}

// The surface's top-left part becomes the texture, in the image's size.
void UploadWhole(GFX3D_Image& image, int32_t surface) {
  if (!BindTexture(image)) return;
  private_glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, image.rect.w, image.rect.h, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                       surface, reinterpret_cast<void*>(&glTexImage2D));
  // From here on areas of this image can be sent alone, and an older image of the slot has lost
  // its claim to the texture.
  image.display->textureOwners[image.slot] = &image;
  // The smaller copies derive from the full picture, so they are made anew after an upload, also
  // when only an area changed.
  if (image.smaller) glGenerateMipmap(GL_TEXTURE_2D);
  HandOver();
}

void UploadArea(GFX3D_Image& image, int32_t surface, const KMRect& from, int x, int y) {
  if (!BindTexture(image)) return;
  Plat_TexSubImage(surface, &from, x, y);
  if (image.smaller) glGenerateMipmap(GL_TEXTURE_2D);
  HandOver();
}

// Compares with differences, because a sum such as area.x + area.w could overflow. In a surface
// 300 wide, an area at 250 with a width of 80 fails: 80 is more than 50.
bool Holds(int32_t surface, const KMRect& area) {
  KMSurfaceInfo size = {};
  KM_GetSurfaceInfo(surface, &size);
  return area.x >= 0 && area.y >= 0 && area.w <= size.width - area.x && area.h <= size.height - area.y;
}

// Copies an area of a surface into the image at x, y and sends what has changed. An image that has dropped
// its pixels is transparent outside the area then.
void CopyInto(GFX3D_Image& image, int x, int y, int32_t source, KMRect from) {
  // Cut at the image's right and bottom edges: at x = 250 in an image 300 wide, 80 columns become
  // 50. Beyond the edge the size falls below 1 and nothing happens.
  const KMRect to = {x, y, std::min(from.w, image.rect.w - x), std::min(from.h, image.rect.h - y)};
  if (to.w < 1 || to.h < 1) return;
  from.w = to.w, from.h = to.h;
  const bool texture = image.display->textureOwners[image.slot] == &image;
  // An image without pixels of its own that is replaced whole needs no surface in between. If the
  // source does not hold the full area, the way over a surface below is taken.
  if (!image.surface && texture && to.w == image.rect.w && to.h == image.rect.h && Holds(source, from))
    return UploadArea(image, source, from, 0, 0);

  int32_t pixels = image.surface;
  // Takes the place of the dropped pixels for this call; it is destroyed at the end, so the image
  // stays without any.
  if (!pixels) pixels = KM_CreateSurface(image.rect.w, image.rect.h);
  if (!IsValidSurface(pixels)) return Log(__LINE__, "GFX3D_Image_Update creater surface error\n");
  KM_SurfaceCopy(pixels, &to, source, &from);
  // An area can go up alone only if the texture already shows the rest of this image, so the image
  // must own the texture and must have kept its pixels. Otherwise the whole image goes up, which
  // also makes it the owner.
  const bool area = texture && image.surface && x >= 0 && y >= 0;
  area ? UploadArea(image, pixels, to, x, y) : UploadWhole(image, pixels);
  if (!image.surface) KM_DestorySurface(pixels);
}

// The whole context is the picture from now on.
void Replace(GFX3D_Image* image, HDC hdc, int width, int height) {
  if (!image || width < 1 || height < 1) return;
  // The old pixels would no longer match the texture. Later updates of an area therefore start
  // from a transparent picture. Width and height only tell whether there is anything to do; the
  // upload has the image's size.
  GFX3D_Image_Surface_Destroy(image);
  if (const SurfaceToRead surface(hdc); surface) UploadWhole(*image, surface);
}

// Tries twice, then gives up with 0. The caller destroys the surface it gets.
int32_t Decode(const void* bytes, int length, int type) {
  for (const char* failure : {"create surface error\n", "create surface error 2\n"}) {
    int32_t surface = SP_Surface_CreateFromPicture(type, bytes, length);
    if (IsValidSurface(surface)) return surface;
    Log(__LINE__, failure);
  }
  return 0;
}

}  // namespace

GFX3D_Image* GFX3D_Image_Create(GFX3D_Display* display, const void* pixels, int width, int height, int slot,
                                int smaller) {
  if (!display) return nullptr;
  if (slot < 0 || slot >= kSlots) return Log(__LINE__, "TextureID is Too big"), nullptr;
  int32_t surface = KM_CreateSurface(width, height);
  if (!IsValidSurface(surface)) return Log(__LINE__, "SurfaceMain == 0\n"), nullptr;
  KMSurfaceMemory memory = {};
  KM_GetSurfaceMemory(surface, &memory);
  // Copied as one block, so the rows of pixels must follow each other without gaps. The cast comes
  // first so that the product is not formed in int.
  if (pixels) memcpy(memory.address, pixels, size_t(width) * height * 4);
  auto* image = new GFX3D_Image{surface, {0, 0, width, height}, slot, display, smaller != 0};
  // Takes the slot's texture over, even while an older image of the slot still exists.
  UploadWhole(*image, surface);
  return image;
}

GFX3D_Image* GFX3D_Image_Create_New2(GFX3D_Display* display, const void* pixels, int width, int height,
                                     int slot, int smaller) {
  return GFX3D_Image_Create(display, pixels, width, height, slot, smaller);
}

GFX3D_Image* GFX3D_Image_OSD_Create(GFX3D_Display* display, const void* pixels, int width, int height,
                                    int slot, int smaller) {
  return GFX3D_Image_Create(display, pixels, width, height, slot, smaller);
}

GFX3D_Image* GFX3D_Image_OSD_Create_NOMainThread(GFX3D_Display* display, const void* pixels, int width,
                                                 int height, int slot, int smaller) {
  LockGuard drawing(CritSec_Osd3DDrawString);
  return GFX3D_Image_Create(display, pixels, width, height, slot, smaller);
}

GFX3D_Image* GFX3D_Image_Create_WindowsDC(GFX3D_Display* display, const void*, int width, int height,
                                          int slot, int smaller) {
  GFX3D_Image* image = GFX3D_Image_Create(display, nullptr, width, height, slot, smaller);
  if (!image) return nullptr;
  // The blank surface was needed only to create the image; its picture comes from ghWindowSurface,
  // and the pixels argument is ignored.
  GFX3D_Image_Surface_Destroy(image);
  UploadWhole(*image, ghWindowSurface);
  return image;
}

void GFX3D_Image_Destroy(GFX3D_Image* image) {
  if (!image) return;
  GFX3D_Image_Surface_Destroy(image);
  // The name stays the slot's. A newer image of the slot keeps its picture. Drivers keep the memory of a
  // picture that is followed by none, so a single pixel follows.
  GFX3D_Image* owner = image;
  // A failed exchange overwrites its first argument, hence the local copy of the pointer. The
  // claim is given up before binding, so textureOwners does not point to a deleted image even if
  // binding fails.
  if (image->display->textureOwners[image->slot].compare_exchange_strong(owner, nullptr) &&
      BindTexture(*image)) {
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
    HandOver();  // before another thread gives the slot its next picture
  }
  delete image;
}

void GFX3D_Image_Surface_Destroy(GFX3D_Image* image) {
  if (image && image->surface) KM_DestorySurface(image->surface);
  if (image) image->surface = 0;
}

void GFX3D_Image_Update(GFX3D_Image* image, HDC hdc, int x, int y, int width, int height) {
  if (!image || !hdc || width < 1 || height < 1) return;
  // Held over copy and upload together, so that a draw of the panel does not meet a half-changed
  // picture.
  LockGuard drawing(CritSec_DrawString);
  CopyInto(*image, 0, 0, SurfaceToRead(hdc), {x, y, width, height});
}

void GFX3D_Image_Update_MainView(GFX3D_Image* image, HDC hdc, int x, int y, int width, int height) {
  GFX3D_Image_Update(image, hdc, x, y, width, height);
}

void GFX3D_Image_Update_New2(GFX3D_Image* image, HDC hdc, int x, int y, int width, int height) {
  GFX3D_Image_Update(image, hdc, x, y, width, height);
}

void GFX3D_Image_Update_Pic(GFX3D_Image* image, HDC hdc, int, int, int width, int height) {
  LockGuard drawing(CritSec_DrawString);
  Replace(image, hdc, width, height);
}

void GFX3D_Image_Update_PNG(GFX3D_Image* image, const void* bytes, int x, int y, int width, int height,
                            int length, int type) {
  if (!image || !bytes || width < 1 || height < 1) return;
  // Decoded before the lock is taken, so that draws need not wait for it.
  int32_t picture = Decode(bytes, length, type);
  if (!picture) return;
  {
    LockGuard drawing(CritSec_DrawString);
    CopyInto(*image, 0, 0, picture, {x, y, width, height});
  }
  KM_DestorySurface(picture);
}

void GFX3D_Image_Update_New(GFX3D_Image* image, int imageX, int imageY, HDC hdc, int x, int y, int width,
                            int height, int direction) {
  if (!image || !hdc || width < 1 || height < 1) return;
  LockGuard drawing(CritSec_DrawString);
  // Here imageX and imageY are the target and x, y the source; in direction 1 they change roles.
  // Other directions do nothing.
  if (direction == 0) return CopyInto(*image, imageX, imageY, SurfaceToRead(hdc), {x, y, width, height});
  if (direction != 1) return;
  if (!image->surface) image->surface = KM_CreateSurface(image->rect.w, image->rect.h);
  if (!image->surface) return Log(__LINE__, "GFX3D_Image_Update_New creater surface error\n");
  const KMRect from = {imageX, imageY, width, height}, to = {x, y, width, height};
  KM_SurfaceCopy(SurfaceOf(hdc), &to, image->surface, &from);
}

void GFX3D_Image_Buffer_Update(GFX3D_Image* image, const void* pixels, int width, int height) {
  if (!image || !pixels || width < 1 || height < 1) return;
  // CopyInto reads from a surface, so the pixels get one of their own size. Filling it needs no
  // lock, since no other thread knows it yet.
  int32_t surface = KM_CreateSurface(width, height);
  KMSurfaceMemory memory = {};
  KM_GetSurfaceMemory(surface, &memory);
  if (!memory.address) return Log(__LINE__, "GFX3D_Image_Buffer_Update creater surface error\n");
  memcpy(memory.address, pixels, size_t(width) * height * 4);
  {
    LockGuard drawing(CritSec_DrawString);
    CopyInto(*image, 0, 0, surface, {0, 0, width, height});
  }
  KM_DestorySurface(surface);
}

void GFX3D_Image_Buffer_Update_ImgToImg(GFX3D_Image* to, int x, int y, int width, int height,
                                        GFX3D_Image* from, int fromX, int fromY) {
  if (!to || !from || width < 1 || height < 1) return;
  // Both images need their own pixels: once either has dropped them, nothing is copied.
  if (!to->surface || !from->surface)
    return Log(__LINE__, "GFX3D_Image_Buffer_Update_ImgToImg creater surface error\n");
  LockGuard drawing(CritSec_DrawString);
  CopyInto(*to, x, y, from->surface, {fromX, fromY, width, height});
}

// Takes no lock, unlike the variant for other threads, so it belongs in the thread that draws
// these images.
void GFX3D_Image_Update_OSD_MainThread(GFX3D_Image* image, HDC hdc, int, int, int width, int height) {
  Replace(image, hdc, width, height);
}

void GFX3D_Image_Update_OSD_NOMainThread(GFX3D_Image* image, HDC hdc, int x, int y, int width, int height,
                                         int mode) {
  if (!image || !hdc || width < 1 || height < 1) return;
  LockGuard drawing(CritSec_Osd3DDrawString);
  if (mode == 1) return Replace(image, hdc, width, height);
  if (mode == 0) CopyInto(*image, 0, 0, SurfaceToRead(hdc), {x, y, width, height});
}

// The search goes on behind the slot given last and wraps from kSlots - 1 to 1, so kSlots tries
// reach each of these slots. The slot is written only on success.
uint32_t GFX3D_P_GetTextureID(GFX3D_Display* display, int* slot) {
  for (int tries = 0; tries < kSlots; ++tries) {
    int32_t& cursor = display->textureCursor;
    cursor = cursor == kSlots - 1 ? 1 : cursor + 1;  // slot 0 is never given away
    if (display->slotUsed[cursor]) continue;
    display->slotUsed[cursor] = 1;
    return display->textureNames[*slot = cursor];
  }
  return 0;
}

void GFX3D_Display_TextureID_Destroy(GFX3D_Display* display) {
  if (!BindForTextures(display->plane)) return;
  glDeleteTextures(kSlots, display->textureNames);
  glGenTextures(kSlots, display->textureNames);
  // With no owner, the next update of an image goes up whole. An image that kept its pixels is
  // complete again after it; one that dropped them shows just what that update brought.
  for (auto& owner : display->textureOwners) owner = nullptr;
}

}  // namespace ktv
