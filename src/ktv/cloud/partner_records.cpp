/*
 * Turns the fields of a partner's reply, already split by MessageReceived, into typed records. A
 * record of a list is read from the first field of its entry, so its indices count from there; a
 * record of the whole reply counts from the status at 0, so its data begin at 2. Readers that take
 * a whole answer join head values with the list whose entries the answer has marked. A missing
 * field reads as empty or 0, which is why no reader checks lengths. Each width counts a closing
 * byte, so text(0, 16) keeps at most 15 bytes.
 */
#include "ktv/cloud/partner_records.h"

namespace ktv {

// ---- Drinks

TovelDrinkTypeInfo TovelDrinkTypeInfo::Read(TovelFields entry) {
  return {entry.text(0, 16), entry.text(1, 64)};
}

TovelRecipeInfo TovelRecipeInfo::Read(TovelFields entry) {
  // The gift flag is judged by its low byte alone: 1 gives true, 256 gives false.
  return {
      entry.text(0, 16), entry.text(1, 64), entry.amount(3), entry.text(4, 8), uint8_t(entry.number(6)) != 0,
      entry.text(9, 64)};
}

TovelSelectDrinkNode TovelSelectDrinkNode::Read(TovelFields entry) {
  // taste, groupText and orderer are not in an entry and stay empty here; TovelTaoCanInfo::Read
  // adds groupText. The highest index read is 22, which the guard of 23 for kTovelChooseDrink
  // covers.
  TovelSelectDrinkNode item;
  item.code = entry.text(0, 16);
  item.name = entry.text(1, 64);
  item.price = entry.amount(2);
  item.unit = entry.text(3, 8);
  item.quantity = entry.number(4);
  item.secondNumber = entry.number(5);
  item.shortText = entry.text(6, 8);
  item.thirdNumber = entry.number(7);
  item.itemText = entry.text(8, 32);
  item.fourthNumber = entry.number(9);
  item.deliveryFlag = entry.number(10);
  item.setMealMemberFlag = entry.number(11);
  item.giftMemberFlag = entry.number(12);
  item.fifthFlag = entry.number(13);
  item.parentCode = entry.text(14, 16);
  item.fifthNumber = entry.number(15);
  // Field 16 is passed over.
  item.secondAmount = entry.amount(17);
  item.sixthNumber = entry.number(18);
  item.lineText = entry.text(19, 64);
  item.thirdAmount = entry.amount(20);
  item.eighthNumber = entry.number(21);
  item.isFlowers = entry.number(22) != 0;
  return item;
}

TovelTaoCanInfo TovelTaoCanInfo::Read(const TovelAnswer& answer) {
  const TovelFields head = answer.at();
  // items may be empty although the answer is done, because HeadAndList gives 1 for any accepted
  // reply.
  TovelTaoCanInfo drink = {head.number(2) != 0, head.number(3), head.number(4),
                           answer.List<TovelSelectDrinkNode>()};
  // The group text stands once in the head, at 5, before the count at 6 and the items from 7;
  // every item gets its own copy.
  for (TovelSelectDrinkNode& item : drink.items) item.groupText = head.text(5, 16);
  return drink;
}

std::vector<TovelGroupRecipeInfo> TovelGroupRecipeInfo::Read(const TovelAnswer& answer,
                                                             TovelOperation operation) {
  // Shifts the indices behind the extra field: a group's count is field 2 for a delivery and field
  // 3 for a set meal.
  const size_t more = operation == kTovelSetMealGroups;  // a group's second name, a recipe's price
  std::vector<TovelGroupRecipeInfo> rows;
  // groups and entries run in parallel, as GroupsAndRecipes fills both in one step. A group with
  // three recipes thus appears three times.
  for (size_t n = 0; n < answer.groups.size(); ++n) {
    const TovelFields group = answer.at(answer.groups[n]), recipe = answer.at(answer.entries[n]);
    rows.push_back({.group = group.number(0),
                    .groupName = group.text(1, 64),
                    .groupCount = group.number(2 + more),
                    .choosing = group.number(3 + more),
                    .isAlternative = group.number(4 + more) != 0,
                    .code = recipe.text(1, 16),
                    .name = recipe.text(2, 64),
                    .price = more ? recipe.amount(4) : 0,
                    .shortText = recipe.text(4 + more, 8),
                    .itemText = recipe.text(5 + more, 32),
                    .firstNumber = recipe.number(6 + more),
                    .ownCount = recipe.number(7 + more)});
  }
  return rows;
}

TovelBillItem TovelBillItem::Read(TovelFields entry) {
  // Fields 4, 6, 7 and 10 are not read.
  return {entry.text(0, 64), entry.amount(1),   entry.number(2),   entry.text(3, 8),
          entry.amount(5),   entry.text(8, 64), entry.text(9, 32), entry.text(11, 64)};
}

TovelBillInfo TovelBillInfo::Read(const TovelAnswer& answer) {
  const TovelFields head = answer.at();
  // The number of lines stands at 24 and the lines from 25 on. A bill without lines is still a
  // valid bill.
  return {head.text(2, 64),  head.text(4, 32),  head.amount(7),
          head.amount(8),    head.amount(10),   head.amount(11),
          head.text(19, 64), head.text(20, 32), answer.List<TovelBillItem>()};
}

TovelPayState TovelPayState::Read(TovelFields reply) {
  // Read as whole numbers: "12.80" becomes 12, as reading stops at the point.
  return {reply.number(2), reply.number(3), reply.number(4), reply.number(5), reply.number(6)};
}

TovelOtherRoomInfo TovelOtherRoomInfo::Read(TovelFields entry) {
  // Only a 1 marks the room; any other number or a missing field does not.
  return {entry.text(0, 16), entry.text(1, 8), entry.text(4, 64), entry.text(12, 32), entry.number(25) == 1};
}

// ---- Hostesses

TovelGongGuanInfo TovelGongGuanInfo::Read(TovelFields entry) {
  return {entry.text(0, 64), entry.text(3, 32), entry.text(4, 32), entry.text(5, 16), entry.number(6) == 1};
}

TovelGongGuanCardInfo TovelGongGuanCardInfo::Read(TovelFields reply) {
  return {reply.text(2, 16), reply.text(3, 16), reply.number(7)};
}

TovelTiXianItem TovelTiXianItem::Read(TovelFields entry) {
  // Both amounts come from field 4, so they start out equal.
  return {entry.text(0, 16), entry.text(3, 64), entry.number(4), entry.number(4)};
}

TovelTiXianInfo TovelTiXianInfo::Read(const TovelAnswer& answer) {
  const TovelFields head = answer.at();
  // Eight fields are enough for this reply, though the count stands at 8. When it is missing it
  // reads as 0 and lines stays empty.
  return {head.number(3), head.number(4), head.number(5), head.number(6), answer.List<TovelTiXianItem>()};
}

TovelComplaintType TovelComplaintType::Read(TovelFields entry) { return {entry.text(1, 32)}; }

// ---- Equipment and waiters

TovelStaffCard TovelStaffCard::Read(TovelFields reply) {
  return {reply.text(2, 16), reply.text(3, 16), reply.text(4, 64), reply.text(6, 64)};
}

TovelDeviceItem TovelDeviceItem::Read(TovelFields entry) {
  // counted starts at the standard number, both from field 2.
  return {entry.text(0, 16), entry.text(1, 64), entry.number(2), entry.number(2)};
}

TovelWaiterRegistInfo TovelWaiterRegistInfo::Read(TovelFields reply) {
  TovelWaiterRegistInfo room = {reply.number(2)};
  // Number and name alternate from field 3: the first hostess has 3 and 4, the waiter, at index 3,
  // has 9 and 10. The 11 fields that kTovelWaiters requires just cover them.
  for (size_t n = 0; n < room.staff.size(); ++n)
    room.staff[n] = {reply.text(3 + 2 * n, 16), reply.text(4 + 2 * n, 64)};
  return room;
}

}  // namespace ktv
