// What a login leads to, and which right each of these needs.

#include <algorithm>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/message_codes.h"
#include "ktv/room/room_state.h"
#include "ui/services/devices/pages.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/drinks/keypads.h"
#include "ui/services/drinks/staff.h"
#include "ui/services/drinks/visit.h"
#include "ui/services/vip/technicians.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"
#include "widget/messages.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// The page below names whoever has just logged in.
void DrawPageAgain() {
  if (gpCurClientView) gpCurClientView->Draw();
}

// ---- The actions

void OpenMenu(const StaffId&) { GoDeeper(CLIENTVIEW_NEWDRINKCHANNEL); }

// Used right after a login: it starts the navigation path anew at the channels. OpenMenu, for
// someone logged in already, adds a level below the current page instead.
void EnterMenu(const StaffId&) {
  constexpr int kFirstPath = 231;
  BeginAtChannels(UserText(kFirstPath));
  SwitchView(CLIENTVIEW_NEWDRINKCHANNEL, {.show = int32_t(SHOWNEXTANDPROCPAGE), .caption = "酒水"});
}

void GivePresents(const StaffId&) {
  // Must precede GoDeeper, because the lists of the page it opens are asked according to this
  // flag.
  gnIsPresent = true;
  GoDeeper(CLIENTVIEW_NEWDRINKCHANNEL, "赠送", {.caption = "酒水"});
}

void GiveDiscount(const StaffId&) {
  DrawPageAgain();
  OpenDiscount(m_szMyIP);
}

void OpenOtherRooms(const StaffId&) { GoDeeper(kDrinkOtherRoomView, "其他房台"); }

void OpenRoom(const StaffId& by) {
  // With the activity on, a page of its own takes over and no command is sent from here.
  if (gnRoomActivityIsOpen) return GoDeeper(kOpenRoomView);
  // Opens the room without further terms: times, rule, pay type and trade are 0 and the member
  // card is empty.
  const ActResult opening =
      Act(CommandText("OpenRoom MachineIpAddress:%s RoomIpAddress:%s StaffNo:%s Sign:%d BeginTime:%d Time:%d "
                      "MemberCard:%s RuleID:%d PayType:%d Pay_TradeID:%d \r\n\r\n",
                      m_szMyIP, m_szMyIP, by.number.c_str(), by.isCard, 0, 0, "", 0, 0, 0));
  DrawPageAgain();
  opening.done() ? KRMessageBox("开台成功", kSuccess) : KRMessageBox(opening.ReasonOr("开台失败"), kFailure);
}

void OpenSummary(const StaffId&) { GoDeeper(CLIENTVIEW_NEWDRINKBILLLIST); }
// Only a login can lead to the detailed bill page; the key for staff already logged in goes to
// OpenSummary directly.
void OpenBills(const StaffId& by) { gnVerIsTamsel ? GoDeeper(kDrinkBillView) : OpenSummary(by); }

void OpenVipRooms(const StaffId& by) {
  // The copied number is the shortened form from ShownNumber, and it is blank unless gnVIPPassword
  // is set.
  gbk::Copy(szVipStaffNo, gnVIPPassword ? ShownNumber(by) : "");
  SwitchView(kVipMainView, {.show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole), .caption = "VIP"});
}

// The login stays until this has been done.
void CloseCleanedRoom(const StaffId& by) {
  const ActResult closing =
      Act(CommandText("CloseRoom MachineIpAddress:%s RoomIpAddress:%s SerialNo:%s Sign:%d\r\n\r\n", m_szMyIP,
                      m_szMyIP, by.number.c_str(), by.isCard));
  // A failure is only logged. The cleaning state isn't touched and the login stays open for
  // another try.
  if (!closing.done()) return KRDebugFunction("ui/drinks", __LINE__, "clean room close error\n");
  // The room's own state changes first, so that whoever handles the message below finds the
  // cleaning over.
  gRoom.CleaningEnds();
  CloseTopMenu();
  KM_SendNotifyMessage(nullptr, WM_CLOSEROOM, 0, 0);
}

// All bits set, so any single right will do, but a member with rights 0 still fails: 4 & ~0 is 4,
// 0 & ~0 is 0.
constexpr int kAnyRight = ~0;
// Ties each login to the right it needs and to what follows it. The first row also answers for
// unknown ids in PurposeOf, so its place matters. A null action leaves the next step to whoever
// opened the login.
constexpr LoginPurpose kPurposes[] = {
    {kStaffLoginPopUp, kMayOrder, EnterMenu},
    {kLoginForPresentsPopUp, kMayGive, GivePresents},
    {kLoginForDiscountPopUp, kMayDiscount, GiveDiscount},
    {kLoginForOtherRoomsPopUp, kMayServeOtherRooms, OpenOtherRooms},
    {kLoginForThemePopUp, kMayOpenTheme, nullptr},
    {kLoginForRoomPopUp, kMayCloseRoom, CloseCleanedRoom},
    {kLoginForVipPopUp, kMayEnterVip, OpenVipRooms},
    {kLoginToOpenRoomPopUp, kMayOpenRoom, OpenRoom},
    {kLoginForBillsPopUp, kMayReadBills, OpenBills},
    {kLoginForDevicesPopUp, kMaySetUpDevices, [](const StaffId&) { OpenEquipmentPages(); }},
    {kLoginForCallPopUp, kAnyRight, nullptr},
};

// ---- For whoever is logged in already

