// What the room or the drinks cost, before and after a member's card; the room's time is set here. A
// partner's bill shows its amounts in their place.

#include <algorithm>
#include <optional>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/statistics.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/payments/payments.h"
#include "ui/services/payments/pop_ups.h"
#include "ui/window/buttons.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Asks what the room or the drinks cost, keeps the answer in `fee` and draws it on one of four
// screens, which the window's dwTopID picks. A longer or shorter time and a member's card change
// what is asked; then AskAgain runs Initialize once more and redraws. Pay hands a copy of the
// result to the pop-up of methods. A partner's bill takes another path: Initialize, Draw and Pay
// test for it first, so no fee is asked for while it is held.
constexpr KRRect kPlace = {308, 19, 980, 652};
constexpr Shadows kShadows = {82, 90, 90, 82};
constexpr int kLeft = kPlace.left + kShadows.left, kTop = kPlace.top + kShadows.top;
constexpr int kStepMinutes = 30;

enum Command : uint32_t {
  kCloseMark = 0x6900000F,
  kPayRoom = 0x6900001A,  // of the room without a card, with these four
  kCloseRoom = 0x6900002A,
  kOpenUnpaid = 0x6900003A,
  kLonger = 0x6900001E,
  kShorter = 0x6900002E,
  kLongerWithCard = 0x6900001D,
  kShorterWithCard = 0x6900002D,
  kPay = 0x6900004A,  // of the other screens
  kClose = 0x6900004B,
};

// Rows are counted from the body's top; 0: the screen has no such row.
struct Screen {
  uint32_t id;
  bool isRoom;
  // cardRow also tells whether the screen is one for a shown card; DrawHead and FeeTakesCard test
  // it for that.
  int cardRow, timeRow, dueRow;
  const char* dueLabel;
};
// The three rows about the card are 60 apart, so the next row has to leave room for them: with
// cardRow 90 they stand at 90, 150 and 210, and the time follows at 270. The first entry also
// serves for an unknown dwTopID.
constexpr Screen kScreens[] = {
    {kPayOpenRoomPopUp, true, 0, 120, 240, "应付金额 :"},
    {kPayRoomAsMemberPopUp, true, 90, 270, 330, "应收金额 :"},
    {kPayForDrinksPopUp, false, 0, 0, 208, "应付金额 :"},
    {kPayDrinksAsMemberPopUp, false, 125, 0, 305, "应付金额 :"},
};

std::optional<Purchase> fee;
std::optional<PartnerBill> partnerBill;  // in its place

const Screen& ScreenOf(const WindowRecord& menu) {
  const Screen* screen = std::ranges::find(kScreens, menu.dwTopID, &Screen::id);
  return screen != std::end(kScreens) ? *screen : kScreens[0];
}

// Null on other pages and when no offer is chosen. A negative index becomes a huge size_t and
// fails the same comparison as one past the end.
const RoomActivityRecord* ChosenOffer() {
  if (ModuleOf(gpCurClientView) != kOpenRoomPage) return nullptr;
  const auto offers = gpCurClientView->Records<RoomActivityRecord>();
  return size_t(gnCurRoomActivityIndex) < offers.size() ? &offers[gnCurRoomActivityIndex] : nullptr;
}

bool GuestChoosesTime() { return ChosenOffer() && ChosenOffer()->bGuestChoosesTime; }

// "0" stands for no card, in the question for the fee as well as on the screen.
std::string CardNumber() {
  return std::string(gCurMemberCardInfo ? gbk::Field(gCurMemberCardInfo->szCardID) : "0");
}

int Initialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  // Emptied first, so that a question without an answer leaves no older amount that could be paid.
  fee.reset();
  if (partnerBill) return 1;
  if (ModuleOf(gpCurClientView) == kDrinkCartPage) fee = AskDrinksFee(CardNumber());
  if (const RoomActivityRecord* offer = ChosenOffer()) fee = AskRoomFee(offer->nRuleID, CardNumber());
  // The answered minutes replace those that were set, so the next step of 30 counts from what the
  // fee is really for.
  if (fee && fee->isRoom()) gnRoomActivityRuleTime = fee->minutes;
  return fee.has_value();
}

