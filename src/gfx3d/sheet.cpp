/*
 * Copies a window's part of a picture into a texture and hangs it on an object whose mesh the
 * caller bends. The constructor returns early when something fails and leaves object_ null, so
 * test the sheet before using it. Then fill the indices, call UseIndices, and for each frame set
 * the mesh and call BeginFrame before drawing.
 */
#include "gfx3d/sheet.h"

#include <GLES2/gl2.h>

#include <algorithm>
#include <utility>

#include "device/lock.h"
#include "device/log.h"
#include "gfx3d/shader.h"
#include "widget/font.h"

namespace ktv {
namespace {

// Compared with the grid's points, not its cells: 200 x 325 cells have 201 * 326 = 65526 points
// and pass, 200 x 326 have 65727 and don't.
constexpr int kMostCells = 65535;  // 16-bit indices

}  // namespace

Sheet::Sheet(const KRRect& window, int slot, HDC picture, GridSize grid, int textureWidth, int textureHeight)
    : slot_(slot) {
  const int width = window.right - window.left, height = window.bottom - window.top;
  if (!picture || width < 1 || height < 1 || slot < 0 || slot >= kSlots || grid.cols < 1 || grid.rows < 1)
    return;
  if (int64_t{grid.cols + 1} * (grid.rows + 1) > kMostCells) return;
  mesh_.resize(size_t(grid.cols + 1) * (grid.rows + 1));

  GFX3D_Object_Destroy(std::exchange(gh3DObject[slot], nullptr));
  GFX3D_Image_Destroy(std::exchange(gh3DImage[slot], nullptr));
  GFX3D_Image* image = GFX3D_Image_Create(ghDisplay, nullptr, std::max(textureWidth, width),
                                          std::max(textureHeight, height), slot);
  if (!image) {
    KRDebugFunction("test/Effect3D", __LINE__, "\nCreate 3DImage Error...\n");
    return;
  }
  gh3DImage[slot] = image;
  GFX3D_Image_Update(image, picture, window.left, window.top, width, height);
  spanU_ = float(width) / image->rect.w;
  spanV_ = float(height) / image->rect.h;

  const KMRect rect = {0, 0, width, height};
  object_ = gh3DObject[slot] = GFX3D_Object_Create(ghDisplay, image, &rect, kPrimitives, mesh_.data(), 1);
  GFX3D_Object_Move(object_, 0, window.left, window.top, 0);
}

Sheet::~Sheet() {
  // An empty sheet may have given up before clearing the slot, which can still hold another's
  // object.
  if (!object_) return;
  GFX3D_Object_Destroy(std::exchange(gh3DObject[slot_], nullptr));
  GFX3D_Image_Destroy(std::exchange(gh3DImage[slot_], nullptr));
}

void Sheet::BeginFrame() {
  GFX3D_Display_Clear3D(ghDisplay);
  LockGuard drawing(CritSec_DrawString);
  // ObjectProgram is called only to make the panel's context current for glClear.
  if (ObjectProgram(kPanelPlane)) glClear(GL_DEPTH_BUFFER_BIT);
}

void Sheet::UseIndices() {
  GFX3D_Object_AddPrimitivesToMesh(object_, 0, indices_.data(), int(indices_.size()));
}

}  // namespace ktv
