// The partner's menu: kinds on the left, their drinks beside them, and letters that search. For a set meal or
// a delivery the same page has its groups on the left, and what can be chosen of each.

#include <algorithm>
#include <cstring>

#include "device/gbk.h"
#include "device/log.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/paged_list.h"
#include "ui/services/drinks/keypads.h"
#include "ui/services/drinks/late_goods.h"
#include "ui/services/partner/pages.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/partner";
constexpr int kTypesOfPage = 8, kRows = 6, kRowHeight = 46, kRowLight = 193;
constexpr uint32_t kWhole = 0xFFFFFFFF, kNumbered = 0xFFFFFFF0;  // masks of ids

struct Rows {
  uint32_t id;
  int top, pitch;  // on the screen
};
constexpr Rows kRecipeRows = {0x11323000, 130, 55}, kGroupRows = {0x11333000, 170, 46};
constexpr KRRect kKeyboard = {830, 50, 1238, 422};  // in the page

// The list on the left. The page's own list is the one beside it.
struct Types {
  std::vector<TovelDrinkTypeInfo> entries;
  int page = 0;
  std::string* chosen = &gzTovelRecipeTypeNo;

  Pager Pages() const { return {int(entries.size()), kTypesOfPage, page}; }
};
Types types;
int typePageLeft = 0;  // of the menu, while a deeper page is open

std::vector<TovelRecipeInfo> recipes;
Errand recipesErrand;

std::string gzTovelTaocanGroup;
std::optional<TovelGroupRows> groupRows;  // nothing: the partner has not said
size_t firstOfGroup = 0;

bool ShowsGroups(const WindowRecord& view) { return view.dwIndex == kDrinkSetMealView; }

// ---- The keyboard

WindowRecord& TovelKeyBoardView() {
  static WindowRecord keyboard;
  if (!keyboard.hBGBitmap && !LoadHotspots("TovelKeyBoard.hst", keyboard, 1))
    KRDebugFunction(kSource, __LINE__, "Download TovelKeyBoard Skin Error");
  return keyboard;
}
Picture keyboardPicture;

// The page keeps them from one opening to the next.
void AddKeys(WindowRecord& view, const Rows& rows) {
  WindowRecord& keyboard = TovelKeyBoardView();
  keyboardPicture = keyboard.hBGBitmap;
  HasOwnLetters(view, PlaceOf(view, kKeyboard));
  for (Hotspot key : keyboard.Hotspots()) {
    const KRRect& at = key.rcHotspot;
    key.rcHotspot = {at.left + kKeyboard.left, at.top + kKeyboard.top, at.right + kKeyboard.left,
                     at.bottom + kKeyboard.top};
    key.pPolygon.clear();
    if (!view.Find(key.dwID)) view.Hotspots().push_back(key);
  }
  for (int row = 0; row < kRows; ++row) {
    Hotspot key;
    const int top = rows.top + row * rows.pitch - view.rcWindow.top;
    key.dwID = rows.id + row + 1;
    key.wFlags = kLive | kStateFrame | kPressedFrame;
    key.rcHotspot = {302, top, 812, top + kRowHeight};
    if (!view.Find(key.dwID)) view.Hotspots().push_back(key);
  }
}

// ---- Drawing

void DrawKeyboard(const WindowRecord& view, Canvas& canvas, HDC to) {
  constexpr int kOver = 49, kLeft = 856, kRight = 1156;
  if (keyboardPicture) {  // below the keys, which are there already
    const KRRect place = PlaceOf(view, kKeyboard);
    const int w = std::min<int>(place.right - place.left, WidthOf(keyboardPicture));
    const int h = std::min<int>(place.bottom - place.top, HeightOf(keyboardPicture));
    KRBitBltEx(to, place.left, place.top, w, h, kOver, to, place.left, place.top, w, h, keyboardPicture.get(),
               0, 0, w, h, 0, 255);
  }
  int caret = kLeft;
  if (*gczDrinkPinYin)
    caret = canvas.Write(kLeft, 162, gczDrinkPinYin, {2, 16}, kRight) + 5;
  else
    canvas.Write(kLeft + 7, 162, "请输入关键字", {2, 16, 0xFF777777}, kRight);
  ClearArea(to, {caret, 159, caret + 2, 181}, 0xFFFFFFFF);
}

