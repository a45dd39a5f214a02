// Cards of staff and members: they open the drinks pages, log in, or pay.

#include "device/box.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/room/room_state.h"
#include "ui/bars/labels.h"
#include "ui/bars/left_top_panel.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/drinks/keypads.h"
#include "ui/services/drinks/staff.h"
#include "ui/services/drinks/visit.h"
#include "ui/services/payments/payments.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/drinks";
constexpr int kCompactInterface = 1;

void LeaveWhatWasOpen() {
  CloseTopMenu();
  ForgetFilters();
  ForgetDrinksVisit();
  gnBGIndex = int(gpViewNewDrinkBgIndex);
  gnCurLable = 0;  // its tab leads back there
}

// Without a password the first time.
void AskForCard(const std::string& card, const std::optional<std::string>& password,
                std::function<void()> then) {
  constexpr int kWrongPassword = -1;
  const auto cards = QueryOnce<MemberCardInfo>(
      Ask::kBusinessPay, CommandText("GetMemberCardInfo MemberCard:%s pwd:%s\r\n\r\n", card.c_str(),
                                     password.value_or("").c_str()));
  CloseSecondaryTopMenu();
  if (cards.size() == 1) {
    gCurMemberCardInfo = cards[0];
    return then();
  }
  if (!cards.answered || cards.total != kWrongPassword)
    return KRSecondaryMessageBox("会员卡信息请求失败", kFailure);
  if (password) return KRSecondaryMessageBox("密码验证失败，请重刷", kFailure);
  AskNumberOverPopUp(kDrinkChangeDiscountMenu,
                     {.field = {.most = 15, .isSecret = true},
                      .ok = [=](DigitField& field) { AskForCard(card, field.text, then); }});
}

}  // namespace

void OpenDrinksByCard(const std::string& card) {
  if (gnDrinkUiType == kCompactInterface)
    return KRDebugFunction(kSource, __LINE__, "量贩模式，不支持员工刷卡进酒水");
  if (!StaysOpen(gpCurTopMenu, kMessage)) CloseTopMenu();
  const StaffId staff = {card, true};
  const int rights = CheckStaff(staff, gszStaffCardPassword);
  if (rights <= 0) return KRSecondaryMessageBox("此员工无权限", kFailure);
  LeaveWhatWasOpen();
  LogIn(staff, rights);
  SwitchView(kDrinkMainView, {.caption = "酒水"});
}

void SwipeMemberCard(const std::string& card) {
  if (PaymentTakesCard(card)) return;
  if (gnDrinkUiType == kCompactInterface)
    return KRDebugFunction(kSource, __LINE__, "量贩模式下，不支持员工刷卡进酒水");
  OpenMemberPage(card);
}

void OpenMemberPage(const std::string& card) {
  if (gnIsLockScreen || gRoom.RestsPaused()) return;  // no guest may use it
  LeaveWhatWasOpen();
  GoDeeper(kDrinkMemberView, {}, {.data = intptr_t(card.c_str()), .caption = "酒水"});
}

void ReadMemberCard(const std::string& card, std::function<void()> then) {
  gCurMemberCardInfo.reset();
  AskForCard(card, std::nullopt, std::move(then));
}

}  // namespace ktv
