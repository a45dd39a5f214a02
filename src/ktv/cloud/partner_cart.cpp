#include "ktv/cloud/partner_cart.h"

#include <algorithm>

#include "device/command_line.h"
#include "ktv/cloud/partner_link.h"

namespace ktv {

std::string gzTovelRecipeTypeNo;
TovelTaoCanInfo gTovelChoice;
TovelCart gTovelOrderCart, gTovelGiftCart;

namespace {

using std::to_string;
using Row = TovelGroupRecipeInfo;

std::string Money(float amount) { return CommandText("%.2f", amount); }
std::string Orderer() { return gpTovelStaff ? gpTovelStaff->name : "默认"; }

// Of the alternative groups only the one stays open in which something is chosen, and that can be given back.
void WeighAlternatives(TovelGroupRows& rows) {
  const auto taken =
      std::ranges::find_if(rows, [](const Row& row) { return row.isAlternative && row.chosen > 0; });
  for (Row& row : rows) {
    if (!row.isAlternative) continue;
    if (row.left + row.chosen < 1 || (taken != rows.end() && row.group != taken->group))
      row.isOpen = false;
    else if (taken == rows.end() || row.choosing == Row::kShared)
      row.isOpen = true;
  }
}

void AddLine(std::vector<std::string>& fields, const TovelSelectDrinkNode& line, bool isGift) {
  fields.insert(fields.end(), {line.code,
                               line.name,
                               Money(line.price),
                               line.unit,
                               to_string(line.quantity),
                               to_string(line.secondNumber),
                               line.taste,
                               "",
                               line.shortText,
                               to_string(line.thirdNumber),
                               line.itemText + to_string(GetTovelRoomInfo().secondNumber),
                               to_string(line.fourthNumber),
                               to_string(line.deliveryFlag),
                               to_string(line.setMealMemberFlag),
                               to_string(line.giftMemberFlag),
                               to_string(line.fifthFlag),
                               line.groupText,
                               line.parentCode,
                               to_string(line.fifthNumber),
                               Money(line.secondAmount),
                               line.lineText});
  if (isGift)
    fields.push_back(to_string(line.sixthNumber));
  else
    fields.insert(fields.end(), {line.orderer, "", to_string(line.eighthNumber), Money(line.thirdAmount)});
  fields.insert(fields.end(), 5, "");
}

}  // namespace

// ---- The menu

void ClearTovelRecipeTypeNo() { gzTovelRecipeTypeNo.clear(); }

std::vector<TovelDrinkTypeInfo> TovelDrinkTypes(bool isGift) {
  return GetDataBaseForTovel(kTovelDrinkTypes, {to_string(isGift), "1000", "0", TovelStaffNumber(), "", "2",
                                                "", kThisTovelRoom})
      .List<TovelDrinkTypeInfo>();
}

std::function<std::vector<TovelRecipeInfo>()> TovelRecipesQuestion(bool isGift, const std::string& letters) {
  const TovelRoomInfo room = GetTovelRoomInfo();
  const std::string type = letters.empty() ? gzTovelRecipeTypeNo : "", staff = TovelStaffNumber();
  return [=] {
    return GetDataBaseForTovel(kTovelRecipes,
                               {to_string(isGift), type, to_string(room.thirdNumber), "0", "0", staff, "0",
                                to_string(room.firstNumber), kThisTovelRoom, "0", "1", "2", letters})
        .List<TovelRecipeInfo>();
  };
}

std::vector<std::string> TovelTastes(const TovelRecipeInfo& recipe) {
  if (recipe.tasteGroup.empty()) return {};
  const TovelAnswer answer = GetDataBaseForTovel(kTovelTastes, {recipe.tasteGroup});
  std::vector<std::string> tastes;
  for (size_t field : answer.entries) tastes.push_back(answer.at().text(field, 64));
  return tastes;
}

TovelAnswer ChooseTovelDrink(bool isGift, const TovelRecipeInfo& recipe, int quantity) {
  const TovelRoomInfo room = GetTovelRoomInfo();
  return GetDataBaseForTovel(kTovelChooseDrink,
                             {to_string(isGift), kThisTovelRoom, recipe.code, to_string(quantity),
                              to_string(room.thirdNumber), TovelStaffNumber()});
}

TovelTaoCanInfo ChosenTovelDrink(const TovelAnswer& answer, const std::string& taste) {
  TovelTaoCanInfo drink = TovelTaoCanInfo::Read(answer);
  for (TovelSelectDrinkNode& item : drink.items) {
    item.taste = taste;
    item.orderer = Orderer();
  }
  return drink;
}

// ---- Set meals and deliveries

std::optional<TovelGroupRows> AskTovelGroups(const TovelTaoCanInfo& drink) {
  if (!drink.HasGroups()) return std::nullopt;
  const bool isDelivery = drink.items[0].deliveryFlag;
  const TovelOperation operation = isDelivery ? kTovelDeliveryGroups : kTovelSetMealGroups;
  const TovelAnswer answer =
      isDelivery ? GetDataBaseForTovel(operation, {drink.items[0].code})
                 : GetDataBaseForTovel(operation, {to_string(drink.setMealNumber),
                                                   to_string(GetTovelRoomInfo().thirdNumber)});
  if (!answer.answered) return std::nullopt;
  TovelGroupRows rows = Row::Read(answer, operation);
  OpenTovelGroups(rows, drink);
  return rows;
}

void OpenTovelGroups(TovelGroupRows& rows, const TovelTaoCanInfo& drink) {
  constexpr int64_t kMost = 999'999;
  const int64_t times = drink.items[0].deliveryFlag ? drink.items[0].quantity : drink.setMealCount;
  for (size_t n = 0; n < rows.size(); ++n) {
    Row& row = rows[n];
    row.left = int(std::clamp<int64_t>(times * (row.choosing == Row::kOneRow ? row.ownCount : row.groupCount),
                                       0, kMost));
    row.isOpen = row.left != 0;
    const bool isAlone = (n == 0 || rows[n - 1].group != row.group) &&
                         (n + 1 == rows.size() || rows[n + 1].group != row.group);
    if (isAlone && !row.isAlternative) std::swap(row.chosen, row.left);
  }
}

void SetTovelTaocanSelectFlag(TovelGroupRows& rows, size_t index, int chosen) {
  Row& current = rows[index];
  current.left += current.chosen - chosen;
  current.chosen = chosen;
  for (Row& row : rows) {
    if (row.group != current.group) continue;
    if (current.choosing == Row::kShared)
      row.left = current.left;
    else if (chosen < 1 || &row == &current)
      row.isOpen = true;
    else if (row.chosen == 0)
      row.isOpen = false;
  }
  if (current.isAlternative) WeighAlternatives(rows);
}

bool AreGroupsFilled(const TovelGroupRows& rows) {
  return std::ranges::none_of(rows, [](const Row& row) { return row.isOpen && row.left > 0; });
}

void InsertTovelNodeToTmpList(TovelTaoCanInfo& drink, const TovelGroupRows& rows) {
  if (drink.items.empty()) return;  // it was forgotten with its guests
  for (const Row& row : rows) {
    if (row.chosen < 1) continue;
    TovelSelectDrinkNode member;
    member.code = row.code;
    member.name = row.name;
    member.price = row.price;
    member.quantity = row.chosen;
    member.shortText = row.shortText;
    member.itemText = row.itemText;
    member.fourthNumber = row.firstNumber;
    member.unit = drink.items[0].unit;
    member.groupText = drink.items[0].groupText;
    member.parentCode = drink.items[0].code;
    member.deliveryFlag = member.setMealMemberFlag = 1;
    member.lineText = "套餐内项目";
    member.orderer = Orderer();
    drink.items.push_back(member);
  }
}

// ---- Carts

void TovelCart::Add(const TovelTaoCanInfo& drink) {
  lines.insert(lines.end(), drink.items.begin(), drink.items.end());
}

void TovelCart::Delete(size_t line) {
  if (line >= lines.size()) return;
  const auto first = lines.begin() + line;
  lines.erase(first, std::ranges::find_if_not(first + 1, lines.end(), &TovelSelectDrinkNode::IsMember));
}

bool TovelCart::Holds(const std::string& code) const {
  return std::ranges::any_of(lines, [&](const auto& line) { return !line.IsMember() && line.code == code; });
}

float TovelCart::Total() const {
  constexpr double kMostPrice = 999999.99;
  float total = 0;
  for (const TovelSelectDrinkNode& line : lines) {
    if (!line.IsMember() && line.price <= kMostPrice) total += line.price * float(line.quantity);
  }
  return total;
}

std::vector<std::string> TovelOrderFields(const TovelCart& cart, const TovelOrder& order) {
  const std::string count = to_string(cart.lines.size());
  std::vector<std::string> fields = {order.room, to_string(order.checkKind)};
  if (order.isGift)
    fields.insert(fields.end(), {order.number, order.password, "0", count});
  else
    fields.insert(fields.end(),
                  {"0", order.number, order.password, Money(cart.Total()), count, "0", "2", "", ""});
  for (const TovelSelectDrinkNode& line : cart.lines) AddLine(fields, line, order.isGift);
  return fields;
}

TovelAnswer SubmitGetTovelSelDrink(TovelCart& cart, const TovelOrder& order) {
  if (cart.lines.empty()) return {};
  TovelAnswer answer =
      GetDataBaseForTovel(order.isGift ? kTovelGift : kTovelOrder, TovelOrderFields(cart, order));
  if (answer.done()) cart = {};
  return answer;
}

}  // namespace ktv
