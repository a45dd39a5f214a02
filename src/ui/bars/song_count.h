// The number of selected songs, where it is shown.
#pragma once

#include "widget/dc.h"

namespace ktv {

// Place 0: on the playback bar; 1: as a badge on the open pop-up's tab.
void KRSelectedSongCountDraw(HDC to, int place);

}  // namespace ktv
