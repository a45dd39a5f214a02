// What a tap on the first page does: on a tile, on its arrows, on the buttons above the tiles.

#include "device/lock.h"
#include "ktv/play_state.h"
#include "ui/home/first_page_tiles.h"
#include "ui/home/modules.h"
#include "ui/services/drinks/drinks.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int32_t kShowWithNeighbours = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);

void CountButton(const char* code) { SaveOperateButtonData(1, 1, 1, 0, code); }

// ---- Tiles with several pictures

// -1, 1: the tap hit the left or the right arrow of such a tile, whose touch areas are twice as large as they
// look.
int ArrowAt(const TilePicture& shown, KRPoint at) {
  const int w = shown.record.nWidth, h = shown.record.nHeight;
  const KRImage *left = gpPngPic[66], *right = gpPngPic[67];
  if (h <= 279 || w <= 315 || !left || !right) return 0;
  auto isBeside = [&](const KRImage& arrow) {
    const int top = (h - 2 * arrow.mHeight) / 2;
    return at.y >= top && at.y <= top + 2 * arrow.mHeight;
  };
  if (at.x >= 0 && at.x <= 2 * left->mWidth && isBeside(*left)) return -1;
  return at.x >= w - 2 * right->mWidth && at.x <= w && isBeside(*right) ? 1 : 0;
}

// True: the tile shows another picture now.
bool TurnByArrow(PictureSet& set, int direction) {
  if (!direction) return false;
  CountButton(direction < 0 ? "A100000024" : "A100000025");
  LockGuard turning(gKaraokThreadMutex);
  if (!set.Step(direction) || !set.Current()->picture) return false;
  ShowCurrentPicture(set);
  KR3D_ShowHotSoptPosition();
  RestartTurningPictures();
  return true;
}

size_t NumberOfTile(uint32_t button) { return (button & 0xFFFF) - 1; }

void TapTile(size_t n) {
  TileLayout& layout = TilesInUse();
  if (n >= layout.tiles.size()) return;
  const Tile& tile = layout.tiles[n];
  if (!tile.nHasSubModule) return OpenModule(tile);
  PictureSet* set = layout.SetOf(tile);
  const TilePicture* shown = set ? set->Current() : nullptr;
  if (!shown || TurnByArrow(*set, ArrowAt(*shown, gTapInTile))) return;
  OpenModule(*shown);
}

// ---- The buttons above the tiles

void OpenUserHome() {
  if (!gKUserHomeView.on.Create) return;
  SwitchView(gKUserHomeView, {.show = kShowAgain});
  CountButton("A100000026");
}

void ToggleMessages() {
  if (gpCurSecondaryTopMenu) return CloseSecondaryTopMenu();
  if (gpCurTopMenu) {
    if (!PaymentIsOpen()) CloseTopMenu();
    return;
  }
  OpenTopMenu(kMessageCentreMenu, {.show = kShowWithNeighbours});
  CountButton("A100000023");
}

void OpenBill() {
  ForgetDrinksVisit();
  gnHomeDrinkFlag = 0;
  SwitchView(CLIENTVIEW_NEWDRINKBILLLIST, {.show = kShowAgain, .keepPage = true});
  CountButton("A100000033");
}

void OpenRedPackets() {
  CloseTopMenu();
  if (nRedPacketTime <= 0) return;
  OpenTopMenu(kPhoneAppendMenu, {.show = kShowWithNeighbours, .afterCreate = [](WindowRecord& menu) {
                                   menu.dwTopID = kRedPacketPromptPopUp;
                                 }});
  CountButton("A100000022");
}

void PressHeadButton(uint32_t button) {
  if (gBoxType == kClientBox) return;
  switch (button) {
    case kUserHomeButton:
      return OpenUserHome();
    case kMessagesButton:
      return ToggleMessages();
    case kBillButton:
      return OpenBill();
    case kRedPacketButton:
      return OpenRedPackets();
  }
}

}  // namespace

int MainViewHandleLBtnUp(WindowRecord&, uint32_t command) {
  IsTileButton(command) ? TapTile(NumberOfTile(command)) : PressHeadButton(command);
  return 1;
}

bool HitsArrow(uint32_t tileButton, KRPoint inTile) {
  TileLayout& layout = TilesInUse();
  const size_t n = NumberOfTile(tileButton);
  if (n >= layout.tiles.size() || !layout.tiles[n].nHasSubModule) return false;
  const PictureSet* set = layout.SetOf(layout.tiles[n]);
  const TilePicture* shown = set ? set->Current() : nullptr;
  return shown && ArrowAt(*shown, inTile);
}

}  // namespace ktv
