// The cart as the business server gets it.

#include "device/command_line.h"
#include "device/gbk.h"
#include "ui/services/drinks/cart.h"
#include "ui/services/drinks/drinks.h"

namespace ktv {

namespace {

// A taste with one of the text's separators would order something else.
std::string AsField(std::string_view text) {
  std::string field;
  // Goes character by character, not byte by byte: the second byte of a GBK character can have the
  // same value as '|', and replacing it would spoil the character.
  while (!text.empty()) {
    const std::string_view character = gbk::Next(text);
    field += character == "," || character == "|" ? "/" : character;
  }
  return field;
}

// A long reason goes on in the second line of its message box.
std::string InTwoLines(std::string text) {
  // Up to 30 bytes stay on one line. Beyond that the break comes at the first character boundary
  // at or after byte 24: twelve two-byte characters break at 24, but one ASCII letter followed by
  // two-byte ones breaks at 25.
  constexpr size_t kLongest = 30, kFirstLine = 24;
  if (text.size() <= kLongest) return text;
  size_t at = 0;
  while (at < kFirstLine) at += gbk::LengthAt(text, at);
  return text.insert(at, "\t");
}

// The room given here is the one that receives the goods, while MachineIpAddress is always this
// machine. Card, pay type and trade go out as "0", 0 and 0.
ActResult Order(const char* room, const StaffId& by, std::span<const SelectDrinkNode> lines) {
  return Act(CommandText(
      "Order_Recipe MachineIpAddress:%s RoomIpAddress:%s StaffNo:%s Sign:%d GuestSign: RecipeDetails:%s "
      "MemberCard:%s PayType:%d Pay_TradeID:%d",
      m_szMyIP, room, by.number.c_str(), by.isCard, OrderText(lines).c_str(), "0", 0, 0));
}

// Leaves a successful result untouched; a failed one keeps its outcome and gets its reason through
// ReasonOr, with the caller's words as the alternative.
ActResult WithReason(const ActResult& result, std::string_view otherwise) {
  return result.done() ? result : ActResult{result.outcome, result.ReasonOr(otherwise)};
}

}  // namespace

// Each line becomes eight fields separated by commas and closed by '|'. The free texts go through
// AsField, so that these two signs occur only as separators.
std::string OrderText(std::span<const SelectDrinkNode> lines) {
  std::string text;
  int group = 0;
  for (const SelectDrinkNode& line : lines) {
    // The number rises at each main line, and the lines after it share it. Main, component,
    // component, main gives 1, 1, 1, 2, so the order of the cart's lines decides what belongs
    // together.
    group += line.IsMain();
    text += CommandText("%d,%d,%s,%d,%d,%d,%s,%d|", line.nRecipeID, line.nQuantity,
                        AsField(line.szTasteName).c_str(), line.nGroupID, group,
                        line.IsMain() ? int(line.bIsPresent) : int(line.nKind),
                        AsField(line.orderer.number).c_str(), line.orderer.isCard);
  }
  return text;
}

CartOrder GetRecipeDetails() {
  // The text travels with a copy of the cart as it was then, so later changes to gSelectList don't
  // reach an order already taken.
  return {OrderText(gSelectList), std::make_shared<const SelectList>(gSelectList)};
}

// Asks about the totals that would result, not about this line alone. If a colleague has put 2 of
// the recipe at 10.00 in the cart as presents and 3 more are wanted, the staff member's totals are
// 3 and 30, the recipe's quantity is 5 and the room's money 50.
ActResult CheckPresent(const SelectDrinkNode& present) {
  int ofStaff = 0, ofRecipe = 0;
  float staffMoney = 0, roomMoney = 0;
  auto count = [&](const SelectDrinkNode& line, bool isOwn) {
    const float money = line.fPrice * float(line.nQuantity);
    if (isOwn) ofStaff += line.nQuantity;
    if (isOwn) staffMoney += money;
    if (line.nRecipeID == present.nRecipeID) ofRecipe += line.nQuantity;
    roomMoney += money;
  };
  for (const SelectDrinkNode& line : gSelectList) {
    // Without a login the number is empty, and then no cart line counts as the member's own.
    if (line.bIsPresent) count(line, *gszUserSerialNO && line.orderer.number == gszUserSerialNO);
  }
  // The present asked about isn't read from the cart, so it is added here and always counts as the
  // member's own.
  count(present, true);
  return WithReason(
      Act(CommandText(
          "Checking_Present RoomIpAddress:%s StaffNo:%s Sign:%d RecipeID:%d PresentWaiterQuantity:%d "
          "PresentSumDrinkQuantity:%d PresentWaiterMoney:%f PresentRoomMoney:%f ",
          ServedRoom(), gszUserSerialNO, bIsStaffCard, present.nRecipeID, ofStaff, ofRecipe, staffMoney,
          roomMoney)),
      "不符合赠送标准!");
}

ActResult SubmitDrinks(const StaffId& by) {
  ActResult order =
      gSelectList.empty() ? ActResult{ActOutcome::kRefused, {}} : Order(m_szMyIP, by, gSelectList);
  // Only a completed order empties the cart; after a refusal the guest can try again with the same
  // lines.
  if (order.done()) ClearSelectList();
  order.reason = InTwoLines(order.reason);
  return WithReason(order, "提交失败!");
}

ActResult SubmitOthreRoomDrinks(const DrinkChoice& choice) {
  const StaffId by = {*gszUserSerialNO ? gszUserSerialNO : "NULL", false};  // the lines say whether by card
  // Works on a copy, so the caller's choice keeps its orderers and present marks. Every line,
  // components included, goes out as a present by the current member.
  SelectList lines = choice.lines;
  for (SelectDrinkNode& line : lines) {
    line.orderer.number = by.number;
    line.bIsPresent = true;
  }
  return WithReason(Order(ServedRoom(), by, lines), "赠送失败!");
}

}  // namespace ktv
