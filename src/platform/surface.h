// A surface as the files of this folder see it. Its memory is written by anybody at any time, without a lock.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>

#include "platform/board.h"

namespace ktv {

constexpr int kScreenWidth = 1280;
constexpr int kScreenHeight = 720;

struct Surface {
  int width, height;
  std::unique_ptr<uint32_t, decltype(&free)> pixels;  // 0xAARRGGBB, straight alpha, zeroed at the start

  uint32_t* Row(int y) const { return pixels.get() + size_t(y) * width; }
};

using SurfaceRef = std::shared_ptr<Surface>;

SurfaceRef MakeSurface(int64_t width, int64_t height);  // null: no such size, or no memory
int32_t AddSurface(SurfaceRef surface);                 // its handle; 0 for null
SurfaceRef FindSurface(int32_t handle);

// Draws `source`, or a part of it, stretched over the rectangle `to`, by its alpha.
void DrawSurface(const Surface& target, const KMRect& to, const Surface& source,
                 const KMRect* from = nullptr);

}  // namespace ktv
