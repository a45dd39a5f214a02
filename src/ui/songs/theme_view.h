// The themes: picture buttons that the venue places on a sheet wider than the screen. Each opens the songs of
// its theme among the charts.
#pragma once

#include "ui/window/window.h"

namespace ktv {

void ThemeViewCreate(WindowRecord& view);
void InitThemeHotSpot(
    WindowRecord& view);  // buttons and pictures; the first page asks for them when it is built

extern SharedInt gnThemeOffset, gnMaxThemeOff;  // the sheet is scrolled by, in pixels; at most

}  // namespace ktv
