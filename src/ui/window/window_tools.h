// Small things that a window may want: a scroll bar, a page counter, one button less.
#pragma once

#include "ui/window/window.h"

namespace ktv {

// A vertical bar on a black track; places count from the open pop-up's corner. compose 1 shows it at once.
void ScrollBarOnTopMenuDraw(HDC to, int x, int y, int width, int trackHeight, int barTop, int barLength,
                            int compose);
void KRDrawPageCount(HDC to, int page, int pages, const KRRect& place);  // page: from 0
void RemoveFromChain(WindowRecord& window, uint32_t command);            // the first button with that command
// Empties a pop-up, and makes the 3-D picture of the two keyboards that have one. None is open afterwards.
void TopMenuTextureInit(int index);
void ResetKMasterTypeName();  // the captions of the masters' tabs among the numbered texts

}  // namespace ktv
