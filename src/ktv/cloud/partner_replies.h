// The operations of a partner's venue management, and what its replies to them mean.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace ktv {

// clang-format off
enum TovelOperation : int {
  kTovelSetting = 61, kTovelBindRoom = 100, kTovelStaff = 102, kTovelDrinkTypes = 103, kTovelRecipes = 104,
  kTovelChooseDrink = 105, kTovelTastes = 106, kTovelDeliveryGroups = 107, kTovelSetMealGroups = 108,
  kTovelBill = 109, kTovelRoomOperation = 110, kTovelSettleBill = 111, kTovelFreeRoom = 112, kTovelOrder = 114,
  kTovelGift = 115, kTovelCallTypes = 116, kTovelCall = 117, kTovelOtherRooms = 118, kTovelRoomState = 119,
  kTovelHostesses = 125, kTovelHostessCard = 137, kTovelOnDuty = 138, kTovelOffDuty = 139, kTovelRoomSerial = 140,
  kTovelComplaintTypes = 145, kTovelComplaint = 146, kTovelPayState = 170, kTovelReportPayment = 171,
  kTovelMayPay = 172, kTovelWithdrawals = 175, kTovelStaffCard = 176, kTovelWithdrawForAll = 177,
  kTovelWithdrawForOne = 178, kTovelDropWithdrawal = 179, kTovelSubmitWithdrawals = 180,
  kTovelWithdrawalAmount = 181, kTovelPayOrderNo = 182, kTovelRegisterHostess = 184, kTovelDevices = 185,
  kTovelSaveDevices = 186, kTovelWaiters = 187, kTovelSaveWaiters = 188, kTovelWithdrawalPayType = 189,
  kTovelAlipayOrder = 202, kTovelAlipayState = 203, kTovelWeChatOrder = 204, kTovelWeChatState = 205,
  kTovelCodePicture = 206
};
// clang-format on

// The fields of a reply from some place on. A missing one is empty, or 0.
struct TovelFields {
  const std::vector<std::string>& all;
  size_t first = 0;

  const std::string& text(size_t field) const;
  std::string text(size_t field, size_t width) const;  // what a record's field of that size holds of it
  int number(size_t field) const;
  float amount(size_t field) const;
};

constexpr int kTovelPaymentWaits = -2, kTovelCannotPay = -3;  // results of kTovelMayPay

struct TovelAnswer {
  // Above 0 done: 1, or a list's length. 0 no answer, or an empty list. -1 refused. An order's state: 1 paid,
  // -1 not yet, else the server's own number.
  int result = 0;
  bool answered = false;            // with a refusal, or with all that the operation's reply needs
  std::string refusal;              // the server's words for the guest
  std::vector<std::string> fields;  // GBK: the status, the server's message, the data
  std::vector<size_t> entries;      // the first field of each entry of its list
  std::vector<size_t> groups;       // of set meals and deliveries: that of each entry's group

  bool done() const { return result > 0; }
  std::string ReasonOr(std::string_view own) const { return refusal.empty() ? std::string(own) : refusal; }
  TovelFields at(size_t first = 0) const { return {fields, first}; }
  const std::string& text(size_t field) const { return at().text(field); }

  template <typename Record>
  std::vector<Record> List() const {
    std::vector<Record> records;
    for (size_t first : entries) records.push_back(Record::Read(at(first)));
    return records;
  }
};

// The whole text that came for this operation. That of another operation is no answer.
TovelAnswer MessageReceived(std::string_view reply, int operation);

}  // namespace ktv
