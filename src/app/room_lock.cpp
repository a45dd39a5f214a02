/*
 * Gives a locked room its interface back: the lock picture goes, the room counts as open, then the
 * codes, the light and the panels follow.
 */
#include "app/room_lock.h"

#include "device/box.h"
#include "device/log.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/room/room_state.h"
#include "ui/bars/playback_bar.h"
#include "ui/skin/lock_screen.h"
#include "ui/window/cover.h"
#include "ui/window/small_window.h"
#include "ui/window/window.h"
#include "widget/input.h"

namespace ktv {

bool IsLocked() { return gnIsLockScreen && !gRoom.IsCleaned(); }

void UnlockRoom(int light) {
  KRDebugFunction("app/room_lock", __LINE__, "get room states OPEN");
  TakeLockPictureAway();
  gRoom.Opens();
  updateQRCodeInfo();
  if (light) SendLight(light);
  gBottomPanel.Initialize();
  gBottomPanel.Draw();
  // With a pop-up open the page is not drawn, as it would paint over it.
  if (gpCurTopMenu || !gpCurClientView) return RefreshPlaybackBar();
  gpCurClientView->Draw();
  gpCurClientView->Show();
}

}  // namespace ktv
