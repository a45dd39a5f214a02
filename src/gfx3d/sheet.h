// A window's picture on a mesh that an effect bends from frame to frame.
#pragma once

#include <span>
#include <vector>

#include "device/krrect.h"
#include "gfx3d/object.h"

namespace ktv {

struct GridSize {
  int cols, rows;  // cells
};

class Sheet {
 public:
  // The picture is the window's part of the context. The object stands in the slot while the sheet lives, its
  // centre in the window's.
  Sheet(const KRRect& window, int slot, HDC picture, GridSize grid, int textureWidth, int textureHeight);
  ~Sheet();
  Sheet(const Sheet&) = delete;
  Sheet& operator=(const Sheet&) = delete;

  explicit operator bool() const { return object_ != nullptr; }  // false: nothing can be drawn
  GFX3D_Object* object() { return object_; }
  void BeginFrame();  // with the page's background, behind which no part of the sheet can swing
  std::span<GFX3D_Vertex> mesh() { return mesh_; }
  std::vector<uint16_t>& indices() { return indices_; }
  void UseIndices();  // once they are filled: triangles

  // How much of the texture the picture takes.
  float spanU() const { return spanU_; }
  float spanV() const { return spanV_; }

 private:
  const int slot_;
  std::vector<GFX3D_Vertex> mesh_;
  std::vector<uint16_t> indices_;
  GFX3D_Object* object_ = nullptr;
  float spanU_ = 0, spanV_ = 0;
};

inline float Lerp(float a, float b, float t) { return a + (b - a) * t; }

}  // namespace ktv
