// What a set meal or a delivery is made of, and how much of it the guest may still choose.

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/partner_link.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/services/drinks/drink_page.h"
#include "ui/services/drinks/keypads.h"
#include "ui/services/partner/partner.h"
#include "ui/window/pop_ups/message_box.h"

namespace ktv {

namespace {

constexpr Column kColumns[] = {{"品名", 40, 481}, {"可选数量", 481, 907}, {"已选数量", 907, 1001}};

// The row handlers use this without a test. That holds because Initialize sets the count to 0 when
// there is no meal, so they have no rows to run for; Confirm belongs to no row and tests it
// itself.
std::optional<Composition> meal;  // nothing: the server has not said

void DrawPage(const WindowRecord&, Canvas& canvas, HDC) {
  DrawStaffNumber(canvas);
  DrawHeads(canvas, kColumns);
}

void DrawComponent(const WindowRecord&, Canvas& canvas, int place, int index) {
  const TaocanOrPeisongDetail& row = meal->rows[index];
  // Pads the number to two places and adds the unit: 3 becomes " 3 " and the unit, 12 becomes "12
  // " and the unit. The 8 bytes limit the number only.
  auto amount = [&](int quantity) {
    return CommandText("%2d", quantity).substr(0, 8).append(" ").append(gbk::Field(row.szRecipeUnit));
  };
  DrawInColumn(canvas, kColumns[0], place, gbk::Field(row.szName), 40, NameStyle());
  DrawInColumn(canvas, kColumns[1], place, amount(row.dwCanSelectQuantity));
  DrawInColumn(canvas, kColumns[2], place, amount(row.dwSelectQuanaity));
}

// Group 0 comes with the meal without a choice, so its quantity key is dead.
KeyLook LiveWithChoice(const WindowRecord&, int index) { return LiveIf(meal->rows[index].nGroupID != 0); }

void Choose(WindowRecord& view, int index) {
  const SelectDrinkNode& head = gSelectTaoCanOrPeisongTmpList.head();
  const TaocanOrPeisongDetail& row = meal->rows[index];
  AskQuantity({.name = head.szName,
               .unit = head.szRecipeUnit,
               .field = DigitField::Number(row.dwSelectQuanaity, meal->MostOf(index)),
               .tastes = Tastes(row.nTasteGroupID),
               .ok = [&view, index](int quantity, const std::string& taste) {
                 meal->Choose(index, quantity);
                 if (!taste.empty()) {
                   // A taste for a component replaces the one for the whole: the head's is cleared
                   // and the row gets its own. An empty taste changes neither.
                   gSelectTaoCanOrPeisongTmpList.head().szTasteName.clear();
                   gbk::Copy(meal->rows[index].szTasteName, taste);
                 }
                 view.Draw();
                 CloseTopMenu();
               }});
}

// Checks in order that the composition is known, that a meal which must be full is full, and that
// its lines go into the shared choice. Only then does the choice finish.
void Confirm(WindowRecord& view, int) {
  if (!meal) return KRMessageBox("通讯失败", kNotice);
  if (gSelectTaoCanOrPeisongTmpList.head().bMustChooseAll && !meal->IsFull())
    return KRMessageBox("未点满  请继续操作\n", kSuccess);
  if (!InsertNodeToTmpList(gSelectTaoCanOrPeisongTmpList, *meal)) {
    // If the lines can't be put in, the page composes the meal afresh, and the guest stays on it.
    view.Initialize();
    return RefreshFlatPage(view);
  }
  // Leaving destroys this page and its meal, which is fine once the lines are in the shared
  // choice. FinishChoice comes after, so that it refreshes the page returned to.
  GoBack(view);
  FinishChoice();
}

constexpr ListKey kKeys[] = {kPreviousPageKey,
                             kNextPageKey,
                             kBackKey,
                             kLogOutKey,
                             kHomeKey,
                             {.id = 0x5000, .isOfRecord = true},
                             {.id = 0x7000, .run = Choose, .look = LiveWithChoice, .isOfRecord = true},
                             {0x42000, Confirm}};
constexpr PagedList kList = {
    .perPage = kRowsOfPage, .keys = kKeys, .DrawPage = DrawPage, .DrawCell = DrawComponent, .hasPath = true};

// The navigation bar keeps the line of the page before.
int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  const DrinkChoice& choice = gSelectTaoCanOrPeisongTmpList;
  // An empty choice has no head to compose from, so it counts as no meal, like a missing answer.
  meal = choice.lines.empty() ? std::nullopt : Compose(choice);
  view.lDBTotal = meal ? int(meal->rows.size()) : 0;
  EnterLevel(view);
  view.SetText(std::string(CurrentLevel().szNavigation) + " " + gczDrinkPinYin);
  return 1;
}

void Destroy(WindowRecord& view) {
  // Forgets only the composition; the shared choice stays, since FinishChoice still needs it after
  // the page has closed.
  meal.reset();
  NewDrinkViewDestroyNormal(view);
}

}  // namespace

void NewDrinkPeiSongOrTaoCanViewCreate(WindowRecord& view) {
  if (GetTovelServer()) return TovelDrinkPeiSongOrTaoCanViewCreate(view);
  SetUpPagedList(view, kList, {.Destroy = Destroy, .Initialize = Initialize});
}

}  // namespace ktv
