// The steps of a payment by QR code, without windows: order, show, poll, cancel, book.
//
//   payment = Payments().Start({.sale = Sale::kRoom, .order = AskForOrder, .query = AskForState,
//                               .cancel = AskToCancel, .changed = Redraw, .book = Deliver});
//   DrawQrBox(to, payment->order().code, box);  // in Draw
//   payment->Leave();                           // in Destroy
//
// An order that the guest has seen is followed until it is booked, it is cancelled or the party goes, also
// when its window has gone. What is paid for the same sale is booked before there is another code, and the
// older code is cancelled. Everything is called on the message thread; the questions run on workers.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/lists/qr_box.h"

namespace ktv {

struct CodeOrder {
  std::string id = {};       // by which its server knows it; empty: there is no order
  std::string number = {};   // by which the venue's notice names it; may be empty
  std::string address = {};  // of its picture, which is fetched unless `code` has one
  QrCode code = {};

  explicit operator bool() const { return !id.empty(); }
};

enum class OrderState : uint8_t {
  kUnknown,  // no answer, or none that can be used
  kRefused,  // no order was made, or it was not cancelled
  kOpen,
  kPaid,
  kCancelled
};

struct OrderNews {
  OrderState state = OrderState::kUnknown;
  CodeOrder order = {};   // none: the one that was asked about
  std::string text = {};  // the server's, for the guest
};

// What the money is for.
struct Sale {
  enum Kind : uint8_t { kCart, kRoom, kFilm, kFilmPackage, kPartnersBill, kStar } kind;
  int id;  // of the film, the library or the star

  constexpr Sale(Kind kind, int id = 0) : kind(kind), id(id) {}
  bool operator==(const Sale&) const = default;
  bool IsPaidOnce() const { return kind != kCart; }
};

struct PaySteps {
  Sale sale;

  // On a worker: they capture copies, and touch no window.
  using Question = std::function<OrderNews(const CodeOrder& held)>;
  Question order = {};   // while none is held, and for one that is taken up
  Question query = {};   // without it nothing is polled, and the venue's notice is believed
  Question cancel = {};  // kOpen: it can't be cancelled. Without it an order is never cancelled

  static constexpr int kPeriodMs = 3000;
  // Between two queries. 0: the query tells of the goods and not of the order, and only a notice without a
  // number asks.
  int periodMs = kPeriodMs;
  int retryMs = 0;  // after an order that got no answer; 0: only Check() orders again
  // Method, amount and goods. A start with the same text shows a code again that is still open. Empty: never,
  // unless the caller has got the same order again.
  std::string goods = {};

  // While it is shown.
  std::function<void()> changed = {};                      // order() or problem(), and after every Check()
  std::function<void(const OrderNews&)> cancelEnded = {};  // not when the order turned out to be paid

  // Once for a paid order; `isShown` is false when no window of its sale is open. False: it was not booked,
  // and the guest has been told. Then it comes again before more is sold, unless the money was given back.
  // False is also said of goods that he no longer wants.
  std::function<bool(const CodeOrder&, bool isShown, bool isOwed)> book = {};
  // Before it comes again. False: nothing of it is still to be paid. Should it fail again, nobody is told
  // once more, no window changes, and it holds up nothing.
  std::function<bool()> isOwed = {};
  // On a worker, for a party that has gone, where it owes the money, as with a bill. Without it nothing is
  // booked for those.
  std::function<bool(const CodeOrder&)> settle = {};
};

enum class LateEnd : uint8_t { kSettled, kNotBooked, kNotCancelled };  // the last one may be paid or not

constexpr int kPayPatienceMs = 5000;  // of a guest who waits for the server of an older order

// What payments need around them. A test brings its own.
struct PaySurroundings {
  std::function<void(std::function<OrderNews()> question, std::function<void(OrderNews)> then)> ask;
  // From any thread. The guest waits, so after kPayPatienceMs there are no news.
  std::function<OrderNews(std::function<OrderNews()> question)> askNow;
  std::function<void(int milliseconds, std::function<void()> then)> after;
  // The party has gone over an order that is or may be paid. Once others are there, nobody is told.
  std::function<void(LateEnd end, bool othersAreThere)> tell;
};

class CodePayments;

class CodePayment : public std::enable_shared_from_this<CodePayment> {
 public:
  CodePayment(CodePayments& all, Sale sale) : all_(all), steps_{.sale = sale} {}

