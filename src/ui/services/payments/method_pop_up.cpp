// How the guest pays for the room or his drinks: the choice, the member's card, Alipay's or WeChat's code.

#include <algorithm>
#include <bit>
#include <utility>

#include "ui/services/drinks/drinks.h"
#include "ui/services/payments/payments.h"
#include "ui/services/payments/pop_ups.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Lets the guest choose a method and carries it out, on four screens of one window that TurnTo
// exchanges without closing it. A code runs through a CodePayment: PayByCode starts it, its
// `changed` redraws the window, and its `cancelEnded` leads back to the choice. A card goes
// straight to KRPayProcess. Draw takes a set `payment` as the sign that a code is shown, so it is
// set before turning to such a screen and emptied before turning back.
constexpr KRRect kPlace = {310, 20, 974, 584};
constexpr int kShadow = 82, kLeft = kPlace.left + kShadow, kTop = kPlace.top + kShadow;

enum Command : uint32_t {
  kClose = 0x11300000,
  kRefresh = 0x11301000,
  kCancel = 0x11302000,
  kToFee = 0x11303000,
  kMemberCard = 0x11304000,
  kAlipay = 0x11305000,
  kBack = 0x11306000,
  kWeChat = 0x11307000,
  kCardPicture = 0x11308000,
  kPartnerWeChat = 0x11309000,
  kPartnerAlipay = 0x1130A000,
};
// The order matters: the first is bit 0, the last bit 2.
constexpr Command kMethods[] = {kMemberCard, kAlipay, kWeChat};  // as the bits of gnPayMethodFlag

Purchase purchase;
std::optional<PartnerBill> partnerBill;  // in its place
std::shared_ptr<CodePayment> payment;    // of the two screens with a code
int cancelledOrder = 0;                  // a card's booking names it

WindowRecord& Menu() { return gTopMenu[kPayPerformanceMenu]; }

void TurnTo(uint32_t screen) {
  Menu().dwTopID = screen;
  PublishOpenWindows();
  RefreshPopUp(Menu());
}

void LeaveCode() {
  // `payment` is emptied before Leave runs, so whatever that calls finds no code here any more.
  if (payment) std::exchange(payment, nullptr)->Leave();
}

// ---- Drawing

// The methods that the venue takes stand below one another.
bool PlaceMethod(Hotspot& button, Command method) {
  // The row is chosen by how many methods are taken, the column by how many of them come before
  // this one. With flag 5, card and WeChat, the card gets 193 and WeChat 293. A method that isn't
  // taken returns before the lookup, so flag 0 never reads row -1.
  constexpr int kTops[][3] = {{243}, {193, 293}, {163, 243, 324}}, kHeight = 60;
  const unsigned taken = gnPayMethodFlag & 7;
  const unsigned bit = 1u << (std::ranges::find(kMethods, method) - kMethods);
  if (!(taken & bit)) return false;
  button.rcHotspot.top = kTops[std::popcount(taken) - 1][std::popcount(taken & (bit - 1))];
  button.rcHotspot.bottom = button.rcHotspot.top + kHeight;
  return true;
}

void SetUpButton(Hotspot& button, uint32_t screen) {
  const bool isChoice = screen == kPayPerformancePopUp, isCard = screen == kPayByCardPopUp;
  // Only the fourth hex digit from the right tells the kind: 0x11305002 is treated as kAlipay.
  switch (const auto kind = Command(kClose | (button.dwID & 0xF000))) {
    case kClose:
      return SetLiveIf(button, isChoice || isCard);
    case kRefresh:
    case kCancel:
      // Both keys rest while a cancel is under way.
      return SetLiveIf(button, !isChoice && !isCard,
                       payment && payment->isCancelling() ? kDisabled : kNormal);
    case kToFee:
      return SetLiveIf(button, isChoice && !partnerBill);
    case kMemberCard:
    case kAlipay:
    case kWeChat:
      // PlaceMethod comes last, as it moves the button: only one that is offered gets a new place.
      return SetLiveIf(button, isChoice && !partnerBill && PlaceMethod(button, kind));
    case kBack:
      return SetLiveIf(button, isCard);
    case kCardPicture:
      return SetLiveIf(button, isCard, kDisabled);
    case kPartnerWeChat:
    case kPartnerAlipay:
      return SetLiveIf(button, isChoice && partnerBill);
    default:
      return SetLive(button);
  }
}

