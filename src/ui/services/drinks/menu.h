// What the venue sells, as its business server lists it.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ktv/net/query.h"

namespace ktv {

struct [[gnu::packed]] DrinkCategoryRecord {  // a channel, or a type within one
  int32_t dwID;
  char szName[64];
};
static_assert(sizeof(DrinkCategoryRecord) == 68);

// Servers send it with or without the member price.
struct DrinkRecipe {
  int nRecipeID = 0;
  std::string szName, szRecipeUnit;
  float fPrice = 0, fMemberPrice = 0;
  int nTasteGroupID = 0;
  bool bIsTaoCan = false;       // a set meal
  bool bIsPeiSong = false;      // delivered with goods that the guest chooses
  bool bAutoPresent = false;    // ordering it earns presents
  bool bMustChooseAll = false;  // no choice may be left over
};

// What a set meal or a delivery is made of. The server's quantities are those of one unit.
struct [[gnu::packed]] TaocanOrPeisongDetail {
  int32_t nRecipeID;
  char szName[64], szRecipeUnit[8];
  float fPrice;
  int32_t unused1;
  int32_t dwSelectQuanaity;
  int32_t dwCanSelectQuantity;  // what is left of its group's allowance
  int32_t unused2;
  int32_t nGroupID;  // 0: it comes without a choice
  int32_t nTasteGroupID;
  int32_t unused3;
  char szTasteName[64];
};
static_assert(sizeof(TaocanOrPeisongDetail) == 172);

struct [[gnu::packed]] AutoPresentRecord {
  int32_t nRecipeID;
  char szName[64], szRecipeUnit[8];
  float fPrice;
  int32_t nCount, nTasteGroupID;
  int32_t nMainRecipeID;  // which earns it
  char unused[64];
};
static_assert(sizeof(AutoPresentRecord) == 156);

// The server lists other goods for each of these.
enum class MenuUse { kOrder = 0, kPresent = 4, kSelfService = 5 };
MenuUse MenuOfVisit();  // presents or orders

Answer<DrinkCategoryRecord> RecipeChannels();
Answer<DrinkCategoryRecord> RecipeTypes(int channel, MenuUse use);
std::vector<DrinkRecipe> Recipes(int channel, int type, const char* letters, MenuUse use);
// The same, to be asked on a worker.
std::function<std::vector<DrinkRecipe>()> RecipesQuestion(int channel, int type, const char* letters,
                                                          MenuUse use);
std::optional<std::vector<TaocanOrPeisongDetail>> ComponentsOf(int recipe);  // nothing: no answer
std::vector<std::string> Tastes(int group);

struct AutoPresents {
  std::vector<AutoPresentRecord> records;
  int freeUnits = 0;  // of the recipe itself, where deliveries count them
};
AutoPresents GetNewAutoPresent(int recipe, int quantity);

// ---- Money as the pages show it

constexpr char kOverflowText[] = "数据溢出";
constexpr double kMostMoney = 9999999.99;
double MostPrice();  // older servers have a digit less
// Two decimals within so many bytes, or kOverflowText.
std::string MoneyText(double amount, double most = kMostMoney, size_t bytes = std::string::npos);
bool HasMemberPrices();

}  // namespace ktv
