// Effects that bend, roll or drop a window's picture, and particles. Each run blocks its caller for a fixed
// number of frames, paced by the screen's refresh. A window is its rectangle on the panel; its finished
// picture stands there in ghScrMemDC1.
#pragma once

#include <cstdint>
#include <span>

#include "device/krrect.h"
#include "gfx3d/object.h"
#include "widget/dc.h"

namespace ktv {

// ---- A picture rises out of an opening at the bottom of its window, or sinks into it

// Places are given in a square from -2 to 2 that stands for the window, y upward.
struct GodLightParam {
  float fSrcX, fSrcY, fSrcZ, fSrcW, fSrcH;  // the resting picture: 0, 0, 0, 4, 4
  float fDstX, fDstY, fDstZ, fDstW, fDstH;  // the opening: only its centre x and its width matter
  int32_t nSteps;                           // frames in which the funnel forms or opens
  int32_t nCols, nRows;
  int32_t nReserved;
  int32_t nTexWidth, nTexHeight;  // at least the window's size
};

// How pop-ups open: over the current view's own frames (FrameSlots). `slot` is free for it and empty
// afterwards.
void GodLight_DOWNTOUP(const KRRect& window, int slot, GodLightParam params);
void GodLight(const KRRect& window, int slot, GodLightParam params);
// Composes the picture before: the window's part of ghScrMemDC2 and its background over what the screen
// shows.
int GodLightInitialize(const KRRect& window, HDC background);

// ---- A page that curls, lashes or stands up

struct CurveParam {
  int32_t nCols, nRows;  // 1 to 10
  int32_t nSteps;        // frames - 1
  float fPosX, fPosY, fPosZ;
  float fScale, fAngle;
  int32_t nAngle;  // degrees turned over the run
  int32_t nTexWidth, nTexHeight;
  int32_t nDelayMs;  // after each frame of Whip
};

void CurveFace(const KRRect& window, int slot, CurveParam params, int direction);  // 0 closes, 1 opens
int CurveFaceInitialize(const KRRect& window, HDC background);
void Whip(const KRRect& window, int slot,
          CurveParam params);  // 5 to 10 steps; the picture stands in ghScrMemDC2
void Whip_Topic(const KRRect& window, int slot, CurveParam params);
// The shape of a page of 372 x 470 pixels that stands up in 20 steps; 10 rows.
void NormalPageShowInOut_init_vertices(GFX3D_Vertex* mesh, const GodLightParam& params, int step);

// ---- A picture rolled up like paper

struct ScrollParam {
  int32_t nCols, nRows;
  int32_t nSteps;
  int32_t nTurns;
  int32_t nTexWidth, nTexHeight;
  int32_t nReserved;
};

void Scroll(const KRRect& window, int slot, ScrollParam params);
void Scroll_Destory(const KRRect& window, int slot, ScrollParam params);
// The whole screen, from the left 1024 pixels of ghScrMemDC1. The picture stays in slot 294 until
// DestoryBmpEffect.
int Scroll_Start(ScrollParam params);
int Scroll_Start_Destory(ScrollParam params);
int StartBmpEffect();  // drops it from above; it bounces three times
int DestoryBmpEffect();

// ---- Particles: stars and bubbles, one of them at a time

struct Particle {
  float fX, fY, fZ;
  float fVX, fVY, fVZ;
  float fR, fG, fB, fAlpha;
  float fSize;
  float fAge;
  int32_t nActive;
  float fAngle;
};

struct ParticleParam {
  float fOffsetX, fOffsetY;
  int32_t nCapacity, nFirst, nPerFrame;
  float fSpeed;              // bubbles: z of their source
  float fRadiusX, fRadiusY;  // the ellipse from which stars fly off; bubbles: their source
  float fLifetime, fTimeStep;
  int32_t nRectX, nRectY, nRectW, nRectH;
  int32_t nFrames, nTail;  // no new stars in the last nTail frames
  int32_t nReserved;
};

std::span<const Particle> Particles();
int Get_Star_TEXTURE(const void* bmp,
                     int length);  // the star's picture, a BMP file of 128 x 128; 0: unusable
void Init_Star(ParticleParam params);
void Update(int frame, ParticleParam params);
void Render(int frame, ParticleParam params);
void Init_PaoPao(ParticleParam params);
int Update_PaoPao(int frame, ParticleParam params);

// ---- Pictures of a context as images and objects of a slot

struct EffectPictureRecord {
  int32_t nWidth, nHeight;
  HDC hdc;
};

void APP_Create_Image(int slot, EffectPictureRecord picture);    // these copy the whole picture,
void Cate_Create_Image(int slot, EffectPictureRecord picture);   // 292 x 95,
void Shade_Create_Image(int slot, EffectPictureRecord picture);  // 420 x 169
void Font_Create_Image(int slot, EffectPictureRecord picture);   // and 80 x 32 pixels of it
void APP_Create_Object(int slot, EffectPictureRecord picture);   // a sphere
void Font_Create_Object(int slot, EffectPictureRecord picture);  // a rectangle

}  // namespace ktv