struct StaffKey {
  uint32_t purpose;
  const char* refusal;
  void (*run)(const StaffId&);
};
// For these purposes a logged-in member needs no second login: RunAsStaff tests the right and runs
// the row's action. The first row is the fallback of KeyFor and must stay first.
constexpr StaffKey kStaffKeys[] = {
    {kStaffLoginPopUp, "此员工无点单权限,请先注销重新员工验证。\n", OpenMenu},
    {kLoginForPresentsPopUp, "此员工无赠送权限,请先注销重新员工验证。", GivePresents},
    {kLoginForDiscountPopUp, "此员工无打折权限,请先注销重新员工验证。", GiveDiscount},
    {kLoginForOtherRoomsPopUp, "此员工无其他房台权限,请先注销重新员工验证。", OpenOtherRooms},
    {kLoginToOpenRoomPopUp, "此员工无开台权限,请先注销重新员工验证。", OpenRoom},
    {kLoginForBillsPopUp, "此员工无查看账单权限,请先注销重新员工验证。\n", OpenSummary},
};

// A purpose without a row gets the first one, with its refusal and its action. A new purpose for
// RunAsStaff therefore needs a row here, or it would open the menu.
const StaffKey& KeyFor(uint32_t purpose) {
  const StaffKey* key = std::ranges::find(kStaffKeys, purpose, &StaffKey::purpose);
  return key != std::end(kStaffKeys) ? *key : kStaffKeys[0];
}

// ---- Further keys

void TakeNumber(int value, std::optional<DiscountKind> kind) {
  constexpr int kHighest = 100;
  CloseSecondaryTopMenu();
  // The keypad accepts up to 999 but only 100 or less goes on, so 101 gets a message after the
  // keypad has closed.
  if (value > kHighest) return KRSecondaryMessageBox("非法数字，请重新输入\n", kFailure);
  if (ModuleOf(gpCurTopMenu) == kDrinkDiscountPopUp) {
    // Without a kind nothing changes and the pop-up is merely redrawn.
    if (kind && !ChangeDiscount(*kind, value))
      return KRSecondaryMessageBox("超过权限，请重新输入\n", kFailure);
    RefreshPopUp(*gpCurTopMenu);
  } else if (!gSelectTaoCanOrPeisongTmpList.lines.empty()) {
    TakeQuantity(value);
  }
}

void AskSmallNumber(int menu, std::optional<DiscountKind> kind) {
  AskNumberOverPopUp(menu, {.field = {.text = "0", .most = 3, .highest = 999},
                            .ok = [kind](DigitField& field) { TakeNumber(field.Value(), kind); }});
}

void OpenDetailsOfChoice() {
  const DrinkChoice& choice = gSelectTaoCanOrPeisongTmpList;
  // Tests for lines first, since head() needs one, and then for a quantity of at least 1.
  if (!choice.lines.empty() && choice.head().nQuantity >= 1) OpenDetails();
}

struct FurtherKey {
  uint32_t command;
  void (*run)();
};
// Commands that act by themselves. The lambdas capture nothing, which lets them be stored as plain
// function pointers.
constexpr FurtherKey kFurtherKeys[] = {
    {0xF2D00002, [] { AskSmallNumber(kDrinkDigitMenu, {}); }},
    {0xF2D00003, [] { AskSmallNumber(kDrinkChangeDiscountMenu, kDrinksDiscount); }},
    {0xF2D00004, [] { AskSmallNumber(kDrinkChangeDiscountMenu, kRoomDiscount); }},
    {0xF2D00005, [] { GoDeeper(kDrinkOtherRoomView, PathWith("代订房台")); }},
    {0xF2D00008, OpenDetailsOfChoice},
};

}  // namespace

std::string ShownNumber(const StaffId& staff) {
  constexpr size_t kMostShown = 4;
  if (!staff.isCard) return staff.number;
  // Shows at most four characters and never more than half. A card number of 10 characters hides 6
  // and shows 4; one of 5 shows 5 / 2 = 2 and hides 3; a single character is hidden. Typed staff
  // numbers appear whole.
  const size_t hidden = staff.number.size() - std::min(kMostShown, staff.number.size() / 2);
  return std::string(hidden, '*') + staff.number.substr(hidden);
}

const LoginPurpose& PurposeOf(uint32_t id) {
  const LoginPurpose* purpose = std::ranges::find(kPurposes, id, &LoginPurpose::id);
  // An unknown id is treated like the ordinary staff login, so it needs the right to order.
  return purpose != std::end(kPurposes) ? *purpose : kPurposes[0];
}

bool HasRightFor(uint32_t purpose) {
  // One matching bit is enough when a purpose names several. On a refusal the message has been
  // shown by the time false is returned, so callers just stop.
  if (gnStaffPermissions & PurposeOf(purpose).right) return true;
  KRSecondaryMessageBox(KeyFor(purpose).refusal, kFailure);
  return false;
}

void RunAsStaff(uint32_t purpose) {
  // Without a login the purpose goes along to the login, whose table entry says what follows. With
  // one, the right is tested and the action runs at once.
  if (!*gszUserSerialNO) return OpenStaffLogin(purpose);
  if (HasRightFor(purpose)) KeyFor(purpose).run(LoggedInStaff());
}

void RunFurtherCommand(WindowRecord& login, uint32_t command) {
  constexpr uint32_t kUpload = 0xF1900001, kDontUpload = 0xF1900002;
  const FurtherKey* key = std::ranges::find(kFurtherKeys, command, &FurtherKey::command);
  // The table comes first; of the remaining commands only the two upload answers are handled, and
  // others do nothing.
  if (key != std::end(kFurtherKeys)) return key->run();
  if (command != kUpload && command != kDontUpload) return;
  MsgBoxTopMenuHandleLBtnUp(login, command);
  // Reset only after the message box has handled the command.
  gnKUserCommandType = 0;
}

}  // namespace ktv
