// The partner's cart, line by line with its total. A member of staff signs the order.

#include "device/command_line.h"
#include "ui/services/partner/pages.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Shows the active cart as a paged table with its total, lets lines be deleted and sends the whole
// cart once someone has signed. The cart is shared, so drawing, counting and keys read
// ActiveTovelCart afresh instead of holding a copy. Submit only asks for a signature; Send runs
// with it and does the request. Count decides both the number of records and where the submit key
// stands.
constexpr Column kColumns[] = {
    {"品名", 40, 481}, {"单价", 481, 687}, {"数量", 687, 831}, {"金额", 831, 996}, {"出品要求", 996, 1180}};
constexpr uint32_t kSubmitKeyId = 0x28000;

// ---- Drawing

void DrawLine(const WindowRecord&, Canvas& canvas, int place, int index) {
  // The cast turns a negative index into a huge one, so a single comparison rejects both ends.
  if (size_t(index) >= ActiveTovelCart().lines.size()) return;
  const TovelSelectDrinkNode& line = ActiveTovelCart().lines[index];
  // A member of a set is written with price and amount zero, indented by two spaces and marked,
  // because its head line carries the price.
  const float price = line.IsMember() ? 0 : line.price;
  const char* const mark = !line.IsMember() ? "" : line.setMealMemberFlag ? "[套]" : "[赠]";
  DrawName(canvas, kColumns[0], place, (line.IsMember() ? "  " : "") + line.name, mark, 34);
  DrawInColumn(canvas, kColumns[1], place, MoneyText(price), 9);
  DrawInColumn(canvas, kColumns[2], place, std::to_string(line.quantity).substr(0, 4) + " " + line.shortText);
  DrawInColumn(canvas, kColumns[3], place, MoneyText(price * float(line.quantity)), 9);
  DrawInColumn(canvas, kColumns[4], place, line.taste, 10);
}

void DrawPage(const WindowRecord&, Canvas& canvas, HDC) {
  DrawCardLine(canvas);
  DrawHeads(canvas, kColumns);
  if (const float total = ActiveTovelCart().Total(); total > 0)
    canvas.Write(40, 552, CommandText("总计: %.2f 元", total), {2, 16, 0xFF00CCCC});
}

// With nothing to pay, the key that sends takes the total's place.
void Count(WindowRecord& view) {
  constexpr int kLeft = 40;
  view.lDBTotal = int(ActiveTovelCart().lines.size());
  // The key's home position is read from the drink type view, because this function moves the key
  // of its own view. Taking it from there would lose the place to return to.
  const Hotspot* ofSkin = KeyOfClass(gClientView[kDrinkTypeView], kSubmitKeyId, 0xFF000);
  Hotspot* key = ofSkin ? view.Find(ofSkin->dwID) : nullptr;
  if (!key) return;
  key->rcHotspot.left = ActiveTovelCart().Total() > 0 ? ofSkin->rcHotspot.left : kLeft;
  // The left edge is already new here, so adding the skin's width keeps the key's size: a skin key
  // from 900 to 1000 moves to 40 to 140.
  key->rcHotspot.right = key->rcHotspot.left + ofSkin->rcHotspot.right - ofSkin->rcHotspot.left;
}

// ---- Keys

KeyLook LiveIfHead(const WindowRecord&, int index) {
  // Members can't be deleted on their own; their delete key is live only on the head line. The
  // bounds test comes first and guards the access.
  const auto& lines = ActiveTovelCart().lines;
  return LiveIf(size_t(index) < lines.size() && !lines[index].IsMember());
}

void Delete(WindowRecord& view, int index) {
  ActiveTovelCart().Delete(index);
  RefreshFlatPage(view);
}

void Send(const Signature& by) {
  enum { kByCard = 1, kOrderByLogin, kGiftByLogin };
  // The way of signing goes out as a number: 1 for a card, 2 for an order by login, 3 for a gift
  // by login. With a card, gnIsPresent still travels as its own field but doesn't change that
  // number.
  const TovelAnswer answer =
      SubmitGetTovelSelDrink(ActiveTovelCart(), {gnIsPresent, gnIsOtherRoom ? gszOtherRoomIP : kThisTovelRoom,
                                                 by.isCard     ? kByCard
                                                 : gnIsPresent ? kGiftByLogin
                                                               : kOrderByLogin,
                                                 by.number, by.password});
  // A failure returns before any state is reset, so the gift mode and the chosen type remain for
  // another try.
  if (!answer.done()) return KRSecondaryMessageBox(answer.ReasonOr(kNoContact), kNotice);
  EndPresents();
  ClearTovelRecipeTypeNo();
  BeginAtChannels({});
  // Only a card signature with gnDrinkAccessType set leads to the recipe view; otherwise the main
  // view opens.
  SwitchView(by.isCard && gnDrinkAccessType ? kDrinkRecipeView : kDrinkMainView);
  KRMessageBox("提交成功!", kNotice);
}

void Submit(WindowRecord&, int) { AskSignature(kSubmitKeyId, "请刷卡后下单...", kStaffLoginPopUp, Send); }

constexpr ListKey kKeys[] = {kPreviousPageKey,
                             kNextPageKey,
                             kBackKey,
                             kHomeKey,
                             {.id = 0x27000, .run = Delete, .look = LiveIfHead, .isOfRecord = true},
                             {kSubmitKeyId, Submit, LiveWithRecords}};
constexpr PagedList kList = {.perPage = kRowsOfPage,
                             .keys = kKeys,
                             .Count = Count,
                             .DrawPage = DrawPage,
                             .DrawCell = DrawLine,
                             .hasPath = true};

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  // The level is entered before CurrentLevel is read. An empty navigation text makes the cart's
  // title the whole path.
  EnterLevel(view);
  SetPath(view, *CurrentLevel().szNavigation ? PathWith("已选酒水") : "已选酒水");
  return 1;
}

}  // namespace

void TovelDrinkSeledViewCreate(WindowRecord& view) {
  SetUpPagedList(view, kList, {.Destroy = NewDrinkViewDestroyNormal, .Initialize = Initialize});
}

}  // namespace ktv
