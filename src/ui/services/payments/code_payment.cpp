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

void CodePayment::Show(PaySteps steps, Payments earlier) {
  steps_ = std::move(steps);
  earlier_ = std::move(earlier);
  stage_ = Stage::kOpen;
  isShown_ = true;
  isNeedless_ = false;
  hasAsked_ = bool(order_);
  GoOn();
}

// Nobody is asked for money while the same may be paid already.
void CodePayment::GoOn() {
  isHeldUp_ = false;
  while (isShown_ && !earlier_.empty()) {
    const auto earlier = earlier_.front();
    earlier_.erase(earlier_.begin());
    if (earlier->HoldsUp(shared_from_this())) return;
  }
  earlier_.clear();
  if (!order_ || steps_.periodMs > 0 || asksAgain_) Ask();
}

// Until it is booked, cancelled, or known to be open all the same; and not for long when its server is
// silent, whose late answer is taken all the same.
bool CodePayment::HoldsUp(const std::shared_ptr<CodePayment>& next) {
  if (stage_ == Stage::kOpen) Cancel();
  if (stage_ != Stage::kCancelling && stage_ != Stage::kUnbooked) return false;
  next->isHeldUp_ = true;
  if (const auto gone = std::exchange(next_, next)) gone->GoOn();  // its window has
  if (stage_ == Stage::kUnbooked)
    BookUnlessRefunded();
  else
    all_.around_.after(kPayPatienceMs, [self = shared_from_this(), next] {
      if (self->next_ == next) self->LetNextGoOn();
    });
  return true;
}

void CodePayment::LetNextGoOn() {
  if (stage_ == Stage::kUnbooked) return;  // it is booked first, whatever else is answered meanwhile
  if (const auto next = std::exchange(next_, nullptr)) next->GoOn();
}

void CodePayment::Check() {
  owesRedraw_ = true;
  Ask();
}

void CodePayment::Ask() {
  const PaySteps::Question& question = order_ && !isTakenUp_ ? steps_.query : steps_.order;
  if (!isPending() || !question) return;
  // The answer that is on its way may be older than the reason to ask.
  asksAgain_ = isAsking_ || isHeldUp_;
  if (isHeldUp_ || std::exchange(isAsking_, true)) return;
  ++timer_;
  isTakenUp_ = false;
  all_.around_.ask([question, held = order_] { return AskWithPicture(question, held); },
                   [self = shared_from_this()](const OrderNews& news) { self->TakeAnswer(news); });
}

void CodePayment::AskAfter(int milliseconds) {
  all_.around_.after(milliseconds, [self = shared_from_this(), timer = ++timer_] {
    if (timer == self->timer_ && self->stage_ == Stage::kOpen) self->Ask();
  });
}

void CodePayment::AskNext(OrderState last) {
  if (std::exchange(asksAgain_, false)) return Ask();
  if (stage_ != Stage::kOpen) return;
  const int periodMs =
      steps_.periodMs == 0 && last == OrderState::kUnknown ? steps_.kPeriodMs : steps_.periodMs;
  if (order_ && periodMs == 0) return;
  if (order_) return AskAfter(isShown_ ? periodMs : kUnseenPeriodMs);
  if (steps_.retryMs > 0) AskAfter(last == OrderState::kRefused ? steps_.periodMs : steps_.retryMs);
}

void CodePayment::TakeAnswer(const OrderNews& news) {
  isAsking_ = false;
  const bool tellsOfAnother = isNeedless_ && steps_.periodMs == 0;  // which was paid for the same goods
  if (news.state == OrderState::kPaid && news.order && !tellsOfAnother) return Book(news.order);
  if (news.state == OrderState::kOpen && news.order) TakeOpenOrder(news.order);
  if (news.state == OrderState::kCancelled && stage_ == Stage::kOpen && !isShown_) stage_ = Stage::kDropped;
  if (news.state != OrderState::kUnknown) {
    const std::string problem = news.state == OrderState::kRefused ? news.text : "";
    owesRedraw_ |= std::exchange(problem_, problem) != problem;
  }
  owesRedraw_ |= !std::exchange(hasAsked_, true);
  AskNext(news.state);
  if (isShown_ && std::exchange(owesRedraw_, false) && steps_.changed) std::function(steps_.changed)();
  if (!isAsking_ && stage_ != Stage::kCancelling) LetNextGoOn();
}

