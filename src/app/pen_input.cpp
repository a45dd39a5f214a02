#include "app/pen_input.h"

#include <algorithm>

#include "app/room/room_changes.h"
#include "app/room_lock.h"
#include "app/song_commands.h"
#include "device/clock.h"
#include "device/log.h"
#include "ktv/message_codes.h"
#include "ktv/play_state.h"
#include "ktv/room/room_state.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/window/cover.h"
#include "ui/window/draw_proc.h"
#include "ui/window/finger.h"
#include "ui/window/hotspots.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "ui/window/small_window.h"
#include "ui/window/touches.h"
#include "ui/window/window.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt nPaPaPaStartTime{0};

namespace {

constexpr char kSource[] = "app/pen_input";

// As the main frame hands touches on
WindowRecord* WindowAt(KRPoint at) {
  WindowRecord* popUp = gpCurSecondaryTopMenu ? gpCurSecondaryTopMenu
                        : gpCurTopMenu        ? gpCurTopMenu
                                              : gpSurveyOpinionTopPanel;
  if (gpReverbMainView) return gpReverbMainView;
  if (gpCurLightControllerView) return popUp ? popUp : gpCurLightControllerView;
  if (ModuleOf(gpCurClientView) == kSurveyPage) return popUp ? popUp : gpCurClientView;
  if (ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_STAGEPICSCALE) return popUp;
  if (KRPtInRect(&gBottomPanel.rcWindow, at)) return &gBottomPanel;
  if (KRPtInRect(&gRightTopPanel.rcWindow, at) && !PopUpCoversBars(at)) return &gRightTopPanel;
  if (gpGreetingTopPanel && KRPtInRect(&gpGreetingTopPanel->rcWindow, at)) return gpGreetingTopPanel;
  if (popUp) return popUp;
  if (KRPtInRect(&gLeftTopPanel.rcWindow, at)) return &gLeftTopPanel;
  return PageHasKeyboard() && OnPageKeyboard(at.x, at.y) ? &gInputSpellView : gpCurClientView;
}

// A key that has gone grey is still that key.
const Hotspot* ButtonUnder(WindowRecord& window, KRPoint at) {
  if (const Hotspot* button = ButtonAt(window, at.x, at.y)) return button;
  const KRPoint inside = {at.x - window.rcWindow.left, at.y - window.rcWindow.top};
  for (const Hotspot& button : window.Hotspots())
    if (button.wFlags & kLive && Hits(button, inside)) return &button;
  return nullptr;
}

const WindowRecord* OpenMessage() {
  for (const WindowRecord* popUp : {gpCurSecondaryTopMenu, gpCurTopMenu})
    if (ModuleOf(popUp) == kMessageBoxPopUp) return popUp;
  return nullptr;
}

UnderFinger Under(KRPoint at) {
  WindowRecord* window = WindowAt(at);
  const Hotspot* button = window ? ButtonUnder(*window, at) : nullptr;
  const uint32_t id = button ? button->dwID : 0;
  // The keys of a pop-up may change the page below it.
  const bool isPopUp = window && (window == gpCurTopMenu || window == gpCurSecondaryTopMenu);
  WindowRecord* page = isPopUp ? nullptr : gpCurClientView;
  UnderFinger under = {
      // The last three have no id of their own.
      .meaning = {.windows = {ModuleOf(page), TopOf(page), ModuleOf(gpCurTopMenu), TopOf(gpCurTopMenu),
                              ModuleOf(gpCurSecondaryTopMenu), gpSurveyOpinionTopPanel != nullptr,
                              gpReverbMainView != nullptr, gpCurLightControllerView != nullptr},
                  .button = id,
                  .record = button && window->on.RecordOf ? window->on.RecordOf(*window, *button) : 0,
                  .isCovered = IsFullScreenVideo() || IsLocked() || gnMultiPointPicShowFlag},
      .counts = window && ((window->on.Counts && window->on.Counts(*window, id)) ||
                           (window->on.CountsAt && window->on.CountsAt(*window, at.x, at.y)) ||
                           (window == gpCurClientView && OnOwnLetters(at.x, at.y)))};
  if (!window) return under;
  // A keyboard comes with its page. The bars always stand there, but what they do closes a message: somebody
  // should have read it.
  const WindowRecord* comes = window == &gInputSpellView ? gpCurClientView
                              : window->since            ? window
                                                         : OpenMessage();
  under.since = comes ? comes->since : 0;
  const bool isTyped = under.counts && !under.meaning.record;  // the same key, however often it is drawn anew
  if (button && !isTyped) under.since = std::max(under.since, button->since);
  return under;
}

TouchFilter touches(Under);

// The reminder that time is up and the shared bill take every touch themselves.
WindowRecord& Target() {
  const uint32_t menu = ModuleOf(gpCurTopMenu);
  return menu == MODULE_TOPMENU_AWOKETIMEOUT || menu == kBillSharePopUp ? *gpCurTopMenu : *gpMainFrame;
}

// What presses and moves have in common. False: they end here.
bool ReachesWindows(int code, int x, int y) {
  if (IsFullScreenVideo() || !gnScreenTouchEnable) return false;
  gdwTCount = nPaPaPaStartTime = int(MonotonicMs() / 1000);
  if (IsLocked()) {
    if (code != MSG_LBUTTONDOWN) return false;
    gnTouchState = 1;
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_LOCKSCREENSHOW, x, y);
    return false;
  }
  if (gnMultiPointPicShowFlag) return false;
  gnDouble = gnStaffTime = 0;
  return gFireStatus == 0;
}

