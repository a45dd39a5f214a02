/*
 * Asks the business server for the fee of a room or a cart, turns its fixed-size records into the
 * order states of a code payment, and books what has been paid. AskDrinksFee or AskRoomFee makes a
 * Purchase, and StepsOfVenue or StepsOfSelfService binds copies of it into the payment's
 * questions. Booking goes through BookPurchase and then TakeBooking, which settles the cart and
 * tells the caller whether the guest is still there; KRPayProcess joins the two for the venue's
 * pop-ups. The open page, the logged-in staff and the swiped card come from shared state, so the
 * fee questions note page and staff at once.
 */
#include "ui/services/payments/purchase.h"

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/net/servers.h"
#include "ktv/room/room_state.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/payments/payments.h"
#include "ui/services/payments/pop_ups.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/message_box.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

struct [[gnu::packed]] RecipeFee {
  float total, discount, due;
};
static_assert(sizeof(RecipeFee) == 12);

struct [[gnu::packed]] RoomFeeRule {
  int32_t ruleId;
  char name[64];
  RecipeFee fee;
  int32_t minutes;
};
static_assert(sizeof(RoomFeeRule) == 84);

struct [[gnu::packed]] OldPayOrderInfo {
  char picture[128];
  int32_t id;
  char error[64];
  int32_t dwAlipayOrderStatus;  // 1: paid
};
// The older record is its front part, so NewsOf can read both; the number is handed over
// separately.
struct [[gnu::packed]] PayOrderInfo {
  OldPayOrderInfo order;
  char number[64];
};
static_assert(sizeof(OldPayOrderInfo) == 200 && sizeof(PayOrderInfo) == 264);

struct [[gnu::packed]] PayCancelReply {
  uint16_t dwResultType;  // 2: it was paid already
  char message[64];
};
static_assert(sizeof(PayCancelReply) == 66);

struct [[gnu::packed]] WechatOrderStateReply {
  int32_t state;  // 1 and 2: paid
  char unused[64];
};
static_assert(sizeof(WechatOrderStateReply) == 68);

// ---- Orders with a code

bool IsByCode(PayType type) { return type == kByAlipay || type == kByWeChat; }

struct Requests {
  const char *preOrder, *oldPreOrder, *cancel;
};
Requests RequestsOf(PayType type) {
  return type == kByWeChat ? Requests{"WechatPre_Order", "WechatPreOrder", "WechatOrderCancel"}
                           : Requests{"AipayPre_Order", "AipayPreOrder", "AipayOrderCancel"};
}

// The order of the tests matters: paid wins over an error text, and an error text over the
// picture. An id of 0 or less becomes empty, which IdOf reads back as 0. An address under six
// bytes is also refused, but with the order attached, and by that OrderOrPoll tells it from a
// refusal in words.
OrderNews NewsOf(const OldPayOrderInfo& info, std::string_view number) {
  constexpr size_t kShortestAddress = 6;
  const CodeOrder order = {.id = info.id > 0 ? std::to_string(info.id) : "",
                           .number = std::string(number),
                           .address = std::string(gbk::Field(info.picture))};
  if (info.dwAlipayOrderStatus == 1) return {OrderState::kPaid, order};
  if (*info.error) return {OrderState::kRefused, {}, std::string(gbk::Field(info.error))};
  return {order.address.size() < kShortestAddress ? OrderState::kRefused : OrderState::kOpen, order};
}

// With an order's id the server gives that order and its state, or one in its place.
std::optional<OrderNews> PreOrder(const Purchase& purchase, PayType type, const CodeOrder& held) {
  const auto orders = QueryOnce<PayOrderInfo>(
      Ask::kBusinessPay,
      CommandText("%s RoomIpAddress:%s subject:%s refundamount:%.2f olid:%d olNo:%s \r\n\r\n",
                  RequestsOf(type).preOrder, m_szMyIP, purchase.subject.c_str(), purchase.due, IdOf(held),
                  held.number.c_str()),
      ReplyForm::kSizedRecords);
  // Nothing means that no record came, which is not a refusal; PreOrderAtAnyServer falls back only
  // on this.
  if (orders.empty()) return std::nullopt;
  return NewsOf(orders[0].order, gbk::Field(orders[0].number));
}

