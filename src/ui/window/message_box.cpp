/*
 * Shows a text in a box, either as the pop-up itself or as a secondary box over another pop-up.
 * KRMessageBox and KRSecondaryMessageBox choose between refilling an open box, closing what is in
 * the way and opening a new one. MsgBoxTopMenuCreate hooks up the handlers, loads the skin and
 * prepares the blur. The two roles are told apart by gpCurSecondaryTopMenu alone, so it must point
 * to a secondary box before Create runs and may be cleared in Destroy only after the role was
 * read.
 */
#include "ui/window/message_box.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <iterator>

#include "device/clock.h"
#include "device/log.h"
#include "gfx3d/display.h"
#include "ktv/message_codes.h"
#include "ui/window/draw_proc.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_effects.h"
#include "ui/window/pop_up.h"
#include "ui/window/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "ui/window/service_slots.h"
#include "ui/window/small_window.h"
#include "ui/window/surroundings.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnKSongDataIndex{0}, gnKUserCommandType{0};

namespace {

constexpr char kSource[] = "ui/message_box";
constexpr KRRect kScreen = {0, 0, kPanelWidth, kPanelHeight};

enum MessageButton : uint32_t { kClose = 0x60100000, kUpload = 0xf1900001, kDontUpload = 0xf1900002 };

bool IsSecondary(const WindowRecord& box) { return gpCurSecondaryTopMenu == &box; }

// ---- May it appear?

// A box over a half-finished frame would stay in pieces.
const char* WhatForbidsIt() {
  if (SomethingMoves()) return "存在自动效果";
  if (gnIsChangeSkin == 1 || HoldsDrawingLock()) return nullptr;
  TryLockGuard drawing(gDrawDCMutex);
  return drawing ? nullptr : "正在进行自动效果";
}

void Log(std::string_view text) {
  if (!text.empty()) DebugLog(kSource, __LINE__, "%.*s", int(text.size()), text.data());
}

// Puts a new text into a box that is already open, without closing it and building it again.
void Refill(WindowRecord& box, std::string_view text, int kind) {
  box.SetText(text);
  box.Draw(kind);
  box.Show();
}

}  // namespace

void KRMessageBox(std::string_view text, int kind) {
  if (gnIsLockScreen) return KRDebugFunction(kSource, __LINE__, "gnIsLockScreen is true return\n");
  // While the pen is down on the pop-up, the box must not replace it under the guest's hand.
  if (gpCurTopMenu && GetCurLButtonDownView() == gpCurTopMenu) {
    return KRDebugFunction(kSource, __LINE__, "用户正在操作topmenu");
  }
  ResetCurLButtonDownView();
  if (const char* reason = WhatForbidsIt()) return KRDebugFunction(kSource, __LINE__, reason);
  Log(text);
  CloseSecondaryTopMenu();
  // Asked in this order: an open box takes the new text, another pop-up may insist on staying, and
  // only then is a new box opened.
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
  // Asked anew, because CloseTopMenu may just have cleared it. With nothing to lie over, the box
  // becomes an ordinary one, and KRMessageBox applies its own checks.
  if (!gpCurTopMenu) {
    if (gbPicIsShow || gnDouble == 3) SwitchVideo();
    return KRMessageBox(text, kind);
  }
  Log(text);
  OpenSecondaryTopMenu(kMessageBoxMenu, {.text = text, .draw = kind});
}

int MessageBoxWndProcHint(std::string_view text, int kind) {
  // The view may be gone when the message is handled and needn't end in a null, so the message
  // carries a terminated copy on the heap. Nothing here frees it.
  return KM_SendNotifyMessage(nullptr, WM_DRAW_MESSAGEBOX, intptr_t(strndup(text.data(), text.size())), kind);
}

// ---- Creating

