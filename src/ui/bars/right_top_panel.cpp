/*
 * Draws the panel in the top right corner and runs its buttons. Drawing sets the state of the
 * buttons from what plays and which pop-up is open, and showing brings the result to the screen.
 * The main box works out whether the climax can be jumped to and sends that state out when it
 * draws; a client box passes lyrics and climax requests on to it. RightTopPanelHandleLBtnUp runs a
 * button's command, then initializes and draws the panel again. RightTopPanelCreate has to come
 * first, since it sets the handlers and loads the skin.
 */
#include "ui/bars/right_top_panel.h"

#include <cstdlib>
#include <optional>
#include <string>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/lock.h"
#include "ktv/cloud/statistics.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/net/query.h"
#include "ktv/net/stream.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "osd/lyrics.h"
#include "platform/board.h"
#include "ui/bars/panels.h"
#include "ui/bars/playback_bar.h"
#include "ui/bars/record_control.h"
#include "ui/songs/pages/song_view.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "ui/window/service_slots.h"
#include "widget/open_windows.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt SONGCLIMAXBT_Status{3};
SharedInt gnSearchCursorPos{0};

namespace {

constexpr KRRect kCorner = {990, 0, 1280, 80};
constexpr int kLyricNotice = 56, kClimaxNotice = 1005;
// The high bits say what kind of message it is and the low ones carry the state: a disabled climax
// button goes out as 0x10000003.
constexpr int kAskMainBox = 0x20000000, kClimaxState = 0x10000000;

bool IsMainBox() { return gBoxType == kMainBox; }

// ---- What the buttons show

bool CanJumpToClimax() {
  return !KRGetSongClimaxStatus() && NowPlays(VIDEO_SONG) && !KRGetNetSportEventLiveStatus() && SongPlays() &&
         GetPlayingMediaType() != SONGPLAY_MAKEMV && (!gIsScoreThread || !gScoreThrdStat) &&
         !RecordsOrPlaysBack() && hKtvVideo;  // not while a phone's video is there in place of the song
}

int ClimaxState() { return CanJumpToClimax() ? kNormal : kDisabled; }

void Set(Hotspot& button, bool isVisible, int state) {
  if (isVisible)
    button.wFlags |= kLive;
  else
    button.wFlags &= uint16_t(~kLive);
  button.wState = uint16_t(state);
}

void ApplyState(Hotspot& button) {
  const bool isMain = IsMainBox();
  switch (button.dwID) {
    case kStartRecordCommand:
    case kStopRecordCommand:
      Set(button, false, kDisabled);
      break;
    case kLyricsOnButton:
    case kLyricsOffButton: {
      // On the main box one of the two lyrics buttons is live: with gnUseChangeLyricFlg at 0 the
      // one that turns them on, otherwise the one that turns them off. On a client box neither is.
      const bool shown = isMain && (gnUseChangeLyricFlg != 0) == (button.dwID == kLyricsOffButton);
      Set(button, shown, shown ? kNormal : kDisabled);
      break;
    }
    case kClimaxButton:
      Set(button, isMain, SONGCLIMAXBT_Status);
      break;
    case kSearchButton: {
      const bool isOpen =
          ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_SEARCH && button.wFlags & (kStateFrame >> kHeld);
      Set(button, true, isOpen ? kHeld : kNormal);
      break;
    }
  }
}

void UpdateTexture() { UpdatePiece(150, kCorner); }

int RightTopPanelDrawWindow(WindowRecord& panel, int) {
  if (DeviceHasScreen()) return 1;
  if (IsMainBox()) {
    SONGCLIMAXBT_Status = ClimaxState();
    STBSendInfo(kClimaxNotice, kClimaxState | SONGCLIMAXBT_Status);
  }
  for (Hotspot& button : panel.Hotspots()) {
    // Read before ApplyState writes the state anew. Only a normal button is then turned to
    // pressed, so a disabled or held one keeps its look under the finger.
    const bool isPressed = IsUnderFinger(panel, button);
    ApplyState(button);
    if (isPressed && button.wState == kNormal) button.wState = kPressed;
  }
  ShowNoBGModuleHotspot(nullptr, panel);
  UpdateTexture();
  if (ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_SEARCH) ComposePanel(ghScrMemDC, panel, kCorner);
  return 1;
}

void ShowUnderPopUp(uint32_t popUp) {
  if (popUp == MODULE_TOPMENU_SELECTED) {
    gpCurTopMenu->Show();
  } else {
    ShowWithPopUps(kCorner);
  }
}

void RightTopPanelShowWindow(WindowRecord& panel, Hotspot* button, int32_t code) {
  if (DeviceHasScreen() || (ModuleOf(gpCurClientView) == kStarSlapPage && IsStarSlapGame(gpCurClientView)))
    return;
  // Without a button the whole corner is shown; with one, just that button's new frame, whose
  // number is the low byte of code. On a locked screen the picture in memory is still composed,
  // but not copied to the display.
  if (!button) {
    ComposePanel(ghScrMemDC, panel, kCorner);
    if (gnIsLockScreen) return;
    if (gpCurTopMenu) {
      ShowUnderPopUp(ModuleOf(gpCurTopMenu));
      return;
    }
    CopyArea(ghDC, ghScrMemDC, kCorner);
    ShowPageAgain();
    return;
  }
  if (!button->hBitmap) return;
  DrawButtonFrame(panel, *button, code & 0xff);
  // Under a pop-up only the button's own rectangle goes to the display, so the rest of the corner
  // does not paint over the pop-up.
  if (gpCurTopMenu) {
    ComposePanel(ghDC, panel, PlaceOf(panel, button->rcHotspot));
    return;
  }
  UpdateTexture();
  ComposePanel(ghDC, panel, kCorner);
  if (gpCurClientView) gpCurClientView->Show();
}

// ---- The pen

void RightTopPanelLButtonDown(WindowRecord& panel, uint32_t, int x, int y) {
  if (ModuleOf(gpCurTopMenu) == kLoginForRoomPopUp || IsStarSlapGame(gpCurClientView)) return;
  StopPageForPanel(panel);
  if (gnTreathIsInUpdata != 1) PressButtonAt(panel, x, y);
}

void RightTopPanelLButtonUp(WindowRecord& panel, uint32_t, int x, int y) {
  if (IsStarSlapGame(gpCurClientView)) {
    gServiceSlots.leaveStarSlap(x, y);
    return;
  }
  gnSearchCursorPos = x - panel.rcWindow.left;
  ReleaseButtonAt(panel, x, y);
  ResumeThreadLock();
}

int RightTopPanelInit(WindowRecord& panel, intptr_t text, intptr_t, intptr_t) {
  constexpr int kDefaultText = 222;
  panel.SetText(text && gpCurTopMenu ? reinterpret_cast<const char*>(text) : UserText(kDefaultText));
  return 1;
}

// ---- Transliterated lyrics

void SwitchLyrics(bool on) {
  // A client box only sends the request. The main box answers with the request plus a result:
  // switching on gives 0x10000002 when done, and 0x10000003 when a payment is open, in which case
  // nothing is switched.
  constexpr int kOn = 0x10000000, kOff = 0x20000000, kDone = 2, kBusy = 3;
  const int request = on ? kOn : kOff;
  if (!IsMainBox()) {
    STBSendInfo(kLyricNotice, request);
    return;
  }
  CloseSecondaryTopMenu();
  if (PaymentIsOpen()) {
    STBSendInfo(kLyricNotice, request + kBusy);
    return;
  }
  CloseTopMenu();
  gnUseChangeLyricFlg = on;
  KRMessageBox(on ? "已为您开启音译版歌词字幕~" : "已为您关闭音译版歌词字幕~", kSuccess);
  SaveOperateButtonData(1, 1, 1, 0, on ? "A100000017" : "A100000018");
  STBSendInfo(kLyricNotice, request + kDone);
}

// ---- The climax

enum class Climax { kJumped, kUnknown, kOutOfRange };

// Empty if the query brings no answer. Only the first of the five points is used, and JumpToClimax
// checks its range.
std::optional<float> FirstClimaxPoint() {
  uint32_t id = 0;
  SongName name;
  std::string serial, actor;
  uint8_t mediaType = 0;
  GetPlayingMediaMoreInfo(id, name, mediaType, serial, actor);
  auto answer = Query<ClimaxReply>(Ask::kVenue,
                                   CommandText("GetSongClimaxLocation SongID:%d STBIP:%s Version:%d\r\n\r\n",
                                               atoi(serial.c_str()), m_szMyIP, 2));
  if (answer.empty()) return {};
  return answer[0].fClimaxPointTime[0];
}

void JumpTo(float percent) {
  constexpr int kMainDecoder = 0, kSettles = 200, kUnit = 1024;
  // The decoder is silenced for the jump and 200 ms after it, but only if the sound was on; a mute
  // that was already there stays.
  const bool isMuted = info.Mute != 0;
  // A share of the file's length, then cut into units of 1024: 25 per cent of 104857600 is
  // 26214400, which gives 25600.
  const auto position = int64_t(double(float(gnVideoFileLength)) * double(percent) / 100);
  if (!isMuted) KM_MpegDecoderSetMute(kMainDecoder, 1);
  KRKtvJump(int(position / kUnit));
  if (isMuted) return;
  SleepMs(kSettles);
  KM_MpegDecoderSetMute(kMainDecoder, 0);
}

Climax JumpToClimax() {
  constexpr int kStop = 5;
  const std::optional<float> point = FirstClimaxPoint();
  if (!point) {
    KRSetSongClimaxStatus(0);
    return Climax::kUnknown;
  }
  // While this is 1, CanJumpToClimax is false and the button is disabled; both failures put it
  // back to 0.
  KRSetSongClimaxStatus(1);
  gnIsTransVideoStart = 0;
  ScoreInfo.state = kStop;
  gIsScoreStop = 1;
  // The negated form also refuses NaN, which fails both comparisons; 0 and 100 themselves are
  // accepted.
  if (!(*point >= 0 && *point <= 100)) {
    KRSetSongClimaxStatus(0);
    return Climax::kOutOfRange;
  }
  JumpTo(*point);
  return Climax::kJumped;
}

void PressClimax() {
  const bool scores = (gIsScoreThread || NowPlays(SONGPLAY_GAME)) && gScoreThrdStat;
  if (scores || RecordsOrPlaysBack()) return;
  if (!IsMainBox()) {
    STBSendInfo(kClimaxNotice, kAskMainBox);
    return;
  }
  const Climax result = JumpToClimax();
  if (result == Climax::kJumped)
    RestartPlaybackBar();  // a paused song goes on
  else
    KRMessageBox("正在播放的歌曲 \t暂不支持跳转高潮演唱 !!", kFailure);
  if (result != Climax::kOutOfRange) SaveOperateButtonData(1, 1, 1, 0, "A100000019");
}

// ---- Search

void ToggleSearch(WindowRecord& panel) {
  SaveOperateButtonData(1, 1, 1, 0, "A100000020");
  if (PaymentIsOpen() || gServiceSlots.exitGame(&panel, uint32_t(kSearchButton))) return;
  const bool wasOpen = ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_SEARCH;
  CloseTopMenu();
  // The panel is drawn once the menu is there, because only then can ApplyState find the search
  // menu on top and give the button its held look.
  if (!wasOpen) OpenTopMenu(kSearchMenu, {.afterInitialize = [](WindowRecord&) { gRightTopPanel.Draw(); }});
}

void Follow(WindowRecord&, uint32_t changes) {
  if (changes & kSongChanged && !HidesSongChange()) RefreshTopPanel();
}

}  // namespace

