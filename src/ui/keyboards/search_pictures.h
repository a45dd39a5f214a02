// The small pictures of the search keyboards.
#pragma once

#include "ui/window/window.h"

namespace ktv {

enum SearchPicture : int {
  kSearchCursor,
  kSearchDown,
  kSearchUp,
  kSearchGreen,
  kSearchBackground,
  kSearchPictures
};

struct DcInfo {
  HDC hdc = nullptr;
  int32_t width = 0, height = 0;
};
extern DcInfo gSearchDcInfo[kSearchPictures];

int SearchPngInit();  // 1, or 0: one of them can't be had

}  // namespace ktv