namespace {

bool ParseSkin(WindowRecord& box) {
  SkinFile& skin = gPbtTempForTopMenu[kMessageBoxMenu];
  if (skin.bytes && ParsePngHotspotFromHst(skin.bytes.get(), skin.size, box, 1)) return true;
  KRDebugFunction(kSource, __LINE__, "Client View parse FAILED ......");
  // Dropped so that the same bad bytes aren't parsed again for the next box.
  skin = {};
  return false;
}

// Both blurs are needed as long as the box is open: that behind the pop-up and that behind the box over it.
void BlurBehindSecondary(const WindowRecord& box) {
  const KRRect below = gpCurTopMenu ? gpCurTopMenu->rcWindow : KRRect{};
  // TopmenuBlur works in ghBlurDC, which still holds the blur behind the pop-up. That part is set
  // aside first, the new blur goes to ghBlurDC2, and the old one is put back. Without the spare
  // context nothing is blurred, as the pop-up's blur would be lost.
  MemoryDC kept(CreateCompatibleDCEx(ghDC, kPanelWidth, kPanelHeight));
  if (!kept) return;
  CopyArea(kept.get(), ghBlurDC, below);
  TopmenuBlur();
  CopyArea(ghBlurDC2, ghBlurDC, box.rcWindow);
  CopyArea(ghBlurDC, kept.get(), below);
}

void ReleaseSkin(WindowRecord& box) {
  box.on.IdlePro = nullptr;
  box.SetText({});
  box.pData.reset();
  box.hBGBitmap.reset();
  box.pHotspot.reset();
  box.llUserData = 0;
}

void RestoreLabel() {
  // -1 means that no label was saved; setting it again below makes a second call harmless to
  // gnCurLable.
  if (gnSaveOldLabel == -1) return;
  gnCurLable = gnSaveOldLabel.load();
  gnSaveOldLabel = -1;
}

// ---- The pop-up below a secondary box

void ComposePopUp(HDC to, const WindowRecord& menu) {
  CopyArea(to, ghScrMemDC, kScreen);
  DrawBackdrop(to, menu, menu.rcWindow);
  LayOver(to, ghScrMemDC2, to, menu.rcWindow);
  if (menu.dwModuleID == kLoginForRoomPopUp || menu.dwModuleID == kLoginWithCardPopUp) {
    LayOver(to, ghScrMemDC5, to, menu.rcWindow);
  }
}

void ShowPopUpAgain(WindowRecord& menu) {
  if (menu.dwModuleID == kMessageCentrePopUp && menu.lDBTotal > menu.lPageSize) PrepareNeighbours(menu);
  menu.Draw();
  // Put together in ghScrMemDC1 and copied in one go, so the screen doesn't show the layers one
  // after the other.
  ComposePopUp(ghScrMemDC1, menu);
  CopyArea(ghDC, ghScrMemDC1, kScreen);
}

void Destroy(WindowRecord& box) {
  RestoreLabel();
  // Read before the pointers are cleared: afterwards IsSecondary would say no, and the pop-up
  // below would be dropped as well.
  const bool wasSecondary = IsSecondary(box), wasConfirmation = box.dwModuleID == kUploadQuestionPopUp;
  ReleaseSkin(box);
  if (wasSecondary) {
    gpCurSecondaryTopMenu = nullptr;
    if (gpCurTopMenu) ShowPopUpAgain(*gpCurTopMenu);
  } else {
    if (wasConfirmation) gnKUserCommandType = 0;
    gpCurTopMenu = nullptr;
    ShowPageAfterMessage();
  }
  // Comes after the pointers have changed, so that the closed box is no longer among the open
  // windows.
  PublishOpenWindows();
  if (!gpCurTopMenu && TopOf(gpCurClientView) == kStarSlapInPlayPage) gServiceSlots.resumeStarSlap();
}

}  // namespace

void ShowPageAfterMessage() {
  constexpr uint32_t kShownAsTheyStand[] = {
      MODULE_CLIENTVIEW_ACTORSELVIEW,   kMastersPage, kCustomThemePage, kTaxiPage, kDrivingPage,
      MODULE_CLIENTVIEW_VIPROOMGIRLVIEW};
  if (!gpCurClientView || gnIsChangeSkin) return;
  const uint32_t page = gpCurClientView->dwModuleID;
  if (page == kSurveyPage) gpCurClientView->Draw();
  // The survey page was drawn afresh above and, like the pages in the list, is shown with code 0.
  // Other pages get SHOWNEXTANDPROCPAGE.
  const bool asItStands =
      page == kSurveyPage || std::count(std::begin(kShownAsTheyStand), std::end(kShownAsTheyStand), page);
  gpCurClientView->Show(nullptr, asItStands ? 0 : int32_t(SHOWNEXTANDPROCPAGE));
}