// The skin has it only in the background of the fee's pop-up.
void DrawCloseMark(HDC to) {
  constexpr int kSide = 24;
  constexpr KRPoint kFrom = {570, 78};
  const Picture& from = gTopMenu[kPayOpenRoomMenu].hBGBitmap;
  // The source must reach 594 by 102, or no mark is drawn. It is centred on the body's upper right
  // corner at 892, 102, so it starts at 880, 90.
  if (from && WidthOf(from) >= kFrom.x + kSide && HeightOf(from) >= kFrom.y + kSide)
    KRBitBlt(to, kPlace.right - kShadow - kSide / 2, kTop - kSide / 2, kSide, kSide, from.get(), kFrom.x,
             kFrom.y);
}

void DrawCode(HDC to, bool isWeChat) {
  Canvas canvas(to);
  canvas.Write(kLeft + 77, kTop + 26, isWeChat ? "请使用微信扫描二维码!" : "请使用支付宝钱包扫描二维码!",
               {LanguageFont(0), 16, kPayHintColour});
  // A refusal takes the place of the code. Until the first answer there is neither, only the line
  // at the top.
  if (!payment->problem().empty()) {
    canvas.WriteCentred((kPlace.left + kPlace.right) / 2, kTop + 96, "系统错误", {LanguageFont(0), 30});
    WriteCentredLines(canvas, {kLeft + 140, kTop + 151, kLeft + 340, kTop + 296}, 16, payment->problem(),
                      {LanguageFont(0), 16});
  } else if (payment->hasAsked()) {
    DrawQrBox(
        to, payment->order().code,
        {.place = {kLeft + 150, kTop + 96, 200, 200}, .notice = KRPoint{kLeft + 120, kPlace.top + 220}});
  }
}

void DrawAmounts(HDC to) {
  Canvas canvas(to);
  for (int row = 0; row < int(partnerBill->amounts.size()); ++row)
    canvas.Write(kLeft + 70, kTop + 90 + 50 * row, partnerBill->amounts[row],
                 {LanguageFont(0), 20, 0xFFD2D2D2});
}

int Draw(WindowRecord& menu, int) {
  for (Hotspot& button : menu.Hotspots()) SetUpButton(button, menu.dwTopID);
  const HDC to = BeginPopUp(menu);
  payment ? DrawCode(to, menu.dwTopID == kPayByWeChatPopUp) : DrawCloseMark(to);
  if (partnerBill && !payment) DrawAmounts(to);
  return 1;
}

// ---- Commands

void EndCancel(const OrderNews& news) {
  // The order still stands, so the guest is not led back to the choice, where he could pay a
  // second time. A text from the server is shown as it is, with kSuccess; without one he is told
  // of a failure.
  if (news.state == OrderState::kRefused) {
    SwitchView(kDrinkMainView, {.show = int32_t(SHOWNEXTANDPROCPAGE)});
    return news.text.empty() ? TellAboutPayment(kNotCancelled, kFailure)
                             : TellAboutPayment(news.text, kSuccess);
  }
  // Read before LeaveCode, which empties `payment`. Any other end than a cancelled order leaves 0,
  // so a card's booking names none.
  cancelledOrder = news.state == OrderState::kCancelled ? IdOf(payment->order()) : 0;
  LeaveCode();
  TurnTo(kPayPerformancePopUp);
}

PaySteps StepsOf(PayType type) {
  if (partnerBill) return type == kByWeChat ? partnerBill->byWeChat : partnerBill->byAlipay;
  PaySteps steps = StepsOfVenue(purchase, type);
  // The purchase is captured as a copy: an order may be booked after its window has gone, when
  // `purchase` may already hold something else.
  steps.book = [bought = purchase, type](const CodeOrder& order, bool isShown, bool isOwed) {
    return KRPayProcess(bought, type, IdOf(order), isShown, isOwed);
  };
  return steps;
}

