// The room's order while it is put together. It outlives the pages: until it is sent, or the room closes.
// Message thread only.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "ktv/cloud/business.h"
#include "ui/services/drinks/menu.h"

namespace ktv {

// The numbers of the last three go to the server.
enum class LineKind {
  kSingle = 21,
  kDelivery = 22,
  kSetMeal = 23,
  kAutoPresent = 2,
  kDeliveryPart = 3,
  kSetMealPart = 8,
};

// A main line is something that was ordered. Behind it stand its components and the presents that it earns:
// together they are a group.
struct SelectDrinkNode {
  int nRecipeID = 0;
  LineKind nKind = LineKind::kSingle;
  std::string szName = {}, szRecipeUnit = {}, szTasteName = {};
  int nQuantity = 0;
  float fPrice = 0, fMemberPrice = 0;
  int nGroupID = 0;  // of a component: among which it was chosen
  int nTasteGroupID = 0;
  bool bAutoPresent = false, bMustChooseAll = false;
  bool bIsPresent = false;  // given by the staff
  StaffId orderer = {};
  std::string szUserName = {};
  uint32_t group = 0;  // of a main line in the cart: its identity, whatever else is changed

  bool IsMain() const { return nKind >= LineKind::kSingle; }
  bool HasComponents() const { return nKind > LineKind::kSingle; }
  bool IsSold() const { return IsMain() && !bIsPresent; }
};
using SelectList = std::vector<SelectDrinkNode>;
extern SelectList gSelectList;

std::span<const SelectDrinkNode> GroupAt(size_t position);  // of a main line
std::optional<size_t> PlaceOf(uint32_t group);
void DeleteOneNodeFromSelectList(size_t position);       // that group
float CartTotal(bool atMemberPrices, double mostPrice);  // without goods that cost more

// ---- A group on its way into the cart

struct DrinkChoice {
  SelectList lines;        // its main line first
  uint32_t edited = 0;     // the cart's group that it is a copy of
  int nGroupQuantity = 0;  // what that had
  SelectList before = {};  // all of it

  SelectDrinkNode& head() { return lines.front(); }
  const SelectDrinkNode& head() const { return lines.front(); }
};
DrinkChoice ChooseRecipe(const DrinkRecipe& recipe);
DrinkChoice ChooseAgain(size_t position);  // without its presents, which follow from the quantity

// What there is to choose for a set meal or a delivery, in the quantity of its main line.
struct Composition {
  std::vector<TaocanOrPeisongDetail> rows;
  AutoPresents presents;
  int unitsBefore = 0;  // of the same in the cart, which it includes

  int MostOf(size_t row) const;
  void Choose(size_t row, int quantity);  // the rows of its group share what is left
  bool IsFull() const;
};
std::optional<Composition> Compose(const DrinkChoice& choice);  // nothing: no answer
// False: some of the same in the cart was paid meanwhile, so the guest chooses anew.
bool InsertNodeToTmpList(DrinkChoice& choice, const Composition& chosen);

void AddDrinkToSelectList(const DrinkChoice& choice);

// ---- Self-service, where goods come by the unit and without choices

std::vector<size_t> SoldEntries();  // places of their main lines
std::optional<size_t> EntryOf(int recipe);
// False, with the cart as it was: the server does not say what the goods are made of.
bool AddEntry(const DrinkRecipe& recipe);
bool SetEntryQuantity(size_t position, int quantity);  // below 1 it goes

// ---- Orders. Reasons are ready for a message box.

std::string OrderText(std::span<const SelectDrinkNode> lines);
ActResult CheckPresent(const SelectDrinkNode& present);  // may the staff give this beside what the cart has?
ActResult SubmitDrinks(const StaffId& by);               // done: the cart is empty
ActResult SubmitOthreRoomDrinks(const DrinkChoice& choice);

}  // namespace ktv
