/*
 * Drops messages during full-screen video, otherwise ends motions and holds the drawing lock
 * around the box; redraws reach only the named page.
 */
#include "ui/services/live/telling.h"

#include "ui/bars/panels.h"
#include "ui/window/cover.h"
#include "ui/window/window.h"

namespace ktv {

void TellGuest(std::string_view text, MessageKind kind) {
  if (IsFullScreenVideo()) return;
  EndMotions();
  DrawingLock betweenFrames;
  KRMessageBox(text, kind);
}

void RedrawIfCurrent(uint32_t page) {
  if (ModuleOf(gpCurClientView) != page) return;
  gpCurClientView->Draw();
  if (!PageIsHidden()) gpCurClientView->Show();
}

}  // namespace ktv
