// What comes to the windows from the partner's side: the room's state, and the cards of its staff.

#include "device/log.h"
#include "ui/home/first_page.h"
#include "ui/services/partner/pages.h"
#include "ui/services/partner/partner.h"
#include "ui/window/registry.h"
#include "ui/window/small_window.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/partner";

void ShowRoomState() {
  if (gpCurClientView == &gClientView[kMainView]) DrawTovelRoomStateInMainView();
}

bool TakesCards(uint32_t page) {
  return page == kDeviceCheckPage || page == kWaiterPage || page == kDrinkMainPage ||
         page == kDrinkCartPage || page == kPartnerHostessPage;
}

// Null: nobody has a use for a card now.
WindowRecord* WhoWaits() {
  if (ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_DRINK_CALLTYPE && gnTovelLastButtonID) return gpCurTopMenu;
  if (ModuleOf(gpCurTopMenu) == kHostessComplaintPopUp) return gpCurTopMenu;
  if (gnTovelDrinkEnterLeft) return &gLeftTopPanel;
  return TakesCards(ModuleOf(gpCurClientView)) ? gpCurClientView : nullptr;
}

}  // namespace

void ConnectTovelRoom() {
  if (GetTovelServer()) BoundTovelRoom([] { CallOnMessageThread(ShowRoomState); });
}

void TakeTovelCard(intptr_t isSwiped, intptr_t) {
  constexpr size_t kLogged = 2;  // the number alone proves who its holder is
  const std::string card = isSwiped ? GetTovelCardIdNo() : "";
  DebugLog(kSource, __LINE__, "Tovel CardID : %s\n",
           card.size() > 2 * kLogged ? &card[card.size() - kLogged] : "");
  if (!gpCurClientView) return KRDebugFunction(kSource, __LINE__, "刷卡无效");
  WindowRecord* window = WhoWaits();
  if (!window) return;
  ResetCurLButtonDownView();
  SwitchVideo();
  if (const uint32_t command = card.empty() ? 0 : gnTovelLastButtonID.exchange(0)) {
    window == gpCurTopMenu ? CloseSecondaryTopMenu() : CloseTopMenu();  // the prompt
    gnTovelDrinkEnterLeft = 0;
    window->HandleLBtnUp(command);
  } else if (TakesCards(ModuleOf(gpCurClientView))) {
    RefreshFlatPage(*gpCurClientView);
  }
}

}  // namespace ktv
