/*
 * Plays payments by code against a simulated server, guest and network, and checks that what was
 * paid is booked once or that the guest hears of it. Evening holds the whole world; requests,
 * answers and timers wait in its queues until a test takes a step, so a test decides their order.
 * The first test tries events in every short order and then at random, and Settle and ChangeHands
 * judge the outcome. The later tests fix single courses, first for goods with a polled order and
 * then for films.
 */
#include "ui/services/payments/code_payment.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <deque>
#include <map>
#include <random>
#include <set>

namespace ktv {
namespace {

using enum OrderState;

// A server, a guest with his phone, and the network between them, moved one event at a time.
struct Evening {
  // The first function runs at the server when the request arrives there, the second at the box
  // when the answer gets back. Between the two other events can happen.
  struct Question {
    std::function<OrderNews()> ask;
    std::function<void(OrderNews)> then;
  };

  std::map<std::string, OrderState> orders;  // the server's
  std::map<std::string, int> owners;         // by party
  std::deque<Question> questions;            // on their way there
  std::deque<std::function<void()>> answers, timers;
  // These are order numbers. Refused means that he was told at the open window, sentToDesk that he
  // was told without one. On the bill are the codes he had seen when he paid in another way.
  std::set<std::string> seen, refused, sentToDesk, refunded, onBill;
  std::map<std::string, int> booked;
  // Counts the late ends that were messages; a payment that was settled silently adds nothing.
  int party = 1, toldLate = 0, cancelsEnded = 0, redraws = 0;
  bool polls = true, refusesBooking = false, refusesCancel = false, isBill = false;
  bool hasGone = false, othersAreThere = false, hasNumbers = true, isOwed = true;
  std::string goods = "tea", neverBooked, story;
  Sale sale = Sale::kCart;

  // Requests go into a queue, but the second function asks the server at once. Timers lose their
  // delay and wait for a test to run them. A late end must say that others are there exactly when
  // a party has come after one has gone.
  CodePayments payments{{[this](auto ask, auto then) {
                           questions.push_back({ask, then});
                         },
                         [](auto ask) { return ask(); }, [this](int, auto then) { timers.push_back(then); },
                         [this](LateEnd end, bool toOthers) {
                           toldLate += end != LateEnd::kSettled;
                           EXPECT_EQ(toOthers, othersAreThere) << story;
                         }}};
  std::shared_ptr<CodePayment> window;

  // As the business server does it: an order that is void is replaced.
  OrderNews Order(const CodeOrder& held, int by) {
    // An order that is held comes back with its present state, even when it is paid, because
    // emplace changes no existing entry. This lets the same function serve as the query. Orders
    // are not erased, so their count plus one is a new number.
    const bool isAlive = held && orders[held.id] != kCancelled;
    const std::string id = isAlive ? held.id : std::to_string(orders.size() + 1);
    owners.emplace(id, by);
    // The number ends in "-a", while a notice says "No1". Comparing the two as whole texts would
    // miss the order.
    return {orders.emplace(id, kOpen).first->second,
            {.id = id, .number = hasNumbers ? "No" + id + "-a" : ""}};
  }
  OrderNews Cancel(const CodeOrder& held) {
    // A paid order can't be cancelled, and the answer says that it is paid. A refused cancel
    // leaves the order open, so it can be paid afterwards.
    if (orders[held.id] == kPaid) return {kPaid};
    return {refusesCancel ? kRefused : orders[held.id] = kCancelled};
  }
  bool Book(const CodeOrder& order, bool isShown, bool isToTell) {
    // Holds for every attempt to book: the order was paid once, it belongs to the party that is
    // there now, and its goods were not paid in another way.
    EXPECT_TRUE(orders[order.id] == kPaid || refunded.contains(order.id)) << story;
    EXPECT_EQ(owners[order.id], party) << "order " << order.id << ": " << story;
    EXPECT_FALSE(onBill.contains(order.id)) << "order " << order.id << ": " << story;
    const bool isRefused = refusesBooking || order.id == neverBooked || refunded.contains(order.id);
    // A refusal that nobody is to be told of leaves no trace, and the window stays open.
    if (isRefused && !isToTell) return false;
    if (isShown) Leave();
    isRefused ? void((isShown ? refused : sentToDesk).insert(order.id)) : void(++booked[order.id]);
    return !isRefused;
  }
  // Settles a debt and not goods for the room, so unlike Book it doesn't ask whose order it is. It
  // may run after the party has gone.
  bool SettleBill(const CodeOrder& order) {
    EXPECT_TRUE(isBill) << story;
    const bool isBooked = !refusesBooking && !refunded.contains(order.id);
    booked[order.id] += isBooked;
    return isBooked;
  }

