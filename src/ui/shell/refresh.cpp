/*
 * Brings the bars, the open pop-up and the current page up to date after something outside them
 * has changed. Functions for a certain page or pop-up first compare the id of the open window and
 * leave the screen alone if it is another one. The usual path is Initialize where the content may
 * have changed, then Draw, then Show with a code for how it appears. Where a pop-up lies over the
 * page, the page is drawn but shown in a gentler way or not at all, so that it doesn't cover the
 * pop-up.
 */
#include "ui/window/refresh.h"

#include <algorithm>
#include <initializer_list>

#include "device/clock.h"
#include "device/lock.h"
#include "ktv/confession.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/room/notices.h"
#include "ui/bars/panels.h"
#include "ui/bars/right_top_panel.h"
#include "ui/bars/room_recordings.h"
#include "ui/home/status_icons.h"
#include "ui/services/live/live.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/songs/pages/song_view.h"
#include "ui/window/background.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/screen_state.h"
#include "widget/decoder_windows.h"
#include "widget/krdc.h"
#include "widget/open_windows.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

std::atomic<uint64_t> gPlaybackBarChanges{0};
SharedInt gSelItemForBrodcastPre{0}, gSelItemForMoviePre{0};

namespace {

constexpr int32_t kShowBroadcastPreview = 69;

bool IsAmong(uint32_t id, std::initializer_list<uint32_t> ids) {
  return std::find(ids.begin(), ids.end(), id) != ids.end();
}

void Redraw(WindowRecord& window, int32_t code = kShowAgain) {
  window.Draw();
  window.Show(nullptr, code);
}

}  // namespace

// ---- The bars

void RefreshPlaybackBar() {
  if (ModuleOf(gpCurClientView) != kSurveyPage) RefreshPanel(gBottomPanel);
  if (ClimaxKeyIsOld()) RefreshTopPanel();
}

void RestartPlaybackBar() {
  // Held until the function returns, so it spans both the new set-up of the bar and its redraw.
  FirstPageHold hold;
  gBottomPanel.Initialize();
  RefreshPlaybackBar();
}

void PressPlaybackBar(uint32_t command) { gBottomPanel.HandleLBtnUp(command); }

void RefreshTopPanel() {
  gRightTopPanel.Draw();
  // The panel has been drawn by now even if it may not appear over a full-screen video or the
  // survey, so its picture is current when it is next shown.
  if (!IsFullScreenVideo() && ModuleOf(gpCurClientView) != kSurveyPage) gRightTopPanel.Show();
}

void RefreshAfterReplay() { RefreshTopPanel(); }

void RefreshPlayingSong() {
  FirstPageHold hold;
  NextMedia(0);
}

// ---- Pop-ups

void RefreshSelectedSongs() {
  if (ModuleOf(gpCurTopMenu) != MODULE_TOPMENU_SELECTED) return;
  constexpr int32_t kNeighbours = int32_t(SHOWNEXTANDPROCPAGE);
  const bool showsHint = gnMultiPointPicShowFlag != 0;
  const bool showsVideo = TopOf(gpCurTopMenu) == kSelectedVideoPopUp;
  gpCurTopMenu->Initialize();
  // The video pop-up takes its code alone: full screen with the hint, the top band without it. The
  // other forms add the neighbours to the code, with full screen or a plain repeat.
  Redraw(*gpCurTopMenu, showsVideo ? (showsHint ? kShowFullScreen : kShowTopBand)
                                   : kNeighbours | (showsHint ? kShowFullScreen : kShowAgain));
}

void RefreshTuneBoard() {
  if (TopOf(gpCurTopMenu) == kTunePopUp) Redraw(*gpCurTopMenu);
}

void RefreshLightBoard() {
  if (ModuleOf(gpCurTopMenu) == kLightPopUp) Redraw(*gpCurTopMenu);
}

void CloseSecondaryPopUp() { CloseSecondaryTopMenu(); }
void ClosePopUps() { CloseTopMenu(); }

// Some of these pop-ups are told by their top id, the others by their module id; a new one must go
// into the list that fits its id.
bool PaymentIsOpen() {
  return IsAmong(TopOf(gpCurTopMenu),
                 {kPayByAlipayPopUp, kPayByWeChatPopUp, MODULE_TOPMENU_MOVIEPAY_QRCODE, kLotteryCodePopUp}) ||
         IsAmong(ModuleOf(gpCurTopMenu), {kDrinkQrPayPopUp, kStarSlapPayPopUp, kStarSlapResultPopUp});
}

