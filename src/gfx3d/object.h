// What a 3-D page is made of: textured rectangles, and meshes that an effect bends, with a place, a size, a
// turn and an opacity that can change from frame to frame.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "gfx3d/image.h"

namespace ktv {

struct GFX3D_Vertex {
  float x, y,
      z;  // 360 pixels to the unit (half the display's height), from the centre of the object's rectangle
  float u, v;  // 0 to 1 across the image
  float unused[3];
  float edgeAlpha;  // of rims
  float normal[3];  // of spheres and rims
};
static_assert(sizeof(GFX3D_Vertex) == 48);
using GFX3D_Mesh = std::unique_ptr<GFX3D_Vertex[]>;

// A string is a row of characters of one picture: four vertices each, as a rectangle's, in the caller's mesh.
enum MeshKind : int32_t { kRectangleMesh, kSphereMesh, kPrimitives, kStringMesh, kGlobeMesh };

struct GFX3D_Primitive {
  uint32_t mode;  // GL's
  const uint16_t* indices;
  int32_t count;
};

// A property that setters change: at once, in n frames, or by a step in every frame.
template <int n>
struct Animated {
  float value[n];
  float step[n];
  int32_t frames;  // to go; below 0: without end
};

// How an object mirrors itself below its bottom edge.
enum ReflectionValue { kReflectAmount, kReflectHeight, kReflectGap };

struct GFX3D_Object {
  GFX3D_Display* display;
  GFX3D_Image* image;  // not owned; may be null
  KMRect rect;         // the part of the image that is shown; its size is also the size on the screen
  MeshKind kind;
  GFX3D_Vertex*
      mesh;  // its own, or the caller's (kPrimitives, kStringMesh), who may rewrite it between frames
  GFX3D_Mesh ownMesh;
  GFX3D_Mesh rimMesh;  // made by GFX3D_Object_AntiAlias
  int32_t count;       // room for primitives, segments of a sphere, vertices of a string
  std::vector<GFX3D_Primitive> primitives;

  Animated<3> position;  // x, y: the top-left corner in pixels; z: units away from the viewer
  Animated<3> scale;
  Animated<3> rotation;  // degrees about x, y, z
  Animated<4> colour;    // red, green and blue stand in 1 to 3
  Animated<1> opacity;
  Animated<3> reflection;
  Animated<4> outline;
  int32_t pivotX, pivotY;  // pixels by which the centre of turns is moved
  int32_t reflectBlend;
  float extraScale[2];
  int32_t showShadow;
  int32_t lighting[2];
  float vertexColours[16];
  int32_t vertexColourCount;

  Animated<1> swap;  // 1 while no other picture fades in
  GFX3D_Image* swapImage;
  KMRect swapRect;
  GFX3D_Mesh swapMesh;
  uint32_t buffer;  // of GFX3D_Object_Create1

