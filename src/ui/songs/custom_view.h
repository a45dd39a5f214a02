// The custom theme page: the entries of one of the venue's theme modules as a row of tiles, six on the
// screen, below the theme's own pictures. A tile leads to the songs of a singer or of a category.
#pragma once

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

extern SharedInt gnCurActorModuleID;  // the theme module that the page shows

// Its skin comes with the first visit: a venue without such modules need not have one.
WindowRecord* OpenCustomThemePage(int module);

void CustomViewCreate(WindowRecord& view);
void InitCustomHotSpot(WindowRecord& view);

}  // namespace ktv