// True means that the caller has to hold back. The page that plays a confession is enough, and so
// is the flag without that page; ask only decides whether the guest is told.
bool InThisViewsDoNothingBreakNow(int ask) {
  if (TopOf(gpCurClientView) != MODULE_CONFESS_PLAYING && !GetConfessingFlag()) return false;
  if (ask) KRMessageBox("正在表白中，请稍等 !!", kFailure);
  return true;
}

// ---- Hall broadcasts. Their page is a view, and a pop-up with the volume.

void RefreshBroadcastPage() {
  RefreshBroadcastView();
  WindowRecord* page = TopOf(gpCurTopMenu) == kBroadcastPage ? gpCurTopMenu : nullptr;
  if (!page) return;
  const bool previews = KRGetBroadcastStatus1() != 0;
  const int x = page->rcWindow.left + 519, y = page->rcWindow.top + 50;
  // The place counts from the corner of the pop-up: with its left edge at 100 the video starts at
  // x = 619. It is set before the pop-up is drawn and shown.
  if (previews && gSelItemForMoviePre) SetSlaveWindow(x, y, 720, 376, 1, 0);
  page->Initialize();
  Redraw(*page, previews ? kShowBroadcastPreview : int32_t(kShowAgain));
  if (previews && gSelItemForMoviePre) CopyArea(ghDC, ghScrMemDC, {x, y, x + 720, y + 370});
}

// ---- Recordings

namespace {

enum RecordingPage : uint32_t {
  kRoomRecordings = kRecordingsPage,
};

}  // namespace

void ShowVideoThroughPopUp() {
  if (TopOf(gpCurTopMenu) != kSelectedVideoPopUp) return;
  const int x = gpCurTopMenu->rcWindow.left + 93, y = gpCurTopMenu->rcWindow.top + 120;
  // Target and both sources are the same rectangle of the same surface, so no picture is brought
  // in from elsewhere.
  KRBitBltEx(ghDC, x, y, 580, 400, 1, ghDC, x, y, 580, 400, ghDC, x, y, 580, 400, 0, 0);
}

void RefreshCurrentView() {
  const uint32_t page = ModuleOf(gpCurClientView);
  if (!IsAmong(page, {kRoomRecordings, kWorksPage, kContestSongsPage, kActivitySongsPage})) return;
  gpCurClientView->Draw();
  // A lock that can't be had is taken as the sign of a glide. The page is already drawn by then,
  // so skipping Show loses nothing.
  const bool glides = !TryLockGuard(gDrawDCMutex);  // then its next frame shows it
  if (!glides && !IsFullScreenVideo()) {
    gpCurClientView->Show(nullptr, gpCurTopMenu ? int32_t(kKeepShowing) : int32_t(kShowAgain));
    ShowVideoThroughPopUp();
  }
  RefreshPanel(gBottomPanel);
}

void RefreshRecordings(bool listChanged) {
  if (ModuleOf(gpCurClientView) != kRoomRecordings) return;
  WindowRecord& view = *gpCurClientView;
  CloseSecondaryTopMenu();
  const bool keepsPopUp = ModuleOf(gpCurTopMenu) == kMessageBoxPopUp || StaysOpen(gpCurTopMenu, kMessage);
  if (!keepsPopUp) {
    gdwTCount = int(GetMyTickCount());
    CloseTopMenu();
  }
  // Without a change of the list a new drawing is enough.
  if (listChanged) view.Initialize();
  view.Draw();
  // With a pop-up left open the page is drawn but not shown, as it would cover it.
  if (!keepsPopUp) view.Show();
}

// ---- Phone messages

void RefreshPhoneMessages() {
  CloseSecondaryTopMenu();
  if (ModuleOf(gpCurClientView) != kMainPage) return;
  gpCurClientView->Draw();
  if (!gpCurTopMenu) {
    gpCurClientView->Show();
    return;
  }
  // The message centre shows the messages itself and needs a new drawing; another pop-up is shown
  // again as it is.
  if (ModuleOf(gpCurTopMenu) == kMessageCentrePopUp) gpCurTopMenu->Draw();
  gpCurTopMenu->Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
}

}  // namespace ktv
