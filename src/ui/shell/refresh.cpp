#include "ui/window/refresh.h"

#include <algorithm>
#include <initializer_list>

#include "device/clock.h"
#include "device/lock.h"
#include "ktv/engine/broadcast.h"
#include "ktv/confession.h"
#include "ktv/engine/engine.h"
#include "ktv/room/notices.h"
#include "ktv/engine/record_play.h"
#include "ui/window/background.h"
#include "ui/window/hotspots.h"
#include "ui/window/message_box.h"
#include "ui/bars/room_recordings.h"
#include "ui/bars/panels.h"
#include "ui/window/pop_up.h"
#include "ui/window/screen_state.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/songs/pages/song_view.h"
#include "ui/home/status_icons.h"
#include "widget/decoder_windows.h"
#include "widget/krdc.h"
#include "widget/open_windows.h"
#include "widget/screens.h"

namespace ktv {

std::atomic<uint64_t> gPlaybackBarChanges{0};
SharedInt gSelItemForBrodcastPre{0}, gSelItemForMoviePre{0};
SharedInt gDownSelectFlag{0}, gUpSelectFlag{0}, gUpSelectFlagBroadcastMid{0}, gUpSelectFlagIsPreview{0},
    gUpSelectFlagIsBroadcasting{0};

namespace {

constexpr uint32_t kBroadcastPage = 0xf110001;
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
}

void RestartPlaybackBar() {
  FirstPageHold hold;
  gBottomPanel.Initialize();
  RefreshPlaybackBar();
}

void PressPlaybackBar(uint32_t command) { gBottomPanel.HandleLBtnUp(command); }

void RefreshTopPanel() {
  gRightTopPanel.Draw();
  if (!IsFullScreenVideo()) gRightTopPanel.Show();
}

void RefreshAfterReplay() { RefreshTopPanel(); }

void RefreshPlayingSong() {
  FirstPageHold hold;
  NextMedia(0);
}

// ---- Pop-ups

void RefreshSelectedSongs() {
  if (ModuleOf(gpCurTopMenu) != kSelectedSongs) return;
  constexpr int32_t kNeighbours = int32_t(SHOWNEXTANDPROCPAGE);
  const bool showsHint = gnMultiPointPicShowFlag != 0;
  const bool showsVideo = TopOf(gpCurTopMenu) == kVideoTab;
  gpCurTopMenu->Initialize();
  Redraw(*gpCurTopMenu, showsVideo ? (showsHint ? kShowFullScreen : kShowTopBand)
                                   : kNeighbours | (showsHint ? kShowFullScreen : kShowAgain));
}

void RefreshTuneBoard() {
  if (TopOf(gpCurTopMenu) == 0xf0e0000) Redraw(*gpCurTopMenu);
}

void RefreshLightBoard() {
  if (ModuleOf(gpCurTopMenu) == 0xf0e0001) Redraw(*gpCurTopMenu);
}

void CloseSecondaryPopUp() { CloseSecondaryTopMenu(); }
void ClosePopUps() { CloseTopMenu(); }

bool PaymentIsOpen() {
  return IsAmong(TopOf(gpCurTopMenu), {0xf260001, 0xf260003, 0xf350009, 0xf360001}) ||
         ModuleOf(gpCurTopMenu) == 0xf36000c;
}

bool InThisViewsDoNothingBreakNow(int ask) {
  constexpr uint32_t kConfessionPlays = 0x9f400003;
  if (TopOf(gpCurClientView) != kConfessionPlays && !GetConfessingFlag()) return false;
  if (ask) KRMessageBox("正在表白中，请稍等 !!", kFailure);
  return true;
}

// ---- Hall broadcasts. Their page is a view, and a pop-up with the volume.

void RefreshBroadcastPage() {
  WindowRecord* page = TopOf(gpCurTopMenu) == kBroadcastPage ? gpCurTopMenu : nullptr;
  if (!page) return;
  const bool previews = KRGetBroadcastStatus1() != 0;
  const int x = page->rcWindow.left + 519, y = page->rcWindow.top + 50;
  if (previews && gSelItemForMoviePre) SetSlaveWindow(x, y, 720, 376, 1, 0);
  page->Initialize();
  Redraw(*page, previews ? kShowBroadcastPreview : int32_t(kShowAgain));
  if (previews && gSelItemForMoviePre) CopyArea(ghDC, ghScrMemDC, {x, y, x + 720, y + 370});
}

static void ForgetBroadcastChoice() {
  for (SharedInt* flag : {&gDownSelectFlag, &gUpSelectFlag, &gUpSelectFlagBroadcastMid,
                          &gUpSelectFlagIsPreview, &gUpSelectFlagIsBroadcasting})
    *flag = 0;
}

void RefreshBroadcastView() {
  if (TopOf(gpCurClientView) != kBroadcastPage) {
    ForgetBroadcastChoice();
    return;
  }
  if (IsFullScreenVideo()) return;
  const int first = KRGetInBroadcast(), second = KRGetInBroadcast1();
  if (second && !gUpSelectFlagIsBroadcasting) return;
  gpCurClientView->Initialize();
  if (first && !second) {
    gUpSelectFlag = first;
    gUpSelectFlagIsPreview = 0;
    gUpSelectFlagIsBroadcasting = 1;
  } else {
    ForgetBroadcastChoice();
  }
  Redraw(*gpCurClientView);
}

// ---- Recordings

namespace {

enum RecordingPage : uint32_t {
  kRoomRecordings = kRecordingsPage,
  kMyWorks = 0x64000000,
  kSquareSongs = 0x66000000,
  kActivitySongs = 0x68000000,
};

}  // namespace

void ShowVideoThroughPopUp() {
  if (TopOf(gpCurTopMenu) != kVideoTab) return;
  const int x = gpCurTopMenu->rcWindow.left + 93, y = gpCurTopMenu->rcWindow.top + 120;
  KRBitBltEx(ghDC, x, y, 580, 400, 1, ghDC, x, y, 580, 400, ghDC, x, y, 580, 400, 0, 0);
}

void RefreshCurrentView() {
  const uint32_t page = ModuleOf(gpCurClientView);
  if (KRGetRecordCommandType() != kRecordPlayback) {
    ClearPlayingMarks();
    STBSendInfo(29, RECORD_PLAY_STOPPED);
  }
  if (!IsAmong(page, {kRoomRecordings, kMyWorks, kSquareSongs, kActivitySongs})) return;
  gpCurClientView->Draw();
  if (!IsFullScreenVideo()) {
    gpCurClientView->Show(nullptr, gpCurTopMenu ? int32_t(kKeepShowing) : int32_t(kShowAgain));
    ShowVideoThroughPopUp();
  }
  RefreshPanel(gBottomPanel);
}

void RefreshRecordings(bool listChanged) {
  if (ModuleOf(gpCurClientView) != kRoomRecordings) return;
  WindowRecord& view = *gpCurClientView;
  CloseSecondaryTopMenu();
  const bool keepsMessage = ModuleOf(gpCurTopMenu) == kMessageBox;
  if (!keepsMessage) {
    gdwTCount = int(GetMyTickCount());
    CloseTopMenu();
  }
  if (listChanged) view.Initialize(0, 0, keepsMessage ? kMessageBox : 0);
  view.Draw();
  if (!keepsMessage) view.Show();
}

// ---- Phone messages

void RefreshPhoneMessages() {
  constexpr uint32_t kMessageCentre = 0xf360000;
  if (ModuleOf(gpCurClientView) != kMainPage) return;
  gpCurClientView->Draw();
  if (!gpCurTopMenu) {
    gpCurClientView->Show();
    return;
  }
  if (ModuleOf(gpCurTopMenu) == kMessageCentre) gpCurTopMenu->Draw();
  gpCurTopMenu->Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
}

}  // namespace ktv
