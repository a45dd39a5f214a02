// Pages that curl, lash and stand up: a surface drawn through 3 x 3 control points.
#include <algorithm>
#include <array>
#include <cmath>

#include "device/clock.h"
#include "gfx3d/effects.h"
#include "gfx3d/sheet.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {
namespace {

// Bends a picture over a quadratic Bezier surface: for each frame a step number becomes nine
// control points, the surface is sampled on a grid of columns and rows, and the samples overwrite
// the vertices of a sheet that is then drawn. CurveFace and Whip set the triangles once, since
// only the vertices change between frames, and return after the last frame is shown.
// CurveFaceInitialize prepares the picture in ghScrMemDC1, so it has to run before CurveFace; Whip
// takes its picture from ghScrMemDC2. NormalPageShowInOut_init_vertices draws nothing and only
// fills the caller's mesh for one step.
struct Point {
  float x, y, z;
};
using Patch = std::array<Point, 9>;  // point 3i + j: i to the right, j upward

// How a frame's patch becomes the sheet's mesh, which stands column by column from the bottom.
struct PageShape {
  Patch patch;
  bool mirrored;  // the left column shows the picture's right edge
};

Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }

// The surface is linear in its control points, so blending the nine points blends the whole
// surfaces evenly.
Patch VerticesLerp(const Patch& a, const Patch& b, float t) {
  Patch result;
  for (int i = 0; i < 9; ++i)
    result[i] = {Lerp(a[i].x, b[i].x, t), Lerp(a[i].y, b[i].y, t), Lerp(a[i].z, b[i].z, t)};
  return result;
}

// The middle points lie halfway between the outer ones, so the surface is an even plane from -1 to
// 1. Point 5, for example, is (0, 1, 0), the middle of the top edge.
Patch Flat() {
  Patch square;
  for (int k = 0; k < 9; ++k) square[k] = {k / 3 - 1.0f, k % 3 - 1.0f, 0};
  return square;
}

// The weights add up to 1. The surface passes through the four corner points; the other five only
// pull at it. At u = v = 0.5 the centre point weighs 0.5 * 0.5 = 0.25, so lifting it by 0.4 lifts
// the page's middle by 0.1.
Point Evaluate(const Patch& patch, float u, float v) {
  const float across[] = {(1 - u) * (1 - u), 2 * u * (1 - u), u * u},
              up[] = {(1 - v) * (1 - v), 2 * v * (1 - v), v * v};
  Point sum = {};
  for (int k = 0; k < 9; ++k) {
    const float weight = across[k / 3] * up[k % 3];
    sum = sum + Point{patch[k].x * weight, patch[k].y * weight, patch[k].z * weight};
  }
  return sum;
}

// Columns, rows and steps are divisors further on, so none of them may be 0.
bool IsUsable(const CurveParam& p) {
  return p.nCols >= 1 && p.nCols <= 10 && p.nRows >= 1 && p.nRows <= 10 && p.nSteps >= 1;
}

void SetIndices(Sheet& sheet, const CurveParam& p) {
  for (int c = 0; c < p.nCols; ++c) {
    for (int r = 0; r < p.nRows; ++r) {
      // The right-hand neighbour is one whole column further on. With 10 rows, cell c = 1, r = 2
      // has v = 13 and next = 24, which gives the triangles 13, 24, 25 and 25, 14, 13. SetMesh
      // must keep the same order of vertices.
      const int v = c * (p.nRows + 1) + r, next = v + p.nRows + 1;
      for (int corner : {v, next, next + 1, next + 1, v + 1, v}) sheet.indices().push_back(corner);
    }
  }
  sheet.UseIndices();
}

void SetMesh(Sheet& sheet, const PageShape& shape, const CurveParam& p) {
  const KMRect& size = sheet.object()->rect;
  for (int c = 0; c <= p.nCols; ++c) {
    for (int r = 0; r <= p.nRows; ++r) {
      const float across = float(c) / p.nCols, up = float(r) / p.nRows;
      const Point point = Evaluate(shape.patch, across, up);
      GFX3D_Vertex& vertex = sheet.mesh()[c * (p.nRows + 1) + r];
      // The patch is 2 wide and a unit is 360 pixels, hence 720: a sheet 360 pixels wide has its
      // right edge at 0.5 units, or 180 pixels from the centre. Depth is not scaled with the size.
      vertex.x = point.x * size.w / 720, vertex.y = point.y * size.h / 720, vertex.z = point.z;
      vertex.u = sheet.spanU() * (shape.mirrored ? 1 - across : across);
      // The rows count from the bottom, but v counts from the top of the picture.
      vertex.v = sheet.spanV() * (1 - up);
    }
  }
}

