#include "ui/services/drinks/cart.h"

#include <algorithm>
#include <iterator>

#include "device/gbk.h"
#include "ui/services/drinks/drinks.h"

namespace ktv {

SelectList gSelectList;

namespace {

using Line = SelectDrinkNode;

constexpr int kMostUnits = 999;  // by self-service

// ---- Lines

Line ForCurrentLogin(Line line) {
  line.orderer = LoggedInStaff();
  line.szUserName = *gszUserName ? gszUserName : gszUserSerialNO;
  return line;
}

// Components and presents have the same beginning.
template <typename Record>
Line SubLine(const Record& record, LineKind kind, int quantity) {
  return ForCurrentLogin({.nRecipeID = record.nRecipeID,
                          .nKind = kind,
                          .szName = std::string(gbk::Field(record.szName)),
                          .szRecipeUnit = std::string(gbk::Field(record.szRecipeUnit)),
                          .nQuantity = quantity,
                          .fPrice = record.fPrice,
                          .nTasteGroupID = record.nTasteGroupID});
}

SelectList PresentLines(const AutoPresents& presents) {
  SelectList lines;
  for (const AutoPresentRecord& present : presents.records)
    lines.push_back(SubLine(present, LineKind::kAutoPresent, present.nCount));
  return lines;
}

SelectList RebuildGroup(const Line& head, const Composition& chosen) {
  const LineKind kind = head.nKind == LineKind::kSetMeal ? LineKind::kSetMealPart : LineKind::kDeliveryPart;
  SelectList group = {head};
  for (const TaocanOrPeisongDetail& row : chosen.rows) {
    if (row.dwSelectQuanaity == 0) continue;
    Line& part = group.emplace_back(SubLine(row, kind, row.dwSelectQuanaity));
    part.nGroupID = row.nGroupID;
    part.szTasteName = gbk::Field(row.szTasteName);
    part.bIsPresent = head.bIsPresent;
  }
  std::ranges::move(PresentLines(chosen.presents), std::back_inserter(group));
  return group;
}

// One of the two comes from the server.
int Times(int64_t units, int32_t each) {
  constexpr int64_t kMost = 99'999'999;
  return int(std::clamp<int64_t>(std::clamp<int64_t>(units, 0, kMost) * each, 0, kMost));
}

// ---- Groups of the cart

bool IsSameItem(const Line& a, const Line& b) {
  return a.nRecipeID == b.nRecipeID && a.nKind == b.nKind && a.bIsPresent == b.bIsPresent;
}

template <typename Fits>
std::optional<size_t> FindLine(Fits fits) {
  const auto found = std::ranges::find_if(gSelectList, fits);
  return found == gSelectList.end() ? std::nullopt : std::optional<size_t>(found - gSelectList.begin());
}

std::optional<size_t> FindItem(const Line& head) {
  return FindLine([&](const Line& line) { return IsSameItem(line, head); });
}

// What a new set meal or delivery is added to. The cart has nothing to do with other rooms.
std::span<const Line> OrderedBefore(const DrinkChoice& choice) {
  const auto place = choice.edited || gnIsOtherRoom ? std::nullopt : FindItem(choice.head());
  return place ? GroupAt(*place) : std::span<const Line>();
}

int UnitsOf(std::span<const Line> group) { return group.empty() ? 0 : group.front().nQuantity; }

bool IsPart(const Line& line) { return !line.IsMain() && line.nKind != LineKind::kAutoPresent; }

const Line* FindPart(std::span<const Line> group, const TaocanOrPeisongDetail& row) {
  const auto part = std::ranges::find_if(group, [&](const Line& line) {
    return IsPart(line) && line.nGroupID == row.nGroupID && line.nRecipeID == row.nRecipeID;
  });
  return part == group.end() ? nullptr : &*part;
}

// What takes a group's place is the same group. Behind the last line a new one begins.
void ReplaceGroup(size_t position, SelectList lines) {
  static uint32_t lastGroup = 0;
  const auto old = GroupAt(position);
  if (!lines.empty()) lines.front().group = old.empty() ? ++lastGroup : old.front().group;
  const auto first = gSelectList.begin() + position;
  gSelectList.insert(gSelectList.erase(first, first + old.size()), lines.begin(), lines.end());
}

// A single item may stand in the cart several times. It earns its presents by the sum, behind the last.
bool EarnsBySum(const Line& item) { return item.bAutoPresent && item.nKind == LineKind::kSingle; }

void GetAutoPresent(const Line& item) {
  if (!EarnsBySum(item)) return;
  int quantity = 0;
  size_t last = 0;
  for (size_t at = 0; at < gSelectList.size(); ++at) {
    if (!IsSameItem(gSelectList[at], item)) continue;
    quantity += gSelectList[at].nQuantity;
    ReplaceGroup(last = at, {gSelectList[at]});
  }
  if (quantity > 0)
    ReplaceGroup(last, RebuildGroup(gSelectList[last], {{}, GetNewAutoPresent(item.nRecipeID, quantity)}));
}

// ---- The quantities of components

void StartAfresh(Composition& composition, int quantity) {
  const int64_t units = int64_t(quantity) + composition.presents.freeUnits;
  for (TaocanOrPeisongDetail& row : composition.rows) {
    row.dwSelectQuanaity = row.nGroupID ? 0 : Times(units, row.dwSelectQuanaity);
    if (row.nGroupID) row.dwCanSelectQuantity = Times(units, row.dwCanSelectQuantity);
  }
}

// What was chosen for the units in the cart stays. What is left of the allowance can still be chosen.
void KeepChosen(Composition& composition, int quantity, std::span<const Line> ordered) {
  for (TaocanOrPeisongDetail& row : composition.rows) {
    const Line* part = row.nGroupID ? FindPart(ordered, row) : nullptr;
    row.dwSelectQuanaity = part ? part->nQuantity : row.nGroupID ? 0 : Times(quantity, row.dwSelectQuanaity);
    if (part && !part->szTasteName.empty()) gbk::Copy(row.szTasteName, part->szTasteName);
    if (!row.nGroupID) continue;
    int chosen = 0;
    for (const Line& line : ordered) {
      if (IsPart(line) && line.nGroupID == row.nGroupID) chosen += line.nQuantity;
    }
    row.dwCanSelectQuantity = std::max(Times(quantity, row.dwCanSelectQuantity) - chosen, 0);
  }
}

Line MainLine(const DrinkRecipe& recipe) {
  return ForCurrentLogin({.nRecipeID = recipe.nRecipeID,
                          .nKind = recipe.bIsTaoCan    ? LineKind::kSetMeal
                                   : recipe.bIsPeiSong ? LineKind::kDelivery
                                                       : LineKind::kSingle,
                          .szName = recipe.szName,
                          .szRecipeUnit = recipe.szRecipeUnit,
                          .fPrice = recipe.fPrice,
                          .fMemberPrice = recipe.fMemberPrice,
                          .nTasteGroupID = recipe.nTasteGroupID,
                          .bAutoPresent = recipe.bAutoPresent,
                          .bMustChooseAll = recipe.bMustChooseAll});
}

bool PutEntry(size_t position, Line head, int quantity) {
  head.nQuantity = std::min(quantity, kMostUnits);
  Composition fixed;
  if (head.HasComponents()) {
    auto rows = ComponentsOf(head.nRecipeID);
    if (!rows) return false;
    fixed.rows = std::move(*rows);
  }
  const bool deliveryEarns = head.nKind == LineKind::kDelivery && head.bAutoPresent && !fixed.rows.empty();
  if (!head.HasComponents() || deliveryEarns)
    fixed.presents = GetNewAutoPresent(head.nRecipeID, head.nQuantity);
  StartAfresh(fixed, head.nQuantity);
  ReplaceGroup(position, RebuildGroup(head, fixed));
  return true;
}

// ---- What is booked

int TakeUnits(Line& from, Line& booked) {
  const int units = std::min(from.nQuantity, booked.nQuantity);
  from.nQuantity -= units;
  booked.nQuantity -= units;
  return units;
}

// Something else may have been chosen since for the same allowance.
void TakeParts(std::span<Line> parts, std::span<Line> booked) {
  for (const bool isSame : {true, false}) {
    for (Line& taken : booked) {
      for (Line& part : parts) {
        if (part.nKind == taken.nKind && part.nGroupID == taken.nGroupID &&
            (!isSame || part.nRecipeID == taken.nRecipeID))
          TakeUnits(part, taken);
      }
    }
  }
}

// `booked` is a group too, and keeps what is not found here. What is left earns its presents anew.
bool TakeFromGroup(size_t position, std::span<Line> booked) {
  const auto group = GroupAt(position);
  SelectList rest(group.begin(), group.end());
  const Line item = rest.front();
  if (TakeUnits(rest.front(), booked.front()) == 0) return false;
  TakeParts(std::span(rest).subspan(1), booked.subspan(1));
  const bool hadPresents = rest.back().nKind == LineKind::kAutoPresent;
  std::erase_if(rest, [](const Line& line) {
    return line.nKind == LineKind::kAutoPresent || (!line.IsMain() && line.nQuantity == 0);
  });
  if (rest.front().nQuantity == 0)
    rest.clear();
  else if (hadPresents && !EarnsBySum(item))
    std::ranges::move(PresentLines(GetNewAutoPresent(item.nRecipeID, rest.front().nQuantity)),
                      std::back_inserter(rest));
  ReplaceGroup(position, std::move(rest));
  GetAutoPresent(item);
  return true;
}

// What has gone from a group since the guest began to change it.
SelectList PaidOf(const DrinkChoice& choice) {
  SelectList paid = choice.before;
  const auto place = PlaceOf(choice.edited);
  if (!place) return paid;
  const auto group = GroupAt(*place);
  SelectList left(group.begin(), group.end());
  TakeUnits(left.front(), paid.front());
  TakeParts(std::span(left).subspan(1), std::span(paid).subspan(1));
  return paid;
}

}  // namespace

void ClearSelectList() { gSelectList.clear(); }

bool TakeFromCart(const CartOrder& booked) {
  if (!booked.lines) return false;
  SelectList lines = *booked.lines;
  bool isTaken = false;
  // First the groups themselves. Who has deleted one and chosen the same again wants it once.
  for (const bool isSame : {true, false}) {
    for (auto head = lines.begin(); head != lines.end();) {
      const auto end = std::find_if(head + 1, lines.end(), [](const Line& line) { return line.IsMain(); });
      const auto fits = [&](const Line& line) {
        return isSame ? line.group == head->group && line.IsMain() : IsSameItem(line, *head);
      };
      for (auto place = FindLine(fits); place && TakeFromGroup(*place, {head, end}); place = FindLine(fits))
        isTaken = true;
      head = end;
    }
  }
  return isTaken;
}

bool IsInCart(const CartOrder& ordered) {
  return ordered.lines && std::ranges::any_of(*ordered.lines, [](const Line& line) {
           return line.IsSold() && PlaceOf(line.group).has_value();
         });
}

std::span<const Line> GroupAt(size_t position) {
  if (position >= gSelectList.size() || !gSelectList[position].IsMain()) return {};
  const auto first = gSelectList.begin() + position;
  return {first, std::find_if(first + 1, gSelectList.end(), [](const Line& line) { return line.IsMain(); })};
}

std::optional<size_t> PlaceOf(uint32_t group) {
  return FindLine([=](const Line& line) { return line.IsMain() && line.group == group; });
}

void DeleteOneNodeFromSelectList(size_t position) {
  if (GroupAt(position).empty()) return;
  const Line item = gSelectList[position];
  ReplaceGroup(position, {});
  GetAutoPresent(item);
}

float CartTotal(bool atMemberPrices, double mostPrice) {
  float total = 0;
  for (const Line& line : gSelectList) {
    const float price = atMemberPrices ? line.fMemberPrice : line.fPrice;
    if (line.IsSold() && price <= mostPrice) total += price * float(line.nQuantity);
  }
  return total;
}

DrinkChoice ChooseRecipe(const DrinkRecipe& recipe) {
  Line head = MainLine(recipe);
  if (gnIsPresent) {
    head.bIsPresent = true;
    head.bAutoPresent = false;
    if (head.nKind == LineKind::kDelivery && !gnAutoPresentInPeiSong) head.nKind = LineKind::kSingle;
  }
  return {{head}};
}

DrinkChoice ChooseAgain(size_t position) {
  const auto group = GroupAt(position);
  DrinkChoice choice = {{}, group.front().group, group.front().nQuantity, {group.begin(), group.end()}};
  for (const Line& line : group) {
    if (line.nKind != LineKind::kAutoPresent) choice.lines.push_back(ForCurrentLogin(line));
  }
  return choice;
}

int Composition::MostOf(size_t row) const {
  return Times(int64_t(rows[row].dwCanSelectQuantity) + rows[row].dwSelectQuanaity, 1);
}

void Composition::Choose(size_t row, int quantity) {
  const int most = MostOf(row);
  rows[row].dwSelectQuanaity = std::clamp(quantity, 0, most);
  for (TaocanOrPeisongDetail& other : rows) {
    if (other.nGroupID == rows[row].nGroupID) other.dwCanSelectQuantity = most - rows[row].dwSelectQuanaity;
  }
}

bool Composition::IsFull() const {
  return std::ranges::all_of(rows, [](const auto& row) { return row.dwCanSelectQuantity == 0; });
}

std::optional<Composition> Compose(const DrinkChoice& choice) {
  const Line& head = choice.head();
  auto rows = ComponentsOf(head.nRecipeID);
  if (!rows) return std::nullopt;
  Composition composition = {std::move(*rows), {}};
  const bool isNew = choice.nGroupQuantity <= 0;
  const auto ordered = OrderedBefore(choice);
  composition.unitsBefore = UnitsOf(ordered);
  const int quantity = head.nQuantity + composition.unitsBefore;
  if (head.bAutoPresent && !(isNew && head.nKind == LineKind::kSetMeal)) {
    composition.presents = GetNewAutoPresent(head.nRecipeID, quantity);
    StartAfresh(composition, quantity);
  } else if (quantity < choice.nGroupQuantity) {
    StartAfresh(composition, quantity);
  } else {
    KeepChosen(composition, quantity, isNew ? ordered : std::span<const Line>(choice.lines));
  }
  return composition;
}

bool InsertNodeToTmpList(DrinkChoice& choice, const Composition& chosen) {
  if (chosen.unitsBefore != UnitsOf(OrderedBefore(choice))) return false;
  choice.head().nQuantity += chosen.unitsBefore;
  choice.lines = RebuildGroup(choice.head(), chosen);
  return true;
}

void AddDrinkToSelectList(const DrinkChoice& choice) {
  const Line& head = choice.head();
  std::optional<size_t> place;
  if (choice.edited)
    place = PlaceOf(choice.edited);
  else if (head.HasComponents())
    place = FindItem(head);
  const size_t position = place.value_or(gSelectList.size());
  SelectList paid = PaidOf(choice);
  ReplaceGroup(position, choice.lines);
  if (paid.empty() || !TakeFromGroup(position, paid)) GetAutoPresent(head);
}

std::vector<size_t> SoldEntries() {
  std::vector<size_t> places;
  for (size_t at = 0; at < gSelectList.size(); ++at) {
    if (gSelectList[at].IsSold()) places.push_back(at);
  }
  return places;
}

std::optional<size_t> EntryOf(int recipe) {
  return FindLine([&](const Line& line) { return line.IsSold() && line.nRecipeID == recipe; });
}

bool AddEntry(const DrinkRecipe& recipe) { return PutEntry(gSelectList.size(), MainLine(recipe), 1); }

bool SetEntryQuantity(size_t position, int quantity) {
  if (quantity >= 1) return PutEntry(position, gSelectList.at(position), quantity);
  ReplaceGroup(position, {});
  return true;
}

}  // namespace ktv