  void Start() {
    Leave();
    // The party is fixed when the window starts. The request may reach the server after the room
    // has changed hands, and the order must still count as that of whoever started it.
    const PaySteps::Question order = [this, by = party](const CodeOrder& held) { return Order(held, by); };
    window = payments.Start({.sale = sale,
                             .order = order,
                             .query = polls ? order : nullptr,
                             .cancel = [this](const CodeOrder& held) { return Cancel(held); },
                             .retryMs = 1000,
                             .goods = goods,
                             .changed = [this] { Look(), ++redraws; },
                             .cancelEnded = [this](const OrderNews&) { Leave(), ++cancelsEnded; },
                             .book = [this](const CodeOrder& paid, bool isShown,
                                            bool isOwed) { return Book(paid, isShown, isOwed); },
                             .isOwed = [this] { return isOwed; },
                             .settle = isBill ? [this](const CodeOrder& paid) { return SettleBill(paid); }
                                              : std::function<bool(const CodeOrder&)>()});
    Look();
  }
  // Runs at the start and at each change of the window. A code on the screen must belong to the
  // present party, and a code not seen before must not appear while he has paid for something that
  // he knows was not booked.
  void Look() {
    if (!window->order()) return;
    const std::string& id = window->order().id;
    EXPECT_EQ(owners[id], party) << story;
    EXPECT_FALSE(seen.insert(id).second && IsOwedSomething()) << id << ": " << story;
  }
  // He has paid, and knows that it was not booked.
  bool IsOwedSomething() {
    return isOwed && std::ranges::any_of(orders, [this](const auto& order) {
             const std::string& id = order.first;
             return order.second == kPaid && owners[id] == party && !booked[id] && !onBill.contains(id) &&
                    (refused.contains(id) || sentToDesk.contains(id));
           });
  }
  void Leave() {
    // Empties the field before the call, so that a callback that leaves again finds no window. The
    // temporary pointer keeps the window alive until its Leave returns.
    if (window) std::exchange(window, nullptr)->Leave();
  }
  // Whoever does that has no code before him.
  bool PayByCard() {
    if (window) return false;
    // From here on, booking any code that he has seen would charge him twice for the same goods,
    // and Book reports that.
    onBill = seen;
    payments.CancelSale(sale);
    return true;
  }
  // BookAgain gives false when a held payment was refused again, and the goods then don't go on
  // the bill. With nothing to book, or after a booking, it goes on as with a card.
  bool PutOnBill() { return !window && (payments.BookAgain(sale) == false || PayByCard()); }
  // At the desk, to which he has been sent.
  bool Refund() {
    // Gives back one payment at a time, and just one that he has been told of. The order then
    // counts as cancelled, so Settle no longer looks for its booking.
    for (auto& [id, state] : orders) {
      const bool isInVain = refused.contains(id) || sentToDesk.contains(id);
      if (state != kPaid || booked[id] || !isInVain) continue;
      refunded.insert(id);
      state = kCancelled;
      return true;
    }
    return false;
  }
  // The last code that he has seen and that can still be paid.
  bool Pay() {
    const auto open = std::find_if(seen.rbegin(), seen.rend(), [&](auto& id) { return orders[id] == kOpen; });
    if (open != seen.rend()) orders[*open] = kPaid;
    return open != seen.rend();
  }