void DrawTypes(Canvas& canvas) {
  constexpr int kTextWidth = 98;
  const Pager pager = types.Pages();
  for (int cell = 0; cell < pager.Shown(); ++cell) {
    const int left = 55 + 113 * (cell % 2);
    WriteBetween(canvas, left, left + kTextWidth, 161 + 85 * (cell / 2),
                 types.entries[pager.First() + cell].name, kPlainStyle);
  }
}

void DrawPage(const WindowRecord& view, Canvas& canvas, HDC to) {
  DrawKeyboard(view, canvas, to);
  ClearArea(to, {290, 130, 291, 500}, 0x55FFFFFF);
  DrawTypes(canvas);
  for (const Hotspot& key : *view.pHotspot) {
    const uint32_t kind = key.dwID & kNumbered;
    if (key.wState != kPressed || (kind != kRecipeRows.id && kind != kGroupRows.id)) continue;
    const KRRect row = PlaceOf(view, key.rcHotspot);
    LaySkinPicture(to, row.left, row.top, kRowLight, row.right - row.left, kRowHeight);
  }
  if (!ShowsGroups(view)) return;
  for (const Column& column : {Column{"名称", 330, 535}, {"可选数量", 535, 613}, {"已选数量", 710, 788}})
    canvas.Write(column.left, 129, column.head, kPlainStyle, column.right);
}

int TextTop(const Rows& rows, int place) { return rows.top + place * rows.pitch + 14; }

void DrawRecipe(const WindowRecord&, Canvas& canvas, int place, int index) {
  constexpr float kTooDear = 1'000'000;
  const TovelRecipeInfo& recipe = recipes[index];
  const int y = TextTop(kRecipeRows, place);
  canvas.Write(330, y, canvas.Fit(recipe.name, kPlainStyle, 360), kPlainStyle);
  canvas.WriteRight(
      790, y, std::abs(recipe.price) < kTooDear ? "￥" + std::to_string(int(recipe.price)) : kOverflowText,
      kPlainStyle);
}

bool TakesTaps(const TovelGroupRecipeInfo& row) { return row.isOpen && (row.left || row.chosen); }

void DrawGroupRow(const WindowRecord&, Canvas& canvas, int place, int index) {
  const TovelGroupRecipeInfo& row = (*groupRows)[firstOfGroup + index];
  const int y = TextTop(kGroupRows, place);
  TextStyle style = kPlainStyle;
  if (!TakesTaps(row)) style.colour = 0xFF777777;
  canvas.Write(330, y, canvas.Fit(row.name, style, 205), style);
  WriteBetween(canvas, 535, 613, y, std::to_string(row.left), style);
  WriteBetween(canvas, 710, 788, y, std::to_string(row.chosen), style);
}

// ---- The lists

void ListRecipes(WindowRecord& view) {
  if (!*gczDrinkPinYin) ShowGoods(view, recipes, {});  // a kind has none of another's drinks
  AskForGoods(view, recipes, recipesErrand, TovelRecipesQuestion(gnIsPresent, gczDrinkPinYin));
}

void ListGroup(WindowRecord& view) {
  if (!groupRows) return;
  const auto isOfGroup = [](const TovelGroupRecipeInfo& row) {
    return std::to_string(row.group) == gzTovelTaocanGroup;
  };
  const auto first = std::ranges::find_if(*groupRows, isOfGroup);
  firstOfGroup = first - groupRows->begin();
  view.lDBTotal = int(std::find_if_not(first, groupRows->end(), isOfGroup) - first);
}

void ListAnew(WindowRecord& view) {
  ShowsGroups(view) ? ListGroup(view) : ListRecipes(view);
  view.lCurData = CurrentLevel().lCurData = 0;
  RefreshFlatPage(view);
}

