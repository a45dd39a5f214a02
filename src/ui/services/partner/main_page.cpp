// The partner's main page of drinks: eight keys for its staff, who say first who they are.

#include "ui/services/partner/pages.h"
#include "ui/services/partner/partner.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// ---- Requests

void Tell(const TovelAnswer& answer, std::string_view success) {
  KRMessageBox(answer.done() ? std::string(success) : answer.ReasonOr("网络通讯失败"), kNotice);
}

template <int kind>
void SettleBill(const Signature& by) {
  Tell(GetDataBaseForTovel(kTovelSettleBill, {by.isCard ? "1" : "0", by.isCard ? by.number : by.password,
                                              kThisTovelRoom, std::to_string(kind)}),
       "申请结账服务已发送，请稍等");
}

void OperateRoom(const Signature& by) {
  Tell(GetDataBaseForTovel(kTovelRoomOperation,
                           {by.isCard ? "1" : "2", by.number, by.password, kThisTovelRoom, ""}),
       "操作成功");
}

void FreeRoom(const Signature& by) {
  Tell(GetDataBaseForTovel(kTovelFreeRoom, {by.isCard ? "1" : "3", by.number, by.password, kThisTovelRoom,
                                            by.isCard ? "" : "0"}),
       "房台已置为可用房");
}

// ---- Pages

void OpenMenu(std::string_view path = {}) {
  ClearTovelRecipeTypeNo();
  GoDeeper(kDrinkRecipeView, path);
}

void Order(const Signature&) {
  gpTovelStaff->MayOrder() ? OpenMenu() : KRMessageBox("该员工无点单权限", kNotice);
}

void OpenBill(const Signature&) { GoDeeper(kDrinkBillView); }

bool BeginGifts() {
  if (gpTovelStaff->MayGive())
    gTovelGiftCart = {};
  else
    KRSecondaryMessageBox("此员工无赠送权限", kNotice);
  return gpTovelStaff->MayGive();
}

void Give(const Signature&) {
  if (!BeginGifts()) return;
  gnIsPresent = true;
  OpenMenu("赠送");
}

void GiveToOtherRoom(const Signature&) {
  if (BeginGifts()) GoDeeper(kDrinkOtherRoomView, "其他房台");
}

// ---- Keys

struct Command {
  uint32_t login;  // the variant of its pad
  void (*run)(const Signature&);
  bool needsRecord;  // after a login too; else the request carries what was typed
};
constexpr Command kCommands[] = {  // by their keys, from 1
    {kLoginForPartnerCheckoutPopUp, SettleBill<0>, false},
    {kLoginForPartnerBillPopUp, OpenBill, true},
    {kLoginForPartnerDrinksPopUp, Order, true},
    {kLoginForPartnerEarlyCheckoutPopUp, SettleBill<1>, false},
    {kLoginForPartnerGiftsPopUp, Give, true},
    {kLoginForPartnerRoomPopUp, OperateRoom, false},
    {kLoginForPartnerOtherRoomsPopUp, GiveToOtherRoom, true},
    {kLoginForPartnerFreeRoomPopUp, FreeRoom, false}};

KeyLook LiveIfCommand(const WindowRecord&, int index) { return LiveIf(size_t(index) < std::size(kCommands)); }

void RunCommand(WindowRecord&, int index) {
  const Command& command = kCommands[index];
  gpTovelStaff.reset();
  if (command.run == Order && GetTovelPointCheckType() == 0) return OpenMenu();
  AskSignature(index + 1, "请刷员工卡...", command.login, [&command](const Signature& by) {
    if ((!by.isCard && !command.needsRecord) || FindStaff(by))
      command.run(by);
    else if (by.isCard)
      KRMessageBox("未获取到员工信息", kNotice);
  });
}

constexpr ListKey kKeys[] = {{.id = 0, .run = RunCommand, .look = LiveIfCommand, .mask = 0xFFF0},
                             OneKey(kBackKeyId, LeaveMainPage),
                             OneKey(kHomeKey.id, LeaveDrinks)};

void DrawPage(const WindowRecord&, Canvas& canvas, HDC) {
  DrawCardLine(canvas);
  if (const std::string room = GetTovelRoomNo(); !room.empty())
    canvas.Write(40, 131, "房号:" + room + "  " + GetTovelRoomState(), {2, 20, 0xFFA4A4A4}, 1189);
}

constexpr PagedList kPage = {
    .keys = kKeys, .DrawPage = DrawPage, .background = PageBackground::kOwn, .pen = ListPen::kTaps};

}  // namespace

void TovelDrinkMainViewCreate(WindowRecord& view) { SetUpMainPage(view, kPage); }

}  // namespace ktv
