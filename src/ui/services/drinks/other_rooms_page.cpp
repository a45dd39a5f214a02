// The rooms that a member of staff looks after. For the one that he chooses: its bill, a discount, presents.

#include <algorithm>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/partner_link.h"
#include "ui/services/drinks/drink_page.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/partner/partner.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Read directly from the received bytes, so the layout is fixed: 32 + 8 + 4 + 4 + 16 = 64.
struct [[gnu::packed]] BookingRoomRecord {
  char name[32], openedAt[8];
  float leastSpend, drinksSpend;
  char address[16];
};
static_assert(sizeof(BookingRoomRecord) == 64);

constexpr Column kColumns[] = {
    {"房台", 40, 364}, {"最低消费", 364, 704}, {"酒水消费", 704, 1161}, {"开台时间", 1161, 1240}};

// By its address: the list may have changed when it is asked for again.
bool IsRoomChosen() { return !gszOtherRoomIP.empty(); }

// One page has two states: the list of rooms, or one chosen room with its keys. Each run asks for
// the list again and then settles which state holds, so changing gszOtherRoomIP and calling this
// is how the page switches.
int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  view.Take(Query<BookingRoomRecord>(
      Ask::kBusiness, CommandText("StaffBookingRoomInfo StaffNo:%s Sign:%d", gszUserSerialNO, bIsStaffCard)));
  EnterLevel(view);
  const auto rooms = view.Records<BookingRoomRecord>();
  const auto room =
      std::ranges::find_if(rooms, [](const auto& one) { return gbk::Field(one.address) == gszOtherRoomIP; });
  // A chosen room that is absent from the new answer takes the other branch, just as if none were
  // chosen.
  if (IsRoomChosen() && room != rooms.end()) {
    gszOtherRoomName = gbk::Field(room->name);
    // Staff may choose the very room they stand in; it then doesn't count as another room, and its
    // goods go through the usual cart.
    gnIsOtherRoom = gszOtherRoomIP != m_szMyIP;
    SetPath(view, PathWith("房台: " + gszOtherRoomName));
  } else {
    EndPresents();
    SetPath(view, CurrentLevel().szNavigation);
  }
  return 1;
}

// ---- Drawing

void DrawPage(const WindowRecord&, Canvas& canvas, HDC) {
  DrawStaffNumber(canvas);
  if (!IsRoomChosen()) DrawHeads(canvas, kColumns);
}

void DrawRoom(const WindowRecord& view, Canvas& canvas, int place, int index) {
  // With a room chosen the records are still loaded, but rows and heads stay undrawn.
  if (IsRoomChosen()) return;
  const BookingRoomRecord& room = view.Records<BookingRoomRecord>()[index];
  DrawInColumn(canvas, kColumns[0], place, gbk::Field(room.name), 24);
  DrawInColumn(canvas, kColumns[1], place, CommandText("%0.2f", room.leastSpend));
  DrawInColumn(canvas, kColumns[2], place, CommandText("%0.2f", room.drinksSpend));
  canvas.WriteRight(kColumns[3].right, RowTop(place), gbk::Field(room.openedAt), kCellStyle);
}

// ---- Keys

void ChooseAddress(WindowRecord& view, std::string_view address) {
  // Comes before Initialize for two reasons: Initialize looks for this address, and it replaces
  // the records that the argument may point into.
  gszOtherRoomIP = address;
  // Kept in the level before Initialize enters it again, so that the list comes back at the same
  // place.
  CurrentLevel().lCurData = view.lCurData;
  view.Initialize();
  RefreshFlatPage(view);
}

void Choose(WindowRecord& view, int index) {
  ChooseAddress(view, gbk::Field(view.Records<BookingRoomRecord>()[index].address));
}

// Goes back in two steps: from a chosen room to the list, by choosing an empty address, and only
// from the list off the page.
void Leave(WindowRecord& view, int) { IsRoomChosen() ? ChooseAddress(view, {}) : GoBack(view); }

void OpenBill(WindowRecord&, int) { GoDeeper(CLIENTVIEW_NEWDRINKBILLLIST); }

void Discount(WindowRecord&, int) {
  // The right is tested at each press, and HasRightFor shows the refusal itself, so nothing more
  // is said here.
  if (HasRightFor(kLoginForDiscountPopUp)) OpenDiscount(gszOtherRoomIP);
}

void Give(WindowRecord&, int) {
  if (!HasRightFor(kLoginForPresentsPopUp)) return;
  // Set before the channel page opens: MenuOfVisit reads it, and the lists there are asked for
  // presents because of it.
  gnIsPresent = true;
  GoDeeper(CLIENTVIEW_NEWDRINKCHANNEL, PathWith("房台: " + gszOtherRoomName + " 赠送"));
}

// InList and ForRoom are opposites, so a key with either of them is live in exactly one of the
// page's two states. Keys with neither work in both.
KeyLook InList(const WindowRecord&, int) { return LiveIf(!IsRoomChosen()); }
KeyLook ForRoom(const WindowRecord&, int) { return LiveIf(IsRoomChosen()); }

constexpr ListKey kKeys[] = {
    {kPreviousPageKey.id, TurnToPreviousPage, InList},
    {kNextPageKey.id, TurnToNextPage, InList},
    {kBackKeyId, Leave},
    {kLogOutKeyId, LogOutAndLeave},
    {0x7000, OpenBill, ForRoom},
    {0x8000, Discount, ForRoom},
    {0x9000, Give, ForRoom},
    kBillHomeKey,
    {.id = kRowKeyId, .run = Choose, .look = InList, .isOfRecord = true},
};
constexpr PagedList kList = {
    .perPage = kRowsOfPage,
    .keys = kKeys,
    .cells = kRowButtons,
    .DrawPage = DrawPage,
    .DrawCell = DrawRoom,
    .hasCounter = [](const WindowRecord& view) { return view.lDBTotal > 0 && !IsRoomChosen(); },
    .hasPath = true,
    .background = PageBackground::kAsItIs};

}  // namespace

void NewDrinkOtherRoomViewCreate(WindowRecord& view) {
  // With such a server the whole page is set up elsewhere, and none of the handlers above are
  // attached.
  if (GetTovelServer()) return TovelDrinkOtherRoomViewCreate(view);
  SetUpPagedList(view, kList, {.Destroy = NewDrinkViewDestroyNormal, .Initialize = Initialize});
}

}  // namespace ktv
