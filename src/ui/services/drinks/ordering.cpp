// From a tap on some goods to the cart, and from the cart to the server or a payment.

#include <utility>

#include "device/command_line.h"
#include "ktv/cloud/statistics.h"
#include "ui/lists/flat_page.h"
#include "ui/services/drinks/keypads.h"
#include "ui/services/drinks/visit.h"
#include "ui/services/payments/payments.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"

namespace ktv {

DrinkChoice gSelectTaoCanOrPeisongTmpList;
std::optional<MemberCardInfo> gCurMemberCardInfo;

namespace {

constexpr char kNoQuantity[] = "数量应大于0 ！";

DrinkChoice& choice = gSelectTaoCanOrPeisongTmpList;

// Draws the page before the keypad over it closes, so a changed taste shows without loading the
// page again.
void CloseKeypad() {
  if (gpCurClientView) gpCurClientView->Draw();
  CloseTopMenu();
}

// An empty taste means that none was picked, and the head keeps the one it had.
void Finish(const std::string& taste) {
  if (!taste.empty()) choice.head().szTasteName = taste;
  FinishChoice();
}

void OrderSoMany(int quantity, const std::string& taste) {
  if (quantity == 0) return KRSecondaryMessageBox(kNoQuantity, kFailure);
  // Goods with components aren't finished here: the details page opens, and its confirmation calls
  // FinishChoice. Others go straight on. When TakeQuantity refuses, it has already told the guest,
  // and the keypad stays.
  if (TakeQuantity(quantity)) choice.head().HasComponents() ? OpenDetails() : Finish(taste);
}

// The line stays in the cart; so many of it go to the other room.
void SendToOtherRoom(int quantity, const std::string& taste) {
  SelectDrinkNode& head = choice.head();
  if (quantity == 0) return KRSecondaryMessageBox(kNoQuantity, kFailure);
  if (head.HasComponents() && head.bMustChooseAll &&
      (choice.lines.size() < 2 || choice.nGroupQuantity != quantity))
    return KRSecondaryMessageBox(head.nKind == LineKind::kDelivery ? "配送没有选满！" : "套餐没有选满！",
                                 kFailure);
  // Marked first, because TakeQuantity copies the head and has the server check that copy.
  head.bIsPresent = true;
  if (TakeQuantity(quantity)) Finish(taste);
}

// The same quantity changes at most the taste. Another one goes to the other room if one is being
// served; else a positive quantity runs through ordering again and 0 deletes the line. For another
// room 0 doesn't delete, it is refused with a message.
void ChangeTo(int quantity, const std::string& taste) {
  // Looked up when the key is pressed, as the cart may have changed while the keypad was open;
  // each use below therefore tests it.
  const auto position = PlaceOf(choice.edited);  // none: it was paid meanwhile
  if (quantity == choice.nGroupQuantity) {
    if (position && !taste.empty()) gSelectList[*position].szTasteName = taste;
    return CloseKeypad();
  }
  if (gnIsOtherRoom) return SendToOtherRoom(quantity, taste);
  if (quantity > 0) return OrderSoMany(quantity, taste);
  if (position) DeleteOneNodeFromSelectList(*position);
  CloseKeypad();
}

// Reads the head of the current choice, so the callers set that first. The tastes are asked from
// the server each time the keypad opens.
void AskHowMany(int offered, void (*ok)(int quantity, const std::string& taste)) {
  const SelectDrinkNode& head = choice.head();
  AskQuantity({.name = head.szName,
               .unit = head.szRecipeUnit,
               .field = DigitField::Number(offered),
               .tastes = Tastes(head.nTasteGroupID),
               .taste = head.szTasteName,
               .ok = ok});
}

}  // namespace

void OrderRecipe(const DrinkRecipe& recipe) {
  // Replaces whatever choice was left unfinished.
  choice = ChooseRecipe(recipe);
  AskHowMany(1, OrderSoMany);
}

void ChangeCartLine(size_t position) {
  choice = ChooseAgain(position);
  // The keypad starts with the line's present quantity, which is also what ChangeTo compares with
  // to see whether anything changed.
  AskHowMany(choice.nGroupQuantity, ChangeTo);
}

bool TakeQuantity(int quantity) {
  // The new quantity is tried on a copy, so after a refusal the choice still has its old one. Only
  // presents and goods for another room need the server's check.
  SelectDrinkNode head = choice.head();
  head.nQuantity = quantity;
  const ActResult check =
      head.bIsPresent || gnIsOtherRoom ? CheckPresent(head) : ActResult{ActOutcome::kDone, {}};
  if (check.done())
    choice.head() = head;
  else
    KRSecondaryMessageBox(check.reason, kFailure);
  return check.done();
}

void OpenDetails() { GoDeeper(kDrinkSetMealView, PathWith("明细")); }

void FinishChoice() {
  // Takes the choice out and leaves the shared one empty before anything else, whatever the
  // outcome. After a refused present the guest has to choose again.
  const DrinkChoice finished = std::exchange(choice, {});
  CloseTopMenu();
  if (gnIsOtherRoom) {
    const ActResult present = SubmitOthreRoomDrinks(finished);
    present.done() ? KRSecondaryMessageBox("赠送成功!", kSuccess)
                   : KRSecondaryMessageBox(present.reason, kFailure);
  } else {
    AddDrinkToSelectList(finished);
    if (gpCurClientView) RefreshFlatPage(*gpCurClientView);
  }
}

void SubmitCart(const StaffId& by) {
  // Nothing is sent unless the cart's sale could be booked again and the cart holds something.
  if (Payments().BookAgain(Sale::kCart) == false || gSelectList.empty()) return;
  // A failed order ends here with the cart intact; the steps below, cancelling the sale among
  // them, belong to a successful one.
  if (const ActResult order = SubmitDrinks(by); !order.done()) return KRMessageBox(order.reason, kFailure);
  ReopenDrinks();
  KRMessageBox("提交成功!", kSuccess);
  Payments().CancelSale(Sale::kCart);
  SaveOperateButtonData(1, 1, 1, 0, "A100000036");
}

// Asks the server for the room's state anew and lets only 3 to 7 go on to paying: 2 and 8 both end
// with the notice. The cart is tested last, after the open menu has closed.
void PayForCart(int popUp, uint32_t variant) {
  constexpr int kFirstOpenState = 3, kLastOpenState = 7;
  const int room =
      QueryStatus(Ask::kBusiness, CommandText("GetRoomStatus RoomIpAddress:%s\r\n\r\n", m_szMyIP)).value;
  if (room < kFirstOpenState || room > kLastOpenState)
    return KRMessageBox("未开台，请联系服务生开台", kNotice);
  CloseTopMenu();
  // The member card of an earlier payment must not carry over into this one.
  ForgetPayment();
  if (gSelectList.empty()) return KRMessageBox("获取酒水明细失败!", kFailure);
  OpenTopMenu(popUp, {.top = variant});
}

void ForgetPayment() { gCurMemberCardInfo.reset(); }

}  // namespace ktv
