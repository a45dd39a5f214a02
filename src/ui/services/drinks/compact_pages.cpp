// Self-service: the types of drinks as tiles, their goods with minus and plus, and the cart, which is paid at
// once. Pages turn by a swipe too.

#include <algorithm>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ui/services/drinks/drink_page.h"
#include "ui/services/drinks/drinks.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Three paged lists lead from types to goods to the cart, and all of them read gSelectList.
// Opening a type stores its number in gnRecipeTypeID, by which the goods page fills recipes. Minus
// and plus there look up the goods' entry in the cart and change or add it, while the cart page
// numbers its records by SoldEntries(). After a successful change the page is refreshed, so
// quantities and total come from the cart again. Payment is handed to PayForCart.
constexpr double kMostPrice = 99999.99;
constexpr TextStyle kGoodsStyle = {2, 20}, kNoteStyle = {2, 16, kHeadColour};

// ---- What the three pages share

constexpr uint32_t kFamily = 0xFF00, kOneKey = 0xFFFF;
// The last four digits of a copied key's id decide what it does: InitDrinkViewHotspot adds 1, 2 or
// 3 to kCopiedKeys, which gives 0x4003, 0x4004 and 0x4005, the keys for previous page, next page
// and leaving.
constexpr uint32_t kCartKeyId = 0x4001, kCopiedKeys = 0x11304002;

// kFamily leaves out the low byte, so the keys of all cells share one entry: 0x2005 belongs to
// 0x2000.
constexpr ListKey CellKey(uint32_t family, void (*run)(WindowRecord&, int), bool counts = true) {
  return {.id = family, .run = run, .isOfRecord = true, .mask = kFamily, .counts = counts};
}
KeyLook OnlyShown(const WindowRecord&, int) { return KeyLook::kGreyed; }
constexpr ListKey CellFrame(uint32_t family) { return {family, nullptr, OnlyShown, true, kFamily}; }

void Pay(WindowRecord&, int) {
  constexpr uint32_t kForCart = 1;
  gSelectList.empty() ? KRMessageBox("您还没有选酒水呢", kNotice) : PayForCart(kDrinkQrPayMenu, kForCart);
}

void OpenEntries(WindowRecord&, int) { GoDeeper(kDrinkSelectExView, PathWith("购物车")); }

constexpr ListKey kPayKey = {.id = 0x4002, .run = Pay, .mask = kOneKey};
constexpr ListKey kPreviousKey = {0x4003, TurnToPreviousPage, LiveWithRecords, false, kOneKey};
constexpr ListKey kNextKey = {0x4004, TurnToNextPage, LiveWithRecords, false, kOneKey};
constexpr ListKey kLeaveKey = {.id = 0x4005, .run = GoBack, .mask = kOneKey};

// Works on its own copy, so the tables can stay constant. The strip lies within the grip: 180 to
// 535 against 153 to 545 from top to bottom.
constexpr PagedList Swiped(PagedList list) {
  list.pen = ListPen::kSwipes;
  list.grip = {0, 153, 1280, 545};
  list.strip = {0, 180, 1280, 535};
  return list;
}

// The level has to be entered before its path is copied to the view, from where DrawPath writes
// it.
void TakeLevel(WindowRecord& view) {
  EnterLevel(view);
  view.SetText(CurrentLevel().szNavigation);
}

void DrawPath(const WindowRecord& view, Canvas& canvas) {
  canvas.WriteIn({40, 556, 520, 600}, view.czNavigation, kNoteStyle);
}

// Nothing is drawn for an empty cart or on a page without records. The picture is prepared in
// ghScrMemDC5 at the very coordinates it has on the page, so one rectangle serves both.
void DrawCartMark(const WindowRecord& view, HDC to) {
  const KRImage* mark = gpPngPic[154];
  if (!mark || gSelectList.empty() || view.lDBTotal == 0) return;
  const KRRect place = {193, 103, 193 + mark->mWidth, 103 + mark->mHeight};
  KRFillBoxWithPng(ghScrMemDC5, place.left, place.top, mark->mWidth, mark->mHeight, mark);
  LayOver(to, ghScrMemDC5, to, place);
}

