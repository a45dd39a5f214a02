// Photos as phones take them: larger than anything that a context draws.
#pragma once

#include <cstdint>

#include "widget/dc.h"
#include "widget/image.h"

namespace ktv {

constexpr int64_t kMostPixels = 4096 * 3072;  // of a picture that is decoded whole

bool IsTooLargeToDraw(const KRImage& image);  // said of PNG and JPEG files only
MemoryDC ScaledDown(const KRImage& image);    // to about a TV's size; null: it can't be decoded

}  // namespace ktv
