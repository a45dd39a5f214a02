// Pictures that 3-D objects show: a surface with the pixels, and the texture made from it.
//
// Windows draw into a context and copy an area of it into an image, which goes up to the texture at once. A
// slot number, the same in gh3DImage and gh3DObject, is also the number of the texture.
#pragma once

#include <cstdint>

#include "gfx3d/display.h"
#include "widget/dc.h"

namespace ktv {

struct GFX3D_Image {
  int32_t surface;  // its pixels; 0 once GFX3D_Image_Surface_Destroy has dropped them
  KMRect rect;      // 0, 0, width, height
  int32_t slot;
  GFX3D_Display* display;
  bool smaller;  // the texture holds smaller copies of the picture too, for objects that shrink it
};

extern GFX3D_Image* gh3DImage[kSlots];

// Pixels: width x height words 0xAARRGGBB, or null for a transparent picture. The last argument is not 0 for
// a picture that is shown much smaller than it is: it stays smooth, and each update takes longer. Null when
// there is no such slot or no memory. Callers store the image in its slot.
GFX3D_Image* GFX3D_Image_Create(GFX3D_Display* display, const void* pixels, int width, int height, int slot,
                                int = 0);
GFX3D_Image* GFX3D_Image_Create_New2(GFX3D_Display* display, const void* pixels, int width, int height,
                                     int slot, int = 0);
GFX3D_Image* GFX3D_Image_Create_WindowsDC(GFX3D_Display* display, const void*, int width, int height,
                                          int slot,
                                          int = 0);  // shows the panel's 2-D picture
GFX3D_Image* GFX3D_Image_OSD_Create(GFX3D_Display* display, const void* pixels, int width, int height,
                                    int slot, int = 0);
GFX3D_Image* GFX3D_Image_OSD_Create_NOMainThread(GFX3D_Display* display, const void* pixels, int width,
                                                 int height, int slot, int = 0);
void GFX3D_Image_Destroy(GFX3D_Image* image);
void GFX3D_Image_Surface_Destroy(
    GFX3D_Image* image);  // saves memory: the texture stays and can still be updated

// ---- Updates of the panel's images, from any thread. Areas are cut to what both sides hold.

// The area x, y, width, height of the context goes to the image's top-left corner.
void GFX3D_Image_Update(GFX3D_Image* image, HDC hdc, int x, int y, int width, int height);
void GFX3D_Image_Update_MainView(GFX3D_Image* image, HDC hdc, int x, int y, int width, int height);
void GFX3D_Image_Update_New2(GFX3D_Image* image, HDC hdc, int x, int y, int width, int height);
// The whole context becomes the picture, and the image's own pixels are dropped.
void GFX3D_Image_Update_Pic(GFX3D_Image* image, HDC hdc, int x, int y, int width, int height);
// The same from the bytes of a picture file. Type: 1 PNG, 0 JPEG.
void GFX3D_Image_Update_PNG(GFX3D_Image* image, const void* bytes, int x, int y, int width, int height,
                            int length, int type);
// Direction 0: from the context into the image; 1: from the image into the context.
void GFX3D_Image_Update_New(GFX3D_Image* image, int imageX, int imageY, HDC hdc, int x, int y, int width,
                            int height, int direction);
void GFX3D_Image_Buffer_Update(GFX3D_Image* image, const void* pixels, int width, int height);
void GFX3D_Image_Buffer_Update_ImgToImg(GFX3D_Image* to, int x, int y, int width, int height,
                                        GFX3D_Image* from, int fromX, int fromY);

// ---- Images over the TV's video: by the thread that draws them, and by others
void GFX3D_Image_Update_OSD_MainThread(GFX3D_Image* image, HDC hdc, int x, int y, int width, int height);
// Mode 1: the whole context, as Update_Pic; 0: an area of it.
void GFX3D_Image_Update_OSD_NOMainThread(GFX3D_Image* image, HDC hdc, int x, int y, int width, int height,
                                         int mode);

// ---- Free slots, for images without a fixed one
uint32_t GFX3D_P_GetTextureID(GFX3D_Display* display, int* slot);  // the slot's texture; 0: all are in use
void GFX3D_Display_TextureID_Destroy(
    GFX3D_Display* display);  // all textures of the display lose their pictures

}  // namespace ktv
