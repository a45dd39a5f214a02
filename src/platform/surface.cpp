// The table of surfaces, and what needs no blending: fill and copy.
#include "platform/surface.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>
#include <utility>

#include "platform/pixels.h"
#include "platform/rectangle.h"

namespace ktv {
namespace {

// Hands out surfaces under numbers, and fills and copies them. Users work with the SurfaceRef from
// FindSurface, so destroying a handle only takes it out of the table, and the pixels last until
// the final reference goes. `lock` guards the table and the last handle, not the pixels.
constexpr int64_t kMostPixels = int64_t(1) << 28;

std::shared_mutex lock;
std::unordered_map<int32_t, SurfaceRef> surfaces;
int32_t lastHandle = 0;

}  // namespace

SurfaceRef MakeSurface(int64_t width, int64_t height) {
  // Each side is checked before the product: two sides of at most 2^28 give at most 2^56, which
  // fits 64 bits.
  if (width < 1 || height < 1 || width > kMostPixels || height > kMostPixels || width * height > kMostPixels)
    return nullptr;
  // Zeroed memory makes a new surface fully transparent. It comes from calloc, so free is its
  // deleter.
  auto* pixels = static_cast<uint32_t*>(calloc(width * height, sizeof(uint32_t)));
  if (!pixels) return nullptr;
  return std::make_shared<Surface>(Surface{int(width), int(height), {pixels, free}});
}

int32_t AddSurface(SurfaceRef surface) {
  if (!surface) return 0;
  std::unique_lock guard(lock);
  do {
    // After INT32_MAX the count starts again at 1, so that 0 stays free to mean no surface. The
    // loop passes over handles still in use.
    lastHandle = lastHandle == INT32_MAX ? 1 : lastHandle + 1;
  } while (surfaces.count(lastHandle));
  surfaces.emplace(lastHandle, std::move(surface));
  return lastHandle;
}

SurfaceRef FindSurface(int32_t handle) {
  std::shared_lock guard(lock);
  auto found = surfaces.find(handle);
  return found == surfaces.end() ? nullptr : found->second;
}

}  // namespace ktv

using namespace ktv;

int32_t KM_CreateSurface(int32_t width, int32_t height) { return AddSurface(MakeSurface(width, height)); }

int32_t KM_DestorySurface(int32_t handle) {
  SurfaceRef last;  // its memory is given back after the lock
  std::unique_lock guard(lock);
  auto found = surfaces.find(handle);
  // An unknown handle, 0 included, counts as success.
  if (found == surfaces.end()) return 0;
  last = std::move(found->second);
  surfaces.erase(found);
  guard.unlock();
  return 0;
}

// The pointer is only lent: the reference held here ends on return, so the surface must live as
// long as the pointer is used.
int32_t KM_GetSurfaceMemory(int32_t handle, KMSurfaceMemory* memory) {
  if (!memory) return -1;
  *memory = {};
  SurfaceRef surface = FindSurface(handle);
  if (!surface) return -1;
  *memory = {surface->pixels.get(), surface->width * 4};
  return 0;
}

int32_t KM_GetSurfaceInfo(int32_t handle, KMSurfaceInfo* info) {
  if (!info) return -1;
  *info = {};
  SurfaceRef surface = FindSurface(handle);
  if (!surface) return -1;
  *info = {surface->width, surface->height};
  return 0;
}

int32_t KM_SurfaceFill(int32_t handle, const KMRect* area, uint32_t colour) {
  SurfaceRef surface = FindSurface(handle);
  if (!surface) return -1;
  Box box = BoxOf(area, *surface).And(BoxOf(nullptr, *surface));
  if (box.Empty()) return 0;
  int64_t width = box.Width(), rows = box.Height();
  // Full rows lie end to end and become one run: 1280 x 720 is filled as a single row of 921,600
  // pixels.
  if (width == surface->width) width *= std::exchange(rows, 1);
  for (int64_t y = 0; y < rows; ++y) FillPixels(surface->Row(box.top + y) + box.left, colour, width);
  return 0;
}

int32_t KM_SurfaceCopy(int32_t destination, const KMRect* to, int32_t source, const KMRect* from) {
  SurfaceRef target = FindSurface(destination), picture = FindSurface(source);
  if (!target || !picture) return -1;
  Box into = BoxOf(to, *target), out = BoxOf(from, *picture);
  // Both rectangles are clipped together, so that each pixel keeps its partner.
  int64_t dx = into.left - out.left, dy = into.top - out.top;
  // In the target's coordinates. From x = 40 to x = 100, dx is 60, and the source's edges are
  // moved by 60 before clipping. Nothing is scaled: of two unequal rectangles, the common part is
  // copied.
  Box box =
      into.And(out.Moved(dx, dy)).And(BoxOf(nullptr, *target)).And(BoxOf(nullptr, *picture).Moved(dx, dy));
  if (box.Empty()) return 0;
  size_t bytes = box.Width() * 4;
  // Whole rows on both sides go in one memmove, which copes with overlap by itself.
  if (box.Width() == target->width && box.Width() == picture->width) {
    memmove(target->Row(box.top), picture->Row(box.top - dy), bytes * box.Height());
    return 0;
  }
  auto copyRow = [&](int64_t y) {
    memmove(target->Row(y) + box.left, picture->Row(y - dy) + (box.left - dx), bytes);
  };
  // With dy = 1, going from the top would overwrite row 1 before it is copied to row 2. Overlap
  // within a row is left to memmove.
  if (dy > 0)  // downwards inside one surface: the last row first
    for (int64_t y = box.bottom; y-- > box.top;) copyRow(y);
  else
    for (int64_t y = box.top; y < box.bottom; ++y) copyRow(y);
  return 0;
}