void PayByCode(PayType type) {
  PaySteps steps = StepsOf(type);
  // Set for a partner's steps too, over whatever they brought, since both callbacks act on this
  // window.
  steps.changed = [] { RefreshPopUp(Menu()); };
  steps.cancelEnded = EndCancel;
  LeaveCode();
  if (!partnerBill) EndOtherPayScreens();  // once: a code that is opened there later stays
  payment = Payments().Start(std::move(steps));
  TurnTo(type == kByWeChat ? kPayByWeChatPopUp : kPayByAlipayPopUp);
}

void PayByHeldCard() {
  // The guest is asked to wait only when the balance covers the sum. With 50 on the card and 80
  // due the message is left out, but KRPayProcess is still called. The caller has checked that a
  // card is held.
  if (gCurMemberCardInfo->fBalance >= purchase.due) KRSecondaryMessageBox("正在支付，请稍候...", kSuccess);
  KRPayProcess(purchase, kByMemberCard, cancelledOrder);
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  switch (command) {
    case kClose:
      ForgetPayment();
      ClosePopUp(menu);
      break;
    case kRefresh:
      if (payment) payment->Check();
      break;
    case kCancel:
    case kBack:
      payment ? CancelShownCode() : TurnTo(kPayPerformancePopUp);
      break;
    case kToFee:
      OpenTopMenu(kPayOpenRoomMenu, {.top = purchase.isRoom() ? kPayOpenRoomPopUp : kPayForDrinksPopUp});
      break;
    case kMemberCard:
      // The card's screen comes first; a card that was shown earlier pays at once, otherwise
      // MethodTakesCard waits for one.
      TurnTo(kPayByCardPopUp);
      if (gCurMemberCardInfo) PayByHeldCard();
      break;
    case kAlipay:
    case kPartnerAlipay:
      PayByCode(kByAlipay);
      break;
    case kWeChat:
    case kPartnerWeChat:
      PayByCode(kByWeChat);
      break;
  }
  return 1;
}

void Destroy(WindowRecord&) {
  // Leaving does not cancel: an order that the guest has seen is followed further without the
  // window. The card is forgotten as well, so the next opening can't pay with it unasked.
  LeaveCode();
  partnerBill.reset();
  gCurMemberCardInfo.reset();
  cancelledOrder = 0;
}

}  // namespace

void CancelShownCode() {
  if (!payment) return;
  // The second shared_ptr keeps the payment alive: with nothing to cancel, Cancel ends at once in
  // EndCancel, which empties `payment`. That is also why it is tested again before the redraw.
  std::shared_ptr(payment)->Cancel();
  if (payment) RefreshPopUp(Menu());  // its keys rest until the server has answered
}

// Only the card's screen takes a card. The sum and the cancelled order are read when the callback
// runs, not when the card is shown.
bool MethodTakesCard(WindowRecord& menu, const std::string& card) {
  if (menu.dwTopID != kPayByCardPopUp) return false;
  ReadMemberCard(card, [] { KRPayProcess(purchase, kByMemberCard, cancelledOrder); });
  return true;
}

void OpenPayMethods(Purchase chosen) {
  // `purchase` can be set before the opening because Destroy leaves it alone. A partner's bill is
  // emptied there, so it is filled in by the hook.
  purchase = std::move(chosen);
  OpenTopMenu(kPayPerformanceMenu, {.top = kPayPerformancePopUp});
}

void OpenPartnerPayment(PartnerBill bill) {
  OpenTopMenu(kPayPerformanceMenu, {.top = kPayPerformancePopUp,
                                    .beforeCreate = [&](WindowRecord&) { partnerBill = std::move(bill); }});
}

void PayPerformanceTopMenuCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = kPlace,
              .shadows = {kShadow, kShadow, kShadow, kShadow},
              .pageAgain = PageAgain::kRedrawn,
              .staysAgainst = [](const WindowRecord& window) -> uint8_t {
                // Decided by the screen of the moment, as TurnTo changes it in the open window: a
                // code stays against anything, the choice and the card's screen only against
                // kAttractScreen.
                const bool showsCode =
                    window.dwTopID == kPayByAlipayPopUp || window.dwTopID == kPayByWeChatPopUp;
                return showsCode ? kAnything : kAttractScreen;
              }},
             {.Destroy = Destroy, .HandleLBtnUp = RunCommand, .Draw = Draw});
}

}  // namespace ktv
