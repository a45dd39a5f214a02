// The cart and its order, against the venue's business server.
#include "ui/services/drinks/cart.h"

#include <algorithm>
#include <utility>

#include "ui/screen.h"
#include "ui/services/drinks/visit.h"

namespace ktv {
namespace {

using namespace tests;

constexpr int kBeer = 1101, kWater = 2304, kWhisky = 1301, kParty = 4101;

void UseBusinessServer(const char* address) {
  QueryServerInfo server = QueryServer(address);
  SetQueryKavimorBusinessesServer(&server, 1);
}

class Cart : public testing::Test {
 protected:
  void SetUp() override {
    UseVenue();
    UseBusinessServer("10.10.1.1");
    ForgetDrinksVisit();
    ClearSelectList();
    gnAutoPresentInPeiSong = 0;
    menu_ = Recipes(0, 0, "", MenuUse::kOrder);
    ASSERT_GT(menu_.size(), 40u);
  }

  const DrinkRecipe& Recipe(int id) { return *std::ranges::find(menu_, id, &DrinkRecipe::nRecipeID); }

  // `picks`: so many of these rows of a set meal.
  void Put(DrinkChoice choice, int quantity, std::vector<std::pair<size_t, int>> picks = {}) {
    choice.head().nQuantity = quantity;
    if (choice.head().HasComponents()) {
      auto meal = Compose(choice);
      ASSERT_TRUE(meal);
      for (auto [row, count] : picks) meal->Choose(row, count);
      InsertNodeToTmpList(choice, *meal);
    }
    AddDrinkToSelectList(choice);
  }
  void Order(int id, int quantity, std::vector<std::pair<size_t, int>> picks = {}) {
    Put(ChooseRecipe(Recipe(id)), quantity, picks);
  }

  // "1101x2 3101x1"
  static std::string Lines() {
    std::string text;
    for (const SelectDrinkNode& line : gSelectList)
      text +=
          (text.empty() ? "" : " ") + std::to_string(line.nRecipeID) + "x" + std::to_string(line.nQuantity);
    return text;
  }

