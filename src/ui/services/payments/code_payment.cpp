#include "ui/services/payments/code_payment.h"

#include <algorithm>
#include <cctype>
#include <utility>

namespace ktv {

namespace {

constexpr int kUnseenPeriodMs = 15000;  // between queries when the window has gone

// On a worker. The news always name their order, and bring its picture, which is fetched once.
OrderNews AskWithPicture(const PaySteps::Question& question, const CodeOrder& held) {
  OrderNews news = question(held);
  CodeOrder& order = news.order;
  if (!order) order = held;
  if (order.id == held.id) {
    if (order.number.empty()) order.number = held.number;
    if (order.address.empty()) order.address = held.address;
    if (order.address == held.address && !order.code.isKnown) order.code = held.code;
  }
  if (news.state == OrderState::kOpen && !order.code.picture && !order.address.empty())
    order.code = QrCode::FromAddress(order.address);
  return news;
}

}  // namespace

std::string_view OrderNumberIn(std::string_view text) {
  return {text.begin(), std::ranges::find_if_not(text, [](unsigned char c) { return isalnum(c); })};
}

// ---- Ordering and polling

void CodePayment::Show(PaySteps steps) {
  steps_ = std::move(steps);
  stage_ = Stage::kOpen;
  isShown_ = true;
  isTriedAgain_ = false;
  hasAsked_ = bool(order_);
  Ask();
}

void CodePayment::Check() {
  owesRedraw_ = true;
  Ask();
}

void CodePayment::Ask() {
  const PaySteps::Question& question = order_ && !isTakenUp_ ? steps_.query : steps_.order;
  if (!isPending() || !question) return;
  // The answer that is on its way may be older than the reason to ask.
  asksAgain_ = isAsking_;
  if (std::exchange(isAsking_, true)) return;
  ++timer_;
  isTakenUp_ = false;
  around_.ask([question, held = order_] { return AskWithPicture(question, held); },
              [self = shared_from_this()](const OrderNews& news) { self->TakeAnswer(news); });
}

void CodePayment::AskAfter(int milliseconds) {
  around_.after(milliseconds, [self = shared_from_this(), timer = ++timer_] {
    if (timer == self->timer_ && self->stage_ == Stage::kOpen) self->Ask();
  });
}

void CodePayment::AskNext(OrderState last) {
  if (std::exchange(asksAgain_, false)) return Ask();
  if (stage_ != Stage::kOpen) return;
  if (order_) return AskAfter(isShown_ ? steps_.periodMs : kUnseenPeriodMs);
  if (steps_.retryMs > 0) AskAfter(last == OrderState::kRefused ? steps_.periodMs : steps_.retryMs);
}

void CodePayment::TakeAnswer(const OrderNews& news) {
  isAsking_ = false;
  if (news.state == OrderState::kPaid && news.order) return Book(news.order);
  if (news.state == OrderState::kOpen && news.order) TakeOpenOrder(news.order);
  if (news.state == OrderState::kCancelled && stage_ == Stage::kOpen && !isShown_) stage_ = Stage::kDropped;
  if (news.state != OrderState::kUnknown) {
    const std::string problem = news.state == OrderState::kRefused ? news.text : "";
    owesRedraw_ |= std::exchange(problem_, problem) != problem;
  }
  owesRedraw_ |= !std::exchange(hasAsked_, true);
  AskNext(news.state);
  if (isShown_ && std::exchange(owesRedraw_, false) && steps_.changed) std::function(steps_.changed)();
}

void CodePayment::TakeOpenOrder(const CodeOrder& order) {
  const bool isAnother = order.id != order_.id;
  if (isAnother && (!isShown_ || stage_ != Stage::kOpen)) {
    // Nobody has seen its code, so nobody pays it; and it has taken the place of the one that was held.
    if (stage_ == Stage::kOpen) stage_ = Stage::kDropped;
    if (steps_.cancel) around_.ask([cancel = steps_.cancel, order] { return cancel(order); }, [](auto) {});
    return;
  }
  owesRedraw_ |= isAnother || order.code.picture != order_.code.picture;
  order_ = order;
}

// ---- Cancelling

void CodePayment::Cancel() {
  if (stage_ != Stage::kOpen) return;
  if (!order_) stage_ = Stage::kDropped;
  if (!order_ || !steps_.cancel) return EndCancel({OrderState::kCancelled});
  stage_ = Stage::kCancelling;
  around_.ask([cancel = steps_.cancel, held = order_] { return cancel(held); },
              [self = shared_from_this()](const OrderNews& news) { self->TakeCancelAnswer(news); });
}

void CodePayment::TakeCancelAnswer(const OrderNews& news) {
  if (news.state == OrderState::kPaid) return Book(order_);
  if (stage_ != Stage::kCancelling) return;
  const bool isVoid = news.state == OrderState::kCancelled;
  stage_ = isVoid || partyHasGone_ ? Stage::kDropped : Stage::kOpen;
  if (partyHasGone_ && !isVoid) around_.tell(LateEnd::kNotCancelled, othersAreThere_);
  if (news.state == OrderState::kRefused) steps_.goods.clear();
  EndCancel(news);
  Ask();
}

void CodePayment::EndCancel(const OrderNews& news) {
  if (std::exchange(isShown_, false) && steps_.cancelEnded) std::function(steps_.cancelEnded)(news);
}

void CodePayment::Leave() {
  isShown_ = false;
  if (stage_ == Stage::kOpen && !order_) stage_ = Stage::kDropped;
}

void CodePayment::PartyGoes() {
  if (std::exchange(partyHasGone_, true)) return;
  Leave();
  Cancel();
  if (stage_ == Stage::kOpen) stage_ = Stage::kDropped;  // it can't be cancelled
}

// ---- Booking

void CodePayment::Book(const CodeOrder& order) {
  if (stage_ == Stage::kUnbooked || stage_ == Stage::kSettled) return;
  const auto self = shared_from_this();  // booking closes the window that holds it
  order_ = order;
  stage_ = Stage::kSettled;
  const bool wasShown = std::exchange(isShown_, false);
  if (partyHasGone_) return Settle();
  if (!steps_.book(order_, wasShown) && !steps_.goods.empty()) stage_ = Stage::kUnbooked;
}

// Once: what fails now is the front desk's, and holds up no other order. A start with the same goods still
// takes it up.
bool CodePayment::BookAgain() {
  isTriedAgain_ = true;
  stage_ = Stage::kSettled;
  const bool isBooked = steps_.book(order_, false);
  if (!isBooked && !steps_.goods.empty()) stage_ = Stage::kUnbooked;
  return isBooked;
}

void CodePayment::Settle() {
  const bool isSettled = steps_.settle && steps_.settle(order_);
  around_.tell(isSettled ? LateEnd::kSettled : LateEnd::kNotBooked, othersAreThere_);
}

bool CodePayment::TakeNotice(std::string_view number) {
  if (!isPending() || !order_) return false;
  const std::string_view own = OrderNumberIn(order_.number);
  const bool isUnnamed = own.empty() || number.empty();
  const bool isMeant = isUnnamed ? isShown_ : own == number;
  if (steps_.query && (isShown_ || isUnnamed || isMeant)) Ask();
  if (!steps_.query && isMeant) Book(order_);
  // One without a number has asked whether it was paid; the notice may name an order of another box.
  const bool mayNameAnother = steps_.query && own.empty() && !number.empty();
  return isMeant && !mayNameAnother;
}

// ---- All of them

std::shared_ptr<CodePayment> CodePayments::Start(PaySteps steps, CodeOrder placed) {
  using Stage = CodePayment::Stage;
  // One whose answers are still on their way is held by them.
  std::erase_if(payments_, [](const auto& payment) {
    return payment.use_count() == 1 && payment->stage_ != Stage::kUnbooked &&
           (!payment->isPending() || payment->partyHasGone_);
  });
  const auto earlier = std::ranges::find_if(payments_, [&](const auto& payment) {
    const bool waits = payment->stage_ == Stage::kOpen || payment->stage_ == Stage::kUnbooked;
    return waits && !payment->isShown_ && !steps.goods.empty() && payment->steps_.goods == steps.goods;
  });
  const bool isNew = placed || earlier == payments_.end();
  const auto payment = isNew ? payments_.emplace_back(std::make_shared<CodePayment>(around_)) : *earlier;
  if (placed) payment->order_ = std::move(placed);
  payment->isTakenUp_ = !isNew;
  payment->Show(std::move(steps));
  return payment;
}

bool CodePayments::TakeNotice(std::string_view number) {
  bool isMeant = false;
  for (const auto& payment : std::vector(payments_)) isMeant |= payment->TakeNotice(number);
  return isMeant;
}

std::optional<bool> CodePayments::BookAgain(VenueSale sale) {
  std::optional<bool> areBooked;
  for (const auto& payment : std::vector(payments_)) {
    const bool waits = payment->stage_ == CodePayment::Stage::kUnbooked && !payment->isTriedAgain_;
    if (payment->steps_.sale != sale || !waits) continue;
    areBooked = payment->BookAgain();
    // A server that was silent is asked for nothing else now. The others keep their try.
    if (!*areBooked) break;
  }
  return areBooked;
}

void CodePayments::CancelSale(VenueSale sale) {
  for (const auto& payment : std::vector(payments_)) {
    // One that is settled may be what has ordered it.
    if (payment->steps_.sale != sale || payment->isShown_ || payment->stage_ == CodePayment::Stage::kSettled)
      continue;
    if (payment->isTriedAgain_ && payment->stage_ == CodePayment::Stage::kUnbooked) {
      payment->stage_ = CodePayment::Stage::kSettled;  // he has been sent to the front desk
      continue;
    }
    // It may be paid already, or still be when no server answers. What it is for has been ordered.
    payment->steps_.goods.clear();
    payment->steps_.book = [tell = around_.tell](const CodeOrder&, bool) {
      tell(LateEnd::kNotBooked, false);
      return false;
    };
    payment->stage_ == CodePayment::Stage::kUnbooked ? void(payment->BookAgain()) : payment->Cancel();
  }
}

void CodePayments::PartyComes() {
  for (const auto& payment : payments_) payment->othersAreThere_ |= payment->partyHasGone_;
}

void CodePayments::PartyGoes() {
  // Those who go now were the next party for whoever has gone before. A closing that is told twice is none.
  if (!std::ranges::all_of(payments_, [](const auto& payment) { return payment->partyHasGone_; }))
    PartyComes();
  for (const auto& payment : payments_) payment->PartyGoes();
  std::erase_if(payments_,
                [](const auto& payment) { return payment->stage_ == CodePayment::Stage::kUnbooked; });
}

}  // namespace ktv
