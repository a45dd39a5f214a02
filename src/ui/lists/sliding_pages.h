// A pane of a pop-up whose pages slide sideways under the pen and come to rest on a column: the guest's
// favourite songs, and the users who flashed the guest.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

struct SlidingPane {
  KRRect place;                                      // on the screen, one page wide
  void (*drawPage)(WindowRecord& menu, int target);  // page lCurData into one of the page contexts
  void (*drawCounter)(WindowRecord& menu);           // onto the screen; null: there is none
  void (*updateButtons)(WindowRecord& menu);         // once it rests
};

// Position from the first page, and distance of what is shown from page lCurData, in pixels
extern SharedInt gnGuessILikeOrMyLoveSongMoveLength, gnGuessILikeOrMyLoveSongOffsetLength;
extern SharedInt gnGuessILikeOrMyLoveSongMoveState;  // GlideDirection of the drag

void ResetPane();
void ScrollPane(WindowRecord& menu, const SlidingPane& pane, int distance);  // without showing it
void ShowPane(WindowRecord& menu, const SlidingPane& pane);
// By a page, 1 or -1; false: there is none.
bool TurnPane(WindowRecord& menu, const SlidingPane& pane, int direction);
void DrawNeighbour(WindowRecord& menu, const SlidingPane& pane, int direction);
void SettlePane(WindowRecord& menu, const SlidingPane& pane, int direction,
                int distance);  // on the draw thread

}  // namespace ktv