  void Check();   // asks now; orders when there is no order yet
  void Cancel();  // ends in `cancelEnded` or `book`; at once when there is nothing to cancel
  void Leave();   // its window goes

  const CodeOrder& order() const { return order_; }
  const std::string& problem() const { return problem_; }  // why the server has refused to order
  bool hasAsked() const { return hasAsked_; }              // false while the first answer is awaited
  bool isCancelling() const { return stage_ == Stage::kCancelling; }

 private:
  friend class CodePayments;
  enum class Stage : uint8_t {
    kOpen,
    kCancelling,
    kDropped,   // nothing is owed, as far as anybody knows
    kUnbooked,  // paid; the guest knows that it was not booked
    kSettled
  };
  using Payments = std::vector<std::shared_ptr<CodePayment>>;

  bool isPending() const { return stage_ == Stage::kOpen || stage_ == Stage::kCancelling; }
  void Show(PaySteps steps, Payments earlier);
  void GoOn();
  bool HoldsUp(const std::shared_ptr<CodePayment>& next);
  void LetNextGoOn();
  void Ask();
  void AskAfter(int milliseconds);
  void AskNext(OrderState last);
  void TakeAnswer(const OrderNews& news);
  void TakeOpenOrder(const CodeOrder& order);
  void TakeCancelAnswer(const OrderNews& news);
  void EndCancel(const OrderNews& news);
  bool IsPaid();
  std::function<bool()> RefundQuestion() const;
  void BookUnlessRefunded();
  void Book(const CodeOrder& order);
  bool BookNow();
  void Settle();
  bool TakeNotice(std::string_view number);
  void CancelIfBought();
  void PartyGoes();
  void BecomeNeedless();

  CodePayments& all_;
  PaySteps steps_;
  CodeOrder order_;
  std::string problem_;
  Stage stage_ = Stage::kOpen;
  bool isShown_ = false, hasAsked_ = false;
  bool partyHasGone_ = false, othersAreThere_ = false;
  bool isAsking_ = false, asksAgain_ = false;  // one order or query at a time
  bool owesRedraw_ = false, isTakenUp_ = false;
  bool isNeedless_ = false;  // the same was ordered in another way
  unsigned timer_ = 0;       // only the last one counts

  Payments earlier_;                   // of the same sale, which may be paid
  bool isHeldUp_ = false;              // by one of those
  std::shared_ptr<CodePayment> next_;  // that this one holds up
};

class CodePayments {
 public:
  explicit CodePayments(PaySurroundings around) : around_(std::move(around)) {}

  // `placed`: an order that the caller has made itself. No step runs before this has returned.
  std::shared_ptr<CodePayment> Start(PaySteps steps, CodeOrder placed = {});
  bool TakeNotice(std::string_view number);  // the venue says "paid". False: another box's order may be meant
  // Before something is paid without a code: what is paid is booked first, also by a code that has left the
  // panel just now. False: in vain, and the guest has been told. Nothing: there is none, or none that is
  // owed.
  std::optional<bool> BookAgain(Sale sale);
  // It was ordered in another way: nobody is to pay for it any more, and who has paid is told.
  void CancelSale(Sale sale);
  void PartyGoes();   // cancels what is open, settles or tells what is paid; the next party finds nothing
  void PartyComes();  // and hears of nothing

 private:
  friend class CodePayment;
  bool Shows(Sale sale) const;
  void PutLast(const CodePayment& refused);
  void FollowPaid(const CodePayment& paid);

  PaySurroundings around_;
  std::vector<std::shared_ptr<CodePayment>> payments_;
};

CodePayments& Payments();  // the box's

// What a notice carries of an order's number: letters and digits up to the first other character.
std::string_view OrderNumberIn(std::string_view text);

}  // namespace ktv
