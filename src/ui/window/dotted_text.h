#pragma once

#include <string>
#include <string_view>

#include "ui/window/canvas.h"

namespace ktv {

// What has room in the width, and beyond it the dots when that is not all.
inline std::string CutWithDots(Canvas& canvas, std::string_view text, const TextStyle& style, int width,
                               const char* dots = "...") {
  const std::string_view fitting = canvas.Fit(text, style, width);
  return std::string(fitting) + (fitting.size() < text.size() ? dots : "");
}

}  // namespace ktv
