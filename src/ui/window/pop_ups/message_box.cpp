/*
 * Shows a text in a box and carries out what its buttons ask. KRMessageBox opens the box as the
 * top pop-up after several tests; KRSecondaryMessageBox lays it over an open pop-up, or hands over
 * to KRMessageBox when none is left. A message box that is already the top one is refilled instead
 * of opened again. The upload question shares the record's handlers, and its consent goes to the
 * page as kUploadConfirmed.
 */
#include "ui/window/pop_ups/message_box.h"

#include "device/clock.h"
#include "device/log.h"
#include "ktv/cloud/partner_link.h"
#include "ui/window/cover.h"
#include "ui/window/draw_proc.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "ui/window/small_window.h"
#include "ui/window/surroundings.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnKSongDataIndex{0}, gnKUserCommandType{0};

namespace {

constexpr char kSource[] = "ui/message_box";

enum MessageButton : uint32_t { kClose = 0x60100000, kUpload = 0xf1900001, kDontUpload = 0xf1900002 };

bool IsSecondary(const WindowRecord& box) { return gpCurSecondaryTopMenu == &box; }

// ---- May it appear?

// A box over a half-finished frame would stay in pieces.
const char* WhatForbidsIt() {
  if (SomethingMoves()) return "存在自动效果";
  // Both cases pass without trying gDrawDCMutex; null means that nothing forbids the box.
  if (gnIsChangeSkin == 1 || HoldsDrawingLock()) return nullptr;
  LockGuard turnEnds(gKaraokThreadMutex);  // a tile that turns its picture is no reason
  constexpr int kPatienceMs = 250;         // nor is a worker that has the lock for a moment
  for (int waited = 0; waited < kPatienceMs; ++waited) {
    // The lock is released again on return: this only finds out that no frame is being drawn, and
    // holds nothing for the caller.
    if (TryLockGuard drawing(gDrawDCMutex); drawing) return nullptr;
    SleepMs(1);
  }
  return "正在进行自动效果";
}

// The log is broadcast: it gets no card's number.
void Log(std::string_view text) {
  // Without the label find gives npos and the whole text stays; a text that begins with it logs
  // nothing.
  text = text.substr(0, text.find("卡号:"));
  if (!text.empty()) DebugLog(kSource, __LINE__, "%.*s", int(text.size()), text.data());
}

// The text must be in the record before Draw, which reads it from there.
void Refill(WindowRecord& box, std::string_view text, int kind) {
  box.SetText(text);
  box.Draw(kind);
  box.Appear(kShowAgain);  // who taps meant the last text
}

}  // namespace

void KRMessageBox(std::string_view text, int kind) {
  if (gnIsLockScreen) return KRDebugFunction(kSource, __LINE__, "gnIsLockScreen is true return\n");
  // A touch on the open pop-up goes first and the text is dropped; a touch elsewhere is forgotten
  // below.
  if (gpCurTopMenu && GetCurLButtonDownView() == gpCurTopMenu) {
    return KRDebugFunction(kSource, __LINE__, "用户正在操作topmenu");
  }
  ResetCurLButtonDownView();
  if (const char* reason = WhatForbidsIt()) return KRDebugFunction(kSource, __LINE__, reason);
  // Logged before the last test, so a text that StaysOpen keeps out can still be found in the log.
  Log(text);
  CloseSecondaryTopMenu();
  if (ModuleOf(gpCurTopMenu) == kMessageBoxPopUp) return Refill(*gpCurTopMenu, text, kind);
  if (StaysOpen(gpCurTopMenu, kMessage)) return;
  OpenTopMenu(kMessageBoxMenu, {.text = text, .draw = kind});
}

void KRSecondaryMessageBox(std::string_view text, int kind) {
  if (gnIsLockScreen) return KRDebugFunction(kSource, __LINE__, "gnIsLockScreen is true return\n");
  CloseSecondaryTopMenu();
  const uint32_t open = ModuleOf(gpCurTopMenu);
  if (open == kMessageBoxPopUp) {
    Log(text);
    return Refill(*gpCurTopMenu, text, kind);
  }
  // The upload confirmation is the same box, which can't lie over itself.
  if (open == MODULE_TOPMENU_SELECTED || open == kUploadQuestionPopUp) CloseTopMenu();
  // Read anew, since the pop-up may just have been closed. Without one there is nothing to lie
  // over, and the box becomes the top pop-up.
  if (!gpCurTopMenu) {
    if (gbPicIsShow || IsFullScreenVideo()) SwitchVideo();
    return KRMessageBox(text, kind);
  }
  Log(text);
  OpenSecondaryTopMenu(kMessageBoxMenu, {.text = text, .draw = kind});
}

// ---- Creating

namespace {

void RestoreLabel() {
  // -1 means that no label is saved. Setting it again below makes a second close leave gnCurLable
  // alone.
  if (gnSaveOldLabel == -1) return;
  gnCurLable = gnSaveOldLabel.load();
  gnSaveOldLabel = -1;
}

void Destroy(WindowRecord& box) {
  gnTovelLastButtonID = gnTovelDrinkEnterLeft = 0;  // a card that comes now carries out no command
  RestoreLabel();
  if (box.dwModuleID == kUploadQuestionPopUp) gnKUserCommandType = 0;
  WindowRecord* below = IsSecondary(box) ? gpCurTopMenu : nullptr;
  // Only a list longer than one page has neighbours to prepare: 9 entries at 8 a page do, 8 don't.
  if (ModuleOf(below) == kMessageCentrePopUp && below->lDBTotal > below->lPageSize) PrepareNeighbours(*below);
}

}  // namespace

// The window measures 671 by 332; the shadows leave a body of 499 by 160, the band in which
// message_text.cpp centres its lines. Change them together.
void MsgBoxTopMenuCreate(WindowRecord& box) {
  SetUpPopUp(
      box,
      {.place = {308, 190, 979, 522},
       .shadows = {82, 90, 90, 82},
       .pageAgain = PageAgain::kAsItNeeds,
       .badSkin = "Client View parse FAILED ......"},
      {.Destroy = Destroy, .HandleLBtnUp = MsgBoxTopMenuHandleLBtnUp, .Draw = MsgBoxTopMenuDrawWindow});
}

int MsgBoxTopMenuHandleLBtnUp(WindowRecord& box, uint32_t command) {
  DebugLog(kSource, __LINE__, "MsgBoxTopMenuHandleLBtnUp dwID = 0x%x\n", command);
  switch (command) {
    case kUpload:
      // Closed before the page gets its command, so that whatever the page opens is not closed in
      // its place. Don't use `box` after this.
      CloseTopMenu();
      if (gpCurClientView) gpCurClientView->HandleLBtnUp(kUploadConfirmed);
      break;
    case kDontUpload:
      CloseTopMenu();
      break;
    case kClose:
      // Takes the box itself, as it may be the top pop-up or the secondary one.
      ClosePopUp(box);
      break;
  }
  return 0;
}

}  // namespace ktv