  // A lost answer and a lost question look the same to the box, but after a lost answer the server
  // has already acted.
  enum Fate { kAnswered, kAnswerLost, kNeverArrives };
  bool Arrive(Fate fate, bool newestFirst = false) {
    if (questions.empty()) return false;
    const Question question = newestFirst ? questions.back() : questions.front();
    newestFirst ? questions.pop_back() : questions.pop_front();
    // The server acts now, while the box hears of it when the queued answer is run. An empty
    // OrderNews stands for silence.
    const OrderNews news = fate == kNeverArrives ? OrderNews{} : question.ask();
    answers.push_back(std::bind(question.then, fate == kAnswered ? news : OrderNews{}));
    return true;
  }
  static bool Next(std::deque<std::function<void()>>& steps, bool newestFirst = false) {
    if (steps.empty()) return false;
    // The step is copied and taken off the queue before it runs, because it may add to the same
    // queue.
    const auto step = newestFirst ? steps.back() : steps.front();
    newestFirst ? steps.pop_back() : steps.pop_front();
    step();
    return true;
  }
  // Goes on until both queues are empty, since an answer can lead to a new question. Timers are
  // left alone, so what happens here needs no poll.
  void Answer(Fate fate = kAnswered) {
    while (Arrive(fate) || Next(answers)) continue;
  }
  void Poll(Fate fate = kAnswered) {
    // The number of timers is taken beforehand. One that sets itself again waits for the next
    // Poll; otherwise the loop might not end.
    for (size_t due = timers.size(); due > 0; --due) Next(timers);
    Answer(fate);
  }