void CodePayment::TakeOpenOrder(const CodeOrder& order) {
  const bool isAnother = order.id != order_.id;
  if (isAnother && (!isShown_ || stage_ != Stage::kOpen)) {
    // Nobody has seen its code, so nobody pays it; and it has taken the place of the one that was held.
    if (stage_ == Stage::kOpen) stage_ = Stage::kDropped;
    if (steps_.cancel)
      all_.around_.ask([cancel = steps_.cancel, order] { return cancel(order); }, [](auto) {});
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
  all_.around_.ask([cancel = steps_.cancel, held = order_] { return cancel(held); },
                   [self = shared_from_this()](const OrderNews& news) { self->TakeCancelAnswer(news); });
}

void CodePayment::TakeCancelAnswer(const OrderNews& news) {
  if (news.state == OrderState::kPaid) return Book(order_);
  if (stage_ != Stage::kCancelling) return;
  const bool isVoid = news.state == OrderState::kCancelled, staysOpen = news.state == OrderState::kOpen;
  stage_ = isVoid || partyHasGone_ ? Stage::kDropped : Stage::kOpen;
  if (partyHasGone_ && !isVoid && !staysOpen) all_.around_.tell(LateEnd::kNotCancelled, othersAreThere_);
  if (news.state == OrderState::kRefused) steps_.goods.clear();
  EndCancel(staysOpen ? OrderNews{OrderState::kCancelled} : news);
  Ask();
  if (!isAsking_) LetNextGoOn();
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
  if (stage_ == Stage::kUnbooked) return Settle();
  Leave();
  Cancel();
  if (stage_ == Stage::kOpen) stage_ = Stage::kDropped;  // it can't be cancelled
}

// ---- Booking

// Of one that has left the panel, and of one whose money may have been given back, the server is asked there
// and then. A needless one has nothing to book.
bool CodePayment::IsPaid() {
  const bool isUnbooked = stage_ == Stage::kUnbooked;
  if ((!isPending() && !isUnbooked) || isShown_ || isNeedless_ || partyHasGone_ || !order_) return false;
  if (!steps_.cancel) return isUnbooked;
  const OrderState state = all_.around_.askNow(std::bind(steps_.cancel, order_)).state;
  if (state == OrderState::kCancelled && stage_ != Stage::kCancelling) stage_ = Stage::kDropped;
  return state == OrderState::kPaid || (isUnbooked && state != OrderState::kCancelled);
}

// For a worker. Only its server's word says that the money of a paid order was given back.
std::function<bool()> CodePayment::RefundQuestion() const {
  return [askNow = all_.around_.askNow, cancel = steps_.cancel, order = order_] {
    return cancel && askNow(std::bind(cancel, order)).state == OrderState::kCancelled;
  };
}

void CodePayment::BookUnlessRefunded() {
  all_.around_.ask(
      [isRefunded = RefundQuestion()] {
        return OrderNews{isRefunded() ? OrderState::kCancelled : OrderState::kPaid};
      },
      [self = shared_from_this()](const OrderNews& news) {
        const bool isUnbooked = self->stage_ == Stage::kUnbooked;
        if (isUnbooked && news.state != OrderState::kCancelled) return void(self->BookNow());
        if (isUnbooked) self->stage_ = Stage::kDropped;
        self->LetNextGoOn();
      });
}

void CodePayment::Book(const CodeOrder& order) {
  if (stage_ == Stage::kUnbooked || stage_ == Stage::kSettled) return;
  order_ = order;
  partyHasGone_ ? Settle() : void(BookNow());
}

bool CodePayment::BookNow() {
  const auto self = shared_from_this();  // booking closes the window that holds it
  const bool isAgain = stage_ == Stage::kUnbooked;
  stage_ = Stage::kSettled;
  if (isNeedless_) {
    all_.around_.tell(LateEnd::kNotBooked, false);
    LetNextGoOn();
    return true;
  }
  // Another code of the sale asks for too much now: its window is this one's.
  const bool isShown = all_.Shows(steps_.sale);
  isShown_ = false;
  const auto next = std::exchange(next_, nullptr);
  const bool isOwed = !isAgain || !steps_.isOwed || steps_.isOwed();
  const bool isBooked = steps_.book(order_, isShown, isOwed);
  if (!isBooked && isOwed) {
    stage_ = Stage::kUnbooked;
    all_.PutLast(*this);
  }
  if (next) {
    if (isBooked || isOwed) next->Leave();
    next->GoOn();
  }
  all_.FollowPaid(*this);
  return isBooked;
}

// The lock picture may be on its way: who tells comes after it.
void CodePayment::Settle() {
  const bool mayBeRefunded = std::exchange(stage_, Stage::kSettled) == Stage::kUnbooked;
  all_.around_.ask(
      [settle = steps_.settle, order = order_, isRefunded = mayBeRefunded ? RefundQuestion() : nullptr] {
        if (isRefunded && isRefunded()) return OrderNews{OrderState::kCancelled};
        return OrderNews{settle && settle(order) ? OrderState::kPaid : OrderState::kUnknown};
      },
      [self = shared_from_this()](const OrderNews& news) {
        if (news.state == OrderState::kCancelled) return;
        const bool isSettled = news.state == OrderState::kPaid;
        self->all_.around_.tell(isSettled ? LateEnd::kSettled : LateEnd::kNotBooked, self->othersAreThere_);
      });
}

// It may be paid already, or still be when no server answers.
void CodePayment::BecomeNeedless() {
  if (isShown_ || partyHasGone_) return;
  isNeedless_ = true;
  steps_.goods.clear();
  stage_ == Stage::kUnbooked ? BookUnlessRefunded() : Cancel();
}

bool CodePayment::TakeNotice(std::string_view number) {
  if (!isPending() || !order_) return false;
  const std::string_view own = OrderNumberIn(order_.number);
  const bool isUnnamed = own.empty() || number.empty();
  const bool isMeant = isUnnamed ? isShown_ : own == number;
  const bool knowsGoods = steps_.query && steps_.periodMs == 0;
  const bool asks = steps_.query && (isUnnamed || steps_.periodMs > 0);
  if (asks && (isShown_ || isUnnamed || isMeant)) Ask();
  if (!asks && isMeant) Book(order_);
  if (!asks && !isMeant && knowsGoods && isShown_) CancelIfBought();
  // Who has to ask whether he is meant leaves the notice to the other boxes too; also where these may show a
  // code for the same goods.
  return isMeant && !(asks && isUnnamed) && !knowsGoods;
}

// By the other order of a notice, at another box. If it was this one, it can't be cancelled, and its own
// notice is on its way.
void CodePayment::CancelIfBought() {
  all_.around_.ask(
      [query = steps_.query, cancel = steps_.cancel, order = order_] {
        const bool isBought = cancel && query(order).state == OrderState::kPaid;
        return isBought ? cancel(order) : OrderNews{OrderState::kOpen};
      },
      [self = shared_from_this()](const OrderNews& news) {
        if (self->stage_ != Stage::kOpen || news.state != OrderState::kCancelled) return;
        self->stage_ = Stage::kDropped;
        self->EndCancel(news);
      });
}

// ---- All of them

std::shared_ptr<CodePayment> CodePayments::Start(PaySteps steps, CodeOrder placed) {
  using Stage = CodePayment::Stage;
  // One whose answers are still on their way is held by them.
  std::erase_if(payments_, [](const auto& payment) {
    return payment.use_count() == 1 && payment->stage_ != Stage::kUnbooked &&
           (!payment->isPending() || payment->partyHasGone_);
  });
  CodePayment::Payments earlier;
  std::ranges::copy_if(payments_, std::back_inserter(earlier), [&](const auto& payment) {
    return payment->steps_.sale == steps.sale && !payment->isShown_ && !payment->partyHasGone_;
  });
  const auto same = std::ranges::find_if(earlier, [&](const auto& payment) {
    if (payment->stage_ != Stage::kOpen) return false;
    return placed ? payment->order_.id == placed.id
                  : !steps.goods.empty() && payment->steps_.goods == steps.goods;
  });
  const bool isUnpaid =
      std::ranges::none_of(earlier, [](const auto& payment) { return payment->stage_ == Stage::kUnbooked; });
  std::shared_ptr<CodePayment> payment;
  if (isUnpaid && same != earlier.end()) {
    payment = *same;
    earlier.erase(same);
    payment->isTakenUp_ = !placed;
  } else {
    payment = payments_.emplace_back(std::make_shared<CodePayment>(*this, steps.sale));
  }
  if (placed) payment->order_ = std::move(placed);
  payment->Show(std::move(steps), std::move(earlier));
  return payment;
}

bool CodePayments::TakeNotice(std::string_view number) {
  bool isMeant = false;
  for (const auto& payment : std::vector(payments_)) isMeant |= payment->TakeNotice(number);
  return isMeant;
}

std::optional<bool> CodePayments::BookAgain(Sale sale) {
  std::optional<bool> areBooked;
  for (const auto& payment : std::vector(payments_)) {
    if (payment->steps_.sale != sale || !payment->IsPaid()) continue;
    const bool isBooked = payment->BookNow();
    if (!isBooked && payment->stage_ != CodePayment::Stage::kUnbooked) continue;  // nothing of it is owed
    areBooked = isBooked;
    if (!isBooked) break;  // a server that was silent is asked for nothing else now
  }
  return areBooked;
}

void CodePayments::CancelSale(Sale sale) {
  for (const auto& payment : std::vector(payments_)) {
    if (payment->steps_.sale == sale) payment->BecomeNeedless();
  }
}

bool CodePayments::Shows(Sale sale) const {
  return std::ranges::any_of(
      payments_, [=](const auto& payment) { return payment->isShown_ && payment->steps_.sale == sale; });
}

// The others are tried first the next time.
void CodePayments::PutLast(const CodePayment& refused) {
  std::ranges::stable_partition(payments_, [&](const auto& payment) { return payment.get() != &refused; });
}

// Nobody is to pay for the same again. Two codes for drinks that are paid all the same are two orders.
void CodePayments::FollowPaid(const CodePayment& paid) {
  const bool isDone = paid.stage_ == CodePayment::Stage::kSettled && paid.steps_.sale.IsPaidOnce();
  for (const auto& payment : std::vector(payments_)) {
    if (payment.get() == &paid || payment->steps_.sale != paid.steps_.sale || payment->isShown_) continue;
    isDone ? payment->BecomeNeedless() : payment->Cancel();
  }
}

void CodePayments::PartyComes() {
  for (const auto& payment : payments_) payment->othersAreThere_ |= payment->partyHasGone_;
}

void CodePayments::PartyGoes() {
  // Those who go now were the next party for whoever has gone before. A closing that is told twice is none.
  if (!std::ranges::all_of(payments_, [](const auto& payment) { return payment->partyHasGone_; }))
    PartyComes();
  for (const auto& payment : std::vector(payments_)) payment->PartyGoes();
}

}  // namespace ktv