// A client box asks whether the room has been opened meanwhile; the main box is told.
void KnockAtLock() {
  gnTouchState = 0;
  if (gBoxType == kClientBox) {
    const RoomAnswer room = AskWhetherRoomIsOpen(RoomAnswer::kSilent);
    if (room == RoomAnswer::kOpen) return OpenRoom(kFoundOpen, 0);
    gRoom.Follow(room);
  }
  TakeLockMarkAway();
}

void EndAttractScreen() {
  if (!gnMultiPointPicShowFlag) return SwitchVideo();
  UncoverVideo();
  gnMultiPointPicShowFlag = 0;
}

void Release(uint32_t tick, int x, int y) {
  if (gFireStatus) return;
  const EndOfOpeningVideos atEnd;  // the first touch ends them
  if (IsLocked()) return KnockAtLock();
  const bool isTap = !IsTaken({x, y});  // a gesture decides itself what becomes of what covers the page
  if (IsFullScreenVideo() && isTap) return EndAttractScreen();
  if (!gnScreenTouchEnable) return;
  if (gnMultiPointPicShowFlag && isTap) return CloseGestureHint();
  Target().LBtnUp(tick, x, y);
  gnTouchState = 0;
}

}  // namespace

void CloseGestureHint() {
  constexpr int32_t kShowFromBelowHint = 0x37;
  if (gpCurTopMenu) {
    gpCurTopMenu->Draw();
    gpCurTopMenu->Show(nullptr, kShowFromBelowHint);
  } else if (gpCurClientView) {
    gpCurClientView->Show();
  }
  gnMultiPointPicShowFlag = 0;
}

static void Press(uint32_t tick, int x, int y) {
  if (!ReachesWindows(MSG_LBUTTONDOWN, x, y)) return;
  Target().LBtnDown(tick, x, y);
  touches.HasPressed();
  gnTouchState = 1;
}

void PenDown(intptr_t tick, intptr_t position) {
  const int x = PenX(position), y = PenY(position);
  if (touches.Rests({x, y})) return PenMove(tick, position);
  const bool passes = touches.Begins(uint32_t(tick), {x, y});
  DebugLog(kSource, __LINE__,
           !passes            ? "not meant for what is there now"
           : touches.Counts() ? "each tap counts here"
                              : "a double tap is one tap here");
  if (passes) Press(uint32_t(tick), x, y);
}

void PenMove(intptr_t tick, intptr_t position) {
  const int x = PenX(position), y = PenY(position);
  if (const auto start = touches.BeginsDrag({x, y}, 3 * gnRecgRange)) {
    Press(start->tick, start->place.x, start->place.y);
    // Buttons that know no drag would take it for a tap. Keys of a keyboard are too narrow for that.
    if (WindowRecord* window = WindowAt(start->place); window && window != &gInputSpellView)
      ReleaseButtonAt(*window, -1, -1);
  }
  if (touches.Passes() && ReachesWindows(MSG_MOUSEMOVE, x, y)) Target().MouseMove(uint32_t(tick), x, y);
}

void PenUp(intptr_t tick, intptr_t position) {
  const int x = int16_t(PenX(position)), y = int16_t(PenY(position));  // negative: a gesture has taken it
  const auto end = touches.Ends(uint32_t(tick), {x, y});
  if (!end) return;
  gMovedInMs = 0;
  Release(uint32_t(tick), end->x, end->y);
  touches.HasActed(GetTickCount() - uint32_t(gMovedInMs));  // he has watched that
}

}  // namespace ktv
