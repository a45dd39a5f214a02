// Pages that follow the pen, slide in place of one another, or glide back: plain pictures, without 3-D.
//
// Frames are put together in `work` and shown at the first page's area. A whole slide runs before the call
// returns.
#pragma once

#include "device/box.h"
#include "widget/dc.h"

namespace ktv {

struct TwoPages {
  HDC work;
  HDC first;  // the page that is shown, and its area in this context as on the screen
  int x, y, w, h;
  HDC second;  // the one that takes its place or fills the gap, and its area; of the same size
  int x2, y2, w2, h2;
};

// ---- Slides

void KM_LEFTTORIGHTORCLIENTVIEW(
    const TwoPages& pages);  // flat pages: the second page comes in from the right
void KM_RIGHTTOLEFTORCLIENTVIEW(const TwoPages& pages);  // from the left
void KM_LEFTTORIGHT_LYRIC(
    const TwoPages& pages);  // the open pop-up: the first page comes down over the second
void KM_RIGHTTOLEFT_LYRIC(const TwoPages& pages);  // the second page rises from the bottom

// The open pop-up, sideways. Mind who comes: in these two and their VIP forms the first page enters from the
// left or the second from the right.
void KM_LEFTTORIGHT(const TwoPages& pages);
void KM_RIGHTTOLEFT(const TwoPages& pages);
void KM_LEFTTORIGHT_VIP(const TwoPages& pages);
void KM_RIGHTTOLEFT_VIP(const TwoPages& pages);
// Here the second page always enters: from the left, from the right.
void KM_LEFTTORIGHTLASTPAGENOMAL(const TwoPages& pages);
void KM_RIGHTTOLEFTLASTPAGENOMAL(const TwoPages& pages);
void KM_LEFTTORIGHTLASTPAGE(const TwoPages& pages);  // a little too far, and back
void KM_RIGHTTOLEFTLASTPAGE(const TwoPages& pages);

// Where a slide that a touch has stopped goes on, and the draw thread's gate at that time.
extern SharedInt gnSaveFrame2, gnSaveFrame3, gnSavePauseDrawThread;

// ---- Drags: one frame, the first page `offset` pixels to the right or down

void KM_MOVEPAGE_CLIENTVIEW(const TwoPages& pages, int offset);  // flat pages, sideways
void MoveFlatPageUpright(const TwoPages& pages, int offset);
void KM_MOVEPAGE_TOPLIST(const TwoPages& pages, int offset);  // the open pop-up, up and down
void KM_MOVEPAGE_LYRIC(const TwoPages& pages, int offset);
void KM_MOVEPAGE_SONGER(const TwoPages& pages, int offset);  // sideways

// ---- After a drag: back to rest, or on to the second page when it was pulled far enough

void KM_TRAGBUTTONUP_TOPLIST(const TwoPages& pages, int offset);  // always back
void KM_TRAGBUTTONUP_LYRIC(const TwoPages& pages, int offset);
void KM_TRAGBUTTONUP_SONGER(const TwoPages& pages, int offset);
void KM_TRAGBUTTONUP_VIP(const TwoPages& pages, int offset, bool quick);  // quick: a short pull will do

}  // namespace ktv
