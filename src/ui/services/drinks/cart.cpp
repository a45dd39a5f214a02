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

const Line* FindPart(std::span<const Line> group, const TaocanOrPeisongDetail& row) {
  const auto part = std::ranges::find_if(group, [&](const Line& line) {
    return !line.IsMain() && line.nKind != LineKind::kAutoPresent && line.nGroupID == row.nGroupID &&
           line.nRecipeID == row.nRecipeID;
  });
  return part == group.end() ? nullptr : &*part;
}

// Behind the last line nothing is replaced.
void ReplaceGroup(size_t position, const SelectList& lines) {
  const auto first = gSelectList.begin() + position;
  gSelectList.insert(gSelectList.erase(first, first + GroupAt(position).size()), lines.begin(), lines.end());
}

// A single item may stand in the cart several times. It earns its presents by the sum, behind the last.
void GetAutoPresent(const Line& item) {
  if (!item.bAutoPresent || item.nKind != LineKind::kSingle) return;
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

void KeepChosen(TaocanOrPeisongDetail& row, const Line* part) {
  if (!part) return;
  row.dwSelectQuanaity = part->nQuantity;
  if (!part->szTasteName.empty()) gbk::Copy(row.szTasteName, part->szTasteName);
}

// What was chosen for the units in the cart stays; the new ones bring their allowance.
void AddToOrdered(Composition& composition, int quantity, std::span<const Line> ordered) {
  const int before = ordered.empty() ? 0 : ordered.front().nQuantity;
  for (TaocanOrPeisongDetail& row : composition.rows) {
    row.dwSelectQuanaity = row.nGroupID ? 0 : Times(quantity + before, row.dwSelectQuanaity);
    if (!row.nGroupID) continue;
    row.dwCanSelectQuantity = Times(quantity, row.dwCanSelectQuantity);
    KeepChosen(row, FindPart(ordered, row));
  }
}

void RaiseEdited(Composition& composition, const DrinkChoice& choice) {
  const int quantity = choice.head().nQuantity, before = choice.nGroupQuantity;
  const auto parts = std::span(choice.lines).subspan(1);
  for (TaocanOrPeisongDetail& row : composition.rows) {
    if (std::ranges::none_of(parts, [&](const Line& part) { return part.nGroupID == row.nGroupID; }))
      continue;
    row.dwCanSelectQuantity = Times(quantity - before, row.dwCanSelectQuantity);
    const Line* part = FindPart(parts, row);
    KeepChosen(row, part);
    if (part && !row.nGroupID) row.dwSelectQuanaity = Times(quantity, part->nQuantity / before);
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

}  // namespace

void ClearSelectList() { gSelectList.clear(); }

std::span<const Line> GroupAt(size_t position) {
  if (position >= gSelectList.size() || !gSelectList[position].IsMain()) return {};
  const auto first = gSelectList.begin() + position;
  return {first, std::find_if(first + 1, gSelectList.end(), [](const Line& line) { return line.IsMain(); })};
}

void DeleteOneNodeFromSelectList(size_t position) {
  if (GroupAt(position).empty()) return;
  const Line item = gSelectList[position];
  ReplaceGroup(position, {});
  GetAutoPresent(item);
}

void TakeUnits(std::span<const int> units) {
  SelectList taken;
  for (size_t at = units.size(); at-- > 0;) {
    if (!gSelectList[at].IsMain() || units[at] == 0) continue;
    const auto group = GroupAt(at);
    taken.push_back(group.front());
    SelectList rest;
    for (size_t i = 0; i < group.size() && group.front().nQuantity > units[at]; ++i) {
      if (group[i].nKind == LineKind::kAutoPresent || group[i].nQuantity <= units[at + i]) continue;
      rest.push_back(group[i]);
      rest.back().nQuantity -= units[at + i];
    }
    if (!rest.empty() && group.back().nKind == LineKind::kAutoPresent)
      std::ranges::move(PresentLines(GetNewAutoPresent(rest[0].nRecipeID, rest[0].nQuantity)),
                        std::back_inserter(rest));
    ReplaceGroup(at, rest);
  }
  for (const Line& item : taken) GetAutoPresent(item);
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
  DrinkChoice choice = {{}, position, gSelectList.at(position).nQuantity};
  for (const Line& line : GroupAt(position)) {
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
  const int quantity = head.nQuantity + (ordered.empty() ? 0 : ordered.front().nQuantity);
  if (head.bAutoPresent && !(isNew && head.nKind == LineKind::kSetMeal)) {
    composition.presents = GetNewAutoPresent(head.nRecipeID, quantity);
    StartAfresh(composition, quantity);
  } else if (isNew) {
    AddToOrdered(composition, head.nQuantity, ordered);
  } else if (quantity < choice.nGroupQuantity) {
    StartAfresh(composition, quantity);
  } else {
    RaiseEdited(composition, choice);
  }
  return composition;
}

void InsertNodeToTmpList(DrinkChoice& choice, const Composition& chosen) {
  if (const auto ordered = OrderedBefore(choice); !ordered.empty())
    choice.head().nQuantity += ordered.front().nQuantity;
  choice.lines = RebuildGroup(choice.head(), chosen);
}

void AddDrinkToSelectList(const DrinkChoice& choice) {
  const Line& head = choice.head();
  std::optional<size_t> place = choice.edited;
  if (place && (*place >= gSelectList.size() || !IsSameItem(gSelectList[*place], head)))
    return;  // it has gone
  if (!place && head.HasComponents()) place = FindItem(head);
  ReplaceGroup(place.value_or(gSelectList.size()), choice.lines);
  GetAutoPresent(head);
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