int EnterMenu(WindowRecord& view, intptr_t, intptr_t from, intptr_t) {
  const bool isFresh = gzTovelRecipeTypeNo.empty();
  types = {TovelDrinkTypes(gnIsPresent), isFresh || from == kFirstTypes ? 0 : typePageLeft,
           &gzTovelRecipeTypeNo};
  if (!types.Pages().Has(0)) types.page = 0;
  if (isFresh && !types.entries.empty()) gzTovelRecipeTypeNo = types.entries[0].number;
  ListRecipes(view);
  EnterLevel(view);
  SetPath(view, CurrentLevel().szNavigation);
  return 1;
}

int EnterGroups(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  EnterLevel(view);
  types = {{}, 0, &gzTovelTaocanGroup};
  groupRows = AskTovelGroups(gTovelChoice);
  if (!groupRows || groupRows->empty()) return 1;
  for (const TovelGroupRecipeInfo& row : *groupRows) {
    const std::string number = std::to_string(row.group);
    if (types.entries.empty() || types.entries.back().number != number)
      types.entries.push_back({number, row.groupName});
  }
  gzTovelTaocanGroup = types.entries[0].number;
  ListGroup(view);
  SetPath(view, CurrentLevel().szNavigation);
  return 1;
}

void Destroy(WindowRecord& view) {
  if (!ShowsGroups(view)) typePageLeft = types.page;
  recipesErrand.Drop();
  types = {};
  recipes.clear();
  groupRows.reset();
}

// ---- Keys of both

template <int step>
KeyLook LookOfTypesKey(const WindowRecord&, int) {
  const Pager pager = types.Pages();
  return pager.Pages() <= 1 ? KeyLook::kHidden : pager.Has(step) ? KeyLook::kLive : KeyLook::kGreyed;
}

template <int step>
void TurnTypes(WindowRecord& view, int) {
  types.page += step;
  RefreshFlatPage(view);
}

KeyLook LookOfType(const WindowRecord&, int cell) {
  const Pager pager = types.Pages();
  if (cell < 0 || cell >= pager.Shown()) return KeyLook::kHidden;
  return types.entries[pager.First() + cell].number == *types.chosen ? KeyLook::kCurrent : KeyLook::kLive;
}

// Letters search in all kinds: while there are some, a kind would change nothing.
void ChooseType(WindowRecord& view, int cell) {
  *types.chosen = types.entries[types.Pages().First() + cell].number;
  if (!ShowsGroups(view)) gbk::Copy(gczDrinkPinYin, "");
  ListAnew(view);
}

void Leave(WindowRecord& view, int) {
  if (*gczDrinkPinYin) {
    gbk::Copy(gczDrinkPinYin, "");
    return ListAnew(view);
  }
  if (ShowsGroups(view)) return GoBack(view);
  types.page = 0;
  gnDrinkAccessType ? void(SwitchView(kMainView)) : GoBack(view);
}

// ---- Keys of the menu

// The low byte of a letter's id is its code in lower case.
template <char row>
void TypeLetter(WindowRecord& view, int index) {
  if (strlen(gczDrinkPinYin) + 1 >= sizeof gczDrinkPinYin) return;
  gbk::Copy(gczDrinkPinYin, std::string(gczDrinkPinYin) + char(toupper(row + index + 1)));
  ListAnew(view);
}

void DeleteLetter(WindowRecord& view, int) {
  if (!*gczDrinkPinYin) return;
  gczDrinkPinYin[strlen(gczDrinkPinYin) - 1] = 0;
  ListAnew(view);
}

void ChooseRecipe(WindowRecord&, int index) {
  const TovelRecipeInfo& recipe = recipes[index];
  if (recipe.isGiftOnly && !gnIsPresent) return KRMessageBox("该商品只能赠送", kNotice);
  if (ActiveTovelCart().Holds(recipe.code))
    return KRMessageBox("您已经点选了该项，如需修改请删除后重点!", kNotice);
  AskTovelQuantity(recipe);
}

// ---- Keys of the groups