void DrawTotal(Canvas& canvas) {
  canvas.WriteRight(1025, 115, CommandText("合计 : ￥%.2f ", CartTotal(false, kMostPrice)),
                    {LanguageFont(1), 24, 0xFFE71B64});
}

// The dots come on top of the width, so callers leave room for them: names of goods get 250 from x
// + 40, which ends at x + 290, while the bound given to Write is x + 330.
std::string Within(Canvas& canvas, std::string_view text, const TextStyle& style, int width) {
  const std::string_view fitting = canvas.Fit(text, style, width);
  return std::string(fitting) + (fitting.size() < text.size() ? "..." : "");
}

// Beyond the limit the unit is dropped along with the number.
std::string UnitPrice(float price, const std::string& unit, double most) {
  return price > most ? kOverflowText : MoneyText(price) + "/" + unit;
}

void DrawQuantity(Canvas& canvas, int x, int y, int quantity, uint32_t colour) {
  constexpr int kWidth = 42;
  canvas.WriteCentred(x + kWidth / 2, y, std::to_string(quantity), {2, 22, colour});
}

// After a failure the page is left as it is and the guest gets a message.
void ShowChange(WindowRecord& view, bool wasMade) {
  wasMade ? RefreshFlatPage(view) : KRMessageBox("通讯失败", kNotice);
}

// ---- Types

int AskTypes(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  EndPresents();
  view.Take(RecipeTypes(0, MenuUse::kSelfService));
  // The order matters: the first level is entered, then named, and TakeLevel copies that name to
  // the view. Named later, the view would keep the earlier text.
  EnterFirstLevel(view);
  gbk::Copy(CurrentLevel().szNavigation, "酒水");
  TakeLevel(view);
  return 1;
}

void DrawType(const WindowRecord& view, Canvas& canvas, int place, int index) {
  constexpr TextStyle kStyle = {2, 30};
  const std::string_view name = gbk::Field(view.Records<DrinkCategoryRecord>()[index].szName);
  // Four tiles to a row: place 5 is the second in the second row, centred at 488 and written at
  // height 325.
  canvas.WriteCentred(185 + 303 * (place % 4), 215 + 110 * (place / 4), canvas.Fit(name, kStyle, 260),
                      kStyle);
}

void DrawTypesPage(const WindowRecord& view, Canvas& canvas, HDC to) {
  DrawCartMark(view, to);
  DrawPath(view, canvas);
}

// All twelve tiles are there, also those without a type.
void OpenType(WindowRecord& view, int place) {
  // The tile keys are not of a record, so what arrives is the place on the page: with First() at
  // 12, place 3 opens type 15. LookOfTile is live just for places that have a type, and the access
  // below relies on that.
  const size_t index = size_t(PagerOf(view).First() + place);
  const auto types = view.Records<DrinkCategoryRecord>();
  // Set before going deeper, because AskGoods reads it to ask for the goods.
  gnRecipeTypeID = types[index].dwID;
  GoDeeper(kDrinkRecipesExView, PathWith(gbk::Field(types[index].szName)));
}

KeyLook LookOfTile(const WindowRecord& view, int place) {
  return place >= 0 && place < PagerOf(view).Shown() ? KeyLook::kLive : KeyLook::kIdle;
}
KeyLook LiveWithCart(const WindowRecord&, int) { return LiveIf(!gSelectList.empty()); }

constexpr ListKey kTypeKeys[] = {{0x1000, OpenType, LookOfTile, false, kFamily},
                                 {kCartKeyId, OpenEntries, LiveWithCart, false, kOneKey},
                                 kPreviousKey,
                                 kNextKey,
                                 kLeaveKey};
constexpr PagedList kTypes =
    Swiped({.perPage = 12, .keys = kTypeKeys, .DrawPage = DrawTypesPage, .DrawCell = DrawType});

// ---- Goods

constexpr int kColumnPitch = 639;

// The goods of the open type, by record index. AskGoods sets the view's total to their number, as
// drawing and keys use the index unchecked. Emptied when the page is destroyed.
std::vector<DrinkRecipe> recipes;

