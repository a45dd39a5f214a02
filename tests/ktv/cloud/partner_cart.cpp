// A partner's drinks: the choice within the groups of a set meal, the cart, and the fields of its order.
#include "ktv/cloud/partner_cart.h"

#include <gtest/gtest.h>

#include <utility>

namespace ktv::tests {
namespace {

using Row = TovelGroupRecipeInfo;

Row Shared(int group, int count) { return {.group = group, .groupCount = count}; }
Row OneOf(int group, int count) { return {.group = group, .choosing = Row::kOneRow, .ownCount = count}; }
Row Alternative(Row row) {
  row.isAlternative = true;
  return row;
}

TovelSelectDrinkNode Line(const char* code, float price, int quantity = 1) {
  TovelSelectDrinkNode line;
  line.code = code;
  line.price = price;
  line.quantity = quantity;
  return line;
}

TovelTaoCanInfo SetMeal(int count) { return {true, count, 7, {Line("meal", 100)}}; }

// Left/chosen of each row; a closed one stands in brackets.
std::string Shown(const TovelGroupRows& rows) {
  std::string text;
  for (const Row& row : rows) {
    const std::string counts = std::to_string(row.left) + "/" + std::to_string(row.chosen);
    text += (text.empty() ? "" : " ") + (row.isOpen ? counts : "(" + counts + ")");
  }
  return text;
}

TEST(PartnerGroups, WhatAChoiceLeavesForTheOtherRows) {
  const TovelGroupRows shared = {Shared(4, 2), Shared(4, 2), Shared(7, 3)};
  const TovelGroupRows oneOf = {OneOf(1, 1), OneOf(1, 5)};
  const TovelGroupRows either = {Alternative(Shared(1, 2)), Alternative(Shared(1, 2)),
                                 Alternative(OneOf(2, 1))};
  const TovelGroupRows both = {OneOf(1, 1), OneOf(1, 1), Alternative(Shared(2, 2))};
  const struct {
    const TovelGroupRows& rows;
    std::vector<std::pair<int, int>> choices;  // row, count
    const char* shown;
    bool isFilled;
  } cases[] = {{shared, {}, "2/0 2/0 0/3", false},  // a row that is alone is chosen at once
               {shared, {{0, 1}}, "1/1 1/0 0/3", false},
               {shared, {{0, 1}, {1, 1}}, "0/1 0/1 0/3", true},
               {shared, {{0, 2}, {0, 1}}, "1/1 1/0 0/3", false},
               {oneOf, {{1, 5}}, "(1/0) 0/5", true},
               {oneOf, {{1, 5}, {1, 0}}, "1/0 5/0", false},
               {either, {}, "2/0 2/0 1/0", false},
               {either, {{0, 1}}, "1/1 1/0 (1/0)", false},
               {either, {{0, 1}, {0, 0}}, "2/0 2/0 1/0", false},
               {either, {{0, 1}, {1, 1}}, "0/1 0/1 (1/0)", true},
               {either, {{2, 1}}, "(2/0) (2/0) 0/1", true},
               {both, {{0, 1}, {2, 1}, {2, 0}}, "0/1 (1/0) 2/0", false}};
  for (const auto& c : cases) {
    TovelGroupRows rows = c.rows;
    OpenTovelGroups(rows, SetMeal(1));
    for (const auto& [row, count] : c.choices) SetTovelTaocanSelectFlag(rows, row, count);
    EXPECT_EQ(Shown(rows), c.shown);
    EXPECT_EQ(AreGroupsFilled(rows), c.isFilled) << c.shown;
  }
}

TEST(PartnerGroups, CountsGrowWithWhatWasOrdered) {
  const auto opened = [](const TovelTaoCanInfo& drink) {
    TovelGroupRows rows = {Shared(1, 2), Shared(1, 2)};
    OpenTovelGroups(rows, drink);
    return Shown(rows);
  };
  TovelTaoCanInfo delivery = {false, 9, 0, {Line("whisky", 680, 3)}};
  delivery.items[0].deliveryFlag = 1;
  EXPECT_EQ(opened(delivery), "6/0 6/0");
  EXPECT_EQ(opened(SetMeal(4)), "8/0 8/0");
  EXPECT_EQ(opened(SetMeal(-1)), "(0/0) (0/0)");
  EXPECT_EQ(opened(SetMeal(2'000'000'000)), "999999/0 999999/0");
}

TEST(PartnerGroups, AChoiceThatWasForgottenGetsNoMembers) {
  TovelTaoCanInfo forgotten;
  InsertTovelNodeToTmpList(forgotten, {{.chosen = 1}});
  EXPECT_TRUE(forgotten.items.empty());
}

TEST(PartnerCart, MembersCostNothingAndGoWithTheirHead) {
  TovelTaoCanInfo meal = SetMeal(1);
  InsertTovelNodeToTmpList(meal, {{.code = "beer", .price = 18, .chosen = 6}, {.code = "nuts"}});
  TovelSelectDrinkNode gift = Line("ice", 5);
  gift.giftMemberFlag = 1;
  TovelCart cart = {{Line("tea", 38, 2), gift}};
  cart.Add(meal);
  cart.Add({.items = {Line("castle", 1'500'000)}});  // too dear to be counted
  ASSERT_EQ(cart.lines.size(), 5u);
  EXPECT_EQ(cart.lines[3].parentCode, "meal");
  EXPECT_EQ(cart.lines[3].quantity, 6);
  EXPECT_EQ(cart.Total(), 176);
  EXPECT_TRUE(cart.Holds("meal"));
  EXPECT_FALSE(cart.Holds("beer"));

  cart.Delete(5);
  cart.Delete(2);
  ASSERT_EQ(cart.lines.size(), 3u);
  cart.Delete(0);
  ASSERT_EQ(cart.lines.size(), 1u);
  EXPECT_EQ(cart.lines[0].code, "castle");
}

// Each field of the item holds its own number, counted from the item's first.
TEST(PartnerCart, AnOrderGivesTheItemsFieldsBack) {
  std::string reply = "000000\r\n105\r\n0\r\n\r\n0\r\n0\r\n0\r\nG\r\n1";
  for (int field = 0; field <= 27; ++field) reply += "\r\n" + std::to_string(field);
  TovelCart cart;
  cart.Add(ChosenTovelDrink(MessageReceived(reply, kTovelChooseDrink), "cold"));
  const auto sent = [&](const TovelOrder& order) {
    std::string text;
    for (const std::string& field : TovelOrderFields(cart, order)) text += field + "|";
    return text;
  };
  const std::string line = "0|1|2.00|3|4|5|cold||6|7|80|9|10|11|12|13|G|14|15|17.00|19|";
  EXPECT_EQ(sent({false, "808", 2, "801", "pw"}),
            "808|2|0|801|pw|0.00|1|0|2|||" + line + "默认||21|20.00||||||");
  EXPECT_EQ(sent({true, "805", 1, "card", ""}), "805|1|card||0|1|" + line + "18||||||");
}

}  // namespace
}  // namespace ktv::tests
