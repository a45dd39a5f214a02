/*
 * Turns messages about the room's time into what its guests see: a pop-up or a line on the info
 * bar with the minutes left, and a stop once the time is up. A venue prompt runs through
 * TakeTimePrompt and TimePrompt to Remind or StopParty, and notices go out to the client boxes on
 * the way. FollowReminder and FollowTimeUp act on such notices and send no reminder on. glTPState
 * remembers between prompts whether the next one has to open the pop-up.
 */
#include "app/room/time_prompts.h"

#include <algorithm>
#include <string>

#include "app/room/screen.h"
#include "app/song_commands.h"
#include "device/log.h"
#include "ktv/room/client_boxes.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "osd/caption.h"
#include "osd/info_bar.h"
#include "ui/services/reminder/reminder.h"
#include "ui/window/cover.h"
#include "ui/window/draw_proc.h"
#include "ui/window/small_window.h"
#include "ui/window/window.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/time_prompts";
enum Notice : int { kMinutesLeft = 25, kNoTimeLeft = 26, kRoomOpened = 48 };

constexpr int kPopUpIsDue = 0x8000, kMinutesBits = 0xfff;
// -1 has the bit 0x8000 set as well, so the first reminder after the end opens the pop-up again.
int glTPState = kPopUpIsDue;  // and the minutes that were told last; -1: time is up

// Client boxes hear that it is no longer up, also those that come later.
void LetTimeGoOn() {
  // Asked before TimeGoesOn, which ends the very state that is tested here.
  if (gBoxType == kMainBox && gRoom.IsTimeUp()) STBSendInfo(kRoomOpened, 0);
  gRoom.TimeGoesOn();
}

void Remind(int minutes, unsigned state) {
  constexpr int kBeforeMinutes = 92, kAfterMinutes = 93, kUsualColour = -1;
  if (SomethingMoves() && !gRoom.IsTimeUp()) return;
  LetTimeGoOn();
  // At the start the bit is set: a quiet prompt with 15 opens the pop-up, and 15 is stored without
  // the bit. Once that pop-up is closed, a quiet 10 goes to the info bar, but state 2 sets the bit
  // and opens it again.
  if (state != kPromptQuiet) glTPState |= kPopUpIsDue;
  const std::string text = UserText(kBeforeMinutes) + std::to_string(minutes) + UserText(kAfterMinutes);
  const bool isOpen = ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_AWOKE;
  if (isOpen || glTPState & kPopUpIsDue) {
    STBSendInfo(kMinutesLeft, minutes);
    TakeWholeScreen();
    CloseDeviceViews();
    ShowMinutesLeft(minutes);
    if (!isOpen) glTPState &= ~kPopUpIsDue;
  } else {
    SetInfoBarMessage(text);
  }
  SetOsdShowWord(text.c_str(), kCaptionPlaying, 1, std::max(gi8LanguageID - 2, 0), nullptr, 0, kUsualColour);
  glTPState = (glTPState & kPopUpIsDue) | (minutes & kMinutesBits);
}

void StopParty() {
  gRoom.TimeIsUp();
  TakeWholeScreen();
  if (gBoxType == kMainBox) ClientTimePrompt();
  CloseDeviceViews();
  if (ModuleOf(gpCurClientView) == kSurveyPage) BackToFirstPage();
  ShowTimeIsUp();
}

}  // namespace

void TimePrompt(int minutes, unsigned state) {
  DebugLog(kSource, __LINE__, "LeftTime = %d,iTPState = %d\n", minutes, int(state));
  if (state == kPromptEnds) {
    glTPState = kPopUpIsDue;
    LetTimeGoOn();
    CloseReminder();
  } else if (state < kTimeIsUp) {
    Remind(minutes, state);
  } else if (state == kTimeIsUp) {
    if (gBoxType == kMainBox) STBSendInfo(kNoTimeLeft, minutes);
    StopParty();
    glTPState = -1;
  }
}

void TakeTimePrompt(intptr_t prompt, intptr_t) {
  // 131087 is 2 << 16 | 15: state 2 with 15 minutes left.
  const auto state = unsigned(prompt >> 16);
  // Guests may sit behind the lock picture: they are told once a server has said so.
  if (gnIsLockScreen && gRoom.IsUnknown()) state == kTimeIsUp ? gRoom.TimeIsUp() : gRoom.TimeGoesOn();
  if (gnIsLockScreen) return;
  SwitchVideo();
  TimePrompt(int(prompt & 0xFFFF), state);
}

void FollowReminder(intptr_t text, intptr_t) {
  int minutes = 0;
  if (gnIsLockScreen || !ReadField(CommandFields(text), "TIME:", minutes)) return;
  if (SomethingMoves() && !gRoom.IsTimeUp()) return KRDebugFunction(kSource, __LINE__, "WM_UDP_AWOKE1 break");
  gRoom.TimeGoesOn();
  TakeWholeScreen();
  ShowMinutesLeft(minutes);
}

// A list that glides must not lose it. Who knows it already may have a payment or a message open.
void FollowTimeUp(intptr_t, intptr_t) {
  const bool isKnown = gRoom.IsTimeUp() && gpCurTopMenu;
  if (!gnIsLockScreen && !isKnown) StopParty();
}

void CloseReminder() {
  CloseTopMenu();
  ResetCurLButtonDownView();
}

}  // namespace ktv