  void PartyGoes() {
    // The window leaves while its own party still counts as present; the payments hear of the
    // change last.
    Leave();
    ++party;
    hasGone = true;
    payments.PartyGoes();
  }
  void PartyComes() {
    // A party that comes without another having gone before is not taken for others.
    othersAreThere = hasGone;
    payments.PartyComes();
  }
  void OthersMoveIn() {
    PartyGoes();
    PartyComes();
  }
};

// False: it can't happen now.
struct Event {
  // The name goes into the story that a failed check prints.
  const char* name;
  bool (*happen)(Evening&);
};
// An event that returns false cuts off every longer order that begins the same way. The numbers of
// the events are their places here, so a new one also changes what each seed of the random part
// plays.
constexpr Event kEvents[] = {
    {"pays", [](Evening& e) { return e.Pay(); }},
    {"timer", [](Evening& e) { return e.Next(e.timers); }},
    {"served", [](Evening& e) { return e.Arrive(e.kAnswered); }},
    {"overtakes", [](Evening& e) { return e.questions.size() > 1 && e.Arrive(e.kAnswered, true); }},
    {"answer-lost", [](Evening& e) { return e.Arrive(e.kAnswerLost); }},
    {"question-lost", [](Evening& e) { return e.Arrive(e.kNeverArrives); }},
    {"answer", [](Evening& e) { return e.Next(e.answers); }},
    {"last-answer", [](Evening& e) { return e.answers.size() > 1 && e.Next(e.answers, true); }},
    {"notice", [](Evening& e) { return e.payments.TakeNotice("No1"); }},
    {"other-notice", [](Evening& e) { return !e.payments.TakeNotice("No99"); }},
    {"cancels", [](Evening& e) { return e.window && (std::shared_ptr(e.window)->Cancel(), true); }},
    {"window-goes", [](Evening& e) { return e.window && (e.Leave(), true); }},
    {"starts", [](Evening& e) { return e.Start(), true; }},
    {"by-card", [](Evening& e) { return e.PayByCard(); }},
    {"on-the-bill", [](Evening& e) { return e.PutOnBill(); }},
    {"refunds", [](Evening& e) { return e.Refund(); }},
    {"party-goes", [](Evening& e) { return !e.hasGone && (e.PartyGoes(), true); }},
    {"refusals", [](Evening& e) { return e.refusesCancel = e.refusesBooking = !e.refusesBooking, true; }},
};

bool Happen(Evening& evening, size_t event) {
  evening.story.append(kEvents[event].name).append(" ");
  return kEvents[event].happen(evening);
}

// How the next party takes the room over. They want the same goods.
struct Change {
  const char* name;
  void (*happen)(Evening&);
};
// They differ in what is still on its way when the next party comes: nothing after "closed", the
// cancels and polls after the late server. In "cleared" a window is even started between two
// departures.
constexpr Change kChanges[] = {
    {"closed", [](Evening& e) { e.PartyGoes(), e.Answer(), e.PartyComes(); }},
    {"told-twice", [](Evening& e) { e.PartyGoes(), e.payments.PartyGoes(), e.Answer(), e.PartyComes(); }},
    {"cleaned-while-the-server-is-late", [](Evening& e) { e.PartyGoes(), e.PartyComes(); }},
    {"cleared", [](Evening& e) { e.PartyGoes(), e.Start(), e.Answer(), e.OthersMoveIn(); }},
    {"changed", [](Evening& e) { e.OthersMoveIn(); }},
};

// The network recovers; then every payment is accounted for.
void Settle(Evening& evening) {
  // A timer or answer of one round can set off the next, so one Poll would not bring everything to
  // rest.
  for (int round = 0; round < 3; ++round) evening.Poll();
  int unaccounted = 0;
  for (const auto& [id, state] : evening.orders) {
    // At most one booking for a paid order, and none for one that is not paid.
    EXPECT_LE(evening.booked[id], state == kPaid) << "order " << id << ": " << evening.story;
    // Who has paid in vain, and for the same in another way, has to hear of it once more.
    const bool isTold =
        evening.sentToDesk.contains(id) || (evening.refused.contains(id) && !evening.onBill.contains(id));
    unaccounted += state == kPaid && !evening.booked[id] && !isTold;
  }
  // Each payment that was neither booked nor told at a window or the desk needs a late message of
  // its own. Such messages are allowed after a party has gone or goods were paid in another way.
  EXPECT_LE(unaccounted, evening.toldLate) << evening.story;
  EXPECT_TRUE(evening.hasGone || !evening.onBill.empty() || evening.toldLate == 0) << evening.story;
}

void ChangeHands(Evening& evening, const Change& change) {
  evening.story.append(change.name).append(" ");
  change.happen(evening);
  const int party = evening.party;
  // From here nothing is refused, so whatever keeps the new party's code from being booked is left
  // over from the old one.
  evening.refusesBooking = evening.refusesCancel = false;
  evening.Start();
  evening.Poll();
  ASSERT_TRUE(evening.window && evening.window->order()) << evening.story;
  const std::string own = evening.window->order().id;
  EXPECT_EQ(evening.owners[own], party) << evening.story;
  // Pays at the server directly, because Pay would choose among all the codes seen, the old
  // party's included.
  evening.orders[own] = kPaid;
  evening.Poll();
  EXPECT_EQ(evening.booked[own], 1) << evening.story;
}

// From a code on the screen. False: these events can't happen in this order.
bool Play(const std::vector<size_t>& events, const Change* change, bool isBill) {
  // Each run starts from nothing and repeats all its events, so no run depends on another and the
  // story alone is enough to repeat it.
  Evening evening;
  evening.sale = isBill ? Sale::kPartnersBill : Sale::kCart;
  evening.isBill = isBill;
  evening.Start();
  evening.Answer();
  for (size_t event : events) {
    if (!Happen(evening, event)) return false;
  }
  if (change && !evening.hasGone) ChangeHands(evening, *change);
  Settle(evening);
  return true;
}

// Every order of `more` events after these.
void TryAllAfter(std::vector<size_t> events, int more) {
  // When these events can't happen in this order, no longer list that begins with them can either,
  // so the whole branch ends here.
  if (!Play(events, nullptr, false)) return;
  for (const Change& change : kChanges) {
    for (bool isBill : {false, true}) {
      // The changes of party are tried after up to three events, for goods and for a bill. Lists
      // of full length run without them, which keeps the number of runs down.
      if (more > 0) Play(events, &change, isBill);
    }
  }
  // The last place serves as the counter of the loop below. The list is passed by value, so the
  // deeper calls don't disturb it. Eighteen events give at most 104,976 lists of four.
  events.push_back(0);
  for (; more > 0 && events.back() < std::size(kEvents) && !testing::Test::HasFailure(); ++events.back())
    TryAllAfter(events, more - 1);
}

TEST(CodePayment, WhatIsPaidIsBookedOnceOrTheGuestIsToldInEveryOrderOfEvents) {
  TryAllAfter({}, 4);
  // Sixty random steps reach depths that the full search can't. An event that is impossible at its
  // turn is passed over, and the seed makes a failed run repeatable.
  for (unsigned seed = 0; seed < 5000 && !HasFailure(); ++seed) {
    std::mt19937 dice(seed);
    Evening evening;
    evening.isBill = dice() % 2;
    evening.sale = dice() % 2 ? Sale::kRoom : Sale::kCart;
    evening.Start();
    for (int step = 0; step < 60; ++step) Happen(evening, dice() % std::size(kEvents));
    if (!evening.hasGone) ChangeHands(evening, kChanges[dice() % std::size(kChanges)]);
    Settle(evening);
  }
}

// Each test begins with order "1" open and its code seen by the guest.
struct CodeOnScreen : testing::Test, Evening {
  void SetUp() override {
    Start();
    Answer();
  }
};

TEST_F(CodeOnScreen, StaysWhenPollsGetNoAnswerAndIsRedrawnWhenTheServerReplacesIt) {
  // Silence changes nothing on the screen, so after both polls there is still the one redraw from
  // the beginning. A cancelled order is replaced by "2" at the next poll.
  Poll(kNeverArrives);
  Poll();
  EXPECT_EQ(orders.size(), 1u);
  EXPECT_EQ(redraws, 1);
  orders["1"] = kCancelled;
  Poll();
  EXPECT_EQ(seen, (std::set<std::string>{"1", "2"}));
}

TEST_F(CodeOnScreen, IsTakenUpAfterAnUnansweredCancelForTheSameGoodsAndElseCancelled) {
  window->Cancel();
  // The server never hears of the cancel, so "1" is still open there. Tea takes it up again; beer
  // gets "2", and "1" is cancelled.
  Answer(kNeverArrives);
  EXPECT_EQ(cancelsEnded, 1);
  for (const auto& [wanted, id] : {std::pair("tea", "1"), {"beer", "2"}}) {
    goods = wanted;
    Start();
    Answer();
    EXPECT_EQ(window->order().id, id);
  }
  EXPECT_EQ(orders["1"], kCancelled);
}

TEST_F(CodeOnScreen, IsBookedInPlaceOfAnotherWhenItWasPaidMeanwhile) {
  // He pays after the window has gone. The next start must learn of that before it orders beer, so
  // no second order comes about.
  Leave();
  Pay();
  goods = "beer";
  Start();
  Answer();
  EXPECT_EQ(booked["1"], 1);
  EXPECT_EQ(window, nullptr);
  EXPECT_EQ(orders.size(), 1u);
}

TEST_F(CodeOnScreen, IsBookedByTheNextStartWhenItsBookingFailed) {
  refusesBooking = true;
  Pay();
  Poll();
  refusesBooking = false;
  // A refused booking is not tried again by a timer. The next start does it, with the same order.
  Poll();
  EXPECT_TRUE(booked.empty());
  Start();
  Answer();
  EXPECT_EQ(booked["1"], 1);
  EXPECT_EQ(orders.size(), 1u);
}

TEST_F(CodeOnScreen, IsBookedBeforeMoreIsSoldInAnyWay) {
  refusesBooking = true;
  Pay();
  Poll();
  // Nothing is held for the other sale, which is no value; false is a booking refused again, true
  // one that worked. After that nothing is held here either.
  EXPECT_EQ(payments.BookAgain(Sale::kRoom), std::nullopt);
  EXPECT_EQ(payments.BookAgain(sale), false);
  goods = "beer";
  Start();
  Answer();
  EXPECT_EQ(window, nullptr) << "he has been told again";
  EXPECT_EQ(orders.size(), 1u);
  refusesBooking = false;
  EXPECT_EQ(payments.BookAgain(sale), true);
  EXPECT_EQ(payments.BookAgain(sale), std::nullopt);
  EXPECT_EQ(booked["1"], 1);
}

TEST_F(CodeOnScreen, IsNoPaymentForWhatIsOrderedAfterItsGoodsWereOrderedInAnotherWay) {
  Leave();
  PayByCard();
  Answer(kNeverArrives);  // it can still be paid
  Pay();
  // The payment belongs to goods that were paid in another way, so it must not be offered for the
  // next order. He hears of it at the next poll and not in the middle of ordering.
  EXPECT_EQ(payments.BookAgain(sale), std::nullopt);
  EXPECT_EQ(toldLate, 0) << "the next order's messages would cover it";
  Poll();
  EXPECT_EQ(toldLate, 1);
  EXPECT_TRUE(booked.empty());
}

TEST_F(CodeOnScreen, HoldsUpNothingMoreWhenNothingOfItIsStillToBePaid) {
  refusesBooking = true;
  Pay();
  Poll();
  // With nothing left to pay for, the held payment no longer blocks the sale: the next start gets
  // order "2", and no message follows when the party goes.
  isOwed = false;
  Start();
  Answer();
  ASSERT_TRUE(window) << "he has been told again";
  EXPECT_EQ(window->order().id, "2");
  EXPECT_EQ(payments.BookAgain(sale), std::nullopt);
  PartyGoes();
  Answer();
  EXPECT_EQ(toldLate, 0) << "it is the front desk's";
}

TEST_F(CodeOnScreen, HoldsUpNothingMoreOnceItsServerSaysThatTheMoneyWasGivenBack) {
  refusesBooking = true;
  Pay();
  Poll();
  EXPECT_TRUE(Refund());
  Start();
  // Without an answer the payment still counts, and the window closes. The next answer says that
  // the order is cancelled, which frees the way for "2".
  Answer(kNeverArrives);
  EXPECT_EQ(window, nullptr) << "silence is no refund";
  EXPECT_EQ(payments.BookAgain(sale), std::nullopt);
  Start();
  Answer();
  ASSERT_TRUE(window);
  EXPECT_EQ(window->order().id, "2");
}

TEST_F(CodeOnScreen, IsBookedWhenItsSilentServerSaysSoAfterTheNextCode) {
  Pay();
  Leave();
  goods = "beer";
  Start();
  // The older question about "1" stays unanswered while its time runs out, and the newer one
  // overtakes it. Thus "2" is on the screen when the server at last says that "1" was paid; "1" is
  // booked and "2" cancelled.
  EXPECT_TRUE(Next(timers)) << "of the code that is shown";
  EXPECT_TRUE(Next(timers)) << "the guest has waited long enough";
  ASSERT_TRUE(Arrive(kAnswered, true));
  ASSERT_TRUE(Next(answers, true));
  ASSERT_TRUE(window);
  EXPECT_EQ(window->order().id, "2");
  Answer();
  EXPECT_EQ(booked["1"], 1);
  EXPECT_EQ(window, nullptr);
  EXPECT_EQ(orders["2"], kCancelled);
}

TEST_F(CodeOnScreen, IsToldOfOnceMoreWhenItWasNotBookedAndThePartyGoes) {
  // In the first round the goods can't be booked for a party that has gone, and one message goes
  // out. In the second the bill can still be settled, so the count stays at 1 and order "2" is
  // booked.
  for (const bool isDebt : {false, true}) {
    isBill = isDebt;
    Start();
    Answer();
    refusesBooking = true;
    Pay();
    Poll();
    refusesBooking = false;
    PartyGoes();
    Answer();
    EXPECT_EQ(toldLate, 1);
  }
  EXPECT_EQ(booked["2"], 1);
}

TEST_F(CodeOnScreen, IsAskedForAgainWhenTheNoticeOvertakesAPoll) {
  Next(timers);
  // The server answers this poll before he pays, so the answer on its way says open. The notice
  // must lead to another question; no timer runs here that could make up for it.
  Arrive(kAnswered);
  Pay();
  EXPECT_TRUE(payments.TakeNotice("No1"));
  Answer();
  EXPECT_EQ(booked["1"], 1);
}

TEST(CodePayment, WithoutANumberAsksAtEachNoticeAndLeavesThatToOtherBoxes) {
  Evening evening;
  evening.hasNumbers = false;
  evening.Start();
  evening.Answer();
  // The notice is not claimed, as it may be meant for another box, yet it makes this one ask. He
  // pays before that question arrives, and so its answer brings the booking.
  EXPECT_FALSE(evening.payments.TakeNotice("No99"));
  evening.Pay();
  evening.Answer();
  EXPECT_EQ(evening.booked["1"], 1);
}

TEST_F(CodeOnScreen, GetsOneCancelAndNoMoreQuestionsWhenThePartyGoes) {
  PartyGoes();
  // The one question is the cancel. It gets lost, so the order may still be paid, and one message
  // says so. The old poll timers must then run out without asking.
  EXPECT_EQ(questions.size(), 1u);
  Answer(kNeverArrives);
  EXPECT_EQ(toldLate, 1);
  PartyComes();
  while (Next(timers)) continue;
  EXPECT_TRUE(questions.empty());
}

TEST_F(CodeOnScreen, HasOnePollHoweverOftenItIsStarted) {
  for (int i = 0; i < 3; ++i) Start(), Answer();
  while (Next(timers)) continue;
  EXPECT_EQ(questions.size(), 1u);
}

TEST(CodePayment, AnOrderThatComesAfterItsWindowHasGoneIsCancelled) {
  Evening evening;
  evening.Start();
  // The order is still to be made at the server when the window goes. Its answer must lead to a
  // cancel, with no timer for a code that nobody sees.
  evening.Leave();
  evening.Answer();
  EXPECT_EQ(evening.orders["1"], kCancelled);
  EXPECT_TRUE(evening.timers.empty());
}

TEST(CodePayment, WithoutAQueryOnlyItsOwnNoticeIsBelieved) {
  struct Case {
    const char* number;
    bool isShown, isBooked;
  };
  // A notice without a number is believed while the code is on the screen, but not afterwards.
  // "No1" holds in both cases, and "No2" in neither.
  for (const Case& c : {Case{"No1", true, true},
                        {"", true, true},
                        {"No2", true, false},
                        {"No1", false, true},
                        {"", false, false}}) {
    Evening evening;
    evening.polls = false;
    evening.Start();
    evening.Answer();
    evening.Pay();
    if (!c.isShown) evening.Leave();
    EXPECT_EQ(evening.payments.TakeNotice(c.number), c.isBooked) << c.number;
    // The same notice comes twice; a second booking would make the count 2.
    evening.payments.TakeNotice(c.number);
    EXPECT_EQ(evening.booked["1"], c.isBooked) << c.number;
  }
}

// Films: the page places the order, only notices tell of it, and its server knows the film's state alone.
struct FilmOnScreen : testing::Test, Evening {
  void Place(const std::string& id) {
    Leave();
    orders[id] = kOpen;
    window =
        payments.Start({.sale = {Sale::kFilm, 5},
                        .query =
                            [this](const CodeOrder&) {
                              // Paid means that some code of the film was paid, not necessarily
                              // the one asked about. To know which one takes a notice with its
                              // number.
                              const bool isPaid = std::ranges::any_of(
                                  orders, [](auto& order) { return order.second == kPaid; });
                              return OrderNews{isPaid ? kPaid : kOpen};
                            },
                        .cancel =
                            [this](const CodeOrder& held) {
                              // Unlike the server of the goods, this one refuses to cancel a paid
                              // order without saying that it is paid.
                              return orders[held.id] == kPaid ? OrderNews{kRefused} : Cancel(held);
                            },
                        .periodMs = 0,
                        .book = [this](const CodeOrder&, bool, bool) { return Leave(), ++bought, true; }},
                       {.id = id, .number = id});
  }
  void SetUp() override { Place("1"); }
  int bought = 0;
};

TEST_F(FilmOnScreen, IsAskedForAgainWhenTheAnswerAfterItsNoticeWasLost) {
  orders["1"] = kPaid;
  payments.TakeNotice("");
  // There is no regular poll for films, so the lost answer has to set a timer of its own. Once the
  // film is bought none may be left.
  Answer(kNeverArrives);
  Poll();
  EXPECT_EQ(bought, 1);
  EXPECT_TRUE(timers.empty());
}

TEST_F(FilmOnScreen, HearsOfItsPaymentWhileAnOlderCodeIsCancelled) {
  Place("2");
  orders["2"] = kPaid;
  payments.TakeNotice("");
  // The first question is the cancel of "1", which arrives; the question about "2" gets lost and
  // has to be repeated.
  Arrive(kAnswered);
  Answer(kNeverArrives);
  EXPECT_EQ(orders["1"], kCancelled);
  Poll();
  EXPECT_EQ(bought, 1);
}

TEST_F(FilmOnScreen, IsPaidInVainOnlyWhenItsOwnNoticeSaysSo) {
  refusesCancel = true;
  Place("2");
  Answer();
  orders["2"] = kPaid;
  // The cancel of "1" was refused, so both codes can be paid. Neither of these notices says that
  // "1" was, though the server calls the film paid. Just the notice "1" below leads to the late
  // message.
  for (const char* number : {"2", ""}) {  // the second is about drinks
    payments.TakeNotice(number);
    Answer();
    EXPECT_EQ(std::pair(bought, toldLate), std::pair(1, 0));
  }
  payments.TakeNotice("1");
  EXPECT_EQ(std::pair(bought, toldLate), std::pair(1, 1));
}

TEST_F(FilmOnScreen, IsCancelledWhenItWasBoughtAtAnotherBoxWhichHearsOfThisOneToo) {
  EXPECT_FALSE(payments.TakeNotice("9")) << "about drinks";
  Answer();
  EXPECT_EQ(orders["1"], kOpen);
  // Order "8" belongs to another box. Its notice shows that the film is bought, so the code here
  // is withdrawn without a purchase.
  orders["8"] = kPaid;
  payments.TakeNotice("8");
  Answer();
  EXPECT_EQ(std::pair(orders["1"], bought), std::pair(kCancelled, 0));
  Place("2");
  // The payment is taken here, but the notice is not claimed, because the other boxes have to
  // withdraw their codes too.
  EXPECT_FALSE(payments.TakeNotice("2"));
  EXPECT_EQ(bought, 1);
}

TEST_F(FilmOnScreen, IsBookedThoughAnotherNoticeOvertakesItsOwn) {
  payments.TakeNotice("9");
  // He pays while the question raised by notice "9" is on its way, so its answer already says
  // paid. With his own notice after it there must still be one purchase.
  orders["1"] = kPaid;
  Answer();
  payments.TakeNotice("1");
  EXPECT_EQ(bought, 1);
}

TEST_F(FilmOnScreen, IsBoughtOnceWhenANoticeMayMeanEachOfItsCodes) {
  refusesCancel = true;
  Place("2");
  Answer();
  orders["2"] = kPaid;
  // Without a number the notice fits "1" as well as "2". One purchase must come of it, and no
  // message about a second payment.
  payments.TakeNotice("");
  Answer();
  EXPECT_EQ(std::pair(bought, toldLate), std::pair(1, 0));
}

TEST_F(FilmOnScreen, StaysPayableWhenTheServerGivesTheSameOrderAgain) {
  // Leaving the first window asks for the cancel of "1", but the new window shows that same order.
  // A cancel that still reached the server would void the code on the screen.
  Place("1");
  Answer();
  EXPECT_EQ(orders["1"], kOpen);
}

TEST_F(CodeOnScreen, IsBookedThoughAnotherThatWasPaidIsAlwaysRefused) {
  refusesBooking = true;
  Leave();
  goods = "beer";
  refusesCancel = true;
  Start();
  Answer();
  orders["1"] = orders["2"] = kPaid;
  Poll();
  EXPECT_TRUE(booked.empty());
  neverBooked = "1";
  refusesBooking = false;
  // One start may be used up by the refusal of "1", so the check comes after the second. A payment
  // that can't be booked must not block the other for good.
  for (int i = 0; i < 2; ++i) Start(), Answer();
  EXPECT_EQ(booked["2"], 1);
}

}  // namespace
}  // namespace ktv
