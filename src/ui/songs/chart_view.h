// The charts: rankings of a first-page module or of the whole venue, the songs of a theme with its sorts, and
// the songs that can be scored. dwModuleID, set by the opener, chooses; tabs above the list choose further.
#pragma once

#include "ui/window/window.h"

namespace ktv {

enum ChartPage : uint32_t {
  kCharts = 0x50000000,      // of module gnCurModuleID, 0: of the venue. data: which songs, 7 all
  kThemeChart = 0x11600000,  // theme gnCurThemeSongType, named gszThemeNavigationName
  kScoredSongs = 0x51000000,
  kSoundChart = 0x52000000,  // songs without a video, by their kind
};

extern SharedInt gnTopLibOffset;  // how far the pages are from rest, in pixels

void TopLibViewCreate(WindowRecord& view);
void SubTypeSongViewInitHst(WindowRecord& view);  // with the skin: the button that drops a filter

}  // namespace ktv
