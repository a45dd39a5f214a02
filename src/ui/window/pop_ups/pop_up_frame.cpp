/*
 * Sets a pop-up up, keeps what it needs while it is open and puts things back when it goes.
 * SetUpPopUp installs the slots, hangs an OpenFrame on the record, loads the skin, pauses the page
 * and then makes the blur or veil; Destroy lets go of this and shows what lay below. In between,
 * Draw fills the content context and Show brings it to the panel. Destroy needs the OpenFrame and
 * does nothing for a record without one.
 */
#include "ui/window/pop_ups/pop_up_frame.h"

#include <algorithm>
#include <iterator>

#include "device/log.h"
#include "gfx3d/display.h"
#include "ui/window/background.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr KRRect kScreen = {0, 0, kPanelWidth, kPanelHeight};

// ---- What it covers

bool CoversGame() { return TopOf(gpCurClientView) == kStarSlapInPlayPage; }

void PausePage() {
  constexpr int kRunning = 0;
  PauseThreadLock();
  if (CoversGame() && gServiceSlots.starSlapState() == kRunning) gServiceSlots.pauseStarSlap();
}

void ResumePage() {
  ResumeThreadLock();
  if (CoversGame()) gServiceSlots.resumeStarSlap();
}

// A pop-up without a frame reads its blur from ghBlurDC for as long as it is open, also below this one.
void KeepBlur(HDC cover, const WindowRecord& menu) {
  // The new blur is made in ghBlurDC itself, so when a frameless primary pop-up still reads it,
  // the old one is set aside and copied back once the cover has its own copy.
  const bool isShared = &menu == gpCurSecondaryTopMenu && gpCurTopMenu && !gpCurTopMenu->pFrame;
  MemoryDC kept(isShared ? CreateCompatibleDCEx(ghDC, kPanelWidth, kPanelHeight) : nullptr);
  if (kept) CopyArea(kept.get(), ghBlurDC, kScreen);
  TopmenuBlur();
  CopyArea(cover, ghBlurDC, kScreen);
  if (kept) CopyArea(ghBlurDC, kept.get(), kScreen);
}

void CoverPage(const WindowRecord& menu, OpenFrame& frame) {
  if (gpCurClientView && &menu != gpCurSecondaryTopMenu) gpCurClientView->IdlePro(1);
  if (frame.look.backdrop == Backdrop::kPlain) return;
  frame.cover.reset(CreateCompatibleDCEx(ghDC, kPanelWidth, kPanelHeight));
  if (!frame.cover) return;
  const bool isVeil = frame.look.backdrop == Backdrop::kVeil;
  // The blur stops at the body, so the shadow falls on the sharp page. BodyOf reads rcWindow and
  // the shadows, which must be set by now.
  frame.covered = isVeil ? kScreen : BodyOf(menu);
  isVeil ? ClearArea(frame.cover.get(), kScreen, frame.look.veil) : KeepBlur(frame.cover.get(), menu);
}

bool PreparesNoNeighbours(uint32_t page) {
  constexpr uint32_t kPages[] = {
      MODULE_CLIENTVIEW_ACTORSELVIEW,    kMastersPage, kCustomThemePage, kTaxiPage, kDrivingPage,
      MODULE_CLIENTVIEW_VIPROOMGIRLVIEW, kSurveyPage};
  return std::count(std::begin(kPages), std::end(kPages), page) > 0;
}

void ShowPage(PageAgain how) {
  WindowRecord* page = gpCurClientView;
  if (!page || how == PageAgain::kNot || gnIsChangeSkin) return;
  if (how == PageAgain::kRedrawn) page->Draw();
  const bool withNeighbours = how == PageAgain::kWithNeighbours ||
                              (how == PageAgain::kAsItNeeds && !PreparesNoNeighbours(page->dwModuleID));
  page->Appear(withNeighbours ? int32_t(SHOWNEXTANDPROCPAGE) : kShowAgain);
}

void ShowPopUpBelow(WindowRecord& below) {
  below.Draw();
  // The closed pop-up may have reached beyond this one's window, so the whole screen is composed
  // again, after Draw has renewed the content it is made from.
  ShowWithPopUps(kScreen);
  below.Appear(kShowAgain);
}

// ---- Its life

bool LoadSkin(WindowRecord& menu, OpenFrame& frame) {
  const bool isRegistered = &menu >= gTopMenu && &menu < gTopMenu + kTopMenus;
  const SkinFile* kept = isRegistered && !menu.hBGBitmap ? &gPbtTempForTopMenu[&menu - gTopMenu] : nullptr;
  // Nothing to load: the record isn't registered or has its background, or no file is kept but its
  // hotspots are there. With neither file nor hotspots it goes on and fails below.
  if (!frame.look.skin && (!kept || (!kept->bytes && menu.pHotspot))) return true;
  // Set before parsing, so that Destroy also frees what a failed attempt left.
  frame.ownsSkin = true;
  menu.pHotspot.reset();
  if (frame.look.skin ? LoadHotspots(frame.look.skin, menu, 1)
                      : kept->bytes && ParsePngHotspotFromHst(kept->bytes.get(), kept->size, menu, 1))
    return true;
  KRDebugFunction("ui/pop_up_frame", __LINE__, frame.look.badSkin);
  return false;
}