int AskGoods(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  recipes = Recipes(0, gnRecipeTypeID, "", MenuUse::kSelfService);
  view.lDBTotal = int(recipes.size());
  TakeLevel(view);
  return 1;
}

void DrawGoods(const WindowRecord&, Canvas& canvas, int place, int index) {
  const DrinkRecipe& recipe = recipes[index];
  // Two columns, filled row by row: place 3 is on the right in the second row, at x 639 and y 262.
  const int x = kColumnPitch * (place % 2), y = 202 + 60 * (place / 2);
  // Looked up at each drawing, so the number follows the cart. Goods that are not in it show a
  // white 0.
  const auto entry = EntryOf(recipe.nRecipeID);
  canvas.Write(x + 40, y, Within(canvas, recipe.szName, kGoodsStyle, 250), kGoodsStyle, x + 330);
  canvas.Write(x + 350, y, UnitPrice(recipe.fPrice, recipe.szRecipeUnit, 99999), kGoodsStyle, x + 500);
  DrawQuantity(canvas, x + 538, y, entry ? gSelectList[*entry].nQuantity : 0,
               entry ? 0xFF00B8D9 : 0xFFFFFFFF);
}

void DrawGoodsPage(const WindowRecord& view, Canvas& canvas, HDC to) {
  DrawCartMark(view, to);
  DrawTotal(canvas);
  for (int x : {0, kColumnPitch}) {
    for (auto [left, head] : {std::pair{40, "品名"}, {350, "单价"}, {538, "数量"}})
      canvas.Write(x + left, 162, head, kNoteStyle);
  }
  DrawPath(view, canvas);
}

// Minus at quantity 1 asks for 0, which removes the entry. For goods not in the cart, plus adds
// them and minus does nothing, not even a refresh.
template <int step>
void StepGoods(WindowRecord& view, int index) {
  if (const auto entry = EntryOf(recipes[index].nRecipeID))
    ShowChange(view, SetEntryQuantity(*entry, gSelectList[*entry].nQuantity + step));
  else if (step > 0)
    ShowChange(view, AddEntry(recipes[index]));
}

// The cart key has no look of its own here, unlike on the types page, where it depends on the cart
// having something in it.
constexpr ListKey kGoodsKeys[] = {CellKey(0x2000, StepGoods<-1>),
                                  CellFrame(0x2100),
                                  CellKey(0x2200, StepGoods<1>),
                                  {0x2600, nullptr, OnlyShown, false, kFamily},
                                  {.id = kCartKeyId, .run = OpenEntries, .mask = kOneKey},
                                  kPayKey,
                                  kPreviousKey,
                                  kNextKey,
                                  kLeaveKey};
constexpr PagedList kGoods = Swiped({.perPage = 12,
                                     .keys = kGoodsKeys,
                                     .DrawPage = DrawGoodsPage,
                                     .DrawCell = DrawGoods,
                                     .background = PageBackground::kAsItIs});

// ---- The cart

std::span<const SelectDrinkNode> Entry(int index) {
  const std::vector<size_t> entries = SoldEntries();
  return size_t(index) < entries.size() ? GroupAt(entries[index]) : std::span<const SelectDrinkNode>();
}

// When the last page has lost its only entry, the one before it is shown.
void CountEntries(WindowRecord& view) {
  view.lDBTotal = int(SoldEntries().size());
  // The total is set first because the pager counts pages from it. With five to a page, losing the
  // sixth entry leaves one page, and page 1 becomes 0. An empty cart would give -1, which the
  // outer max lifts to 0.
  view.lCurData = std::max(std::min(view.lCurData, PagerOf(view).Pages() - 1), 0);
}

// Joins the parts with plus signs, each as name, quantity and unit. Delivery parts and earned
// presents get a word in front, parts of a set meal none.
std::string Summary(std::span<const SelectDrinkNode> parts) {
  std::string text;
  for (const SelectDrinkNode& part : parts) {
    if (!text.empty()) text += "+";
    text += part.nKind == LineKind::kDeliveryPart  ? "配送"
            : part.nKind == LineKind::kAutoPresent ? "赠送"
                                                   : "";
    text += part.szName + std::to_string(part.nQuantity) + part.szRecipeUnit;
  }
  return text;
}