  // For the views; the engine neither reads nor writes them.
  int32_t nViewTag;   // what the object shows at the moment
  int32_t nPosIndex;  // its place on a ring of objects
};

extern GFX3D_Object* gh3DObject[kSlots];

// Without a rectangle the whole image is shown, without an image the display's size. A negative width or
// height mirrors the picture. The vertices are for kPrimitives and kStringMesh and stay the caller's; count:
// room for primitives, vertices of a string, segments of a sphere. Null: no memory.
GFX3D_Object* GFX3D_Object_Create(GFX3D_Display* display, GFX3D_Image* image, const KMRect* rect = nullptr,
                                  int kind = kRectangleMesh, GFX3D_Vertex* vertices = nullptr, int count = 0);
GFX3D_Object* GFX3D_Object_Create1(GFX3D_Display* display, GFX3D_Image* image, const KMRect* rect, int kind,
                                   GFX3D_Vertex* vertices, int count);  // with its corners in GL buffers too
void GFX3D_Object_Destroy(GFX3D_Object* object);                        // never its image

// Another part of the image, or another size: how lists scroll. The rectangle comes back with positive sizes.
void GFX3D_Object_Update_Vertices(GFX3D_Display* display, GFX3D_Object* object, KMRect* rect);
// Type 0 triangles, 1 strip, 2 fan. The indices stay the caller's.
GFX3D_Object* GFX3D_Object_AddPrimitivesToMesh(GFX3D_Object* object, int type, const uint16_t* indices,
                                               int count);

// ---- Setters. Frames 0: at once; n: in n equal steps, one for each drawn frame; below 0: by the values in
// every frame until the next call.

void GFX3D_Object_Move(GFX3D_Object* object, int frames, float x, float y, float z);
void GFX3D_Object_Scale(GFX3D_Object* object, int frames, float x, float y, float z);
void GFX3D_Object_Rotate(GFX3D_Object* object, int frames, float x, float y, float z, int pivotX = 0,
                         int pivotY = 0);
void GFX3D_Object_Fade(GFX3D_Object* object, int frames, float opacity);  // 0 hides it
void GFX3D_Object_Color(GFX3D_Object* object, int frames, float unused, float red, float green, float blue);
void GFX3D_Object_Reflect(GFX3D_Object* object, int frames, float amount, float height, float gap, int blend);
void GFX3D_Object_Outline(GFX3D_Object* object, int frames, float a, float b, float c, float d);
void GFX3D_Object_Swap(GFX3D_Object* object, int frames, GFX3D_Image* image, const KMRect* rect);
void GFX3D_Object_Colors(GFX3D_Object* object, const float* sixteen);  // null: none
void GFX3D_Object_Lighting(GFX3D_Object* object, int second, int first);
void GFX3D_Object_SetShowShandow(GFX3D_Object* object, int show);

// ---- Draws, between Clear and Show. Each first moves the object's animations on by one frame. Null draws
// nothing.

void GFX3D_Object_Draw3D(GFX3D_Object* object);
void GFX3D_Object_Draw2D(GFX3D_Object* object);  // covers what lies below it, its transparent parts too
void GFX3D_Object_OSD_Draw3D(GFX3D_Object* object);
void GFX3D_Object_Update(GFX3D_Object* object);  // the animations only
void GFX3D_Object_Draw3D_For_Theme(GFX3D_Object* object,
                                   int edge);  // 1 top, 2 bottom, 3 left, 4 right: turns there
void GFX3D_Object_Draw3D_For_KaraokInit(GFX3D_Object* object, int edge, float distance);

// The effects' draws, which move no animation.
void GFX3D_Object_Draw3D_Star(GFX3D_Object* object, float x, float y, float size, float fade);
void GFX3D_Object_Draw3D_PaoPao(GFX3D_Object* object, float x, float y, int, float size, float fade);
void GFX3D_Object_Draw3D_Curve(GFX3D_Object* object, float, float, float, float tx, float ty, float tz,
                               float scale, float degrees);
void GFX3D_Object_Draw3D_Scroll(GFX3D_Object* object);
void GFX3D_Object_Draw3D_Scroll_Start(GFX3D_Object* object);

// ---- Spheres, soft rims, clipping

// Of n segments: n / 2 bands of n + 1 pairs. Globes have their centre at the display's top-left corner.
GFX3D_Mesh GFX3D_P_Object_CreateSphereMesh(const GFX3D_Display* display, const GFX3D_Image* image,
                                           const KMRect& rect, int segments);
GFX3D_Mesh GFX3D_P_Object_CreateSphereMesh_ForGlobes(const GFX3D_Display* display, const GFX3D_Image* image,
                                                     const KMRect& rect, int segments);
void GFX3D_Object_AntiAlias(GFX3D_Object* object, float rimAlpha,
                            float rimWidth);  // pixels; once for an object
// The rim of a rectangle's four corners: 4 vertices of the inside and 10 around it.
GFX3D_Mesh GFX3D_P_Object_CreateRectangleMesh_AntiAlias(const GFX3D_Display* display,
                                                        const GFX3D_Image* image, const GFX3D_Vertex* corners,
                                                        float rimAlpha, float rimWidth);
// Cuts a place on the screen and its part of the texture to the display.
void GFX3D_P_Object_Clip2D(const GFX3D_Object* object, KMRect* screen, KMRect* texture, float scaleX,
                           float scaleY);

}  // namespace ktv