 private:
  std::vector<DrinkRecipe> menu_;
};

TEST_F(Cart, PresentsFollowTheSumOfEqualLines) {
  Order(kBeer, 3);
  Order(kWater, 1);
  Order(kBeer, 1);
  EXPECT_EQ(Lines(), "1101x3 2304x1 1101x1 3101x2");
  Put(ChooseAgain(0), 5);
  EXPECT_EQ(Lines(), "1101x5 2304x1 1101x1 3101x3");
  DeleteOneNodeFromSelectList(2);
  EXPECT_EQ(Lines(), "1101x5 3101x2 2304x1");
  DeleteOneNodeFromSelectList(1);  // no main line
  DeleteOneNodeFromSelectList(0);
  EXPECT_EQ(Lines(), "2304x1");
}

TEST_F(Cart, ASetMealGrowsInItsPlaceAndKeepsItsChoices) {
  Order(kParty, 1, {{2, 6}});
  Order(kWater, 1);
  Order(kParty, 1, {{3, 9}});
  EXPECT_EQ(Lines(), "4101x2 3301x2 3101x4 1101x6 1102x6 2304x1");
  Put(ChooseAgain(0), 3, {{2, 99}});
  EXPECT_EQ(Lines(), "4101x3 3301x3 3101x6 1101x12 1102x6 2304x1");
  Put(ChooseAgain(0), 1);
  EXPECT_EQ(Lines(), "4101x1 3301x1 3101x2 2304x1");
}

TEST_F(Cart, WhatWasNotChosenForASetMealCanBeChosenWhenItGrows) {
  Order(kParty, 1);
  Put(ChooseAgain(0), 3, {{2, 99}});
  EXPECT_EQ(Lines(), "4101x3 3301x3 3101x6 1101x18");
  ClearSelectList();
  Order(kParty, 1, {{2, 2}});
  Order(kParty, 1, {{3, 99}});
  EXPECT_EQ(Lines(), "4101x2 3301x2 3101x4 1101x2 1102x10");
}

TEST_F(Cart, ASetMealThatIsGivenLeavesTheOrderedOne) {
  Order(kParty, 1, {{2, 6}});
  LogIn({"801", false}, kMayGive);
  gnIsPresent = true;
  Order(kParty, 1, {{3, 6}});
  EXPECT_EQ(GetRecipeDetails().text,
            "4101,1,,0,1,0,,0|3301,1,,0,1,8,,0|3101,2,,0,1,8,,0|1101,6,,1,1,8,,0|"
            "4101,1,,0,2,1,801,0|3301,1,,0,2,8,801,0|3101,2,,0,2,8,801,0|1102,6,,1,2,8,801,0|");
  EXPECT_EQ(CartTotal(false, kMostMoney), 198);
  EXPECT_EQ(SoldEntries().size(), 1u);
}

TEST_F(Cart, FreeUnitsOfADeliveryBringTheirComponentsAndNoOtherGetsItsPresents) {
  gnAutoPresentInPeiSong = 1;
  Order(kWhisky, 2, {{1, 99}});
  Order(kParty, 1);
  EXPECT_EQ(Lines(), "1301x2 3301x3 2104x18 1301x1 4101x1 3301x1 3101x2");
}

TEST_F(Cart, SelfServiceUndoesWhatTheServerDoesNotExplain) {
  ASSERT_TRUE(AddEntry(Recipe(kParty)));
  ASSERT_TRUE(SetEntryQuantity(0, 2000));
  EXPECT_EQ(Lines(), "4101x999 3301x999 3101x1998");
  UseBusinessServer("240.0.0.1");
  EXPECT_FALSE(SetEntryQuantity(0, 2));
  EXPECT_FALSE(AddEntry(Recipe(kWhisky)));
  EXPECT_EQ(Lines(), "4101x999 3301x999 3101x1998");
}

TEST_F(Cart, AnOrderOfAnyLengthGoesWholeOrStays) {
  for (int i = 0; i < 400; ++i) Order(kWater, 1);
  ASSERT_GT(GetRecipeDetails().text.size(), 4096u);
  UseBusinessServer("240.0.0.1");
  EXPECT_EQ(SubmitDrinks({}).reason, "提交失败!");
  UseBusinessServer("10.10.1.1");
  gSelectList.back().nRecipeID = 9;
  EXPECT_EQ(SubmitDrinks({}).reason, "9号酒水今天已经估清，请另\t选一种或联系服务员");
  ASSERT_EQ(gSelectList.size(), 400u);
  gSelectList.pop_back();
  EXPECT_TRUE(SubmitDrinks({}).done());
  EXPECT_TRUE(gSelectList.empty());
}

TEST_F(Cart, WhatIsAddedWhileTheRestIsPaidStays) {
  Order(kWater, 2);
  Order(kParty, 1);
  const CartOrder paid = GetRecipeDetails();
  Order(kWater, 3);
  EXPECT_TRUE(TakeFromCart(paid));
  EXPECT_EQ(Lines(), "2304x3");
  EXPECT_TRUE(TakeFromCart(GetRecipeDetails()));
  EXPECT_EQ(Lines(), "");
  EXPECT_FALSE(TakeFromCart(paid));

  Order(kBeer, 3);
  Order(kWater, 1);
  const CartOrder withPresent = GetRecipeDetails();
  Order(kBeer, 1);  // the present moves behind it
  EXPECT_TRUE(TakeFromCart(withPresent));
  EXPECT_EQ(Lines(), "1101x1");
}

TEST_F(Cart, WhatAPaidLineGrowsByStays) {
  Order(kWater, 1);
  Order(kParty, 1, {{2, 6}});
  Order(kBeer, 3);
  const CartOrder paid = GetRecipeDetails();
  Order(kParty, 2, {{3, 9}});
  gSelectList[0].szTasteName = "少冰";
  Put(ChooseAgain(GroupAt(0).size() + GroupAt(1).size()), 7);
  EXPECT_EQ(Lines(), "2304x1 4101x3 3301x3 3101x6 1101x6 1102x9 1101x7 3101x3");
  EXPECT_TRUE(TakeFromCart(paid));
  EXPECT_EQ(Lines(), "4101x2 3301x2 3101x4 1102x9 1101x4 3101x2");

  ClearSelectList();
  LogIn({"801", false}, kMayOrder);
  Order(kWhisky, 1, {{1, 99}});
  const CartOrder mixed = GetRecipeDetails();
  ForgetDrinksVisit();
  Order(kWhisky, 1, {{2, 99}});  // chosen anew for both, by the guest himself
  EXPECT_EQ(Lines(), "1301x2 3301x2 2105x12 1301x1");
  EXPECT_TRUE(TakeFromCart(mixed));
  EXPECT_EQ(Lines(), "1301x1 3301x1 2105x6");

  ClearSelectList();
  ASSERT_TRUE(AddEntry(Recipe(kBeer)));
  const CartOrder entry = GetRecipeDetails();
  ASSERT_TRUE(SetEntryQuantity(0, 5));
  EXPECT_TRUE(TakeFromCart(entry));
  EXPECT_EQ(Lines(), "1101x4 3101x2");
}

TEST_F(Cart, OfWhatIsPaidGoesWhatIsStillThere) {
  // A drink before it has been deleted, and its own line lowered.
  Order(kWater, 1);
  Order(kBeer, 3);
  Order(kParty, 2, {{2, 12}});
  const CartOrder three = GetRecipeDetails();
  DeleteOneNodeFromSelectList(0);
  Put(ChooseAgain(0), 1);
  EXPECT_EQ(Lines(), "1101x1 4101x2 3301x2 3101x4 1101x12");
  EXPECT_TRUE(TakeFromCart(three));
  EXPECT_EQ(Lines(), "");

  // Two payments, the later one for a second unit too: three are booked, two were wanted.
  Order(kWater, 1);
  const CartOrder one = GetRecipeDetails();
  Order(kWater, 1);
  const CartOrder both = GetRecipeDetails();
  EXPECT_TRUE(TakeFromCart(one));
  EXPECT_EQ(Lines(), "2304x1");
  EXPECT_TRUE(TakeFromCart(both));
  EXPECT_EQ(Lines(), "");

  // Deleted and chosen again, beside something else that was chosen since.
  Order(kWater, 2);
  const CartOrder again = GetRecipeDetails();
  EXPECT_TRUE(IsInCart(again));
  DeleteOneNodeFromSelectList(0);
  Order(kParty, 1);
  Order(kWater, 3);
  EXPECT_FALSE(IsInCart(again)) << "he may be asked to pay for it";
  EXPECT_TRUE(TakeFromCart(again));
  EXPECT_EQ(Lines(), "4101x1 3301x1 3101x2 2304x1");
}

TEST_F(Cart, OfAChangedLineStaysWhatWasNotPaidMeanwhile) {
  const auto change = [this](int quantity, std::vector<std::pair<size_t, int>> picks) {
    ClearSelectList();
    Order(kParty, 1, {{2, 6}});
    const CartOrder one = GetRecipeDetails();
    Order(kParty, 1, {{2, 12}});
    DrinkChoice changed = ChooseAgain(0);
    EXPECT_TRUE(TakeFromCart(one));
    Put(changed, quantity, picks);
    return Lines();
  };
  EXPECT_EQ(change(5, {{3, 99}}), "4101x4 3301x4 3101x8 1101x6 1102x18");
  EXPECT_EQ(change(1, {}), "");
  Order(kBeer, 3);
  const CartOrder paid = GetRecipeDetails();
  DrinkChoice raised = ChooseAgain(0), lowered = ChooseAgain(0);
  EXPECT_TRUE(TakeFromCart(paid));
  Put(lowered, 2);
  EXPECT_EQ(Lines(), "");
  Put(raised, 7);
  EXPECT_EQ(Lines(), "1101x4 3101x2");
  ClearSelectList();

  // A new one is added to the cart's: then he chooses anew.
  Order(kParty, 1);
  DrinkChoice second = ChooseRecipe(Recipe(kParty));
  second.head().nQuantity = 1;
  const auto withFirst = Compose(second);
  EXPECT_TRUE(TakeFromCart(GetRecipeDetails()));
  EXPECT_FALSE(InsertNodeToTmpList(second, *withFirst));
  EXPECT_TRUE(InsertNodeToTmpList(second, *Compose(second)));
}

TEST_F(Cart, ATasteCannotAddToTheOrder) {
  Order(kWater, 1);
  gSelectList[0].szTasteName = "少冰,\x81|x|";  // the first bar is half a character
  EXPECT_EQ(GetRecipeDetails().text, "2304,1,少冰/\x81|x/,0,1,0,,0|");
}

}  // namespace
}  // namespace ktv
