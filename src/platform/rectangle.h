// Rectangles by their edges, wide enough that no caller's numbers run over.
#pragma once

#include <algorithm>
#include <cstdint>

#include "platform/surface.h"

namespace ktv {

struct Box {
  int64_t left, top, right, bottom;

  int64_t Width() const { return right - left; }
  int64_t Height() const { return bottom - top; }
  bool Empty() const { return right <= left || bottom <= top; }
  Box Moved(int64_t x, int64_t y) const { return {left + x, top + y, right + x, bottom + y}; }
  Box And(const Box& other) const {
    return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom)};
  }
  bool Meets(const Box& other) const { return !And(other).Empty(); }
  bool operator==(const Box&) const = default;
};

inline Box BoxOf(const KMRect& area) {
  return {area.x, area.y, int64_t(area.x) + area.w, int64_t(area.y) + area.h};
}

// No rectangle means the whole surface.
inline Box BoxOf(const KMRect* area, const Surface& surface) {
  return area ? BoxOf(*area) : Box{0, 0, surface.width, surface.height};
}

}  // namespace ktv