void MsgBoxTopMenuCreate(WindowRecord& box) {
  box.rcWindow = {308, 190, 979, 522};
  box.nLeftShadow = 82;
  box.nTopShadow = 90;
  box.nRightShadow = 90;
  box.nBottomShadow = 82;
  box.on.Destroy = Destroy;
  box.on.HandleLBtnUp = MsgBoxTopMenuHandleLBtnUp;
  box.on.Draw = MsgBoxTopMenuDrawWindow;
  box.on.Show = MsgBoxTopMenuShowWindow;
  // A file that breaks off may leave some buttons behind; they go too, and the box stays without
  // any.
  if (!ParseSkin(box)) box.pHotspot.reset();
  if (IsSecondary(box)) return BlurBehindSecondary(box);
  BlurPage();
}

// ---- Showing

namespace {

// The button is blended, so its ground has to be rebuilt first or the old frame would shine
// through. ghScrMemDC1 gets the page and pop-up from ghScrMemDC3, then the blur and the box's
// background; only then does the frame go to ghDC.
void ShowSecondaryButton(const WindowRecord& box, const Hotspot& button, int frame) {
  const KRRect place = PlaceOf(box, button.rcHotspot);
  const int w = place.right - place.left, h = place.bottom - place.top;
  CopyArea(ghScrMemDC1, ghScrMemDC3, place);
  LayOver(ghScrMemDC1, ghBlurDC2, ghScrMemDC1, place);
  if (HDC background = box.hBGBitmap.get()) {
    KRBitBltEx(ghScrMemDC1, place.left, place.top, w, h, 49, background, button.rcHotspot.left,
               button.rcHotspot.top, w, h, ghScrMemDC1, place.left, place.top, w, h, 0, 0);
  }
  KRBitBltEx(ghDC, place.left, place.top, w, h, 49, button.hBitmap.get(), 0, frame * h, w, h, ghScrMemDC1,
             place.left, place.top, w, h, 0, 255);
}

void ShowSecondary(const WindowRecord& box) {
  const KRRect& place = box.rcWindow;
  LayOver(ghScrMemDC3, ghBlurDC2, ghScrMemDC3, BodyOf(box));
  if (HDC background = box.hBGBitmap.get()) {
    // Never reads past the background: if the box is 671 wide and the picture 600, 600 columns are
    // blended.
    const int w = std::min(box.Width(), background->psd->xres),
              h = std::min(box.Height(), background->psd->yres);
    KRBitBltEx(ghScrMemDC3, place.left, place.top, w, h, 49, background, 0, 0, w, h, ghScrMemDC3, place.left,
               place.top, w, h, 0, 0);
  }
  LayOver(ghScrMemDC3, ghScrMemDC6, ghScrMemDC3, place);
  CopyArea(ghDC, ghScrMemDC3, gpCurClientView ? gpCurClientView->rcWindow : place);
  SleepMs(20);
  Set2DIsDisplay();
}

}  // namespace

void MsgBoxTopMenuShowWindow(WindowRecord& box, Hotspot* button, int32_t code) {
  // Frame codes with one of these bits are ignored for buttons: 0x402 draws nothing, while 0x002
  // draws frame 2. For the whole box the code goes on to ShowPopUp.
  constexpr int32_t kFromFramework = kShowReleased | kShowPressed | 0x400;  // of buttons without such a frame
  if (button && (!button->hBitmap || code & kFromFramework)) return;
  const int frame = code & 0xFF;
  if (!IsSecondary(box)) return button ? ShowButtonFrame(box, *button, frame) : ShowPopUp(box, code);
  // Both ways of showing a secondary box start from ghScrMemDC3, so the pop-up below is composed
  // there first.
  if (gpCurTopMenu) ComposePopUp(ghScrMemDC3, *gpCurTopMenu);
  button ? ShowSecondaryButton(box, *button, frame) : ShowSecondary(box);
}

int MsgBoxTopMenuHandleLBtnUp(WindowRecord& box, uint32_t command) {
  DebugLog(kSource, __LINE__, "MsgBoxTopMenuHandleLBtnUp dwID = 0x%x\n", command);
  switch (command) {
    case kUpload:
      // The box closes before the page gets the command, so the page handles it without the
      // question still open. The page pointer is read only after that.
      CloseTopMenu();
      if (gpCurClientView) gpCurClientView->HandleLBtnUp(kUploadConfirmed);
      break;
    case kDontUpload:
      CloseTopMenu();
      break;
    case kClose:
      IsSecondary(box) ? CloseSecondaryTopMenu() : CloseTopMenu();
      break;
  }
  return 0;
}

}  // namespace ktv
