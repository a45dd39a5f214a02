// How pop-ups open: the window's picture rises out of an opening at its bottom edge, along a funnel with
// curved sides, until it stands as a plain rectangle. And the way back.
#include <algorithm>
#include <cmath>

#include "gfx3d/effects.h"
#include "gfx3d/frame.h"
#include "gfx3d/sheet.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {
namespace {

using Mesh = std::span<GFX3D_Vertex>;

constexpr int kFewestCols = 20;  // so that the picture follows the curve and not its triangles

bool IsUsable(GodLightParam& params) {
  params.nCols = std::max(params.nCols, kFewestCols);
  return params.nSteps > 0 && params.nRows > 0 && params.fSrcH != 0;
}

// x of one side of the funnel at height y: a parabola from the top corner, where it stands upright, to the
// opening. Side: -1 left, 1 right.
float Edge(int side, float y, int step, const GodLightParam& p) {
  const float formed = std::min(float(step) / p.nSteps, 1.0f);
  const float rest = p.fSrcX + side * p.fSrcW / 2;
  const float end = Lerp(rest, p.fDstX + side * p.fDstW / 2, formed);
  if (std::fabs(end - rest) < 0.001f) return rest;
  const float depth = (p.fSrcY + p.fSrcH / 2 - y) / p.fSrcH;
  return rest - side * std::fabs(end - rest) * std::sqrt(std::max(depth, 0.0f));
}

// The funnel, row by row from the top. Step 0 is the window's rectangle.
void SetFunnel(Mesh mesh, int step, const KRRect& window, const GodLightParam& p) {
  const float width = (window.right - window.left) / 1440.0f, height = (window.bottom - window.top) / 1440.0f;
  for (int i = 0; i <= p.nRows; ++i) {
    const float y = Lerp(p.fSrcY + p.fSrcH / 2, p.fSrcY - p.fSrcH / 2, float(i) / p.nRows);
    const float left = Edge(-1, y, step, p), right = Edge(1, y, step, p);
    for (int j = 0; j <= p.nCols; ++j) {
      GFX3D_Vertex& vertex = mesh[i * (p.nCols + 1) + j];
      vertex.x = Lerp(left, right, float(j) / p.nCols) * width;
      vertex.y = y * height;
    }
  }
}

void MoveTo(GFX3D_Vertex& vertex, const GFX3D_Vertex& place) { vertex.x = place.x, vertex.y = place.y; }

// Frame n of the rise: the top n rows of the picture fill the lowest part of the funnel, the rest waits in
// the opening.
void SetRise(Mesh mesh, const std::vector<GFX3D_Vertex>& funnel, int n, const GodLightParam& p) {
  const int row = p.nCols + 1;
  for (int i = 0; i <= p.nRows; ++i)
    for (int j = 0; j < row; ++j)
      MoveTo(mesh[i * row + j], funnel[std::min(i + p.nRows - n, p.nRows) * row + j]);
}

// The upper rows sink by n rows, those near the opening by one.
void Sink(Mesh mesh, int n, const GodLightParam& p) {
  const int row = p.nCols + 1;
  n = std::min(n, 3);
  for (int i = 0; i < p.nRows; ++i)
    for (int j = 0; j < row; ++j) MoveTo(mesh[i * row + j], mesh[(i + (i < p.nRows - n ? n : 1)) * row + j]);
}

// The grid's picture and its triangles, both the same in every frame.
void SetPicture(Sheet& sheet, const GodLightParam& p) {
  const int row = p.nCols + 1;
  for (int i = 0; i <= p.nRows; ++i) {
    for (int j = 0; j <= p.nCols; ++j) {
      const int v = i * row + j;
      sheet.mesh()[v].u = sheet.spanU() * j / p.nCols;
      sheet.mesh()[v].v = sheet.spanV() * i / p.nRows;
      if (i == p.nRows || j == p.nCols) continue;
      for (int corner : {v, v + row, v + row + 1, v + row + 1, v + 1, v}) sheet.indices().push_back(corner);
    }
  }
  sheet.UseIndices();
}

int Compose(const KRRect& r, HDC over, HDC under, int underX, int underY) {
  const int width = r.right - r.left, height = r.bottom - r.top;
  return KRBitBltEx(ghScrMemDC1, r.left, r.top, width, height, 49, over, r.left, r.top, width, height, under,
                    underX, underY, width, height, 0, 255);
}

}  // namespace

void GodLight_DOWNTOUP(const KRRect& window, int slot, GodLightParam params) {
  if (!IsUsable(params)) return;
  Sheet sheet(window, slot, ghScrMemDC1, {params.nCols, params.nRows}, params.nTexWidth, params.nTexHeight);
  if (!sheet) return;
  SetPicture(sheet, params);
  std::vector<GFX3D_Vertex> funnel(sheet.mesh().size());
  SetFunnel(funnel, params.nSteps, window, params);

  const int last = params.nRows + params.nSteps + 1;
  for (int n = 0; n <= last; ++n) {
    if (n <= params.nRows)
      SetRise(sheet.mesh(), funnel, n, params);
    else
      SetFunnel(sheet.mesh(), last - n, window, params);
    if (!gFrameSlots.drawCurrentView || !gFrameSlots.drawCurrentView()) GFX3D_Display_Clear3D(ghDisplay);
    GFX3D_Object_Draw3D(sheet.object());
    GFX3D_Display_Show(ghDisplay);
  }
}

void GodLight(const KRRect& window, int slot, GodLightParam params) {
  if (!IsUsable(params)) return;
  Sheet sheet(window, slot, ghScrMemDC1, {params.nCols, params.nRows}, params.nTexWidth, params.nTexHeight);
  if (!sheet) return;
  SetPicture(sheet, params);
  for (int i = 0; i < params.nSteps + params.nRows / 2; ++i) {
    if (i <= params.nSteps)
      SetFunnel(sheet.mesh(), i, window, params);
    else
      Sink(sheet.mesh(), i - params.nSteps + 1, params);
    sheet.BeginFrame();
    GFX3D_Object_Draw3D(sheet.object());
    GFX3D_Display_Show(ghDisplay);
  }
}

int GodLightInitialize(const KRRect& window, HDC background) {
  Compose(window, ghScrMemDC2, background, 0, 0);
  return Compose(window, ghScrMemDC1, ghScrMemDC, window.left, window.top);
}

}  // namespace ktv
