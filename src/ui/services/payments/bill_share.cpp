// After a payment, over the dimmed screen: where the guest is, what he has spent, and a code to share that.

#include <cstring>
#include <utility>

#include "device/gbk.h"
#include "ktv/engine/preview.h"
#include "ktv/net/http_services.h"
#include "ktv/room/room_state.h"
#include "ui/services/payments/payments.h"
#include "ui/services/payments/pop_ups.h"
#include "ui/services/reminder/reminder.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr KRRect kPlace = {357, 80, 919, 609};
constexpr int kMiddle = kPlace.left + 281;
constexpr uint32_t kClose = 0xf3700001, kPicture = 0xf3700002;

QrCode shareCode;
std::function<void()> afterwards;

int Initialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  const WebReply reply =
      AskTransferServer("stb/getpayshareinfo", HttpQuery().Add("money", gszBillShareMoney));
  char* bill = reply.answered ? strdup(gbk::FromUtf8(reply.body).value_or("").c_str()) : nullptr;
  menu.lDBTotal = ParseBillShareJsonString(&bill);
  menu.pData.reset(bill);
  if (bill) shareCode = QrCode::FromAddress(menu.Records<BillShare>()[0].codeurl);
  return menu.lDBTotal;
}

void WriteVenue(Canvas& canvas, const char* name) {
  constexpr std::string_view kLead = "您在";
  constexpr int kTop = kPlace.top + 15;
  constexpr TextStyle kPlain = {.size = 24}, kName = {.size = 24, .colour = uint32_t(-52483)};
  const std::string line = Shorten(std::string(kLead) + name, 34);
  const int x = canvas.Write(kMiddle - canvas.Width(line, kPlain) / 2, kTop, kLead, kPlain);
  canvas.Write(x, kTop, line.substr(kLead.size()), kName);
}

int Draw(WindowRecord& menu, int) {
  ShowOnly(menu, {kClose, kPicture});
  const HDC to = BeginPopUp(menu);
  Canvas canvas(to);
  for (const BillShare& bill : menu.Records<BillShare>()) {
    WriteVenue(canvas, bill.ktvname);
    canvas.WriteCentred(kMiddle, kPlace.top + 56, std::string("挥霍￥") + bill.money, {.size = 36});
    DrawQrBox(to, shareCode,
              {.place = {kPlace.left + 306, kPlace.top + 296, 120, 120}, .corners = QrCorners::kSquare});
  }
  return 1;
}

void Show(WindowRecord& menu, Hotspot* button, int32_t code) {
  if (!button || button->dwID != kPicture) ShowFramed(menu, button, code);
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  if (command == kClose) ClosePopUp(menu);
  return 1;
}

// Whoever closes it may be about to open something else. The reminder of the time comes by itself, and what
// follows waits until that is read.
void GoOn(const std::function<void()>& then) {
  constexpr int kAgainMs = 500;
  if (then && ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_AWOKE)
    return RunAfter(kAgainMs, std::bind_front(GoOn, then));
  if (gpCurTopMenu || gnIsLockScreen) return;
  if (then) then();
  ShowTimeIsUpAgain();  // the payment had come over it
}

void Destroy(WindowRecord&) {
  shareCode = {};
  CallOnMessageThread(std::bind_front(GoOn, std::exchange(afterwards, {})));
}

}  // namespace

void TopMenuBillShareCreate(WindowRecord& menu) {
  gnBillShareType = kNothingPaid;
  SetUpPopUp(
      menu,
      {.place = kPlace, .backdrop = Backdrop::kVeil, .staysAgainst = AtAnyStage<kOtherPage | kAttractScreen>},
      {.Destroy = Destroy, .Initialize = Initialize, .HandleLBtnUp = RunCommand, .Draw = Draw, .Show = Show});
}

void OpenBillShare(std::string_view money, std::function<void()> then) {
  gszBillShareMoney = money;
  OpenTopMenu(kBillShareMenu, {.beforeCreate = [&](WindowRecord&) { afterwards = std::move(then); }});
}

}  // namespace ktv
