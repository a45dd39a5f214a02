#include "gfx3d/display.h"

#include <GLES2/gl2.h>

#include "device/lock.h"
#include "device/log.h"
#include "gfx3d/frame.h"
#include "gfx3d/object.h"
#include "gfx3d/shader.h"
#include "platform/plat.h"
#include "widget/font.h"
#include "widget/screen_device.h"
#include "widget/screens.h"

namespace ktv {

GFX3D_Display* ghDisplay;
GFX3D_Display* ghOSDDisplay;
FrameSlots gFrameSlots;

namespace {

enum FrameObject {
  kBackground = 75,
  kTopPiece = 147,
  kLeftPiece = 148,
  kRightPiece = 149,
  kBottomPiece = 150,
  kGamePiece = 301
};

struct Colour {
  float red, green, blue, alpha;
};

void Clear(const KMRect& area, Colour colour) {
  glScissor(area.x, area.y, area.w, area.h);
  glClearColor(colour.red, colour.green, colour.blue, colour.alpha);
  glDepthMask(GL_TRUE);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

KMRect Viewport(const GFX3D_Display& display) {
  return {0, 0, display.viewportWidth, display.viewportHeight};
}

bool Begin(GFX3D_Display& display, Colour colour) {
  if (!ObjectProgram(display.plane) || Plat_EglBegin(display.plane) < 0) return false;
  tFrameBegun = true;
  glViewport(0, 0, display.viewportWidth, display.viewportHeight);
  Clear(Viewport(display), colour);
  return true;
}

// Without a display there is nothing to draw on, and every page still works.
bool BeginPanel(GFX3D_Display* display, Colour colour) {
  if (!display) return false;
  LockGuard drawing(CritSec_DrawString);
  return Begin(*display, colour);
}

void Present(GFX3D_Display& display) {
  Plat_EglPresent(display.plane);
  const KMRect all = Viewport(display);
  glScissor(all.x, all.y, all.w, all.h);
  tFrameBegun = false;
  HandOver();
}

void DrawPieces(uint32_t pieces) {
  if (pieces & kSides)
    for (int slot : {kLeftPiece, kRightPiece}) GFX3D_Object_Draw3D(gh3DObject[slot]);
  if (pieces & kGameFrame) GFX3D_Object_Draw3D(gh3DObject[kGamePiece]);
  if (pieces & kTopAndBottom)
    for (int slot : {kTopPiece, kBottomPiece}) GFX3D_Object_Draw3D(gh3DObject[slot]);
}

}  // namespace

GFX3D_Display* GFX3D_Display_Create(int width, int height, int viewportWidth, int viewportHeight, int,
                                    int plane) {
  if (width < 1 || height < 1 || !KM_CreateNativeWindow(plane) || !ObjectProgram(plane)) return nullptr;
  auto* display = new GFX3D_Display{};
  display->plane = plane;
  display->rect = {0, 0, width, height};
  display->viewportWidth = viewportWidth;
  display->viewportHeight = viewportHeight;
  display->aspect = float(width) / height;
  display->viewHeight = width / display->aspect;
  display->bufferCount = 2;
  glGenTextures(kSlots, display->textureNames);
  esMatrixLoadIdentity(&display->projection);
  esFrustum(&display->projection, -display->aspect / 2, display->aspect / 2, -0.5f, 0.5f, 1, 100);
  return display;
}

void GFX3D_Display_Destroy(GFX3D_Display* display) {
  if (!display) return;
  if (BindForTextures(display->plane)) glDeleteTextures(kSlots, display->textureNames);
  delete display;
}

void GFX3D_Display_SetBufferCount(GFX3D_Display* display, int count) { display->bufferCount = count; }

void GFX3D_Display_Clear3D(GFX3D_Display* display, const KMRect*, float red, float green, float blue) {
  if (!BeginPanel(display, {red, green, blue, 0})) return;
  GFX3D_Object_Draw2D(gh3DObject[kBackground]);
  DrawPieces(gFrameSlots.pieces ? gFrameSlots.pieces() : kSides | kTopAndBottom);
}

void GFX3D_Display_Clear3D_OnlyBG(GFX3D_Display* display, const KMRect*, float red, float green, float blue) {
  if (BeginPanel(display, {red, green, blue, 0})) GFX3D_Object_Draw2D(gh3DObject[kBackground]);
}

void GFX3D_Display_Clear3D_3DMode(GFX3D_Display* display, const KMRect*, float red, float green, float blue,
                                  int type) {
  if (!BeginPanel(display, {red, green, blue, 0})) return;
  if (type == 0 || type == 2) GFX3D_Object_Draw2D(gh3DObject[kBackground]);
  DrawPieces(kSides | kTopAndBottom);
}

void GFX3D_Display_Clear3D_ForKaraokInit(GFX3D_Display* display, const KMRect*, float red, float green,
                                         float blue) {
  BeginPanel(display, {red, green, blue, 0});
}

void GFX3D_Display_Clear_Blur(GFX3D_Display* display, const KMRect*, float red, float green, float blue) {
  BeginPanel(display, {red, green, blue, 0});
}

void GFX3D_Display_Clear3D_ThreeBuffer(GFX3D_Display* display, const KMRect*, float alpha, float red,
                                       float green, float blue) {
  BeginPanel(display, {red, green, blue, alpha});
}

void GFX3D_Display_ClearAlpha3D(GFX3D_Display* display, const KMRect* rect, float alpha, float red,
                                float green, float blue) {
  if (!display) return;
  LockGuard drawing(CritSec_DrawString);
  if (!ObjectProgram(display->plane)) return;
  KMRect area = rect ? *rect : Viewport(*display);
  if (rect) area.y = display->viewportHeight - rect->y - rect->h;
  Clear(area, {red, green, blue, alpha});
}

void GFX3D_Display_ClearAlpha2D(GFX3D_Display* display, const KMRect* rect, float alpha, float red,
                                float green, float blue) {
  GFX3D_Display_ClearAlpha3D(display, rect, alpha, red, green, blue);
}

void GFX3D_Display_Clear2D(GFX3D_Display* display, int, const KMRect* rect, float red, float green,
                           float blue) {
  GFX3D_Display_ClearAlpha3D(display, rect, 1, red, green, blue);
}

int GFX3D_Display_Show(GFX3D_Display* display, const KMRect*, int, int) {
  if (!display) return 0;
  {
    LockGuard drawing(CritSec_DrawString);
    Present(*display);
  }
  Plat_EglPace();  // others draw their texts and pictures in the meantime
  return 0;
}

int GFX3D_Display_Show_ThreeBuffer(GFX3D_Display* display, const KMRect* rect, int, int) {
  return GFX3D_Display_Show(display, rect);
}

void GFX3D_Display_Clear3D_OSD(GFX3D_Display* display, const KMRect*, float red, float green, float blue) {
  if (display) Begin(*display, {red, green, blue, 0});
}

int GFX3D_Display_OSD_Show(GFX3D_Display* display, const KMRect*, int, int) {
  if (!display) return 0;
  Present(*display);
  Plat_EglPace();
  return 0;
}

void Set2DIsDisplay() {
  LockGuard drawing(CritSec_DrawString);
  KM_SetGraphicsFramebuffer(0, 0, g_flipSurfaceHandle);
}

void Get3DViewPixelsToScrMemDC(int x, int y, int width, int height) {
  LockGuard drawing(CritSec_DrawString);
  int32_t shown = KM_G3DGetDispSurface(0);
  if (!shown) return KRDebugFunction("gfx3d/display", __LINE__, "surface =========== 0\n");
  const KMRect from = {x, kPanelHeight - y - height, width, height}, to = {0, 0, width, height};
  KM_SurfaceCopy(SurfaceOf(ghScrMemDC), &to, shown, &from);
}

void Get3DViewSurfaceToScrMemDC(int, int, int, int) {
  Get3DViewPixelsToScrMemDC(0, 0, kPanelWidth, kPanelHeight);
}

void GFX3D_GetDisplay() { Get3DViewSurfaceToScrMemDC(0, 0, kPanelWidth, kPanelHeight); }
void GFX3D_Get3DDisplay() { Get3DViewPixelsToScrMemDC(0, 0, kPanelWidth, kPanelHeight); }

void GFX3D_MakeCurrent_NO() { Plat_EglRelease(); }

}  // namespace ktv
