// The goods of one type, or those found by their letters, with their prices. A tap orders.

#include <algorithm>

#include "device/gbk.h"
#include "ktv/cloud/partner_link.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/services/drinks/drink_page.h"
#include "ui/services/drinks/late_goods.h"
#include "ui/services/partner/partner.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "widget/texts.h"

namespace ktv {

namespace {

constexpr Column kName = {"品名", 40, 481}, kPrice = {"单价", 1200, 1240},
                 kMemberPrice = {"会员单价", 920, 1000};

// The rows on the page are indexes into this list, not records of the view. Whatever replaces it
// must keep the view's count in step.
std::vector<DrinkRecipe> recipes;
Errand recipesErrand;

// ---- Drawing

bool ShowsMemberPrice(const DrinkRecipe& recipe) {
  // The prices are compared exactly, so equal ones show no second price: 20.00 for both gives one
  // column, 20.00 and 18.00 give two.
  return HasMemberPrices() && !gnVerIsTamsel && recipe.fMemberPrice != recipe.fPrice;
}

// The limit depends on the server's version, so 1000000.00 shows the overflow text with the older
// one and a price with the newer. The overflow text stands without a unit; otherwise 8 bytes bound
// the number alone and the unit follows uncut.
void DrawPrice(Canvas& canvas, const Column& column, int place, float price, const std::string& unit) {
  canvas.WriteRight(column.right, RowTop(place),
                    price > MostPrice() ? kOverflowText : MoneyText(price, kMostMoney, 8) + "/" + unit,
                    NameStyle());
}

void DrawRecipe(const WindowRecord&, Canvas& canvas, int place, int index) {
  const DrinkRecipe& recipe = recipes[index];
  const std::string marks =
      std::string(recipe.bIsPeiSong ? "[配送]" : "") + (recipe.bAutoPresent ? "[自动赠送]" : "");
  DrawName(canvas, kName, place, recipe.szName, marks, 40);
  DrawPrice(canvas, kPrice, place, recipe.fPrice, recipe.szRecipeUnit);
  if (ShowsMemberPrice(recipe))
    DrawPrice(canvas, kMemberPrice, place, recipe.fMemberPrice, recipe.szRecipeUnit);
}

void DrawPage(const WindowRecord& view, Canvas& canvas, HDC) {
  constexpr Column kColumns[] = {kName, kPrice, kMemberPrice};
  const Pager pager = PagerOf(view);
  // Only the rows on the current page are looked at, so the member price's head can come and go
  // while turning pages. The pager's range must lie within the list.
  const auto shown = std::span(recipes).subspan(pager.First(), pager.Shown());
  DrawStaffNumber(canvas);
  // The member price stands last in kColumns, so taking the first two leaves just that one out.
  DrawHeads(canvas, std::span(kColumns).first(std::ranges::any_of(shown, ShowsMemberPrice) ? 3 : 2));
}

// ---- Commands

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  constexpr int kLettersCaption = 13;
  std::string& letters = CurrentLevel().letters;
  // The level keeps its own copy, so the search outlives the keyboard's buffer; letters still in
  // the buffer take precedence over the kept ones.
  if (*gczDrinkPinYin) letters = gczDrinkPinYin;  // which go with the keyboard
  const bool searches = !letters.empty();
  // RecipesQuestion formats the letters into its text during this call, so the pointer needn't
  // outlast it.
  AskForGoods(view, recipes, recipesErrand,
              RecipesQuestion(searches ? 0 : gnRecipeChannelsID, searches ? 0 : gnRecipeTypeID,
                              letters.c_str(), MenuOfVisit()));
  EnterLevel(view);
  std::string path = CurrentLevel().szNavigation;
  if (searches) path += std::string(path.empty() ? "" : " ") + UserText(kLettersCaption) + " " + letters;
  SetPath(view, path);
  return 1;
}

void ListAgain(WindowRecord& view) {
  CurrentLevel().lCurData = 0;  // other letters, another list
  // Cleared so that Initialize takes only what the keyboard holds now; an empty buffer thus leads
  // back to the goods of the type.
  CurrentLevel().letters.clear();
  view.Initialize();
  RefreshFlatPage(view);
}

// While letters are typed, the back key clears them and lists again on the same page. Only without
// letters does it leave.
void Leave(WindowRecord& view, int) {
  if (!*gczDrinkPinYin) return GoBack(view);
  gbk::Copy(gczDrinkPinYin, "");
  ListAgain(view);
}

void Order(WindowRecord&, int index) { OrderRecipe(recipes[index]); }

void FollowLetters() {
  // Already on this page, the letters just change the list. From elsewhere the page is opened with
  // the keyboard kept, so the guest can go on typing.
  if (gpCurClientView == &gClientView[kDrinkRecipeView]) return ListAgain(*gpCurClientView);
  GoDeeper(kDrinkRecipeView, CurrentLevel().szNavigation, {.show = kKeepShowing, .keepPopUp = true});
}

constexpr ListKey kKeys[] = {
    kPreviousPageKey, kNextPageKey, {kBackKeyId, Leave}, kLogOutKey,
    kHomeKey,         kCartKey,     kSearchKey,          {.id = kRowKeyId, .run = Order, .isOfRecord = true}};
constexpr PagedList kList = {.perPage = kRowsOfPage,
                             .keys = kKeys,
                             .cells = kRowButtons,
                             .DrawPage = DrawPage,
                             .DrawCell = DrawRecipe,
                             .hasPath = true};

void Destroy(WindowRecord& view) {
  // The errand was given this list for its answer, so it is dropped before the list is emptied.
  recipesErrand.Drop();
  recipes.clear();
  NewDrinkViewDestroyNormal(view);
}

}  // namespace

void NewDrinkRecipeViewCreate(WindowRecord& view) {
  if (GetTovelServer()) return TovelDrinkRecipeViewCreate(view);
  SetUpPagedList(view, kList, {.Destroy = Destroy, .Initialize = Initialize});
}

// Has to run before typed letters can reach this page; the keyboard side gets at it only through
// this slot.
void ConnectDrinks() { gServiceSlots.drinksSpelled = FollowLetters; }

}  // namespace ktv