// Compares the state last drawn with one worked out now. A client box gets false, since its state
// comes from the main box.
bool ClimaxKeyIsOld() { return IsMainBox() && SONGCLIMAXBT_Status != ClimaxState(); }

int RightTopPanel_SongClimax() {
  SaveOperateButtonData(1, 1, 1, 0, "A100000019");
  return JumpToClimax() == Climax::kJumped;
}

// An ID counts only within its own panel: 0x92000001 is search here, but switches the scores off
// in the playback bar. The panel is initialized and drawn again even when the view holds the
// command back.
int RightTopPanelHandleLBtnUp(WindowRecord& panel, uint32_t id) {
  if (!InThisViewsDoNothingBreakNow(1)) {
    switch (id) {
      case kLyricsOnButton:
      case kLyricsOffButton:
        SwitchLyrics(id == kLyricsOnButton);
        break;
      case kStopRecordCommand:
        StopSongRecording();
        RefreshPanel(gBottomPanel);
        break;
      case kClimaxButton:
        PressClimax();
        break;
      case kSearchButton:
        ToggleSearch(panel);
        break;
    }
  }
  panel.Initialize(intptr_t(gpCurTopMenu ? gpCurTopMenu->czNavigation : nullptr));
  panel.Draw();
  if (!PageIsHidden()) panel.Show();
  return 1;
}

void RightTopPanelCreate() {
  WindowRecord& panel = gRightTopPanel;
  panel.rcWindow = kCorner;
  panel.on.Create = [](WindowRecord&) { RightTopPanelCreate(); };
  panel.on.Destroy = [](WindowRecord& panel) { panel.pHotspot.reset(); };
  panel.on.Initialize = RightTopPanelInit;
  panel.on.LBtnUp = RightTopPanelLButtonUp;
  panel.on.LBtnDown = RightTopPanelLButtonDown;
  panel.on.HandleLBtnUp = RightTopPanelHandleLBtnUp;
  panel.on.Draw = RightTopPanelDrawWindow;
  panel.on.Show = RightTopPanelShowWindow;
  panel.on.Follow = Follow;
  LoadPanelSkin("RightTopPanel.hst", panel);
}

void RefreshTopPanel() {
  // Drawn in any case, so that its picture is up to date when the panel may be shown again.
  gRightTopPanel.Draw();
  if (!IsFullScreenVideo() && ModuleOf(gpCurClientView) != kSurveyPage) gRightTopPanel.Show();
}

}  // namespace ktv
