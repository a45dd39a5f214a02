// The 3-D planes and their frames: the panel's pages and the animations over the TV's video.
//
// One thread draws a frame from start to end: a Clear function, object draws (gfx3d/object.h), a Show
// function. Every thread has a GL context of its own, which the functions here bind by themselves and leave
// bound; textures are seen by all of them. Functions of the panel's plane hold CritSec_DrawString while they
// work: call none with it held.
#pragma once

#include <atomic>
#include <cstdint>

#include "gfx3d/matrix.h"
#include "platform/board.h"

namespace ktv {

struct GFX3D_Image;

constexpr int kSlots = 1024;  // of gh3DImage and gh3DObject
constexpr int kPanelWidth = 1280, kPanelHeight = 720;

enum Plane : int { kPanelPlane = 0, kOsdPlane = 1 };

struct GFX3D_Display {
  int32_t plane;
  KMRect rect;  // 0, 0 and the size in pixels
  int32_t viewportWidth, viewportHeight;
  float aspect;      // width / height
  float viewHeight;  // the height, by which meshes and places are divided
  int32_t bufferCount;
  ESMatrix projection;
  uint32_t textureNames[kSlots];                    // slot n of gh3DImage draws with name n
  std::atomic<GFX3D_Image*> textureOwners[kSlots];  // whose picture the texture holds
  uint8_t slotUsed[kSlots];                         // by GFX3D_P_GetTextureID
  int32_t textureCursor;
};

extern GFX3D_Display* ghDisplay;     // the panel, 1280 x 720
extern GFX3D_Display* ghOSDDisplay;  // over the TV's video, KROSDWIDTH x KROSDHEIGHT

// `ghDisplay = GFX3D_Display_Create(1280, 720, 1280, 720, 8, 0)`; the fifth argument is not read. Null: no GL
// here.
GFX3D_Display* GFX3D_Display_Create(int width, int height, int viewportWidth, int viewportHeight, int,
                                    int plane);
void GFX3D_Display_Destroy(GFX3D_Display* display);
void GFX3D_Display_SetBufferCount(GFX3D_Display* display, int count);

// ---- Frames of the panel. The rectangle may be null; only ClearAlpha3D reads it.

// Background (object 75) and the frame pieces that FrameSlots names.
void GFX3D_Display_Clear3D(GFX3D_Display* display, const KMRect* rect = nullptr, float red = 0,
                           float green = 0, float blue = 0);
void GFX3D_Display_Clear3D_OnlyBG(GFX3D_Display* display, const KMRect* rect = nullptr, float red = 0,
                                  float green = 0, float blue = 0);
// Type 0 and 2: with the background; always with the four frame pieces.
void GFX3D_Display_Clear3D_3DMode(GFX3D_Display* display, const KMRect* rect, float red, float green,
                                  float blue, int type);
void GFX3D_Display_Clear3D_ForKaraokInit(GFX3D_Display* display, const KMRect* rect = nullptr, float red = 0,
                                         float green = 0, float blue = 0);  // draws nothing
void GFX3D_Display_Clear_Blur(GFX3D_Display* display, const KMRect* rect = nullptr, float red = 0,
                              float green = 0, float blue = 0);  // for pictures that only a blur needs
void GFX3D_Display_Clear3D_ThreeBuffer(GFX3D_Display* display, const KMRect* rect, float alpha, float red,
                                       float green, float blue);
// Clear a part of the frame, or all of it without a rectangle; later draws stay inside it until the next
// frame.
void GFX3D_Display_ClearAlpha3D(GFX3D_Display* display, const KMRect* rect, float alpha, float red,
                                float green, float blue);
void GFX3D_Display_ClearAlpha2D(GFX3D_Display* display, const KMRect* rect, float alpha, float red,
                                float green, float blue);
void GFX3D_Display_Clear2D(GFX3D_Display* display, int, const KMRect* rect, float red, float green,
                           float blue);

// Presents the frame and waits for the next refresh of the screen, which paces every animation. Always 0.
int GFX3D_Display_Show(GFX3D_Display* display, const KMRect* rect = nullptr, int = 0, int = 0);
int GFX3D_Display_Show_ThreeBuffer(GFX3D_Display* display, const KMRect* rect = nullptr, int = 0, int = 0);

// ---- Frames over the TV's video: no lock is taken, one thread at a time draws them

void GFX3D_Display_Clear3D_OSD(GFX3D_Display* display, const KMRect* rect = nullptr, float red = 0,
                               float green = 0, float blue = 0);
int GFX3D_Display_OSD_Show(GFX3D_Display* display, const KMRect* rect = nullptr, int = 0, int = 0);

// ---- Between the 3-D and the 2-D picture

void Set2DIsDisplay();  // the panel shows the 2-D picture again, until the next Show

// Copy the panel's 3-D picture into ghScrMemDC: the frame that this thread has begun, else what is shown.
void GFX3D_GetDisplay();
void GFX3D_Get3DDisplay();
void Get3DViewSurfaceToScrMemDC(int x, int y, int width, int height);  // always all of it
// An area, counted from the bottom left as GL does, to the context's top-left corner.
void Get3DViewPixelsToScrMemDC(int x, int y, int width, int height);

// Finishes the calling thread's GL work, so that others see it, and lets go of its context. Background
// threads that updated textures end with it.
void GFX3D_MakeCurrent_NO();

}  // namespace ktv
