// Pages that follow the pen, slide in place of one another, or glide back: plain pictures, without 3-D.
//
// The first page stands at its area in its context, the second page at its own area; frames are put together
// in `work` and shown at the first area. Callers pass areas of the same size. A whole slide runs before the
// call returns.
#pragma once

#include "device/box.h"
#include "widget/dc.h"

namespace ktv {

using PageSlide = void(HDC work, HDC first, int x, int y, int w, int h, HDC second, int x2, int y2, int w2,
                       int h2);
using PageDrag = void(HDC work, HDC first, int x, int y, int w, int h, HDC second, int x2, int y2, int w2,
                      int h2, int offset);

// ---- Slides

PageSlide KM_LEFTTORIGHTORCLIENTVIEW;  // flat pages: the second page comes in from the right
PageSlide KM_RIGHTTOLEFTORCLIENTVIEW;  // from the left
PageSlide KM_LEFTTORIGHT_LYRIC;  // the open pop-up: the first page comes down from the top, the second leaves
PageSlide KM_RIGHTTOLEFT_LYRIC;  // the second page rises from the bottom

// The open pop-up, sideways.
PageSlide KM_LEFTTORIGHTLASTPAGENOMAL, KM_RIGHTTOLEFTLASTPAGENOMAL;
PageSlide KM_LEFTTORIGHTLASTPAGE, KM_RIGHTTOLEFTLASTPAGE;  // run a little too far and come back
PageSlide KM_LEFTTORIGHT, KM_RIGHTTOLEFT;                  // in five quick steps
PageSlide KM_LEFTTORIGHT_VIP, KM_RIGHTTOLEFT_VIP;

// Where a slide that a touch has stopped goes on: frames still to show, and the gate as it was.
extern SharedInt gnSaveFrame2, gnSaveFrame3, gnSavePauseDrawThread;

// ---- Drags: one frame with the first page moved by `offset`, the second page in the gap

PageDrag KM_MOVEPAGE_CLIENTVIEW;  // sideways
PageDrag KM_MOVEPAGE_TOPLIST;     // the open pop-up, up and down
PageDrag KM_MOVEPAGE_LYRIC;
PageDrag KM_MOVEPAGE_SONGER;

// ---- After a drag: the page glides back to rest, or on to the second page when it was pulled far enough

PageDrag KM_TRAGBUTTONUP_TOPLIST;  // always back
PageDrag KM_TRAGBUTTONUP_LYRIC;
PageDrag KM_TRAGBUTTONUP_SONGER;
void KM_TRAGBUTTONUP_VIP(HDC work, HDC first, int x, int y, int w, int h, HDC second, int x2, int y2, int w2,
                         int h2, int offset, int quick);

}  // namespace ktv
