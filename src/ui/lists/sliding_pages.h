// A pane of a pop-up whose pages slide sideways under the pen and come to rest on a column: the guest's
// favourite songs, and the users who flashed the guest.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ui/window/finger.h"
#include "ui/window/window.h"

namespace ktv {

// The pop-up's Draw makes what the guest sees at rest, also half-way between two pages: a message box may lie
// over it meanwhile. The page contexts hold whole pages only while the pane moves.
struct SlidingPane {
  KRRect place;                                      // on the screen, one page wide
  void (*drawPage)(WindowRecord& menu, int target);  // page lCurData into one of the page contexts
  void (*showCounter)(WindowRecord& menu);
};

// Position from the first page, and distance of what is shown from page lCurData, in pixels
extern SharedInt gnGuessILikeOrMyLoveSongMoveLength, gnGuessILikeOrMyLoveSongOffsetLength;
extern SharedInt gnGuessILikeOrMyLoveSongMoveState;  // GlideDirection of the drag

void ResetPane();
void ScrollPane(WindowRecord& menu, const SlidingPane& pane, int distance);     // without showing it
void ScrollToPage(WindowRecord& menu, const SlidingPane& pane, int direction);  // likewise; 1 or -1
void RestPane(WindowRecord& menu, const SlidingPane& pane);  // on the nearest column, and shows the pop-up
bool StopPane(WindowRecord& menu, const SlidingPane& pane);  // for a press. False: it moved, this is no tap
void SettlePane(WindowRecord& menu, const SlidingPane& pane, int direction,
                int distance);  // on the draw thread

struct PanePen {
  KRRect grip = {};  // where it drags, borders excluded
  Finger finger;
  int direction = 0;
  bool drags = false;  // the pane

  void Down(const KRRect& where, uint32_t tick, int x, int y);
  void Move(WindowRecord& menu, const SlidingPane& pane, uint32_t tick, int x, int y);
  // Posts that draw message, which takes the pane on in the direction of the drag. False: it stands on one.
  bool GlideToColumn(const SlidingPane& pane, int drawCode) const;
};

}  // namespace ktv