// The result of Initialize is not looked at: without an answer the screen shows 0.00 and Pay
// refuses.
void AskAgain(WindowRecord& menu) {
  menu.Initialize();
  RefreshPopUp(menu);
}

// ---- Drawing

bool IsOffered(uint32_t command, uint32_t screen) {
  // The close mark falls to the default and stays on each screen. The keys for the time also need
  // an offer that leaves the time to the guest.
  switch (command) {
    case kPayRoom:
    case kCloseRoom:
    case kOpenUnpaid:
      return screen == kPayOpenRoomPopUp;
    case kLonger:
    case kShorter:
      return screen == kPayOpenRoomPopUp && GuestChoosesTime();
    case kLongerWithCard:
    case kShorterWithCard:
      return screen == kPayRoomAsMemberPopUp && GuestChoosesTime();
    case kPay:
    case kClose:
      return screen != kPayOpenRoomPopUp;
    default:
      return true;
  }
}

void DrawHead(HDC to, Canvas& canvas, const Screen& screen) {
  const PicDcInfo& lock = gDrinkDigitInfo_st[2];
  const int left = kLeft + (screen.isRoom ? lock.nWidth + 13 : 0);
  if (screen.isRoom) LayAt(to, kLeft + 20, kTop + 22, lock.hDC);
  canvas.Write(left + 20, kTop + 20, screen.isRoom ? "开台" : "结算", {LanguageFont(0), 20});
  // That a card was shown is always written; the invitation to show one is left out when
  // gnVerIsTamsel is set.
  if (screen.cardRow || !gnVerIsTamsel)
    canvas.Write(left + 77, kTop + 26, screen.cardRow ? "您已出示会员卡!" : "如果您有会员卡，请在此刷卡!",
                 {LanguageFont(0), 16, kPayHintColour});
}

void DrawRows(Canvas& canvas, const Screen& screen) {
  constexpr int kCardPitch = 60;
  const TextStyle style = {LanguageFont(0), 20, 0xD2D2D2};
  const auto write = [&](int x, int row, std::string_view text) {
    canvas.Write(kLeft + x, kTop + row, text, style, kPlace.right - kShadows.right);
  };
  if (screen.cardRow) {
    const MemberCardInfo card = gCurMemberCardInfo.value_or(MemberCardInfo{});
    write(20, screen.cardRow, "卡号 : " + CardNumber());
    write(20, screen.cardRow + kCardPitch, CommandText("享受折扣 : %d%%", card.nDiscountPercent));
    write(20, screen.cardRow + 2 * kCardPitch, CommandText("卡余额 : %.2f 元", card.fBalance));
  }
  if (screen.timeRow && GuestChoosesTime()) {
    const std::string time = CommandText("%d 分钟", fee ? fee->minutes : 0);
    write(20, screen.timeRow, "设定时长 :");
    // Centres the time in a field 147 wide that begins at 193, taking 10 for each byte: 9 bytes
    // give 193 + 57 / 2 = 221.
    write(193 + (147 - 10 * int(time.size())) / 2, screen.timeRow + 1, time);
  }
  write(20, screen.dueRow, screen.dueLabel);
  write(133, screen.dueRow, CommandText("%.2f 元", fee ? fee->due : 0));
}

void DrawPartnerBill(Canvas& canvas) {
  canvas.Write(kLeft + 20, kTop + 20, "账单支付", {LanguageFont(0), 20});
  for (int row = 0; row < int(partnerBill->amounts.size()); ++row)
    canvas.Write(kLeft + 70, kTop + 90 + 60 * row, partnerBill->amounts[row], {LanguageFont(0), 20, 0xD2D2D2},
                 kPlace.right - kShadows.right);
}

