// The sum of a cart and WeChat's code for it, where guests serve themselves; it warns before it closes.

#include <utility>

#include "device/command_line.h"
#include "ui/services/payments/payments.h"
#include "ui/services/payments/pop_ups.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "ui/window/small_window.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr KRRect kPlace = {320, 43, 984, 607};
constexpr int kMiddle = kPlace.left + 332, kTop = kPlace.top;
constexpr uint32_t kBlack = 0xFF000000, kWarningColour = 0xFC5946;
constexpr int kCountdownSeconds = 10;

enum Screen : uint32_t { kBusy, kCode, kWarning, kFailed };  // dwTopID
enum Command : uint32_t {
  kClose = 0x11303000,
  kCodePicture = 0x11303001,
  kCheck = 0x11303002,
  kCancel = 0x11303003,
  kFailurePicture = 0x11303005,
  kHeadPicture = 0x11303006,
};

// A payment is started only with a bill, so where payment is set, bill may be read. The reverse
// does not hold: a sum of zero leaves a bill without a payment.
std::optional<Purchase> bill;  // with something to pay
std::shared_ptr<CodePayment> payment;
unsigned countdown = 0;  // only the last one runs; its seconds are lCurData

WindowRecord& Menu() { return gTopMenu[kDrinkQrPayMenu]; }

// The screen and its module id are set together before they are published and drawn. The failure
// has an id of its own, on which staysAgainst depends.
void TurnTo(Screen screen) {
  Menu().dwTopID = screen;
  Menu().dwModuleID = screen == kFailed ? kDrinkQrPayFailedPopUp : kDrinkQrPayPopUp;
  PublishOpenWindows();
  RefreshPopUp(Menu());
}

// ---- Drawing

void SetUpButton(Hotspot& button, const WindowRecord& menu) {
  const uint32_t screen = menu.dwTopID;
  switch (button.dwID) {
    case kClose:
      return SetLive(button);
    case kCodePicture:
      return SetLiveIf(button, screen == kCode && payment && payment->problem().empty(), kDisabled);
    case kCheck:
      return SetLiveIf(button, screen == kWarning);
    case kCancel:
      // While seconds are left the button is disabled; at 0 it becomes live.
      return SetLiveIf(button, screen == kWarning, menu.lCurData > 0 ? kDisabled : kNormal);
    case kFailurePicture:
      return SetLiveIf(button, screen == kFailed, kDisabled);
    default:
      return SetLiveIf(button, button.dwID == kHeadPicture, kDisabled);
  }
}

void WriteLines(Canvas& canvas, int y, int lines, int pitch, std::string_view text, const TextStyle& style) {
  constexpr int kHalfWidth = 230;
  // The box is just as high as its lines, so four lines at a pitch of 24 get 96 pixels and a fifth
  // is left out.
  WriteCentredLines(canvas, {kMiddle - kHalfWidth, kTop + y, kMiddle + kHalfWidth, kTop + y + lines * pitch},
                    pitch, text, style);
}

void DrawCode(HDC to, Canvas& canvas) {
  // The pop-up opens without a payment when no fee came or nothing is to be paid, and then says so
  // here.
  if (!payment) return canvas.WriteCentred(kMiddle, kTop + 270, "获取消费信息失败", {0, 36, kBlack});
  canvas.WriteCentred(kMiddle, kTop + 204, "￥" + bill->Money(), {0, 36, kBlack});
  if (!payment->problem().empty()) return WriteLines(canvas, 265, 4, 24, payment->problem(), {0, 16, kBlack});
  if (!payment->order()) return canvas.WriteCentred(kMiddle, kTop + 480, "Loading...", {0, 20, kBlack});
  DrawQrBox(to, payment->order().code,
            {.place = {kPlace.left + 234, kTop + 265, 197, 197}, .corners = QrCorners::kSquare});
}

void DrawWarning(Canvas& canvas, int seconds) {
  constexpr std::string_view kReason = "否则系统将无法获悉订单信息";
  constexpr TextStyle kStyle = {0, 18, kWarningColour};
  canvas.WriteCentred(kMiddle, kTop + 270, "请确认付款成功，再关闭!", {0, 28, kBlack});
  // Only the reason is centred and the seconds follow its end, so the text does not shift from 10
  // to 9.
  const int end = canvas.Write(kMiddle - canvas.Width(kReason, kStyle) / 2, kTop + 310, kReason, kStyle);
  if (seconds > 0) canvas.Write(end, kTop + 310, CommandText("% d", seconds), kStyle);
}

void DrawFailure(Canvas& canvas, const char* reason) {
  canvas.WriteCentred(kMiddle, kTop + 374, kPaidButNotBooked, {0, 14, kBlack});
  WriteLines(canvas, 404, 3, 22, reason, {0, 14, kWarningColour});
}

int Draw(WindowRecord& menu, int) {
  for (Hotspot& button : menu.Hotspots()) SetUpButton(button, menu);
  const HDC to = BeginPopUp(menu);
  Canvas canvas(to);
  if (menu.dwTopID == kCode) DrawCode(to, canvas);
  if (menu.dwTopID == kWarning) DrawWarning(canvas, menu.lCurData);
  if (menu.dwTopID == kFailed) DrawFailure(canvas, menu.czNavigation);
  return 1;
}