void Forget(WindowRecord& menu, bool withSkin) {
  ForgetList(menu);
  menu.llUserData = 0;
  LetGoOfButtons(menu);
  if (!withSkin) return;
  menu.pHotspot.reset();
  menu.hBGBitmap.reset();
}

void Destroy(WindowRecord& menu) {
  // This copy keeps the OpenFrame alive past the reset below, as pageAgain and closed are still
  // read at the end.
  const std::shared_ptr<OpenFrame> frame = menu.pFrame;
  if (!frame) return;
  StopDrawThread();
  if (frame->destroy) frame->destroy(menu);
  Forget(menu, frame->ownsSkin);
  menu.pFrame.reset();
  // Pointers to this record are cleared before anything is shown, or the drawing would still
  // include it. The page stays paused while a primary pop-up remains.
  if (gpCurSecondaryTopMenu == &menu) gpCurSecondaryTopMenu = nullptr;
  if (gpCurTopMenu == &menu) gpCurTopMenu = nullptr;
  PublishOpenWindows();
  if (gpCurTopMenu) {
    ShowPopUpBelow(*gpCurTopMenu);
  } else {
    ShowPage(frame->look.pageAgain);
    ResumePage();
  }
  if (frame->look.closed) frame->look.closed();
}

void InstallSlots(WindowRecord& menu, WindowSlots slots) {
  const WindowSlots usual = DefaultTopMenuSlots();
  slots.Create = menu.on.Create;
  slots.Destroy = Destroy;
  if (!slots.Initialize) slots.Initialize = usual.Initialize;
  if (!slots.Press) slots.Press = usual.Press;
  if (!slots.LBtnDown) slots.LBtnDown = usual.LBtnDown;
  if (!slots.LBtnUp) slots.LBtnUp = usual.LBtnUp;
  if (!slots.HandleLBtnUp) slots.HandleLBtnUp = usual.HandleLBtnUp;
  // The usual Draw is passed over because it clears nothing and hands on a null context; this one
  // starts from cleared content.
  if (!slots.Draw) slots.Draw = [](WindowRecord& window, int) { return int(BeginPopUp(window) != nullptr); };
  if (!slots.Show) slots.Show = ShowFramed;
  menu.on = slots;
}

}  // namespace

bool SetUpPopUp(WindowRecord& menu, const PopUpFrame& look, const WindowSlots& own) {
  menu.rcWindow = look.place;
  menu.nLeftShadow = look.shadows.left;
  menu.nTopShadow = look.shadows.top;
  menu.nRightShadow = look.shadows.right;
  menu.nBottomShadow = look.shadows.bottom;
  menu.bShow = 1;
  InstallSlots(menu, own);
  const auto frame = std::make_shared<OpenFrame>();
  frame->look = look;
  frame->destroy = own.Destroy;
  // LoadSkin may find the background already there and claim nothing, so without this the skin
  // would stay behind when the pop-up closes.
  frame->ownsSkin = menu.pFrame && menu.pFrame->ownsSkin;  // set up again while it is open
  menu.pFrame = frame;
  const bool hasSkin = LoadSkin(menu, *frame);
  PausePage();
  CoverPage(menu, *frame);
  return hasSkin;
}

HDC BeginPopUp(WindowRecord& menu) {
  const HDC content = ContentOf(menu);
  ClearArea(content, menu.rcWindow);
  ShowTopModuleHotspot(content, menu);
  return content;
}

void PaintGreyFrame(WindowRecord& menu) {
  constexpr int kLine = 3;
  menu.hBGBitmap = OwnPicture(CreateCompatibleDCEx(ghDC, menu.Width(), menu.Height()));
  if (!menu.hBGBitmap) return;
  ClearArea(menu.hBGBitmap.get(), {0, 0, menu.Width(), menu.Height()}, 0xff808080);
  // Measured in the picture's own coordinates: at 100 x 50 the black runs from 3,3 to 97,47 and
  // leaves a grey line of 3 pixels.
  ClearArea(menu.hBGBitmap.get(), {kLine, kLine, menu.Width() - kLine, menu.Height() - kLine}, 0xff000000);
}

void ShowFramed(WindowRecord& menu, Hotspot* button, int32_t code) {
  if (!button) return ShowPopUp(menu, code);
  if (button->wFlags & kPressedFrame) ShowButtonFrame(menu, *button, FrameOf(*button, button->wState));
}

void RefreshPopUp(WindowRecord& menu) {
  if (IsOpenPopUp(menu)) menu.Draw();
  // Asked again, because Draw may have closed the pop-up.
  if (IsOpenPopUp(menu)) menu.Show();
}

void ClosePopUp(WindowRecord& menu) {
  if (&menu == gpCurSecondaryTopMenu)
    CloseSecondaryTopMenu();
  else if (&menu == gpCurTopMenu)
    CloseTopMenu();
}

}  // namespace ktv