// A refusal by the newer request is an answer and stands. The older request is tried only without
// one, and its orders carry no number.
OrderNews PreOrderAtAnyServer(const Purchase& purchase, PayType type, const CodeOrder& held) {
  if (const auto news = PreOrder(purchase, type, held)) return *news;
  const auto orders = QueryOnce<OldPayOrderInfo>(
      Ask::kBusinessPay, CommandText("%s RoomIpAddress:%s subject:%s refundamount:%.2f olid:%d \r\n\r\n",
                                     RequestsOf(type).oldPreOrder, m_szMyIP, purchase.subject.c_str(),
                                     purchase.due, IdOf(held)));
  return orders.empty() ? OrderNews{} : NewsOf(orders[0], {});
}

// An order that comes without a picture is held all the same, or each poll would make another.
OrderNews OrderOrPoll(const Purchase& purchase, PayType type, const CodeOrder& held) {
  OrderNews news = PreOrderAtAnyServer(purchase, type, held);
  if (news.state != OrderState::kRefused || !news.order) return news;
  news.order.address.clear();
  // With 41 held, an answer of 42 marks its empty code as known, while a second 41 does not.
  news.order.code.isKnown = news.order.id != held.id;  // else the one that is held stays
  return {OrderState::kOpen, news.order};
}

// Its news carries a state alone and no order. A state other than 1 or 2 counts as still open.
OrderNews GetPayStateForRecipes(const CodeOrder& held) {
  const auto states = Query<WechatOrderStateReply>(
      Ask::kBusiness, CommandText("WechatOrderQuery olid:%d roomip:%s\r\n\r\n", IdOf(held), m_szMyIP));
  if (states.empty()) return {};
  return {states[0].state == 1 || states[0].state == 2 ? OrderState::kPaid : OrderState::kOpen};
}

OrderNews CancelOrder(PayType type, const CodeOrder& held) {
  const auto replies = QueryOnce<PayCancelReply>(
      Ask::kBusinessPay, CommandText("%s RoomIpAddress:%s outtradeno:%d\r\n\r\n", RequestsOf(type).cancel,
                                     m_szMyIP, IdOf(held)));
  // Success is an answer without records. A missing answer must stay apart from it as unknown,
  // since the order may still be payable.
  if (replies.empty())
    return {replies.answered && replies.total == 0 ? OrderState::kCancelled : OrderState::kUnknown};
  if (replies[0].dwResultType == 2) return {OrderState::kPaid};
  return {OrderState::kRefused, {}, std::string(gbk::Field(replies[0].message))};
}

// The time at which a room begins is that of the tap, and no part of what is bought.
std::string GoodsOf(const Purchase& purchase, PayType type) {
  // The way of paying is part of the text: a room at 88 under rule 7 for 120 minutes gives "3
  // 88.00 7 120 " by WeChat and "2 88.00 7 120 " by Alipay.
  return CommandText("%d %.2f %d %d %s", type, purchase.due, purchase.ruleId, purchase.minutes,
                     purchase.drinks.text.c_str());
}

// Drinks that the guest has taken out of his cart are no longer to be paid.
std::function<bool()> OwedCheckOf(const Purchase& purchase) {
  // A room has no cart to compare with and gets an empty function. The drinks are captured by
  // copy, as the check may run after the purchase has gone.
  if (purchase.isRoom()) return {};
  return [drinks = purchase.drinks] { return IsInCart(drinks); };
}

Purchase ChosenHere(std::string_view subject, float due) {
  return {ModuleOf(gpCurClientView), std::string(subject), due, LoggedInStaff()};
}

// The pop-up closes before the message opens. Only who paid by code is told that he has paid in
// vain; with a card or without payment the reason stands alone.
void TellFailure(const Purchase& purchase, PayType type, const ActResult& booking, bool isShown) {
  const std::string reason = booking.ReasonOr(purchase.isRoom() ? "开台失败" : "酒水结算失败");
  if (isShown) {
    CloseTopMenu();
    ForgetPayment();
  }
  TellAboutPayment(IsByCode(type) ? PaidInVain(kPaidButNotBooked, reason) : reason, kFailure);
}

}  // namespace

