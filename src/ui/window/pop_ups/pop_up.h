// How a pop-up comes onto the screen: its content, over its background picture, over the blurred page.
//
// A paged pop-up draws its page into one of three contexts and its neighbours into the others, so that a drag
// only copies pixels.
#pragma once

#include <cstdint>

#include "platform/board.h"
#include "ui/window/window.h"

namespace ktv {

enum PageTarget : int {
  kCurrentPage = 0,
  kNextPage = 1,
  kPreviousPage = -1,
  kHighlightedPage = -2,
  kButtonsOnly = 3
};
HDC PageContext(int target);  // null for kButtonsOnly

KRRect BodyOf(const WindowRecord& menu);                         // without the shadow around it
KRRect PlaceOf(const WindowRecord& menu, const KRRect& inside);  // from the pop-up's place to the screen's

void ForgetList(WindowRecord& menu);  // records, place among them and text

// All areas are places on the screen, the same in every context.
void ClearArea(HDC to, const KRRect& area, uint32_t colour = 0);
void CopyArea(HDC to, HDC from, const KRRect& area);
void CopyRows(HDC to, int y, HDC from, const KRRect& rows);  // to another height
void LayOver(HDC to, HDC upper, HDC lower, const KRRect& area);
// A whole picture over what is there; null draws nothing. At its own size it is cut at the context's edges.
void LayScaled(HDC to, const KMRect& box, HDC picture);
void LayAt(HDC to, int x, int y, HDC picture);

HDC ContentOf(const WindowRecord& menu);  // where it draws: ghScrMemDC2, as the secondary one ghScrMemDC6
// The page, the pop-up below a secondary one, blur or veil, and the background.
void DrawBackdrop(HDC to, const WindowRecord& menu, const KRRect& area);
void DrawPopUps(HDC to, const KRRect& area);  // ghScrMemDC with those that are open over it
void ShowWithPopUps(const KRRect& area);      // that, on the panel
void ShowContent(const WindowRecord& menu, HDC content,
                 const KRRect& area);  // over the backdrop, on the panel

// The whole pop-up from its current page. Code kShowWhole restores the screen around it first and returns the
// panel from 3-D.
void ShowPopUp(const WindowRecord& menu, int32_t code);
void ShowButtonFrame(const WindowRecord& menu, const Hotspot& button, int frame);

inline bool WantsNeighbours(int32_t code) {
  return (uint32_t(code) & SHOWNEXTANDPROCPAGE) == SHOWNEXTANDPROCPAGE;
}

// A button's frame for a state, one below the other in its picture; 0 when it has none of its own.
int FrameOf(const Hotspot& button, int state);

// Draws the pages before and after the current one; `pages` of them form a ring.
void PrepareNeighbours(WindowRecord& menu);

}  // namespace ktv