// Two opposite corners curl out of the plane in ten steps and back in ten.
PageShape Curl(int step, int direction) {
  // The two corners get opposite signs, so one comes forward while the other goes back; the
  // direction decides which, and how far.
  const float depth = direction == 1 ? -0.5f : 1;
  Patch curled = Flat();
  curled[0] = {-0.5f, -0.5f, depth};
  curled[8] = {0.5f, 0.5f, -depth};
  // Step 5 gives 0.5, step 10 the full curl, step 15 again 0.5; from step 20 on the page stays
  // flat.
  const float amount = step < 10 ? step / 10.0f : (20 - std::min(step, 20)) / 10.0f;
  return {VerticesLerp(Flat(), curled, amount), true};
}

// The sides swing and the middle bulges, less from step to step, with a small jitter.
PageShape Lash(int step, const CurveParam& p) {
  static constexpr float whip_tmp[11][4] = {
      {0.04485f, 0.0302f, 0.0265f, 0.0496f},   {0.00005f, 0.0021f, -0.028f, 0.019f},
      {0.03645f, 0.0469f, -0.0316f, 0.04435f}, {0.0052f, 0.0141f, 0.0409f, 0.0189f},
      {0.0362f, 0.0082f, -0.0113f, 0.02915f},  {0.01205f, -0.0206f, -0.0341f, 0.0099f},
      {0.03265f, -0.0131f, -0.0082f, 0.0346f}, {0.0018f, 0.0401f, 0.0016f, 0.03115f},
      {0.03515f, 0.0471f, -0.0196f, 0.0197f},  {0.02455f, 0.0025f, -0.0036f, 0.01095f},
      {0.00915f, 0.0148f, 0.0296f, 0.01435f}};
  // The table has 11 rows, so step must lie in 0 to 10. The four numbers of a row shift the
  // middles of the left, bottom, top and right edges along their edges.
  const float* jitter = whip_tmp[step];
  // The division is between integers: 10 steps give 2, 5 to 9 steps give 1, and fewer than 5 would
  // give a divisor of 0.
  const float phase = float(step) / p.nSteps * 3.14f * 5, fifth = float(p.nSteps / 5);
  const float swing = 0.5f - 0.1f * step / fifth, bulge = 0.1f - 0.02f * step / fifth;
  const float wave = std::sin(2 * phase);
  // The corners keep their flat places; only the middles of the edges and the centre move.
  Patch patch = Flat();
  patch[1] = {-swing * wave - 1, jitter[0], 0};
  patch[3] = {jitter[1], 0.5f * bulge * wave - 1, 0};
  patch[4] = {0, 0, 2 * bulge * std::sin(phase)};
  patch[5] = {jitter[2], -0.5f * bulge * wave + 1, 0};
  patch[7] = {swing * wave + 1, jitter[3], 0};
  return {patch, false};
}

// A page that is hinged at its bottom edge and in its middle, by the leaning angles of both halves.
Patch Hinged(float lower, float upper) {
  // An angle of 0 lays a half along negative z, a quarter turn stands it upright. Both halves are
  // 1 long, so two upright ones give the flat square. The middle row only pulls at the surface, so
  // the page bends in a curve there and not in a crease.
  Patch patch;
  for (int i = 0; i < 3; ++i) {
    patch[3 * i] = {i - 1.0f, -1, 0};
    patch[3 * i + 1] = patch[3 * i] + Point{0, std::sin(lower), -std::cos(lower)};
    patch[3 * i + 2] = patch[3 * i + 1] + Point{0, std::sin(upper), -std::cos(upper)};
  }
  return patch;
}

Patch StandingUp(int step) {
  constexpr float lying = 1.57f - 1.256f, bent = 3.14f / 3, upright = float(M_PI / 2);
  const Patch centre = Hinged(bent, 2 * lying - bent), folded = Hinged(upright, 0),
              standing = Hinged(upright, upright);
  if (step <= 10) {
    // The two angles always add up to 2 * lying, so the upper half tips back as the lower one
    // rises: from 0.314 and 0.314 at step 0 to about 1.047 and -0.419 at step 10. That is the
    // centre patch, from which the next phase goes on without a jump.
    const float lower = Lerp(lying, bent, std::max(step, 0) / 10.0f);
    return Hinged(lower, 2 * lying - lower);
  }
  if (step <= 15) return VerticesLerp(centre, folded, (step - 10) / 5.0f);
  return VerticesLerp(folded, standing, (std::min(step, 20) - 15) / 5.0f);
}

}  // namespace

