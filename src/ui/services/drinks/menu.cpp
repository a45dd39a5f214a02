/*
 * Turns the business server's Lookup commands into typed answers for the drink pages. A lookup
 * formats a line of named keys, sends it through Query, which reads the answer as packed records,
 * and where the pages need it copies those into plain structures with text cut out of fixed
 * fields. Room, staff member and visit mode come from globals at the moment the command is built,
 * so a lookup asked after these change gets other goods. The rest words and limits money for
 * display.
 */
#include "ui/services/drinks/menu.h"

#include "device/command_line.h"
#include "device/gbk.h"
#include "ui/services/drinks/drinks.h"

namespace ktv {

namespace {

// These structures lie directly over the bytes received, so field order, widths and packing must
// stay as they are. Both layouts share a head of 80 bytes and a tail of 76; the member price goes
// between them.
struct [[gnu::packed]] RecipeHead {
  int32_t id;
  char name[64], unit[8];
  float price;
};
struct [[gnu::packed]] RecipeTail {
  int32_t tasteGroup;
  uint8_t isSetMeal, isDelivery, earnsPresents, mustChooseAll;
  char unused[68];
};
struct [[gnu::packed]] PlainRecipe {
  RecipeHead head;
  RecipeTail tail;
};
struct [[gnu::packed]] MemberRecipe {
  RecipeHead head;
  float memberPrice;
  RecipeTail tail;
};
// 4 + 64 + 8 + 4 is the head, 4 + 4 + 68 the tail: 156 together, and 160 with the four bytes of
// the member price.
static_assert(sizeof(PlainRecipe) == 156 && sizeof(MemberRecipe) == 160);

// One body serves both layouts, because they name head and tail alike. Flags arrive as bytes, and
// any value but 0 counts as true.
template <typename Record>
std::vector<DrinkRecipe> AskRecipes(const std::string& request) {
  std::vector<DrinkRecipe> recipes;
  for (const Record& record : Query<Record>(Ask::kBusiness, request)) {
    recipes.push_back({.nRecipeID = record.head.id,
                       .szName = std::string(gbk::Field(record.head.name)),
                       .szRecipeUnit = std::string(gbk::Field(record.head.unit)),
                       .fPrice = record.head.price,
                       .nTasteGroupID = record.tail.tasteGroup,
                       .bIsTaoCan = record.tail.isSetMeal != 0,
                       .bIsPeiSong = record.tail.isDelivery != 0,
                       .bAutoPresent = record.tail.earnsPresents != 0,
                       .bMustChooseAll = record.tail.mustChooseAll != 0});
    // Must be a compile-time test, since PlainRecipe has no memberPrice to name. For plain records
    // fMemberPrice keeps its default of 0.
    if constexpr (std::is_same_v<Record, MemberRecipe>) recipes.back().fMemberPrice = record.memberPrice;
  }
  return recipes;
}

}  // namespace

// Self-service is never the result here; a caller that wants it passes kSelfService itself.
MenuUse MenuOfVisit() { return gnIsPresent ? MenuUse::kPresent : MenuUse::kOrder; }

Answer<DrinkCategoryRecord> RecipeChannels() {
  return Query<DrinkCategoryRecord>(
      Ask::kBusiness,
      CommandText(
          "Lookup_RecipeChannels MachineIpAddress:%s RoomIpAddress:%s StaffNo:%s Sign:%d IsGetPresent:%d",
          m_szMyIP, ServedRoom(), gszUserSerialNO, bIsStaffCard, int(MenuOfVisit())));
}

Answer<DrinkCategoryRecord> RecipeTypes(int channel, MenuUse use) {
  return Query<DrinkCategoryRecord>(
      Ask::kBusiness,  // the server spells the staff's key so
      CommandText(
          "Lookup_RecipeTypes MachineIpAddress:%s RoomIpAddress:%s RecipeChannelID:%d StafflNo:%s Sign:%d "
          "IsGetPresent:%d",
          m_szMyIP, ServedRoom(), channel, gszUserSerialNO, bIsStaffCard, int(use)));
}

// The keys are formatted at once and the returned function holds its own copy, so a worker reads
// neither the globals nor the letters pointer, and later changes to room or login don't alter the
// question.
std::function<std::vector<DrinkRecipe>()> RecipesQuestion(int channel, int type, const char* letters,
                                                          MenuUse use) {
  // Self-service sends an empty staff number and Sign 0 even while somebody is logged in, and it
  // always uses the plain lookup.
  const bool byStaff = use != MenuUse::kSelfService;
  const std::string keys = CommandText(
      " MachineIpAddress:%s RoomIpAddress:%s RecipeChannelID:%d RecipeType_ID:%d Search:%s StaffNo:%s "
      "Sign:%d "
      "IsGetPresent:%d",
      m_szMyIP, ServedRoom(), channel, type, letters, byStaff ? gszUserSerialNO : "", byStaff && bIsStaffCard,
      int(use));
  if (gnIsNewVerSion && byStaff)
    return [=] { return AskRecipes<MemberRecipe>("Lookup_RecipesForMember" + keys); };
  return [=] { return AskRecipes<PlainRecipe>("Lookup_Recipes_New" + keys); };
}

std::vector<DrinkRecipe> Recipes(int channel, int type, const char* letters, MenuUse use) {
  return RecipesQuestion(channel, type, letters, use)();
}

std::optional<std::vector<TaocanOrPeisongDetail>> ComponentsOf(int recipe) {
  const auto rows = Query<TaocanOrPeisongDetail>(
      Ask::kBusiness,
      CommandText("Lookup_TaoCanOrPeiSongDetails MachineIpAddress:%s RoomIpAddress:%s RecipeID:%d", m_szMyIP,
                  m_szMyIP, recipe));
  // No answer and an answer without rows are kept apart: the first gives nullopt, the second an
  // empty vector.
  if (!rows.answered) return std::nullopt;
  return std::vector(rows.begin(), rows.end());
}

std::vector<std::string> Tastes(int group) {
  struct Taste {
    char szTasteName[64];
  };
  std::vector<std::string> names;
  // The text is limited to 63 bytes, one less than the record's 64.
  for (const Taste& taste : Query<Taste>(Ask::kBusiness, CommandText("Lookup_Tastes TasteGroupID:%d", group)))
    names.emplace_back(gbk::Cut(gbk::Field(taste.szTasteName), sizeof taste - 1));
  return names;
}

AutoPresents GetNewAutoPresent(int recipe, int quantity) {
  const auto records = Query<AutoPresentRecord>(
      Ask::kBusiness,
      CommandText("Lookup_AutoPresentDetails MachineIpAddress:%s RoomIpAddress:%s RecipeID:%d Quantity:%d ",
                  m_szMyIP, m_szMyIP, recipe, quantity));
  // The list keeps every record, also one for the ordered recipe itself. That one's count is put
  // in freeUnits as well, but only when gnAutoPresentInPeiSong is 1; otherwise freeUnits stays 0.
  AutoPresents presents = {{records.begin(), records.end()}};
  for (const AutoPresentRecord& present : records) {
    if (present.nRecipeID == recipe && gnAutoPresentInPeiSong == 1) presents.freeUnits = present.nCount;
  }
  return presents;
}

double MostPrice() { return gnIsNewVerSion ? kMostMoney : 999999.99; }

std::string MoneyText(double amount, double most, size_t bytes) {
  // The limit is tested before formatting, and an amount equal to it still passes. The byte limit
  // cuts the text without rounding: 12345.67 takes exactly 8 bytes and stays whole.
  return amount > most ? kOverflowText : CommandText("%.2f", amount).substr(0, bytes);
}

// The & binds tighter than &&, so this tests the lowest bit of the flag, and only with the newer
// server version.
bool HasMemberPrices() { return gnIsNewVerSion && gnPayMethodFlag & 1; }

}  // namespace ktv
