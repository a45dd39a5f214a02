// The main page of drinks: large keys for ordering, the bills, and all that the staff do.

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/statistics.h"
#include "ktv/message_codes.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/services/drinks/drink_page.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/drinks/keypads.h"
#include "ui/services/partner/partner.h"
#include "ui/services/users/users.h"
#include "ui/skin/lock_screen.h"
#include "ui/window/background.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int32_t kShowAll = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);

// ---- Commands

void LookUpMember(DigitField& field) {
  constexpr int kMemberCard = 2, kMemberNotice = 30;
  const std::string card = field.text;
  if (card.empty()) return;
  if (QueryStatus(Ask::kBusiness, CommandText("Get_CardType Card_ID:%s \r\n\r\n", card.c_str())).value !=
      kMemberCard) {
    field.text.clear();
    return KRSecondaryMessageBox("卡号无效，请重新输入", kFailure);
  }
  STBSendInfo(kMemberNotice, intptr_t(card.c_str()));
  GoDeeper(kDrinkMemberView, {}, {.data = intptr_t(card.c_str())});
}

void AskMemberCard(WindowRecord&, int) { AskNumber({.field = {.most = 10}, .ok = LookUpMember}); }

void OpenBills(WindowRecord&, int) {
  SaveOperateButtonData(1, 1, 1, 0, "A100000021");
  if (gnVerIsTamsel) gnHomeDrinkFlag = 1;
  gnBillIsCheck ? RunAsStaff(kLoginForBillsPopUp) : GoDeeper(CLIENTVIEW_NEWDRINKBILLLIST);
}

void Order(WindowRecord&, int) {
  giShowPassWord& kLoginToOrder ? RunAsStaff(kStaffLoginPopUp) : GoDeeper(CLIENTVIEW_NEWDRINKCHANNEL);
}

void OfferToOpen() {
  gRoom.IsOpen() ? KRMessageBox("此房台正在使用", kFailure) : RunAsStaff(kLoginToOpenRoomPopUp);
}

// The staff stand at a panel that the closing has locked. Left alone, it locks itself again.
void StayAfterClosing() {
  if (gnIsLockScreen) TakeLockPictureAway();
  SwitchView(kDrinkMainView, {.caption = "酒水"});
}

// A box that has missed the venue's word opens or closes first, with all that follows. The main box may have
// missed the closing, too.
void OpenRoom(WindowRecord&, int) {
  constexpr int kClosingNotice = 32;
  const RoomAnswer room = AskWhetherRoomIsOpen(RoomAnswer::kSilent);
  if (!gRoom.Differs(room)) return OfferToOpen();
  OpenOrClose(room);
  if (gBoxType == kClientBox && room == RoomAnswer::kClosed) STBSendInfo(kClosingNotice, 0);
  CallOnMessageThread([] {
    if (!gRoom.IsOpen()) StayAfterClosing();
    OfferToOpen();
  });
}

template <uint32_t purpose>
void AsStaff(WindowRecord&, int) {
  RunAsStaff(purpose);
}

void LogOutHere(WindowRecord& view, int) {
  LogOut();
  RefreshFlatPage(view);
}

KeyLook InVenues(const WindowRecord&, int) { return LiveIf(!gnVerIsTamsel); }
KeyLook ForCustomers(const WindowRecord&, int) { return LiveIf(gnVerIsTamsel); }

constexpr ListKey LargeKey(uint32_t id, void (*run)(WindowRecord&, int),
                           KeyLook (*look)(const WindowRecord&, int) = InVenues) {
  return {.id = id, .run = run, .look = look, .mask = 0xFFFF};
}
constexpr ListKey kKeys[] = {
    LargeKey(1, AskMemberCard),
    LargeKey(2, OpenBills),
    LargeKey(3, Order),
    LargeKey(4, OpenRoom),
    LargeKey(5, AsStaff<kLoginForPresentsPopUp>),
    LargeKey(6, AsStaff<kLoginForDiscountPopUp>),
    LargeKey(7, AsStaff<kLoginForOtherRoomsPopUp>),
    LargeKey(18, OpenBills, ForCustomers),
    LargeKey(19, Order, ForCustomers),
    {kBackKeyId, LeaveMainPage},
    {kLogOutKeyId, LogOutHere, LiveForStaff},
    kHomeKey,
};

// ---- The page

constexpr PagedList kPage = {
    .keys = kKeys,
    .DrawPage = [](const WindowRecord&, Canvas& canvas, HDC) { DrawStaffNumber(canvas); },
    .background = PageBackground::kOwn,
    .pen = ListPen::kTaps};

// A large key grows under the finger.
void Show(WindowRecord& view, Hotspot* key, int32_t code) {
  constexpr int kGrowth = 10;
  if (!key || !key->hBitmap || key->dwID & 0xF000) return ShowPagedList(view, key, code);
  const KRRect place = PlaceOf(view, key->rcHotspot);
  const int w = place.right - place.left, h = place.bottom - place.top;
  const int x = place.left - kGrowth, y = place.top - kGrowth, wide = w + 2 * kGrowth, high = h + 2 * kGrowth;
  if (key->wState != kPressed) return ShowFlatArea({x, y, x + wide, y + high});
  KRBitBltEx(ghDC, x, y, wide, high, 49, key->hBitmap.get(), 0, FrameOf(*key, kPressed) * h, w, h,
             ghScrMemBackgroundDC, x, y, wide, high, 0, 255);
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  EnterFirstLevel(view);
  view.SetText(CurrentLevel().szNavigation);
  return 1;
}

}  // namespace

void LeaveMainPage(WindowRecord&, int) {
  !gnCurLable&& UserPageLiesBelow() ? ReturnToUserPage() : LeavePage({.show = kShowAll});
}

void SetUpMainPage(WindowRecord& view, const PagedList& page) {
  EndPresents();
  gbk::Copy(gczDrinkPinYin, "");
  gnLabelViewFlag = 0;
  SetUpPagedList(view, page, {.Destroy = NewDrinkViewDestroyNormal, .Initialize = Initialize, .Show = Show});
  KR3D_UpdateBGSurface();
}

void NewDrinkMainViewCreate(WindowRecord& view) {
  GetTovelServer() ? TovelDrinkMainViewCreate(view) : SetUpMainPage(view, kPage);
}

}  // namespace ktv
