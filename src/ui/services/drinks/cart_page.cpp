// The cart, line by line with its total: to change, to send, or to pay.

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/statistics.h"
#include "ui/services/drinks/drink_page.h"
#include "ui/services/partner/partner.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Draws the cart straight from gSelectList, one row for each of its lines, so main lines, their
// components and presents have rows of their own. Count makes the number of records the size of
// that list, which lets the keys take a record's index as a place in the cart. The looks decide
// which rows a key is live for, and the actions then change, delete, send or pay. Initialize
// settles the kind of price, which rows, total and looks share through AtMemberPrices().
constexpr Column kColumns[] = {
    {"品名", 40, 481}, {"单价", 481, 687}, {"数量", 687, 831}, {"小计", 831, 996}, {"点单人", 996, 1087}};
constexpr uint32_t kSubmitKeyId = 0x28000;

bool gnDisplayMemberPrice = false;  // the room is billed at members' prices

bool AtMemberPrices() { return gnIsNewVerSion && gnDisplayMemberPrice; }
float PriceOf(const SelectDrinkNode& line) { return AtMemberPrices() ? line.fMemberPrice : line.fPrice; }
// Takes the same price choice as the rows, and hands CartTotal the limit that PriceText hands to
// MoneyText for sold lines.
float Total() { return CartTotal(AtMemberPrices(), MostPrice()); }

// ---- Drawing

const char* MarkOf(const SelectDrinkNode& line) {
  // Main lines come first because their kind does not tell a gift of the staff: bIsPresent does.
  // Parts of a set meal get no mark.
  if (line.IsMain()) return line.bIsPresent ? "(赠)" : "";
  return line.nKind == LineKind::kDeliveryPart  ? "(配赠)"
         : line.nKind == LineKind::kAutoPresent ? "(赠)"
                                                : "";
}

// What is not sold shows 0 unless gnPresentIsCostPrice is set. Then a gift with price 10 shows 10
// here, though DrawLine still gives it a subtotal of 0. Components show fPrice even at members'
// prices.
std::string PriceText(const SelectDrinkNode& line) {
  if (line.IsSold()) return MoneyText(PriceOf(line), MostPrice());
  return MoneyText(!gnPresentIsCostPrice ? 0 : line.IsMain() ? PriceOf(line) : line.fPrice);
}

void DrawLine(const WindowRecord&, Canvas& canvas, int place, int index) {
  // The cast turns a negative index into a huge one, so one comparison covers both ends.
  if (size_t(index) >= gSelectList.size()) return;
  const SelectDrinkNode& line = gSelectList[index];
  DrawName(canvas, kColumns[0], place, (line.IsMain() ? "" : "  ") + line.szName, MarkOf(line), 34);
  DrawInColumn(canvas, kColumns[1], place, PriceText(line), 9);
  DrawInColumn(canvas, kColumns[2], place,
               std::to_string(line.nQuantity).substr(0, 4) + " " + line.szRecipeUnit);
  DrawInColumn(canvas, kColumns[3], place,
               MoneyText(line.IsSold() ? PriceOf(line) * float(line.nQuantity) : 0), 9);
  DrawInColumn(canvas, kColumns[4], place, line.szUserName.empty() ? "默认" : line.szUserName, 6);
}

void DrawPage(const WindowRecord&, Canvas& canvas, HDC) {
  DrawStaffNumber(canvas);
  DrawHeads(canvas, kColumns);
  if (const float total = Total(); total > 0)
    canvas.Write(40, 552, CommandText("总计: %.2f 元", total), {2, 16, 0xFF00CCCC});
}

