/*
 * Drives lists of songs that show two columns at a time on a scrolling band, with the details of
 * each list supplied by its TwoPageList. StartTwoPages starts the band; after that, ShowTwoPages
 * and the drawing functions compose frames from it. The pressed place is shared by all such lists,
 * so starting one clears it.
 */
#include "ui/songs/two_pages.h"

#include "gfx3d/display.h"
#include "ui/lists/list_frame.h"
#include "ui/songs/fly_to_list.h"
#include "ui/window/frame.h"

namespace ktv {

namespace {

constexpr int kLight = 146, kOnScreen = 2;
int pressedPlace = 0;  // from 1

// The band calls this without arguments, hence the global view. With 45 songs at 10 a page there
// are 5 pages, shown as (5 + 1) / 2 = 3 screens; lCurData 2 is screen 3 / 2 + 1 = 2.
void ShowCounter() {
  const WindowRecord* view = gpCurClientView;
  if (!view || view->lPageSize < 1) return;
  const int pages = (view->lDBTotal + view->lPageSize - 1) / view->lPageSize;
  DrawPageCounter((view->lCurData + 1) / kOnScreen + 1, (pages + 1) / kOnScreen);
}

void DrawFrame(const TwoPageList& list, float shift, float opacity, float depth) {
  const ColumnBand& band = list.band();
  BeginListFrame();
  if (pressedPlace) {
    // With 5 rows, place 8 is column 1, row 2, both from 0.
    const int rows = band.Shape().rows, column = (pressedPlace - 1) / rows, row = (pressedPlace - 1) % rows;
    const KRPoint at = {list.press.x + column * band.Shape().pitch, list.press.y + row * list.rowHeight};
    list.putLight ? list.putLight(at) : PutObject(kLight, float(at.x), float(at.y));
  }
  list.band().Draw(shift, opacity, depth);
  if (list.putMore) list.putMore(shift, opacity, depth);
  PutEdge(shift, opacity, depth);
  DrawDownloadingTip(band.Offset());
}

}  // namespace

void StartTwoPages(const TwoPageList& list, WindowRecord& view, ColumnBand::Painter paint) {
  pressedPlace = 0;
  // Needs an lPageSize above 0. Each page becomes one column of the band.
  const int pages = (view.lDBTotal + view.lPageSize - 1) / view.lPageSize;
  const auto showCounter = list.showCounter ? list.showCounter : ShowCounter;
  list.band().Start(view, {.columns = pages, .onScreen = kOnScreen, .paint = std::move(paint)}, showCounter);
  showCounter();
}

int SongOf(const TwoPageList& list, const WindowRecord& view, uint32_t command) {
  const int place = list.placeOf(command);
  // With 5 rows and column 2 first, place 7 is song 2 * 5 + 7 - 1 = 16. Places behind the last
  // song give -1.
  const int song = list.band().First() * list.band().Shape().rows + place - 1;
  return place && song >= 0 && song < view.lDBTotal ? song : -1;
}

void TurnTwoPages(const TwoPageList& list, WindowRecord& view, int direction) {
  list.band().Scroll(direction * kOnScreen);
  view.Show(nullptr, 0);
}

void DrawTwoPages(const TwoPageList& list, float shift, float opacity, float depth) {
  FrameLock frame;
  DrawFrame(list, shift, opacity, depth);
  ShowListFrame();
}

// Draws the list at rest without ShowListFrame.
void DrawTwoPagesAgain(const TwoPageList& list, int copy) {
  FrameLock frame;
  DrawFrame(list, 0, 1, 0);
  if (copy) GFX3D_GetDisplay();
}

void ShowTwoPages(const TwoPageList& list, WindowRecord& view, Hotspot* button, int32_t code) {
  if (button) {
    const bool down = (code & 0xff00) == kShowPressed;
    pressedPlace = down ? list.placeOf(button->dwID) : 0;
    // A song's press shows as the light in the next frame; other buttons are repainted.
    if (!list.placeOf(button->dwID)) {
      DrawEdgeButton(view, *button, down ? int(kPressed) : int(button->wState));
      if (list.uploadMore) list.uploadMore();
    }
    return DrawTwoPages(list);
  }
  switch (code & 0xffff) {
    case kShowSpringEnd:
    case kShowSpringStart:
      return list.band().SpringBack();
    case kKeepShowing:
      return ShowUnderPopUp(view);
    default:
      DrawTwoPages(list);
  }
}

}  // namespace ktv
