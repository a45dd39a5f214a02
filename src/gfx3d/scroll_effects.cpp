// Pictures rolled up like paper, and the full-screen picture that drops from above.
#include <algorithm>
#include <cmath>
#include <utility>

#include "device/clock.h"
#include "gfx3d/effects.h"
#include "gfx3d/sheet.h"
#include "widget/screens.h"

namespace ktv {
namespace {

constexpr int kScreenSlot = 294;
constexpr int kPictureWidth = 1024;  // of the full-screen effects, stretched to the panel
constexpr float kTurn = 6.28f;

// A sheet that lies flat up to column k and is wound around a roll behind it.
struct Roll {
  float width, height;  // units of the whole sheet
  float columnsPerTurn;
  float radius, tight;  // while there is something to unroll, and at the end
  int side;             // -1: it unrolls to the left, 1: to the right
  float (*factor)(int columns);
};

// Each layer lies a hair inside the one before, so that only the outermost is seen.
float Even(int columns) { return 1 - 0.001f * columns; }

// The inner layers of a thick roll lie closer to its middle.
float ComputeRadius2(int columns) { return 1 - 0.1f * (std::clamp(columns - 1, 0, 199) / 40); }

void SetMesh(Sheet& sheet, const Roll& roll, int k, const ScrollParam& p) {
  const float radius = k >= p.nCols ? roll.tight : roll.radius,
              column = roll.radius * kTurn / roll.columnsPerTurn;
  GFX3D_Vertex* vertex = sheet.mesh().data();
  for (int i = 0; i <= p.nRows; ++i) {
    for (int j = 0; j <= p.nCols; ++j, ++vertex) {
      const float across = float(j) / p.nCols, down = float(i) / p.nRows;
      vertex->y = (down - 0.5f) * roll.height;
      vertex->u = sheet.spanU() * (roll.side < 0 ? 1 - across : across);
      vertex->v = sheet.spanV() * (1 - down);
      vertex->x = roll.side * column * std::min(j, k);
      vertex->z = 0;
      if (j <= k) continue;
      const float wound = radius * roll.factor(j - k), angle = kTurn * (j - k) / roll.columnsPerTurn + 3.14f;
      vertex->x += -roll.side * wound * std::sin(angle);
      vertex->z = wound * std::cos(angle) + wound;
    }
  }
}

void SetIndices(Sheet& sheet, const ScrollParam& p) {
  for (int r = 0; r < p.nRows; ++r) {
    for (int c = 0; c < p.nCols; ++c) {
      const int v = r * (p.nCols + 1) + c, w = v + p.nCols + 1;
      const int even[] = {v, w, w + 1, w + 1, v + 1, v}, odd[] = {v + 1, v, w, w, w + 1, v + 1};
      const auto& corners = (r + c) % 2 ? odd : even;
      sheet.indices().insert(sheet.indices().end(), std::begin(corners), std::end(corners));
    }
  }
  sheet.UseIndices();
}

bool IsUsable(const ScrollParam& p) {
  return p.nCols > 0 && p.nRows > 0 && p.nTurns > 0 && p.nTurns <= p.nCols;
}

void RunInWindow(const KRRect& window, int slot, const ScrollParam& p, bool open) {
  if (!IsUsable(p)) return;
  Sheet sheet(window, slot, ghScrMemDC1, {p.nCols, p.nRows}, p.nTexWidth, p.nTexHeight);
  if (!sheet) return;
  SetIndices(sheet, p);
  const float width = (window.right - window.left) / 360.0f;
  const Roll roll = {width,
                     (window.bottom - window.top) / 360.0f,
                     float(p.nCols / p.nTurns),
                     width / p.nTurns / kTurn,
                     0.03f,
                     -1,
                     Even};
  GFX3D_Object_Move(sheet.object(), 0, (window.left + window.right) / 2.0f, window.top,
                    0);  // from the right edge
  const int frames = open ? p.nSteps + 1 : p.nSteps + 4;
  for (int i = 0; i < frames; ++i) {
    SetMesh(sheet, roll, std::min(open ? i : p.nSteps - i, p.nCols), p);
    sheet.BeginFrame();
    GFX3D_Object_Draw3D_Scroll(sheet.object());
    GFX3D_Display_Show(ghDisplay);
    SleepMs(open ? 1 : 4);
  }
}

// The sheet of the full-screen effects lives until DestoryBmpEffect: a program's last breath is too late for
// GL.
Sheet* screenSheet;

void RunOnScreen(const ScrollParam& p, bool open) {
  const float width = 2 * kPictureWidth / 720.0f;
  const Roll roll = {width, 2, 200.0f / p.nTurns, width / p.nTurns / kTurn, 0.009f, 1, ComputeRadius2};
  screenSheet->object()->rect = {0, 0, kPanelWidth, kPanelHeight};
  GFX3D_Object_Move(screenSheet->object(), 0, -kPanelWidth / 2, 0, 0);  // from the left edge
  const int frames = open ? p.nSteps + 1 : p.nSteps + 11;
  for (int i = 0; i < frames; ++i) {
    SetMesh(*screenSheet, roll, std::min(open ? i : p.nSteps - i, 200), p);
    GFX3D_Display_Clear3D_ThreeBuffer(ghDisplay, nullptr, 0, 0, 0, 0);
    GFX3D_Object_Draw3D_Scroll_Start(screenSheet->object());
    GFX3D_Display_Show_ThreeBuffer(ghDisplay);
    if (open) SleepMs(8);
  }
}

bool TakeScreenPicture(const ScrollParam& p) {
  DestoryBmpEffect();
  if (!IsUsable(p)) return false;
  const KRRect picture = {0, 0, kPictureWidth, kPanelHeight};
  screenSheet = new Sheet(picture, kScreenSlot, ghScrMemDC1, {p.nCols, p.nRows}, p.nTexWidth, p.nTexHeight);
  if (!*screenSheet) return false;
  SetIndices(*screenSheet, p);
  return true;
}

// The picture that Scroll_Start has left is rolled up again.
bool HasScreenPicture(const ScrollParam& p) {
  return screenSheet && *screenSheet && int(screenSheet->mesh().size()) == (p.nCols + 1) * (p.nRows + 1) &&
         int(screenSheet->indices().size()) == p.nCols * p.nRows * 6 && p.nTurns > 0;
}

void DrawDropped(GFX3D_Object* object, float y) {
  GFX3D_Display_Clear3D_ForKaraokInit(ghDisplay);
  GFX3D_Object_Move(object, 0, 0, y, 0);
  GFX3D_Object_Scale(object, 0, 1.25f, 1, 1);
  GFX3D_Object_Draw3D(object);
  GFX3D_Display_Show(ghDisplay);
}

}  // namespace

void Scroll(const KRRect& window, int slot, ScrollParam params) { RunInWindow(window, slot, params, true); }
void Scroll_Destory(const KRRect& window, int slot, ScrollParam params) {
  RunInWindow(window, slot, params, false);
}

int Scroll_Start(ScrollParam params) {
  if (TakeScreenPicture(params)) RunOnScreen(params, true);
  return 1;
}

int Scroll_Start_Destory(ScrollParam params) {
  if (HasScreenPicture(params) || TakeScreenPicture(params)) RunOnScreen(params, false);
  return 1;
}

int StartBmpEffect() {
  DestoryBmpEffect();
  const KMRect picture = {0, 0, kPictureWidth, kPanelHeight};
  GFX3D_Image* image = gh3DImage[kScreenSlot] =
      GFX3D_Image_Create(ghDisplay, nullptr, 1024, 1024, kScreenSlot);
  if (!image) return 1;
  GFX3D_Image_Update(image, ghScrMemDC1, 0, 0, picture.w, picture.h);
  GFX3D_Object* object = gh3DObject[kScreenSlot] = GFX3D_Object_Create(ghDisplay, image, &picture);

  constexpr float gravity = 5;
  int height = kPanelHeight;
  for (int bounce = 0;; ++bounce) {
    int time = 0;
    for (float y = -height; y < 0 && time < 19;) {
      ++time;
      y = std::min(-height + gravity / 2 * time * time, 0.0f);
      DrawDropped(object, y);
    }
    if (bounce == 3) return 1;
    const float speed = time * gravity;
    height /= 2;
    time = 0;
    for (float y = 0; y > -height && time < 19;) {
      ++time;
      y = std::max(-(speed * time - gravity / 2 * time * time), float(-height));
      DrawDropped(object, y);
    }
  }
}

int DestoryBmpEffect() {
  delete std::exchange(screenSheet, nullptr);
  GFX3D_Object_Destroy(std::exchange(gh3DObject[kScreenSlot], nullptr));
  GFX3D_Image_Destroy(std::exchange(gh3DImage[kScreenSlot], nullptr));
  return 1;
}

}  // namespace ktv