std::string Purchase::Money() const { return CommandText("%.2f", due); }

// ---- Fees

std::optional<Purchase> AskDrinksFee(const std::string& card) {
  const CartOrder order = GetRecipeDetails();
  // An empty cart must end here: a Purchase without drinks text counts as a room.
  if (order.text.empty()) return std::nullopt;
  const auto fees = Query<RecipeFee>(
      Ask::kBusiness, CommandText("GetRecipeFeeInfo RoomIP:%s MemberCard:%s RecipeDetails:%s\r\n\r\n",
                                  m_szMyIP, card.c_str(), order.text.c_str()));
  if (fees.empty()) return std::nullopt;
  Purchase purchase = ChosenHere("机顶盒酒水结算", fees[0].due);
  // The very order that was priced is kept, so a later change of the cart does not alter what is
  // paid and booked.
  purchase.drinks = order;
  return purchase;
}

std::optional<Purchase> AskRoomFee(int ruleId, const std::string& card) {
  const auto rules = Query<RoomFeeRule>(
      Ask::kBusiness,
      CommandText("GetRoomFeeRuleByID RoomIP:%s RuleID:%d BeginTime:%d Time:%d MemberCard:%s\r\n\r\n",
                  m_szMyIP, ruleId, int(gtRoomActivityStartTime), gnRoomActivityRuleTime, card.c_str()));
  if (rules.empty()) return std::nullopt;
  Purchase purchase = ChosenHere(gbk::Field(rules[0].name), rules[0].fee.due);
  // Rule and minutes are those of the server's answer, not those asked for, and the booking sends
  // them back.
  purchase.ruleId = rules[0].ruleId;
  purchase.minutes = rules[0].minutes;
  purchase.begin = gtRoomActivityStartTime;
  return purchase;
}

// ---- Paying by code

PaySteps StepsOfVenue(const Purchase& purchase, PayType type) {
  constexpr int kPeriodMs = 3000;
  // One function serves as order and query: with nothing held it sends id 0 and gets a new order,
  // later it sends the held id and gets that order's state.
  const PaySteps::Question order = std::bind_front(OrderOrPoll, purchase, type);
  return {.sale = purchase.sale(),
          .order = order,
          .query = order,
          .cancel = std::bind_front(CancelOrder, type),
          .periodMs = kPeriodMs,
          .retryMs = kPeriodMs,
          .goods = GoodsOf(purchase, type),
          .isOwed = OwedCheckOf(purchase)};
}

// Here the older request is no fallback, and a missing answer becomes a default OrderNews. The
// state has a request of its own, so polling does not go through the pre-order.
PaySteps StepsOfSelfService(const Purchase& purchase) {
  return {
      .sale = Sale::kCart,
      .order =
          [=](const CodeOrder& held) { return PreOrder(purchase, kByWeChat, held).value_or(OrderNews{}); },
      .query = GetPayStateForRecipes,
      .cancel = std::bind_front(CancelOrder, kByWeChat),
      .periodMs = 16000,
      .retryMs = 1000,
      .goods = GoodsOf(purchase, kByWeChat),
      .isOwed = OwedCheckOf(purchase)};
}

// ---- Booking

ActResult BookPurchase(const Purchase& purchase, PayType type, const std::string& card, int orderId) {
  const std::string who = CommandText("MachineIpAddress:%s RoomIpAddress:%s StaffNo:%s Sign:%d", m_szMyIP,
                                      m_szMyIP, purchase.staff.number.c_str(), purchase.staff.isCard);
  const std::string what =
      purchase.isRoom() ? CommandText("OpenRoom %s BeginTime:%d Time:%d MemberCard:%s RuleID:%d", who.c_str(),
                                      int(purchase.begin), purchase.minutes, card.c_str(), purchase.ruleId)
                        : CommandText("Order_Recipe %s GuestSign: RecipeDetails:%s MemberCard:%s",
                                      who.c_str(), purchase.drinks.text.c_str(), card.c_str());
  const std::string request =
      CommandText("%s PayType:%d Pay_TradeID:%d\r\n\r\n", what.c_str(), type, orderId);
  // The next server knows a repeat by the paid order's id. A card would be charged twice.
  const int tries = IsByCode(type) ? GetQueryKavimorBusinessesServerNum() : 1;
  ActResult booking;
  // Another try follows only silence. An answer ends the loop, be it a refusal.
  for (int i = 0; i < tries && booking.outcome == ActOutcome::kUnanswered; ++i)
    booking = Act(request, Ask::kBusinessPay);
  return booking;
}

