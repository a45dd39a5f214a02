#include "app/room/gestures.h"

#include "app/pen_input.h"
#include "device/log.h"
#include "ktv/queue/playlist.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/panels.h"
#include "ui/bars/playback_bar.h"
#include "ui/services/users/users.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/refresh.h"
#include "ui/window/screen_state.h"
#include "ui/window/small_window.h"
#include "widget/input.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// A guest who has made a gesture needs its hint no more.
enum Hint : int { kSidewaysHint = 0, kTwoFingersHint = 2, kGrabHint = 3, kDownHint = 5 };

bool GesturesAct() {
  if (gnScreenTouchEnable && !gnIsLockScreen && !DeviceHasScreen()) return true;
  KRDebugFunction("app/gestures", __LINE__, "the gesture is ignored");
  return false;
}

void PressOnBar(uint32_t button, Hint hint) {
  PressPlaybackBar(button);
  gMultiPointDCInfoDone[hint] = 1;
}

// The gesture opens a window, which comes over a hint and over the attract screen.
void UncoverInterface() {
  gnMultiPointPicShowFlag = 0;
  ResumeThreadLock();
  SwitchVideo();
}

}  // namespace

void SwipeToNextSong(intptr_t, intptr_t) {
  if (GesturesAct()) PressOnBar(BOTTOMPANEL_NEXT, kSidewaysHint);
}

void SwipeToReplay(intptr_t, intptr_t) {
  if (GesturesAct()) PressOnBar(BOTTOMPANEL_REPLAY, kSidewaysHint);
}

void SwipeLastSongAhead(intptr_t, intptr_t) {
  InsertMedia(GetSongListTotalCount(gbNeedPlayed) - 1, 0, gbNeedPlayed);
  if (!GesturesAct() || IsFullScreenVideo()) return;
  gnMultiPointPicShowFlag ? CloseGestureHint() : Announce(kQueueChanged);
}

void SwipeToSelectedSongs(intptr_t, intptr_t) {
  if (!GesturesAct()) return;
  UncoverInterface();
  if (gpCurSecondaryTopMenu) return CloseSecondaryTopMenu();
  if (PaymentIsOpen()) return;
  if (gpCurTopMenu) return CloseTopMenu();
  ToggleSelectedSongs();
  PlacePageVideo(false);
  RefreshPlaybackBar();
  gMultiPointDCInfoDone[kDownHint] = 1;
}

void GrabForFirstPage(intptr_t, intptr_t) {
  if (!GesturesAct()) return;
  UncoverInterface();
  CloseTopMenu();
  ResetCurLButtonDownView();
  GoHome();
  RefreshPanel(gLeftTopPanel);
  gMultiPointDCInfoDone[kGrabHint] = 1;
}

// While nobody is logged in, the guest's own page is the one that binds his phone.
void SwipeToOwnPage(intptr_t, intptr_t) {
  if (!GesturesAct()) return;
  UncoverInterface();
  gMultiPointDCInfoDone[kTwoFingersHint] = 1;
  if (!TurnToNextUser()) PressPlaybackBar(BOTTOMPANEL_PHONE);
}

}  // namespace ktv
