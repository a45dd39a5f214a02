#include "ui/window/refresh.h"

#include "ui/window/window.h"

namespace ktv {

// A window may close others while it follows.
void Announce(uint32_t changes) {
  if (gpCurClientView) gpCurClientView->Follow(changes);
  if (gpCurTopMenu) gpCurTopMenu->Follow(changes);
  if (gpCurSecondaryTopMenu) gpCurSecondaryTopMenu->Follow(changes);
  gRightTopPanel.Follow(changes);
  gBottomPanel.Follow(changes);
}

}  // namespace ktv
