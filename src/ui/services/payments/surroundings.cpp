// The box around its payments: workers for their questions, and messages that reach the guest.

#include <atomic>
#include <chrono>
#include <future>

#include "device/box.h"
#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "gfx3d/display.h"
#include "ktv/room/room_state.h"
#include "osd/caption.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/payments/payments.h"
#include "ui/services/payments/pop_ups.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/small_window.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int kAgainMs = 500;

// The message thread drops what comes while an error picture is up, so `step` is offered until it has run.
void HandOver(Worker& self, std::function<void()> step) {
  const auto hasRun = std::make_shared<std::atomic<bool>>(false);
  do {
    if (gbKTVError != 0) continue;
    CallOnMessageThread([hasRun, step] {
      if (!hasRun->exchange(true)) step();
    });
  } while (self.Wait(kAgainMs) && !*hasRun);
}

void AskOnWorker(std::function<OrderNews()> question, std::function<void(OrderNews)> then) {
  const auto ask = [=](Worker& self) { HandOver(self, std::bind(then, question())); };
  if (!StartJob("pay question", ask)) CallOnMessageThread(std::bind(then, OrderNews{}));
}

// On a worker too: a server that is silent here is still asked to book.
OrderNews AskNow(std::function<OrderNews()> question) {
  constexpr std::chrono::milliseconds kPatience(kPayPatienceMs);
  const auto answer = std::make_shared<std::promise<OrderNews>>();
  std::future<OrderNews> news = answer->get_future();
  StartJob("pay question", [=](Worker&) { answer->set_value(question()); });
  return news.wait_for(kPatience) == std::future_status::ready ? news.get() : OrderNews{};
}

unsigned parties = 0;

void TellLateEnd(LateEnd end, bool othersAreThere) {
  const char* text = end == LateEnd::kSettled     ? "支付已成功!"
                     : end == LateEnd::kNotBooked ? kPaidButNotBooked
                                                  : "取消订单失败，如已付款请联系前台!";
  if (othersAreThere) return DebugLog("ui/payments", __LINE__, "of those before: %s", text);
  TellAboutPayment(text, end == LateEnd::kSettled ? kSuccess : kFailure);
}

// Again and again, since the lock pictures take turns.
void WriteOnLockPicture(const std::string& text, int milliseconds, unsigned party = parties) {
  constexpr KRRect kBand = {0, 310, kPanelWidth, 410};
  if (!gnIsLockScreen || gpCurTopMenu || milliseconds <= 0 || party != parties) return;
  ClearArea(ghDC, kBand, 0xFF000000);
  Canvas(ghDC).WriteCentred(kPanelWidth / 2, kBand.top + 35, text, {.size = 30});
  RunAfter(kAgainMs, [=] { WriteOnLockPicture(text, milliseconds - kAgainMs, party); });
}

bool Shows(const WindowRecord* box, std::string_view text) {
  return ModuleOf(box) == kMessageBoxPopUp && text.starts_with(box->czNavigation);
}

}  // namespace

void RunAfter(int milliseconds, std::function<void()> then) {
  StartJob("pay timer", [=](Worker& self) {
    if (self.Wait(milliseconds)) HandOver(self, then);
  });
}

CodePayments& Payments() {
  // Never destroyed: its pictures would outlive the screens.
  static auto* payments = new CodePayments({AskOnWorker, AskNow, RunAfter, TellLateEnd});
  return *payments;
}

void ForgetPayments() {
  ++parties;
  Payments().PartyGoes();
  gnBillShareType = kNothingPaid;
  ForgetPayment();
}

void ForgetPaymentMessages() {
  ++parties;
  Payments().PartyComes();
  Payments().CancelSale(Sale::kRoom);  // the room is open, whoever has opened it
  ClearCaptionsForThoseGone();
}

std::string PaidInVain(std::string_view text, std::string_view reason) {
  constexpr size_t kLongestLine = 46;  // of a message box, in bytes
  std::string told(text);
  while (!reason.empty()) {
    const std::string_view line = gbk::Cut(reason, kLongestLine);
    told.append("\t").append(line);
    reason.remove_prefix(line.size());
  }
  return told;
}

void TellAboutPayment(std::string_view text, int kind) {
  constexpr int kCaptionTimes = 3, kOnLockPictureMs = 60000;
  const std::string kept(text);
  if (gnIsLockScreen) {
    const std::string line = kept.substr(0, gbk::Find(kept, '\t'));
    DebugLog("ui/payments", __LINE__, "%s", line.c_str());
    WriteOnLockPicture(line, kOnLockPictureMs);
    SetOsdShowWord(line.c_str(), kCaptionForThoseGone, kCaptionTimes, 0);
    return;
  }
  SwitchVideo();  // it has its minute before the idle video
  KRSecondaryMessageBox(text, kind);
  for (const WindowRecord* box : {gpCurTopMenu, gpCurSecondaryTopMenu}) {
    if (!Shows(box, text)) continue;
    if (OpenFrame* frame = box->pFrame.get()) {
      frame->look.staysAgainst = AtAnyStage<kOtherPage>;
      frame->since = MonotonicMs();  // it may have shown another text
    }
    return;
  }
  RunAfter(kAgainMs, [kept, kind, party = parties] {
    if (party == parties) TellAboutPayment(kept, kind);
  });
}

}  // namespace ktv