// A second tap gives back what the first has taken.
void ChooseRow(WindowRecord& view, int index) {
  const size_t at = firstOfGroup + index;
  const TovelGroupRecipeInfo& row = (*groupRows)[at];
  if (!TakesTaps(row)) return;
  const auto take = [&view, at](int count, const std::string&) {
    SetTovelTaocanSelectFlag(*groupRows, at, count);
    CloseTopMenu();
    RefreshFlatPage(view);
  };
  if (row.choosing == TovelGroupRecipeInfo::kOneRow) return take(row.left, "");
  AskQuantity({.name = row.name,
               .unit = row.shortText,
               .field = DigitField::Number(row.chosen, row.left + row.chosen),
               .ok = take});
}

void Confirm(WindowRecord& view, int) {
  if (!groupRows) return KRMessageBox(kNoContact, kNotice);
  if (!AreGroupsFilled(*groupRows)) return KRMessageBox("未点满  请继续操作\n", kNotice);
  InsertTovelNodeToTmpList(gTovelChoice, *groupRows);
  ActiveTovelCart().Add(gTovelChoice);
  gTovelChoice = {};
  GoBack(view);
}

KeyLook OfMenu(const WindowRecord& view, int) { return LiveIf(!ShowsGroups(view)); }
KeyLook OfGroups(const WindowRecord& view, int) { return LiveIf(ShowsGroups(view)); }
KeyLook LookOfLetter(const WindowRecord& view, int) {
  return ShowsGroups(view) ? KeyLook::kGreyed : KeyLook::kLive;
}

constexpr ListKey kKeys[] = {
    {0x11303000, Leave, nullptr, false, kWhole},
    {0x11304000, OpenCart, OfMenu, false, kWhole},
    {0x11305000, Confirm, OfGroups, false, kWhole},
    {0x11309000, LeaveDrinks, nullptr, false, kWhole},
    {0x11311000, TurnTypes<-1>, LookOfTypesKey<-1>, false, kNumbered, true},
    {0x11312000, TurnTypes<1>, LookOfTypesKey<1>, false, kNumbered, true},
    {0x11314000, ChooseType, LookOfType, false, kNumbered},
    {0x11321000, TurnToPreviousPage, GreyedOnFirstPage, false, kNumbered},
    {0x11322000, TurnToNextPage, GreyedOnLastPage, false, kNumbered},
    {kRecipeRows.id, ChooseRecipe, OfMenu, true, kNumbered},
    {kGroupRows.id, ChooseRow, OfGroups, true, kNumbered},
    {0x60300050, nullptr, NeverPressed, false, kWhole},
    {0x60300051, nullptr, NeverPressed, false, kWhole},
    {0x60300052, DeleteLetter, LookOfLetter, false, kWhole, true},
    {0x60300060, TypeLetter<0x60>, LookOfLetter, false, kNumbered, true},
    {0x60300070, TypeLetter<0x70>, LookOfLetter, false, kNumbered, true},
};

constexpr PagedList TwoLists(void (*drawRow)(const WindowRecord&, Canvas&, int, int)) {
  return {.perPage = kRows,
          .keys = kKeys,
          .DrawPage = DrawPage,
          .DrawCell = drawRow,
          .hasCounter = NoCounter,
          .pen = ListPen::kTaps};
}
constexpr PagedList kMenu = TwoLists(DrawRecipe), kGroups = TwoLists(DrawGroupRow);

}  // namespace

void TovelDrinkRecipeViewCreate(WindowRecord& view) {
  SetUpPagedList(view, kMenu, {.Destroy = Destroy, .Initialize = EnterMenu});
  AddKeys(view, kRecipeRows);
}

void TovelDrinkPeiSongOrTaoCanViewCreate(WindowRecord& view) {
  KRDebugFunction(kSource, __LINE__, "TovelDrinkPeiSongOrTaoCanViewCreate  \n");
  SetUpPagedList(view, kGroups, {.Destroy = Destroy, .Initialize = EnterGroups});
  AddKeys(view, kGroupRows);
}

}  // namespace ktv