// With nothing to pay, the key that sends takes the total's place.
void Count(WindowRecord& view) {
  constexpr int kLeft = 40, kRight = 160;
  view.lDBTotal = int(gSelectList.size());
  for (const Hotspot& ofSkin : gClientView[kDrinkTypeView].Hotspots()) {
    // The mask drops the low twelve bits, so 0x28005 counts as this key too. Edges are read from
    // the skin's hotspot and written to the view's, so the skin's place can be restored once there
    // is something to pay again.
    Hotspot* key = (ofSkin.dwID & 0xFF000) == kSubmitKeyId ? view.Find(ofSkin.dwID) : nullptr;
    if (!key) continue;
    key->rcHotspot.left = Total() > 0 ? ofSkin.rcHotspot.left : kLeft;
    key->rcHotspot.right = Total() > 0 ? ofSkin.rcHotspot.right : kRight;
  }
}

// ---- Keys

bool LineIs(int index, bool (SelectDrinkNode::*so)() const) {
  return size_t(index) < gSelectList.size() && (gSelectList[index].*so)();
}
KeyLook LiveIfSold(const WindowRecord&, int index) { return LiveIf(LineIs(index, &SelectDrinkNode::IsSold)); }
// Wider than LiveIfSold: a gift of the staff can be deleted but not changed. Components and earned
// presents allow neither, as they go with their main line.
KeyLook LiveIfMain(const WindowRecord&, int index) { return LiveIf(LineIs(index, &SelectDrinkNode::IsMain)); }
KeyLook LiveToSubmit(const WindowRecord&, int) { return LiveIf(!gSelectList.empty() && !gnVerIsTamsel); }
KeyLook LiveToPay(const WindowRecord&, int) { return LiveIf(Total() > 0); }

void Change(WindowRecord&, int index) { ChangeCartLine(index); }

// The position must be that of a main line, which LiveIfMain checks. The whole group goes, so the
// rows behind it move up and the page is drawn anew.
void Delete(WindowRecord& view, int index) {
  DeleteOneNodeFromSelectList(index);
  RefreshFlatPage(view);
}

void Submit(WindowRecord&, int) {
  // With the bit set, SubmitCart is handed to the login; otherwise it runs at once for whoever is
  // logged in.
  giShowPassWord& kLoginToSubmit ? OpenStaffLogin(kStaffLoginPopUp, SubmitCart) : SubmitCart(LoggedInStaff());
}

void Pay(WindowRecord&, int) {
  SaveOperateButtonData(1, 1, 1, 0, "A100000035");
  PayForCart(kPayOpenRoomMenu, kPayForDrinksPopUp);
}

constexpr ListKey kKeys[] = {kPreviousPageKey,
                             kNextPageKey,
                             kBackKey,
                             kLogOutKey,
                             kHomeKey,
                             {.id = 0x26000, .run = Change, .look = LiveIfSold, .isOfRecord = true},
                             {.id = 0x27000, .run = Delete, .look = LiveIfMain, .isOfRecord = true},
                             {kSubmitKeyId, Submit, LiveToSubmit},
                             {0x51000, Pay, LiveToPay}};
constexpr PagedList kList = {.perPage = kRowsOfPage,
                             .keys = kKeys,
                             .Count = Count,
                             .DrawPage = DrawPage,
                             .DrawCell = DrawLine,
                             .hasPath = true};

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  struct Flag {
    uint8_t isSet, unused[3];
  };
  if (HasMemberPrices()) {
    // No answer means ordinary prices, as does any value but 1.
    const auto flags =
        Query<Flag>(Ask::kBusiness, CommandText("GetRoomIsMemberPrice RoomIpAddress:%s", ServedRoom()));
    gnDisplayMemberPrice = !flags.empty() && flags[0].isSet == 1;
  }
  EnterLevel(view);
  SetPath(view, PathWith("已选酒水"));
  return 1;
}

}  // namespace

void NewDrinkSeledViewCreate(WindowRecord& view) {
  if (GetTovelServer()) return TovelDrinkSeledViewCreate(view);
  SetUpPagedList(view, kList, {.Destroy = NewDrinkViewDestroyNormal, .Initialize = Initialize});
}

}  // namespace ktv
