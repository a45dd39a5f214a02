// From a tap on one of the partner's drinks to the cart: how many, which taste, and what the partner says.

#include "ui/services/drinks/keypads.h"
#include "ui/services/partner/pages.h"
#include "ui/services/partner/partner.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

// Takes a tapped drink through the quantity pad and, if it has tastes and none was picked there,
// through a pop-up of tastes. Both ways end in SelectTovelDrink, which asks the partner and then
// adds the drink to the cart, opens the set meal page or turns the drink down. The pop-up keeps
// its state in the file-wide question, which is filled before the menu is created and emptied when
// it is destroyed.
struct Wish {
  TovelRecipeInfo recipe = {};
  int quantity = 0;
  std::string taste = {};
};

// Without an answer the pad stays, for another try.
void SelectTovelDrink(Wish wish) {
  const TovelAnswer answer = ChooseTovelDrink(gnIsPresent, wish.recipe, wish.quantity);
  // A negative result is explained to the guest. One that is neither negative nor done ends
  // without a message, and in both cases the menu stays open.
  if (answer.result < 0) return KRMessageBox(answer.ReasonOr(kNoContact), kNotice);
  if (!answer.done()) return;
  const TovelTaoCanInfo drink = ChosenTovelDrink(answer, wish.taste);
  // The drink is complete by now, so closing may empty question without loss.
  CloseTopMenu();
  if (drink.HasGroups()) {
    // The choice is stored before the page that goes with it is opened.
    gTovelChoice = drink;
    GoDeeper(kDrinkSetMealView, PathWith("明细"));
  } else if (!drink.items.empty() && drink.items[0].isFlowers) {
    KRMessageBox("暂不支持点花单", kNotice);
  } else {
    ActiveTovelCart().Add(drink);
  }
}

// ---- The pop-up of tastes

constexpr uint32_t kConfirm = 0x65B00000;  // the keys of tastes are those of the other keypads
// Eight ids are set aside for tastes but a page holds four, so Draw must switch off the unused
// ones.
constexpr uint32_t kTasteKeys = 8;
constexpr int kTastesOfPage = 4, kPitch = 90;

struct TasteQuestion {
  Wish wish = {};
  std::vector<std::string> tastes = {};
  int page = 0;

  Pager Pages() const { return {int(tastes.size()), kTastesOfPage, page}; }
  // The subtraction is unsigned: an id below kFirstTaste wraps to a huge number and fails. With
  // three tastes shown, offsets 0 to 2 pass.
  bool HasCell(uint32_t key) const { return key - kFirstTaste < uint32_t(Pages().Shown()); }
};
TasteQuestion question;

int Draw(WindowRecord& menu, int) {
  // Keys outside the range of tastes stay live. Within it, only those with a taste on this page
  // do, so offset 5 is switched off.
  for (Hotspot& key : menu.Hotspots())
    SetLiveIf(key, key.dwID - kFirstTaste >= kTasteKeys || question.HasCell(key.dwID));
  Canvas canvas(BeginPopUp(menu));
  const int x = menu.rcWindow.left, y = menu.rcWindow.top;
  if (question.tastes.empty()) canvas.WriteCentred(x + 332, y + 172, "无口味选择", {1, 20, 0xFF76A0CE});
  for (int cell = 0; cell < question.Pages().Shown(); ++cell) {
    const std::string& taste = question.tastes[question.Pages().First() + cell];
    const Hotspot* key = menu.Find(kFirstTaste + cell);
    const bool isLit = taste == question.wish.taste || (key && key->wState == kPressed);
    canvas.WriteNarrow(x + 197 + kPitch * cell, y + 178, taste, {1, 16, isLit ? 0xFFFFFFFF : 0xFF728084},
                       kPitch - 4);
  }
  canvas.Write(x + 105, y + 110, canvas.Shortened(question.wish.recipe.name, {1, 20}, 295), {1, 20}, x + 400);
  return 1;
}

void Show(WindowRecord& menu, Hotspot* key, int32_t code) {
  // A taste key needs the whole pop-up redrawn, since Draw picks the colour of its text from the
  // key's state.
  key&& question.HasCell(key->dwID) ? RefreshPopUp(menu) : ShowFramed(menu, key, code);
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  if (command == kBackCommand) {
    ClosePopUp(menu);
  } else if (command == kConfirm) {
    // Without a chosen taste the key does nothing and the pop-up stays.
    if (!question.wish.taste.empty()) SelectTovelDrink(question.wish);
  } else {
    // Gives 1 for next, -1 for previous and 0 for a taste key. Turning the page leaves the chosen
    // taste as it was, even when it is out of sight.
    const int step = (command == kNextTastes) - (command == kPreviousTastes);
    if (question.Pages().Has(step)) question.page += step;
    if (question.HasCell(command))
      question.wish.taste = question.tastes[question.Pages().First() + command - kFirstTaste];
    RefreshPopUp(menu);
  }
  return 0;
}

}  // namespace

void AskTovelQuantity(const TovelRecipeInfo& recipe) {
  const std::vector<std::string> tastes = TovelTastes(recipe);
  // Recipe and tastes are copied, because the pad calls this after AskTovelQuantity has returned.
  const auto goOn = [recipe, tastes](int quantity, const std::string& taste) {
    if (quantity < 1) return KRSecondaryMessageBox("数量应大于0！", kNotice);
    // A drink without tastes, or with one already picked on the pad, goes straight to the partner.
    if (tastes.empty() || !taste.empty()) return SelectTovelDrink({recipe, quantity, taste});
    // The inner lambda captures by reference, so it must run before OpenTopMenu returns. It
    // replaces the whole question, page included.
    OpenTopMenu(TOPMENUVIEW_TOVELTASTE, {.beforeCreate = [&](WindowRecord&) {
                  question = {{recipe, quantity}, tastes};
                }});
  };
  AskQuantity({.name = recipe.name,
               .unit = recipe.unit,
               .field = DigitField::Number(1),
               .tastes = tastes,
               .ok = goOn});
}

void TopMenuTovelTasteCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = {307, 190, 979, 583},
              .shadows = {83, 90, 83, 83},
              .pageAgain = PageAgain::kRedrawn,
              .badSkin = "TOPMENUVIEW_TOVELTASTE Menu parse FAILED ......"},
             {.Destroy = [](WindowRecord&) { question = {}; },
              .HandleLBtnUp = RunCommand,
              .Draw = Draw,
              .Show = Show,
              .Counts = CountsAmong<~0u, kPreviousTastes, kNextTastes>});
}

}  // namespace ktv
