// How a guest leaves a page that a tile has opened. The first page and the sections define it.
#pragma once

#include "ui/window/window.h"

namespace ktv {

// "Back": to the tiles of the section from which he came, else to the first page. Of `how` a page sets what
// it does differently, such as `show` or `effect`; `mode` is set here.
void LeavePage(Opening how = {});

// "Home": to the first page, as by the top bar's own button. A running game asks first.
int LeaveForFirstPage();

}  // namespace ktv