// ---- The payment

bool Book(const Purchase& bought, const CodeOrder& order, bool isShown, bool isOwed) {
  const ActResult booking = BookPurchase(bought, kByWeChat, "0", IdOf(order));
  if (booking.done()) {
    const auto goesOn = TakeBooking(bought, isShown, isOwed);
    // No value means no longer owed and gives false. A value of false is still a booking:
    // TakeBooking has told the guest, who is elsewhere, so his page is left alone.
    if (!goesOn.value_or(false)) return goesOn.has_value();
    SwitchView(CLIENTVIEW_DRINKTYPENEW, {.show = int32_t(SHOWNEXTANDPROCPAGE)});
    OpenBillShare(bought.Money());
    return true;
  }
  if (!isOwed) return false;
  const std::string reason =
      booking.ReasonOr(booking.outcome == ActOutcome::kUnanswered ? "请求服务器失败" : "下单失败");
  if (isShown) {
    CloseSecondaryTopMenu();
    SwitchVideo();  // it has its minute before the idle video
    // The reason is stored first, since TurnTo redraws the pop-up and DrawFailure reads it.
    Menu().SetText("Error:" + reason);
    TurnTo(kFailed);
  } else {
    TellAboutPayment(PaidInVain(kPaidButNotBooked, reason), kFailure);
  }
  return false;
}

void EndCancel(const OrderNews& news) {
  constexpr uint32_t kOpenCart = 0x11304001;
  CloseTopMenu();
  // Back on the drinks page, the cart is opened again as if its button had been tapped.
  if (ModuleOf(gpCurClientView) == kDrinkRecipesExPage) gpCurClientView->HandleLBtnUp(kOpenCart);
  if (news.state == OrderState::kUnknown) TellAboutPayment(kNotCancelled, kFailure);
}

int Initialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  EndOtherPayScreens();
  bill = AskDrinksFee("0");
  // Written this way round, the test also turns away a sum that is not a number.
  if (!bill || !(bill->due > 0)) return 0;
  // Guests serve themselves, so the order goes out under no staff. It must be cleared before the
  // steps and the booking copy the bill.
  bill->staff = {};
  PaySteps steps = StepsOfSelfService(*bill);
  steps.changed = [] { RefreshPopUp(Menu()); };
  steps.cancelEnded = EndCancel;
  steps.book = [bought = *bill](const CodeOrder& order, bool isShown, bool isOwed) {
    return Book(bought, order, isShown, isOwed);
  };
  payment = Payments().Start(std::move(steps));
  return 1;
}

// ---- Commands

void CountDown(unsigned own) {
  RunAfter(1000, [own] {
    // A started timer is not called off. It finds here that a newer countdown, another screen or
    // the closing has made it void.
    if (own != countdown || Menu().dwTopID != kWarning) return;
    // The last tick starts no other but still redraws, which makes the cancel button live.
    if (--Menu().lCurData > 0) CountDown(own);
    RefreshPopUp(Menu());
  });
}

void Warn(WindowRecord& menu) {
  // Without an order nobody can have paid, so cancelling is possible at once. With one, the guest
  // waits ten seconds while Check asks whether he has paid. The seconds are set before TurnTo,
  // which draws them.
  menu.lCurData = payment->order() ? kCountdownSeconds : 0;
  ++countdown;
  TurnTo(kWarning);
  if (!payment->order()) return;
  payment->Check();
  CountDown(countdown);
}

void Cancel() {
  TurnTo(kBusy);
  // The copy keeps the payment alive during the call, as EndCancel may close the pop-up and
  // Destroy then empties the shared pointer.
  std::shared_ptr(payment)->Cancel();
}

void Close(WindowRecord& menu) {
  // From here on a payment exists, which Warn and Cancel rely on.
  if (!payment || menu.dwTopID == kBusy || menu.dwTopID == kFailed) return ClosePopUp(menu);
  if (menu.dwTopID == kCode) return Warn(menu);
  // On the warning, closing cancels the order, but not before the countdown has reached 0.
  if (menu.lCurData == 0) Cancel();
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  if (command == kClose) {
    Close(menu);
  } else if (command == kCancel && menu.dwTopID == kWarning) {
    Cancel();
  } else if (command == kCheck && menu.dwTopID == kWarning) {
    // Leaving the warning also stops its countdown, and the check looks at once for a payment made
    // meanwhile.
    TurnTo(kCode);
    payment->Check();
  }
  return 1;
}

void Destroy(WindowRecord&) {
  ++countdown;
  // The pointer is emptied before Leave runs, so what that sets off finds no payment here.
  if (payment) std::exchange(payment, nullptr)->Leave();
}

}  // namespace

void TopMenuDrinkWeixinPayCreate(WindowRecord& menu) {
  SetUpPopUp(menu,
             {.place = kPlace,
              .backdrop = Backdrop::kPlain,
              .staysAgainst = [](const WindowRecord& window) -> uint8_t {
                return window.dwModuleID == kDrinkQrPayPopUp ? kAnything : kOtherPage;
              }},
             {.Destroy = Destroy, .Initialize = Initialize, .HandleLBtnUp = RunCommand, .Draw = Draw});
}

}  // namespace ktv
