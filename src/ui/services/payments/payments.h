// Paying for the room and for drinks, and what other services need to sell by a QR code. Message thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/services/payments/code_payment.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kPayPerformanceMenu = 26;
constexpr uint32_t kPayRoomAsMemberPopUp = 0x0f250001;
constexpr uint32_t kPayDrinksAsMemberPopUp = 0x0f250003;
constexpr uint32_t kPayPerformancePopUp = 0x0f260000;
constexpr uint32_t kPayByCardPopUp = 0x0f260002;
constexpr uint32_t kDrinkQrPayFailedPopUp = 0x0f36000d;

inline std::string gpAlipayOrderMsgEx;  // for the guest, of the venue's last notice; may be empty
inline std::string gszBillShareMoney;   // what the share pop-up tells of

// A message about money, which is not dropped like others: it waits until nothing moves, lies over a pop-up
// that stays, lets confession and survey wait, and stands on the lock picture and the TV when the room is
// closed.
void TellAboutPayment(std::string_view text, int kind);

// That he has paid in vain, and below it the server's reason. Where there is one line, it is the first.
std::string PaidInVain(std::string_view text, std::string_view reason);

// Invites the guest to share what he has spent ("88.00"). `then` follows when it has closed, unless another
// pop-up has taken its place.
void OpenBillShare(std::string_view money, std::function<void()> then = {});

// A bill of a partner's venue management, which knows the steps of its payment but for the windows'.
struct PartnerBill {
  std::vector<std::string> amounts;  // as the guest reads them
  PaySteps byAlipay, byWeChat;
};
void OpenPartnerPayment(PartnerBill bill);
void OpenPartnerFee(PartnerBill bill);  // its amounts alone, with a button that leads on to the payment

bool PaymentTakesCard(const std::string& card);  // a member's. False: no payment is open
void CancelShownCode();                          // for the room or the drinks, if there is one

void ForgetPayments();         // the party goes: what is open is cancelled, who has paid in vain is told
void ForgetPaymentMessages();  // the next one comes

// ---- For the tables of windows

void PayforOpenRoomTopMenuCreate(WindowRecord& menu);
void PayPerformanceTopMenuCreate(WindowRecord& menu);
void TopMenuDrinkWeixinPayCreate(WindowRecord& menu);
void TopMenuBillShareCreate(WindowRecord& menu);

}  // namespace ktv
