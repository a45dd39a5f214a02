// Paying the partner's bill by a code, which the partner makes, watches and books.

#include <cstring>

#include "device/base64.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ui/services/partner/pages.h"
#include "ui/services/payments/payments.h"

namespace ktv {

namespace {

// Checks that the room may pay and what it owes, then opens the payment with two sets of steps,
// one for Alipay and one for WeChat. The sets are closures over their own copy of the bill and
// differ only in its isWeChat flag, which selects the requests. An order is made, its state is
// asked until it is paid, and the payment is then reported to the partner. The one thing shared
// between payments is askedTotal, which tells a late booking whether its sum is still owed.
struct Bill {
  std::string room;
  int total;  // yuan
  bool isWeChat;
};

// ---- On workers

QrCode AskCode(const std::string& content) {
  const TovelAnswer answer = GetDataBaseForTovel(kTovelCodePicture, {content});
  if (!answer.done()) return {true, {}};
  int32_t size = 0;
  // The block owns the decoded bytes until the code is built from them. If decoding yields
  // nothing, the size passed on is zero.
  const HeapBlock<char> file(base64_decode(answer.text(2).c_str(), answer.result, &size));
  return QrCode::FromBytes({file.get(), file ? size_t(size) : 0});
}

OrderNews Failure(const TovelAnswer& answer) {
  // Only a negative result counts as a refusal. Any other failure leaves the state of the order
  // unknown.
  return {answer.result < 0 ? OrderState::kRefused : OrderState::kUnknown, {}, answer.refusal};
}

OrderNews Order(const Bill& bill) {
  // This request comes first because the order is placed with two texts from its answer, the
  // number among them.
  const TovelAnswer numbers = GetDataBaseForTovel(kTovelPayOrderNo, {});
  if (!numbers.done()) {
    DebugLog("ui/partner", __LINE__, "%s", numbers.ReasonOr("获取场所信息失败").c_str());
    return {};
  }
  const std::string number = numbers.at().text(2, 16);
  // The sum is sent in hundredths of a yuan, so 88 becomes "8800". Widening before the
  // multiplication keeps totals above 21,474,836 from overflowing an int.
  const TovelAnswer order =
      GetDataBaseForTovel(bill.isWeChat ? kTovelWeChatOrder : kTovelAlipayOrder,
                          {bill.room + "房台消费结账", std::to_string(int64_t(bill.total) * 100), number,
                           numbers.at().text(3, 64), bill.room});
  if (!order.done()) return Failure(order);
  // The order counts as open even if fetching its picture failed. The check for a picture in
  // StepsOf then leads to a new order at the next call.
  return {OrderState::kOpen,
          {.id = order.at().text(2, 64), .number = number, .code = AskCode(order.at().text(3, 128))}};
}

OrderNews AskState(const Bill& bill, const CodeOrder& held) {
  const int state =
      GetDataBaseForTovel(bill.isWeChat ? kTovelWeChatState : kTovelAlipayState, {held.id, held.number})
          .result;
  // 1 is paid and 0 is unknown; any other result, negative ones too, leaves the order open. The
  // held order goes back with the news, so its id and number stay available for the next question.
  return {state == 1 ? OrderState::kPaid : state == 0 ? OrderState::kUnknown : OrderState::kOpen, held};
}

TovelAnswer Report(const Bill& bill, const CodeOrder& order) {
  return GetDataBaseForTovel(
      kTovelReportPayment, {bill.room, "0", order.id, std::to_string(bill.total), bill.isWeChat ? "1" : "2"});
}

// ---- On the message thread

int askedTotal = 0;  // by the partner, the last time

bool Book(const Bill& bill, const CodeOrder& order, bool isShown, bool isOwed) {
  const TovelAnswer answer = Report(bill, order);
  // While the sum is still owed, a failed report ends here, before the menu is closed or a message
  // shown. Once it is no longer owed, the guest is told that the money was paid but not booked.
  if (!answer.done() && !isOwed) return false;
  if (isShown) CloseTopMenu();
  if (!answer.done())
    TellAboutPayment(PaidInVain("支付成功，但后台提交失败，请联系服务员", answer.refusal), kNotice);
  else if (isShown)
    OpenBillShare(CommandText("%d.00", bill.total));
  else
    TellAboutPayment("支付已成功!", kSuccess);
  return answer.done();
}

PaySteps StepsOf(const Bill& bill) {
  // An order without a picture has been seen by nobody: another one takes its place.
  const auto ask = [bill](const CodeOrder& held) {
    return held.code.picture ? AskState(bill, held) : Order(bill);
  };
  // The partner cannot cancel, but the guest may have paid already.
  return {.sale = Sale::kPartnersBill,
          .order = ask,
          .query = ask,
          .cancel = [bill](const CodeOrder& held) { return AskState(bill, held); },
          .retryMs = PaySteps::kPeriodMs,
          .goods = CommandText("partner's bill %d %d", bill.isWeChat, bill.total),
          .book = [bill](const CodeOrder& order, bool isShown,
                         bool isOwed) { return Book(bill, order, isShown, isOwed); },
          // Who asks for less than was paid has heard of it.
          .isOwed = [bill] { return askedTotal >= bill.total; },
          .settle = [bill](const CodeOrder& order) { return Report(bill, order).done(); }};
}

std::string WhyNotNow(const TovelAnswer& permission) {
  // The waiting payment has its own text, so it is tested before the general reasons.
  if (permission.result == kTovelPaymentWaits) return "已经有网络支付，正在等待支付结果";
  return permission.result == kTovelCannotPay ? "支付遇到问题" : permission.ReasonOr(kNoContact);
}

}  // namespace

void PayTovelBill() {
  // Two answers are needed: leave to pay, then the sums due. A failure of either ends here with a
  // message and opens no payment.
  const TovelAnswer permission = GetDataBaseForTovel(kTovelMayPay, {kThisTovelRoom});
  // It may wait for the report of what he has paid.
  if (permission.result == kTovelPaymentWaits && Payments().BookAgain(Sale::kPartnersBill)) return;
  if (!permission.done()) return KRMessageBox(WhyNotNow(permission), kNotice);
  const std::string room = GetTovelRoomNo();
  const TovelAnswer state = GetDataBaseForTovel(kTovelPayState, {room});
  if (!state.done()) return KRMessageBox(state.ReasonOr(kNoContact), kNotice);
  const TovelPayState fee = TovelPayState::Read(state.at());
  // Set before the test for zero, so that finding the bill settled also reaches isOwed of an
  // earlier payment.
  askedTotal = fee.total;
  if (fee.total <= 0) return KRMessageBox("消费账单已结清，无需重复支付", kNotice);
  OpenPartnerPayment(
      {{CommandText("应收金额 : %d元", fee.receivable), CommandText("花单费 : %d元", fee.flowerFee),
        CommandText("提现金额 : %d元", fee.withdrawal), CommandText("提现手续费 : %d元", fee.withdrawalFee),
        CommandText("合计应收 : %d元", fee.total)},
       StepsOf({room, fee.total, false}),
       StepsOf({room, fee.total, true})});
}

}  // namespace ktv
