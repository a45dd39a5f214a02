// Spheres, soft rims and clipping: the objects that are not plain rectangles.
#include <algorithm>
#include <cmath>

#include "gfx3d/object.h"

namespace ktv {
namespace {

// Builds the sphere in bands from the lower pole upwards, each a zigzag between its two edges. An
// even number of segments closes it at the upper pole; 5 would make two bands and end at latitude
// 54 degrees. A rect as tall as the display gives radius 1. Without an image the texture
// coordinates are 0.
GFX3D_Mesh Sphere(const GFX3D_Display& display, const GFX3D_Image* image, const KMRect& rect, int segments,
                  float moveX, float moveY) {
  if (segments < 2) return nullptr;
  const float spanU = image ? float(rect.w) / image->rect.w : 0,
              spanV = image ? float(rect.h) / image->rect.h : 0;
  const float radius = float(rect.h) / display.rect.h;
  // Each band has segments + 1 columns, since the seam needs one vertex for each end of the
  // texture: 4 segments make 2 * 5 * 2 = 20 vertices.
  auto mesh = std::make_unique<GFX3D_Vertex[]>(size_t(segments / 2) * (segments + 1) * 2);
  GFX3D_Vertex* vertex = mesh.get();
  for (int band = 0; band < segments / 2; ++band) {
    for (int k = 0; k <= segments; ++k) {
      const double longitude = 2 * M_PI * k / segments;
      for (int edge : {band + 1, band}) {
        const double latitude = 2 * M_PI * edge / segments - M_PI / 2;
        const float x = std::cos(latitude) * std::cos(longitude), y = std::sin(latitude),
                    z = std::cos(latitude) * std::sin(longitude);
        *vertex++ = {x * radius + moveX,
                     y * radius + moveY,
                     z * radius,
                     -float(k) / segments * spanU,
                     -2.0f * edge / segments * spanV,
                     {},
                     0,
                     {x, y, z}};
      }
    }
  }
  return mesh;
}

// One axis of a clip: `start` and `length` on the screen, and what they take from the texture.
void ClipAxis(int32_t& start, int32_t& length, int32_t& textureStart, int32_t& textureLength, int32_t limit,
              float scale) {
  // Screen pixels are divided by the scale to get texture pixels. With start -30, length 100 and
  // scale 2, the texture loses 15 at its start and 70 screen pixels remain.
  if (start < 0) {
    const int32_t lost = int32_t(-start / scale);
    textureStart += lost;
    textureLength -= lost;
    length += start;
    start = 0;
  }
  // Tested after the first cut, so one call can trim both ends. A rectangle wholly outside ends
  // with a length of 0 or less, which the caller must take as nothing to draw.
  if (start + length > limit) {
    const int32_t over = start + length - limit;
    textureLength -= int32_t(over / scale);
    length -= over;
  }
}

}  // namespace

GFX3D_Mesh GFX3D_P_Object_CreateSphereMesh(const GFX3D_Display* display, const GFX3D_Image* image,
                                           const KMRect& rect, int segments) {
  return Sphere(*display, image, rect, segments, 0, 0);
}

// The shift is part of the positions, while the normals still point away from the sphere's own
// centre.
GFX3D_Mesh GFX3D_P_Object_CreateSphereMesh_ForGlobes(const GFX3D_Display* display, const GFX3D_Image* image,
                                                     const KMRect& rect, int segments) {
  return Sphere(*display, image, rect, segments, -display->aspect, 1);
}

// The first 4 vertices are the rectangle shrunk by the rim's width; the other 10 are a ring around
// it that fades from 1 inside to rimAlpha at the original corners.
GFX3D_Mesh GFX3D_P_Object_CreateRectangleMesh_AntiAlias(const GFX3D_Display* display,
                                                        const GFX3D_Image* image, const GFX3D_Vertex* corners,
                                                        float rimAlpha, float rimWidth) {
  const KMRect& whole = image ? image->rect : display->rect;
  const float dx = 2 * rimWidth / display->viewHeight, dy = 2 * rimWidth / display->viewportHeight;
  const float du = rimWidth / whole.w, dv = rimWidth / whole.h;
  constexpr int inward[4][2] = {
      {1, 1}, {1, -1}, {-1, -1}, {-1, 1}};  // right and down, from the top-left corner on
  auto mesh = std::make_unique<GFX3D_Vertex[]>(14);
  for (int i = 0; i < 4; ++i) {
    mesh[i] = corners[i];
    mesh[i].x += inward[i][0] * dx, mesh[i].y -= inward[i][1] * dy;
    mesh[i].u += inward[i][0] * du, mesh[i].v += inward[i][1] * dv;
  }
  for (int i = 0; i < 10; ++i) {  // the ring, which ends where it began
    GFX3D_Vertex& vertex = mesh[4 + i];
    // Even vertices are outer corners, odd ones inner: 8 and 9 repeat corner 0 and close the ring.
    vertex = i % 2 ? mesh[i / 2 % 4] : corners[i / 2 % 4];
    vertex.edgeAlpha = i % 2 ? 1 : rimAlpha;
    std::fill_n(vertex.normal, 3, 1.0f);
  }
  return mesh;
}

// The first rim stays: a later call with other values changes nothing while rimMesh is set. Other
// kinds are refused because the mesh's first four vertices are taken as corners.
void GFX3D_Object_AntiAlias(GFX3D_Object* object, float rimAlpha, float rimWidth) {
  if (!object || object->rimMesh || object->kind != kRectangleMesh) return;
  object->rimMesh = GFX3D_P_Object_CreateRectangleMesh_AntiAlias(object->display, object->image, object->mesh,
                                                                 rimAlpha, rimWidth);
}

void GFX3D_P_Object_Clip2D(const GFX3D_Object* object, KMRect* screen, KMRect* texture, float scaleX,
                           float scaleY) {
  ClipAxis(screen->x, screen->w, texture->x, texture->w, object->display->viewportWidth, scaleX);
  ClipAxis(screen->y, screen->h, texture->y, texture->h, object->display->viewportHeight, scaleY);
}

}  // namespace ktv
