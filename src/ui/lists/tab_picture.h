// A tab in a row of them, made of the skin's pieces; the row has a cap at each end.
#pragma once

#include <string_view>

#include "ui/window/window.h"

namespace ktv {

// One frame below the other: normal, pressed, chosen.
Picture TabPicture(std::string_view name, int width, int height, bool isFirst, bool isLast);

}  // namespace ktv