int Draw(WindowRecord& menu, int) {
  // A partner's bill borrows the keys of the drinks' screen, plain pay and close, whatever dwTopID
  // says; those for the room would act on a fee that isn't there.
  const uint32_t buttonsOf = partnerBill ? kPayForDrinksPopUp : menu.dwTopID;
  for (Hotspot& button : menu.Hotspots()) SetLiveIf(button, IsOffered(button.dwID, buttonsOf));
  const HDC to = BeginPopUp(menu);
  Canvas canvas(to);
  if (partnerBill) {
    DrawPartnerBill(canvas);
  } else {
    DrawHead(to, canvas, ScreenOf(menu));
    DrawRows(canvas, ScreenOf(menu));
  }
  return 1;
}

// ---- Commands

void Refuse(const char* why) {
  CloseTopMenu();
  KRMessageBox(why, kFailure);
}

void Pay() {
  // The bill goes first, as `fee` is empty beside it and would be refused. It is passed as a copy,
  // because Destroy empties this one.
  if (partnerBill) return OpenPartnerPayment(*partnerBill);
  if (!fee) return Refuse("支付前消费信息无效");
  if (!fee->isRoom()) SaveOperateButtonData(1, 1, 1, 0, "A100000037");
  OpenPayMethods(*fee);
}

void ChangeTime(WindowRecord& menu, int minutes) {
  // Never below zero: 20 minutes less 30 give 0.
  gnRoomActivityRuleTime = std::max(gnRoomActivityRuleTime + minutes, 0);
  AskAgain(menu);
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  switch (command) {
    case kCloseMark:
    case kCloseRoom:
    case kClose:
      ForgetPayment();
      ClosePopUp(menu);
      break;
    case kPayRoom:
    case kPay:
      Pay();
      break;
    case kOpenUnpaid:
      fee ? void(KRPayProcess(*fee, kWithoutPayment)) : Refuse("开台前信息无效");
      break;
    case kLonger:
    case kLongerWithCard:
      ChangeTime(menu, kStepMinutes);
      break;
    case kShorter:
    case kShorterWithCard:
      ChangeTime(menu, -kStepMinutes);
      break;
  }
  return 1;
}

}  // namespace

// False leaves the card to others: a bill has no price for members, and a member's screen has its
// card already. True says only that the reading has begun. The callback holds a reference to
// `menu`, which must outlive the reading; it changes the screen before it asks again, so that the
// new amount is drawn in the member's rows.
bool FeeTakesCard(WindowRecord& menu, const std::string& card) {
  if (partnerBill || ScreenOf(menu).cardRow) return false;
  ReadMemberCard(card, [&menu] {
    menu.dwTopID = ScreenOf(menu).isRoom ? kPayRoomAsMemberPopUp : kPayDrinksAsMemberPopUp;
    PublishOpenWindows();
    AskAgain(menu);
  });
  return true;
}

void OpenPartnerFee(PartnerBill bill) {
  // The hook moves from `bill` by reference, so it has to run before OpenTopMenu returns.
  OpenTopMenu(kPayOpenRoomMenu, {.top = kPayOpenRoomPopUp,
                                 .beforeCreate = [&](WindowRecord&) { partnerBill = std::move(bill); }});
}

// Destroy drops only the bill, or the next opening would show it instead of a fee. `fee` may stay,
// since Initialize empties it.
void PayforOpenRoomTopMenuCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = kPlace,
              .shadows = kShadows,
              .pageAgain = PageAgain::kRedrawn,
              .staysAgainst = AtAnyStage<kAttractScreen>},
             {.Destroy = [](WindowRecord&) { partnerBill.reset(); },
              .Initialize = Initialize,
              .HandleLBtnUp = RunCommand,
              .Draw = Draw,
              .Counts = CountsAmong<~0u, kLonger, kShorter, kLongerWithCard, kShorterWithCard>});
}

}  // namespace ktv