// The parameters are a copy, whose scale and angle serve as the running state of the animation.
void CurveFace(const KRRect& window, int slot, CurveParam params, int direction) {
  if (!IsUsable(params) || (direction != 0 && direction != 1)) return;
  Sheet sheet(window, slot, ghScrMemDC1, {params.nCols, params.nRows}, params.nTexWidth, params.nTexHeight);
  if (!sheet) return;
  SetIndices(sheet, params);
  // Worked out before the loop, because the loop changes fScale.
  const float turn = float(params.nAngle) / params.nSteps, growth = (1 - params.fScale) / params.nSteps;
  for (int i = 0; i <= params.nSteps; ++i) {
    if (direction == 0) {
      params.fScale -= 0.1f;
      // Shrinking takes 0.1 a frame whatever the number of steps. The threshold turns rounding
      // residue and negative values into 0, where the scale then stays.
      if (params.fScale < 0.001f) params.fScale = 0;
      params.fAngle -= turn;
    } else {
      // The last frame sets exactly 1, so that rounding in the added steps leaves no trace in the
      // final size.
      params.fScale = i == params.nSteps ? 1 : std::min(params.fScale + growth, 1.0f);
      params.fAngle += turn;
    }
    SetMesh(sheet, Curl(i, direction), params);
    sheet.BeginFrame();
    GFX3D_Object_Draw3D_Curve(sheet.object(), 0, 0, 0, params.fPosX, params.fPosY, params.fPosZ,
                              params.fScale, params.fAngle);
    GFX3D_Display_Show(ghDisplay);
  }
}

// ghScrMemDC2 is both a source and the target of the first call, so a second run would work on the
// already composed picture. The background is read from its own top-left corner, and only the
// result of the final copy is returned.
int CurveFaceInitialize(const KRRect& r, HDC background) {
  const int width = r.right - r.left, height = r.bottom - r.top;
  KRBitBltEx(ghScrMemDC2, r.left, r.top, width, height, 49, background, 0, 0, width, height, ghScrMemDC2,
             r.left, r.top, width, height, 0, 255);
  return KRBitBlt(ghScrMemDC1, r.left, r.top, width, height, ghScrMemDC2, r.left, r.top);
}

void Whip(const KRRect& window, int slot, CurveParam params) {
  // Lash needs these limits: its jitter table ends at step 10, and its fifth of the steps must not
  // be 0.
  if (!IsUsable(params) || params.nSteps < 5 || params.nSteps > 10) return;
  Sheet sheet(window, slot, ghScrMemDC2, {params.nCols, params.nRows}, params.nTexWidth, params.nTexHeight);
  if (!sheet) return;
  SetIndices(sheet, params);
  for (int i = 0; i <= params.nSteps; ++i) {
    SetMesh(sheet, Lash(i, params), params);
    sheet.BeginFrame();
    GFX3D_Object_Draw3D(sheet.object());
    GFX3D_Display_Show(ghDisplay);
    // The wait follows each frame, the last one too: 10 steps of 20 ms hold the caller for at
    // least 220 ms.
    SleepMs(params.nDelayMs);
  }
}

void Whip_Topic(const KRRect& window, int slot, CurveParam params) { Whip(window, slot, params); }

// Writes (nRows + 1) * (nCols + 1) vertices row by row from the top, unlike SetMesh, so the
// caller's indices must follow that order. Rows and columns must not be 0. Only place and texture
// coordinates are set.
void NormalPageShowInOut_init_vertices(GFX3D_Vertex* mesh, const GodLightParam& params, int step) {
  const Patch patch = StandingUp(step);
  for (int r = 0; r <= params.nRows; ++r) {
    for (int c = 0; c <= params.nCols; ++c) {
      const float across = float(c) / params.nCols, down = float(r) / params.nRows;
      const Point point = Evaluate(patch, across, 1 - down);
      GFX3D_Vertex& vertex = *mesh++;
      vertex.x = point.x * 372 / 720, vertex.y = point.y * 470 / 720, vertex.z = point.z;
      // The page's 372 x 470 pixels take up the top-left part of a 512 x 512 texture, so u ends at
      // about 0.727 and v at about 0.918.
      vertex.u = across * 372 / 512, vertex.v = down * 470 / 512;
    }
  }
}

}  // namespace ktv
