// The room or the drinks that are being paid for, and what the business server is asked about them.
#pragma once

#include <cstdint>
#include <ctime>
#include <optional>
#include <string>

#include "ktv/cloud/business.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/payments/code_payment.h"

namespace ktv {

enum PayType : int { kWithoutPayment = 0, kByMemberCard = 1, kByAlipay = 2, kByWeChat = 3 };

// All that its booking needs, since that may come when its pages have gone.
struct Purchase {
  uint32_t page = 0;  // on which it was chosen
  std::string subject = {};
  float due = 0;
  StaffId staff = {};
  CartOrder drinks = {};  // empty: it is the room
  int ruleId = 0, minutes = 0;
  time_t begin = 0;

  bool isRoom() const { return drinks.text.empty(); }
  Sale sale() const { return isRoom() ? Sale::kRoom : Sale::kCart; }
  std::string Money() const;  // "88.00"
};

// None: the server has named no fee. The card is a member's number, or "0".
std::optional<Purchase> AskDrinksFee(const std::string& card);  // of the cart
std::optional<Purchase> AskRoomFee(int ruleId, const std::string& card);

// Its payment by Alipay or WeChat, but for the windows' steps.
PaySteps StepsOfVenue(const Purchase& purchase, PayType type);  // the pre-order is also the query
PaySteps StepsOfSelfService(const Purchase& purchase);          // WeChat, with a query of its own

ActResult BookPurchase(const Purchase& purchase, PayType type, const std::string& card, int orderId);
// Empties the cart that a booked purchase came from. True: the guest is still where he bought it; else he has
// been told. Nothing: it is no longer owed, and nothing like it is wanted.
std::optional<bool> TakeBooking(const Purchase& purchase, bool isShown, bool isOwed);

// Books it, closes the pop-ups and leads back to the drinks' first page. False: the guest is told why not,
// and that he has paid; but nothing when it is no longer owed. Who would pay by card or later gets what he
// has paid by a code, if that waits to be booked.
bool KRPayProcess(const Purchase& purchase, PayType type, int orderId = 0, bool isShown = true,
                  bool isOwed = true);

inline int IdOf(const CodeOrder& order) { return atoi(order.id.c_str()); }

}  // namespace ktv
