// Drinks from a partner's venue management: its menu, the groups of a set meal, the carts and their order.
// Message thread only.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "ktv/cloud/partner_records.h"

namespace ktv {

// ---- The menu, for an order or for a gift. Without an answer the lists are empty.

extern std::string gzTovelRecipeTypeNo;  // the chosen kind of drinks

std::vector<TovelDrinkTypeInfo> TovelDrinkTypes(bool isGift);
// Without letters those of the chosen kind. To be asked on a worker.
std::function<std::vector<TovelRecipeInfo>()> TovelRecipesQuestion(bool isGift, const std::string& letters);
std::vector<std::string> TovelTastes(const TovelRecipeInfo& recipe);
TovelAnswer ChooseTovelDrink(bool isGift, const TovelRecipeInfo& recipe, int quantity);
TovelTaoCanInfo ChosenTovelDrink(const TovelAnswer& answer, const std::string& taste);  // with its orderer

// ---- Set meals and deliveries

extern TovelTaoCanInfo gTovelChoice;  // the drink whose groups are being filled

using TovelGroupRows = std::vector<TovelGroupRecipeInfo>;
std::optional<TovelGroupRows> AskTovelGroups(const TovelTaoCanInfo& drink);  // nothing: no answer
void OpenTovelGroups(TovelGroupRows& rows, const TovelTaoCanInfo& drink);    // as before the first choice
// So many of this row, and what follows from that for the others.
void SetTovelTaocanSelectFlag(TovelGroupRows& rows, size_t row, int chosen);
bool AreGroupsFilled(const TovelGroupRows& rows);
void InsertTovelNodeToTmpList(TovelTaoCanInfo& drink, const TovelGroupRows& rows);  // what was chosen

// ---- Carts

struct TovelCart {
  std::vector<TovelSelectDrinkNode> lines;

  void Add(const TovelTaoCanInfo& drink);
  void Delete(size_t line);                   // with the members behind it
  bool Holds(const std::string& code) const;  // not only as a member
  float Total() const;
};
extern TovelCart gTovelOrderCart, gTovelGiftCart;

struct TovelOrder {
  bool isGift;
  std::string room;
  int checkKind;  // who signs: 1 a card; a login 2 for an order, 3 for a gift
  std::string number, password;
};
std::vector<std::string> TovelOrderFields(const TovelCart& cart, const TovelOrder& order);
// An accepted order empties the cart. An empty cart is not sent.
TovelAnswer SubmitGetTovelSelDrink(TovelCart& cart, const TovelOrder& order);

}  // namespace ktv