void DrawEntry(const WindowRecord&, Canvas& canvas, int place, int index) {
  const auto group = Entry(index);
  if (group.empty()) return;
  const SelectDrinkNode& line = group.front();
  const int y = 201 + 70 * place;
  canvas.Write(40, y, Within(canvas, line.szName, kGoodsStyle, 590), kGoodsStyle, 670);
  canvas.Write(720, y, UnitPrice(line.fPrice, line.szRecipeUnit, kMostPrice), kGoodsStyle, 870);
  DrawQuantity(canvas, 1003, y, line.nQuantity, 0xFFFFFFFF);
  // The main line is already written above, so the second row starts from the group's second line
  // and is left out when there is none.
  if (group.size() > 1)
    canvas.Write(40, y + 29, "(" + Within(canvas, Summary(group.subspan(1)), kNoteStyle, 860) + ")",
                 kNoteStyle, 940);
}

void DrawEntriesPage(const WindowRecord& view, Canvas& canvas, HDC to) {
  ClearArea(to, {0, 168, 1280, 169}, 0x7FFFFFFF);
  DrawTotal(canvas);
  DrawPath(view, canvas);
}

// A step of 0 would change nothing, so that value is free to mean deletion.
constexpr int kDelete = 0;
template <int step>
void StepEntry(WindowRecord& view, int index) {
  const auto group = Entry(index);
  if (group.empty()) return;
  // The group is a view into gSelectList, so the distance between the two pointers is the place of
  // its main line. It is worked out before the call, while the span still holds.
  ShowChange(view, SetEntryQuantity(group.data() - gSelectList.data(),
                                    step == kDelete ? 0 : group[0].nQuantity + step));
}

constexpr ListKey kEntryKeys[] = {
    CellKey(0x3000, StepEntry<-1>),
    CellFrame(0x3100),
    CellKey(0x3200, StepEntry<1>),
    CellKey(0x3300, StepEntry<kDelete>, false),
    {kCartKeyId, nullptr, [](const WindowRecord&, int) { return KeyLook::kCurrent; }, false, kOneKey},
    kPayKey,
    kPreviousKey,
    kNextKey,
    kLeaveKey};
constexpr PagedList kEntries = Swiped({.perPage = 5,
                                       .keys = kEntryKeys,
                                       .Count = CountEntries,
                                       .DrawPage = DrawEntriesPage,
                                       .DrawCell = DrawEntry,
                                       .background = PageBackground::kAsItIs});

}  // namespace

// Gives the view its own copies of three keys of the new drinks channel, with their places and
// looks but new ids. Keys that the channel does not have are left out.
void InitDrinkViewHotspot(WindowRecord& view) {
  for (uint32_t id : {0x11301000, 0x11302000, 0x11303000}) {
    const Hotspot* original = gClientView[CLIENTVIEW_NEWDRINKCHANNEL].Find(id);
    if (!original) continue;
    Hotspot& copy = view.Hotspots().emplace_back(*original);
    // The fourth hexadecimal digit from the right tells the keys apart: 0x11302000 gives 2, so its
    // copy becomes 0x11304004, the key for the next page.
    copy.dwID = kCopiedKeys + (id >> 12 & 0xF);
    DebugLog("ui/drinks", __LINE__, "Add : 0x%x\n", copy.dwID);
  }
}

void DrinkTypeViewExCreate(WindowRecord& view) { SetUpPagedList(view, kTypes, {.Initialize = AskTypes}); }

void DrinkRecipesViewExCreate(WindowRecord& view) {
  SetUpPagedList(view, kGoods, {.Destroy = [](WindowRecord&) { recipes.clear(); }, .Initialize = AskGoods});
}

void DrinkSelectViewExCreate(WindowRecord& view) {
  // Nothing has to be asked for: the entries are in gSelectList, and CountEntries sets their
  // number.
  SetUpPagedList(view, kEntries, {.Initialize = [](WindowRecord& page, intptr_t, intptr_t, intptr_t) {
                   TakeLevel(page);
                   return 1;
                 }});
}

}  // namespace ktv
