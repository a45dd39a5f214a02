// The records in a partner's replies: which field goes where, and what short or wild replies give.
#include "ktv/cloud/partner_records.h"

#include <gtest/gtest.h>

#include <map>
#include <sstream>
#include <utility>

#include "ktv/cloud/partner_link.h"

namespace ktv::tests {
namespace {

// So many fields, the closing one among them. The status is 0; any other that is not given holds its own
// number.
TovelAnswer Reply(int operation, int fields, std::map<int, std::string> given = {}) {
  given.emplace(0, "0");
  std::string text = "000000\r\n" + std::to_string(operation);
  for (int n = 0; n < fields; ++n) text += "\r\n" + (given.contains(n) ? given[n] : std::to_string(n));
  return MessageReceived(text, operation);
}

// Joins the values with single blanks, so one comparison covers a whole record and a failure shows
// the fields that moved. A bool prints as 0 or 1.
template <typename... Values>
std::string Row(const Values&... values) {
  std::ostringstream text;
  ((text << values << ' '), ...);
  return text.str().substr(0, text.str().size() - 1);
}

TEST(PartnerRecords, ARecordThatLacksAFieldIsNoAnswer) {
  // Each pair is an operation and the smallest number of fields that still makes an answer. For 61
  // the fields 0 to 3 give result 1; without field 3 the result is 0 and the reply counts as
  // unanswered.
  const std::pair<int, int> least[] = {
      {61, 4},  {100, 12}, {102, 42}, {105, 7}, {109, 25}, {119, 47}, {137, 11}, {140, 4}, {170, 7}, {176, 7},
      {182, 4}, {187, 11}, {202, 4},  {204, 4}, {206, 3},  {114, 2},  {171, 2},  {203, 2}, {205, 2}};
  for (const auto& [operation, fields] : least) {
    EXPECT_EQ(Reply(operation, fields).result, 1) << operation;
    EXPECT_EQ(Reply(operation, fields - 1).result, 0) << operation;
    EXPECT_FALSE(Reply(operation, fields - 1).answered) << operation;
  }
}

TEST(PartnerRecords, AListEndsWithItsCountOrItsFields) {
  const struct {
    // The first three are field numbers and a distance: where the count stands, where the first
    // entry begins, and how far apart entries are. The guard tells how many fields must follow an
    // entry's beginning before the entry counts.
    int operation, count, first, stride, guard;
  } lists[] = {{103, 4, 5, 7, 1},     {104, 4, 5, 16, 10}, {105, 6, 7, 27, 23},
               {109, 24, 25, 16, 12}, {116, 4, 5, 8, 5},   {125, 4, 5, 11, 10},
               {145, 2, 3, 5, 2},     {175, 8, 9, 8, 5},   {185, 4, 5, 5, 3}};
  for (const auto& list : lists) {
    SCOPED_TRACE(list.operation);
    // The smallest reply with two entries. For 103 that is 5 + 7 + 1 + 2 = 15 fields: the entries
    // begin at 5 and 12, and the last field is number 14.
    const int ofTwo = list.first + list.stride + list.guard + 2;
    const auto entries = [&](int fields, const char* count) {
      return Reply(list.operation, fields, {{list.count, count}}).entries;
    };
    // The count is larger than 32 bits can hold, yet the list ends where the fields end.
    EXPECT_EQ(entries(ofTwo, "99999999999"),
              (std::vector<size_t>{size_t(list.first), size_t(list.first + list.stride)}));
    // One field less costs the second entry, although the count promises it.
    EXPECT_EQ(entries(ofTwo - 1, "2").size(), 1u);
    // Here the fields would do for two entries and the count is what ends the list.
    EXPECT_EQ(entries(ofTwo, "1").size(), 1u);
    EXPECT_EQ(entries(ofTwo, "-4").size(), 0u);
  }
}

TEST(PartnerRecords, ResultsThatAreNoCounts) {
  // Operation 145 hands a negative field 2 on as its result, while 175 turns a negative count into
  // 0.
  EXPECT_EQ(Reply(145, 20, {{2, "-4"}}).result, -4);
  EXPECT_EQ(Reply(175, 20, {{8, "-4"}}).result, 0);
  EXPECT_EQ(Reply(109, 26, {{24, "0"}}).result, 1);  // a bill without lines
  EXPECT_EQ(Reply(118, 61).result, 1);
  EXPECT_EQ(Reply(118, 60).result, 0);
  EXPECT_EQ(Reply(172, 2).result, 1);
  // With its longer reply, 172 takes the result from field 2: 1 means that the payment waits, 5
  // that it cannot be made.
  EXPECT_EQ(Reply(172, 4, {{2, "1"}}).result, kTovelPaymentWaits);
  EXPECT_EQ(Reply(172, 4, {{2, "5"}}).result, kTovelCannotPay);
  // With a status other than 0, field 1 is the reason; the argument is what ReasonOr gives when
  // there is none.
  EXPECT_EQ(Reply(172, 4, {{0, "2"}, {1, "closed"}}).ReasonOr(""), "closed");
  EXPECT_EQ(Reply(999, 4).result, 0);
}

TEST(PartnerRecords, RecipesJoinTheirGroupsInOrder) {
  const auto joined = [](std::vector<int> ofGroups) {  // groups 1 and 2 have come
    // Field 2 counts the groups and field 3 the rows. The groups begin at fields 4 and 11, seven
    // apart, so the rows begin at 4 + 2 * 7 = 18.
    std::map<int, std::string> given = {{2, "2"}, {3, std::to_string(ofGroups.size())}, {4, "1"}, {11, "2"}};
    // A row is ten fields long and begins with the number of the group it belongs to.
    for (size_t n = 0; n < ofGroups.size(); ++n) given[18 + 10 * int(n)] = std::to_string(ofGroups[n]);
    const TovelAnswer answer = Reply(107, 19 + 10 * int(ofGroups.size()), given);
    std::string groups;
    for (const auto& row : TovelGroupRecipeInfo::Read(answer, kTovelDeliveryGroups))
      groups += std::to_string(row.group);
    return answer.answered ? groups : "no answer";
  };
  EXPECT_EQ(joined({1, 1, 2}), "112");
  // Rows are matched going forward. Group 1 finds a row of group 2 and takes none, group 2 takes
  // it, and the row of group 1 behind it is left out.
  EXPECT_EQ(joined({2, 1}), "2");
  EXPECT_EQ(joined({}), "");
  // The only row names a group that has not come. That spoils the whole reply, whereas a reply
  // without rows is still an answer.
  EXPECT_EQ(joined({3}), "no answer");
}

TEST(PartnerRecords, ASetMealsGroupsHaveOneFieldMore) {
  // One group with one recipe. The recipe's first field is set to 4 to match the group's number,
  // which field 4 holds by itself. In a set meal the extra field moves the recipe from 11 to 12.
  const auto row = [](TovelOperation operation, int recipe) {
    const auto r =
        TovelGroupRecipeInfo::Read(Reply(operation, 30, {{2, "1"}, {3, "1"}, {recipe, "4"}}), operation)
            .at(0);
    return Row(r.groupName, r.groupCount, r.choosing, r.code, r.name, r.price, r.shortText, r.itemText,
               r.firstNumber, r.ownCount);
  };
  EXPECT_EQ(row(kTovelDeliveryGroups, 11), "5 6 7 12 13 0 15 16 17 18");
  EXPECT_EQ(row(kTovelSetMealGroups, 12), "5 7 8 13 14 16 17 18 19 20");
}

TEST(PartnerRecords, DrinksAndBills) {
  // The name is cut from 70 letters to 63, and a 256 in field 11 does not make the drink a gift.
  const auto recipe =
      Reply(104, 22, {{6, std::string(70, 'n')}, {8, "12.5"}, {11, "256"}}).List<TovelRecipeInfo>().at(0);
  EXPECT_EQ(
      Row(recipe.code, recipe.name.size(), recipe.price, recipe.unit, recipe.isGiftOnly, recipe.tasteGroup),
      "5 63 12.5 9 0 14");

  // With 42 fields there is room for one line, which begins at field 25; a second would begin at
  // 41 and lack its fields.
  const TovelBillInfo bill = TovelBillInfo::Read(Reply(109, 42));
  EXPECT_EQ(Row(bill.bookingManager, bill.openingTime, bill.roomFee, bill.roomFeeTotal, bill.roomFeeIncluded,
                bill.roomFeeExceeded, bill.foreman, bill.checkoutTime),
            "2 4 7 8 10 11 19 20");
  const TovelBillItem line = bill.lines.at(0);
  EXPECT_EQ(Row(line.name, line.price, line.quantity, line.unit, line.discount, line.orderer, line.orderTime,
                line.remark),
            "25 26 27 28 30 33 34 36");

  const auto room = Reply(118, 61, {{47, "1"}}).List<TovelOtherRoomInfo>().at(0);
  EXPECT_EQ(Row(room.number, room.state, room.booker, room.openingTime, room.isMarked), "22 23 26 34 1");
}

TEST(PartnerRecords, Staff) {
  // A right is withheld by a 0 in its field: field 5 for ordering, field 9 for giving. Fields that
  // are not given hold their own numbers and so grant it.
  const auto staff = TovelStaffInfo::Read(Reply(102, 43, {{5, "0"}}).at());
  EXPECT_EQ(Row(staff.number, staff.name, staff.MayOrder(), staff.MayGive(), staff.complaintText),
            "2 3 0 1 39");
  EXPECT_FALSE(TovelStaffInfo::Read(Reply(102, 43, {{9, "0"}}).at()).MayGive());

  const auto hostess = Reply(125, 17, {{11, "1"}}).List<TovelGongGuanInfo>().at(0);
  EXPECT_EQ(Row(hostess.stageName, hostess.onDutyTime, hostess.endTime, hostess.number, hostess.isOnDuty),
            "5 8 9 10 1");

  const auto money = TovelTiXianInfo::Read(Reply(175, 18));
  EXPECT_EQ(Row(money.amount, money.fee, money.total, money.submitState, money.lines.at(0).key,
                money.lines.at(0).stageName, money.lines.at(0).shownAmount),
            "3 4 5 6 9 12 13");

  // Staff come as pairs of number and name from field 3 on, so staff[2] stands in fields 7 and 8
  // and the name of staff[3] in field 10.
  const auto serving = TovelWaiterRegistInfo::Read(Reply(187, 12).at());
  EXPECT_EQ(Row(serving.guests, serving.staff[2].number, serving.staff[2].name, serving.staff[3].name),
            "2 7 8 10");
}

}  // namespace
}  // namespace ktv::tests