std::optional<bool> TakeBooking(const Purchase& purchase, bool isShown, bool isOwed) {
  const bool isCart = !purchase.isRoom() && TakeFromCart(purchase.drinks);
  // TakeFromCart tells whether the drinks were still there to be taken. If they were, the booking
  // counts even when it is no longer owed; for a room isOwed alone decides.
  if (!isCart && !isOwed) return std::nullopt;
  gszBillShareMoney = purchase.Money();
  gnBillShareType = purchase.isRoom() ? kRoomPaid : kDrinksPaid;
  const bool isChanging =
      ModuleOf(gpCurTopMenu) == kDrinkNumberPopUp;  // a line of the cart, which he goes on with
  // Without its pop-up the guest still counts as there if the room is unlocked, the page is the
  // one he bought on and no number is being changed. Drinks must also have come out of the cart
  // just now.
  const bool isThere = isShown || ((isCart || purchase.isRoom()) && !gnIsLockScreen && !isChanging &&
                                   purchase.page == ModuleOf(gpCurClientView));
  if (isCart && !isThere && !gnIsLockScreen && gpCurClientView) {
    EndMotions();
    gpCurClientView->Draw();  // it may show the cart
  }
  isThere ? ForgetPayment() : TellAboutPayment("支付已成功!", kSuccess);
  return isThere;
}

bool KRPayProcess(const Purchase& paid, PayType type, int orderId, bool isShown, bool isOwed) {
  const Purchase purchase = paid;  // which may go with its pop-up
  // Only a payment without a code looks for an earlier one that waits to be booked. No value means
  // that there is none, and the purchase goes on. True ends it here, as that one is now booked.
  // False ends it for a card, which would be charged on top, but lets kWithoutPayment go on.
  const auto isBooked = IsByCode(type) ? std::nullopt : Payments().BookAgain(purchase.sale());
  // A room that the server refuses to who has paid can still be opened without a payment.
  if (isBooked && (*isBooked || type == kByMemberCard)) return false;
  // A missing card counts as too little money, and a balance equal to the sum is enough. This
  // comes before the booking, and the pop-up stays open for another choice.
  if (type == kByMemberCard && !(gCurMemberCardInfo && gCurMemberCardInfo->fBalance >= purchase.due)) {
    KRSecondaryMessageBox("卡内余额不足", kFailure);
    return false;
  }
  const std::string card(type == kByMemberCard ? gbk::Field(gCurMemberCardInfo->szCardID) : "");
  const ActResult booking = BookPurchase(purchase, type, card, orderId);
  if (!booking.done()) {
    // Nothing is left to share after a failure, so the type is reset even when the guest is not
    // told.
    gnBillShareType = kNothingPaid;
    if (isOwed) TellFailure(purchase, type, booking, isShown);
    return false;
  }
  const auto goesOn = TakeBooking(purchase, isShown, isOwed);
  if (!goesOn) return false;
  // The drinks come back before the share pop-up opens, so that it lies over the new page. It is
  // for drinks paid by code; a room or a card payment ends without it.
  if (*goesOn) ReopenDrinks();
  // Only after the booking has succeeded is the shown code withdrawn; after a failure the guest
  // can still pay by it.
  if (!IsByCode(type)) Payments().CancelSale(purchase.sale());  // a code that was shown has left the panel
  if (*goesOn && !purchase.isRoom() && IsByCode(type)) OpenBillShare(purchase.Money());
  return true;
}

}  // namespace ktv
