// Everything that is sold by a code, in the cases that have cost somebody money: how often the guest has
// paid, how often that was booked, and what he has read last. The pages' own steps run against the stand-in
// venue.

#include <sstream>

#include "device/command_line.h"
#include "device/gbk.h"
#include "ktv/cloud/film_catalogue.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/room/room_state.h"
#include "ui/screen.h"
#include "ui/services/drinks/visit.h"
#include "ui/services/films/films.h"
#include "ui/services/films/purchase.h"
#include "ui/services/lottery/lottery.h"
#include "ui/services/partner/pages.h"
#include "ui/services/payments/payments.h"
#include "ui/services/star_slap/game.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/window/page_context.h"
#include "widget/window_ids.h"

namespace ktv::tests {

namespace {

enum Method { kWeChat, kAlipay };

std::string Do(const std::string& command) { return gStandInVenue->Do(command); }
// Of the states whose names begin so, those that are this.
int CountStates(const std::string& name, const std::string& value) {
  const std::string states = Do("state " + name);
  int count = 0;
  for (size_t at = 0; (at = states.find("\n" + name, at)) != states.npos; ++at) {
    const size_t end = states.find('\n', at + 1);
    count += value.empty() || states.substr(0, end).ends_with(" = " + value);
  }
  return count;
}
std::string StateOf(const std::string& name) {
  const std::string states = Do("state " + name), line = "\n" + name + " = ";
  const size_t at = states.find(line);
  return at == states.npos ? ""
                           : states.substr(at + line.size(), states.find('\n', at + 1) - at - line.size());
}

// ---- How the guest comes to a code, from the page that sells

void Choose(uint32_t payKey, uint32_t method) {
  if (gpCurTopMenu == &gTopMenu[kPayOpenRoomMenu]) gpCurTopMenu->HandleLBtnUp(payKey);
  if (gpCurTopMenu == &gTopMenu[kPayPerformanceMenu]) gpCurTopMenu->HandleLBtnUp(method);
}

void PutIntoCart(int recipe) {
  DrinkChoice choice = ChooseRecipe({.nRecipeID = recipe, .szName = "水", .szRecipeUnit = "瓶"});
  choice.head().nQuantity = 1;
  AddDrinkToSelectList(choice);
}

void BuyCart(Method by) {
  constexpr uint32_t kPay = 0x6900004A;
  SwitchView(kDrinkCartView);
  PayForCart(kPayOpenRoomMenu, kPayForDrinksPopUp);
  Choose(kPay, by == kWeChat ? 0x11307000 : 0x11305000);
}

void BuyRoom(Method by) {
  constexpr uint32_t kPay = 0x6900001A;
  Do("set room closed");
  SwitchView(kOpenRoomView);
  OpenTopMenu(kPayOpenRoomMenu, {.top = kPayOpenRoomPopUp});
  Choose(kPay, by == kWeChat ? 0x11307000 : 0x11305000);
}

void PayBill(Method by) {
  SetTovelServer("10.10.1.1:8799");
  if (GetTovelRoomNo().empty()) BoundTovelRoom([] {});
  SwitchView(kMainView);
  PayTovelBill();
  Choose(0, by == kWeChat ? 0x11309000 : 0x1130A000);
}

constexpr uint32_t FilmMethod(Method by) { return 0x102213 + by; }

void BuyFilm(Method by) {
  constexpr uint32_t kOrder = 0x11305002;
  SwitchView(kLabelMovieView, {.userData = 2});
  gpCurClientView->HandleLBtnUp(kOrder);
  if (TopOf(gpCurTopMenu) == MODULE_TOPMENU_MOVIEPAY_FILM) gpCurTopMenu->HandleLBtnUp(FilmMethod(by));
}

void BuyPackage(Method by) {
  SwitchView(kMainView);
  GetMovieLeftNaviData();
  if (const auto library = PartnerLibrary(); !library || library->isbuy) return;
  films::OfferPackage();
  gpCurTopMenu->HandleLBtnUp(FilmMethod(by));
}

void BuyStar(Method) {
  using namespace star_slap;
  if (!gPage) {
    gPage.reset(new OpenPage{{}, Strip(1, 41, 1215), {}, false, {}, {}});
    gPage->strip.Move(-1285, Strip::kSnap);  // its first card is on the panel
    gPage->resources.paySkin = "pay.hst";
    gPage->resources.payResultSkin = "paid.hst";
    gPage->resources.stars.push_back({.id = 7, .name = "star", .fee = 5});
  }
  SwitchView(kMainView);
  if (!papapagamedata.MayPlay(gPage->resources.stars[0])) PaPaPaShowPayTopMenu(0);
}

void BuyTicket(Method) {
  constexpr uint32_t kOneRandom = 0x60500000, kBuy = 0x61300000, kPay = 0x1130F001;
  const std::string issue = "gamecode:208 issue:1 bdate:1970-01-01 00:00:00 edate:2099-01-01 12:00:00";
  SwitchView(CLIENTVIEW_VIEWSHISHICAI);
  TakeLotteryIssue(intptr_t(issue.c_str()), 0);
  gpCurClientView->HandleLBtnUp(kOneRandom);
  gpCurClientView->HandleLBtnUp(kBuy);
  if (gpCurTopMenu == &gTopMenu[kLotteryPayMenu]) gpCurTopMenu->HandleLBtnUp(kPay);
}

// ---- What is sold

struct Goods {
  const char* name;
  void (*buy)(Method);
  const char* booking;  // the request, where a server has to take what is paid
  std::string (*lastOrder)();
  int (*booked)();  // ever; null: only the cloud knows
  // What the guest reads when he gets what he has paid, when he does so after the code has gone, and when the
  // room has closed over it. Who has paid for the room reads its bill when that opens.
  const char *thanks, *lateThanks, *closed;
  void (*more)() = [] {};       // from now on it costs another sum
  bool isDebt = false;          // which is booked for a party that has gone, too
  bool endsWithWindow = false;  // its code is cancelled when it leaves the panel
  bool isEachItsOwn = false;    // who orders again gets one more
};

int BookedOrders() { return CountStates("order.", "booked"); }
int ReportsOfBills() { return CountStates("partner_report.", ""); }
int BoughtStars() { return int(star_slap::papapagamedata.paidStars.size()); }
std::string LastVenueOrder() { return "order." + StateOf("last_order"); }
std::string LastBillOrder() { return "N" + StateOf("partner_payments"); }
std::string LastFilmOrder() { return "film_order.F" + std::to_string(1000 + CountStates("film_order.", "")); }
std::string LastTicket() { return "ticket.L" + CommandText("%04d", CountStates("ticket.", "")); }
std::string LastStarOrder() { return "order.STAR" + StateOf("star_orders"); }

constexpr char kInVain[] = "钱已支付成功", kLate[] = "支付已成功",
               kAskDesk[] = "取消订单失败，如已付款请联系前台";
const Goods kGoods[] = {
    {"cart", BuyCart, "Order_Recipe", LastVenueOrder, BookedOrders, "挥霍", "挥霍", kInVain,
     [] { PutIntoCart(2303); }},
    {"room", BuyRoom, "OpenRoom Machine", LastVenueOrder, BookedOrders, "", "", kInVain,
     [] { gnCurRoomActivityIndex = 1; }},
    {"bill", PayBill, "management 171", LastBillOrder, ReportsOfBills, "挥霍", kLate, kLate,
     [] { Do("add partner_bill beer | 30 | 1 | x | 1 | x | 23:00 | x"); }, true},
    {"film", BuyFilm, nullptr, LastFilmOrder, nullptr, "挥霍", kLate, kAskDesk},
    {"package", BuyPackage, nullptr, LastFilmOrder, nullptr, "挥霍", kLate, kAskDesk},
    {"star", BuyStar, nullptr, LastStarOrder, BoughtStars, "", "", kInVain, [] {}, false, true},
    // The lottery's service keeps the tickets, and tells the box of them.
    {"lottery", BuyTicket, nullptr, LastTicket, nullptr, "购票成功", "购票成功", "", [] {}, false, false,
     true},
};

// ---- What happens. The guest pays each code that he sees.

struct Case {
  const char* steps;
  int taken, booked, ofDebts;
  const char* Goods::*read;  // null: nothing
  enum { kForAll, kWithBooking, kStaysPayable, kSoldOnce, kRefunded, kSoldOut } sales = kForAll;
} const kCases[] = {
    {"buy pay", 1, 1, 1, &Goods::thanks},
    {"refused buy pay again pay", 1, 1, 1, &Goods::thanks, Case::kWithBooking},
    {"refused buy pay other pay", 1, 1, 1, &Goods::thanks, Case::kWithBooking},
    {"refused buy pay more again pay", 1, 1, 1, &Goods::thanks, Case::kWithBooking},
    {"unanswered buy pay other pay", 1, 1, 1, &Goods::thanks, Case::kWithBooking},
    {"buy reminder paid-late", 1, 1, 1, &Goods::lateThanks, Case::kStaysPayable},
    {"buy reminder other paid-late pay", 1, 1, 1, &Goods::thanks, Case::kSoldOnce},
    {"buy paid-unheard closes", 1, 0, 1, &Goods::closed},
    {"refused buy pay closes", 1, 0, 1, &Goods::closed, Case::kWithBooking},
    {"buy pay closes", 1, 1, 1, nullptr},
    {"refused buy pay closes opens more buy pay", 2, 1, 2, &Goods::thanks, Case::kWithBooking},
    {"refused buy pay refund again pay", 2, 1, 1, &Goods::thanks, Case::kRefunded},
    {"refused buy pay refund more other pay", 2, 1, 1, &Goods::thanks, Case::kRefunded},
    {"refused buy pay refund closes", 1, 0, 0, nullptr, Case::kRefunded},
    {"refused buy pay swap refused again pay", 2, 1, 1, &Goods::thanks, Case::kSoldOut},
    {"refused buy pay swap refused other pay", 2, 1, 1, &Goods::thanks, Case::kSoldOut},
    {"refused buy pay more refused again", 1, 0, 0, &Goods::closed, Case::kSoldOut},
};

// The test is the message thread.
class Sales : public Panel, public testing::WithParamInterface<Goods> {
 protected:
  Sales() {
    LoadPictures();
    static const int made = InitNormalPageObject();
    EXPECT_TRUE(made);
    const auto skin = [](int menu, const char* name) {
      if (!gPbtTempForTopMenu[menu].bytes) gPbtTempForTopMenu[menu] = MadeSkin(name);
    };
    skin(kMoviePayMethodMenu, "NewMoviePayMethod");
    skin(TOPMENUVIEW_MOVIEPAYRESULT, "NewMoviePayResult");
    gBoxType = kMainBox;
    gRoom.Opens();
    gnPayMethodFlag = 7;
    gTransfersvrip.Set("10.10.1.1");
    gClientView[kMainView].on.Create = [](WindowRecord&) {};
  }
  ~Sales() override {
    SetTovelServer("");
    star_slap::gPage.reset();
  }

  static void FindServers() {  // one that has hung up is asked again
    const QueryServerInfo server = QueryServer("10.10.1.1");
    SetQueryKavimorBusinessesServer(&server, 1);
    SetQueryCloudKtvSongServer(&server, 1);
  }

  // A white square with as much black in it.
  static bool SeesCode() {
    const uint32_t top = TopOf(gpCurTopMenu);
    if (gpCurTopMenu != &gTopMenu[kPayPerformanceMenu] && gpCurTopMenu != &gTopMenu[kStarSlapPayMenu] &&
        top != MODULE_TOPMENU_MOVIEPAY_QRCODE && top != kLotteryCodePopUp)
      return false;
    const KRRect& at = gpCurTopMenu->rcWindow;
    const Seen panel(0);
    int black = 0, white = 0;
    for (int y = at.top; y < std::min(at.bottom, 720); y += 4) {
      for (int x = at.left; x < std::min(at.right, 1280); x += 4) {
        const uint32_t colour = panel.At(x, y) & 0xFFFFFF;
        black += colour == 0;
        white += colour == 0xFFFFFF;
      }
    }
    return black > 150 && white > 150;
  }
  bool Reads() {
    for (const WindowRecord* box : {gpCurTopMenu, gpCurSecondaryTopMenu}) {
      if (ModuleOf(box) == kBillSharePopUp) read_ = "挥霍" + gszBillShareMoney;
      if (ModuleOf(box) == kMessageBoxPopUp) read_ = box->czNavigation;
      if (ModuleOf(box) == kBillSharePopUp || ModuleOf(box) == kMessageBoxPopUp) return true;
    }
    return false;
  }
  static constexpr int kPatienceMs = 20000;
  template <typename Condition>
  void Until(Condition condition, int milliseconds = kPatienceMs) {
    for (int64_t end = MonotonicMs() + milliseconds; !condition() && MonotonicMs() < end; SleepMs(10)) {
      for (KMMsg message; KM_PeekMessage(&message, nullptr);) {
        if (message.code == kMsgCall)
          std::unique_ptr<MessageCall>(reinterpret_cast<MessageCall*>(message.wParam))->function();
      }
    }
  }

  void GetReady() {
    ForgetPayments();
    ForgetPaymentMessages();
    CloseTopMenu();
    Do("set room open");
    Do("set partner_paid 0");
    if (shown_.starts_with("film")) Do("set " + shown_ + " cancelled");
    star_slap::papapagamedata = {};
    gSelectList.clear();
    PutIntoCart(2304);
    gnCurRoomActivityIndex = taken_ = 0;
    read_ = "";
  }

  void Happen(const std::string& step) {
    const Goods& goods = GetParam();
    if (step == "buy" || step == "again") Buy(kWeChat);
    if (step == "other") Buy(kAlipay);
    if (step == "more") goods.more();
    if (step == "pay" && SeesCode()) Pay(shown_);
    if (step == "reminder") LoseCode();
    if (step == "paid-late") Pay(gone_);
    if (step == "paid-unheard") PayOnPhone(shown_);
    if (step == "refused") Do(std::string("answer count 1 once to ") + goods.booking);
    if (step == "unanswered") Do(std::string("answer hangup once to ") + goods.booking);
    if (step == "refund") Do("set " + shown_ + " cancelled");
    if (step == "swap") {  // as he is told: this is sold out
      gSelectList.clear();
      goods.more();
    }
    if (step == "closes") Close();
    if (step == "opens") ForgetPaymentMessages();
  }

  void Buy(Method by) {
    FindServers();
    CloseTopMenu();
    read_ = "";
    GetParam().buy(by);
    Until([&] { return SeesCode() || !gpCurTopMenu || Reads(); });
    if (SeesCode()) shown_ = GetParam().lastOrder();
  }
  void LoseCode() {
    gone_ = shown_;
    CloseTopMenu();
    if (GetParam().endsWithWindow) Until([this] { return StateOf(gone_) == "cancelled"; });
  }
  bool PayOnPhone(const std::string& order) {
    const bool isBill = order.starts_with("N");
    if (!isBill && StateOf(order) != "open") return false;  // so his phone says
    Do("set " + (isBill ? "partner_payment " + order : order + " paid"));
    return ++taken_;
  }
  void Pay(const std::string& order) {
    if (!PayOnPhone(order)) return;
    Payments().TakeNotice("");
    if (const size_t number = order.find(".L"); number != order.npos)
      TakeLotteryResult(intptr_t(("status:1 orderno:" + order.substr(number + 1)).c_str()), 0);
    Until([this] { return Reads() || (!SeesCode() && BookedNow() > 0); });
  }
  void Close() {
    CloseTopMenu();
    SwitchView(kMainView);
    read_ = "";
    ForgetPayments();
    Until([this] { return Reads(); }, isToRead_ ? kPatienceMs : 500);
  }
  int BookedNow() const { return GetParam().booked ? GetParam().booked() - bookedBefore_ : 0; }

  int taken_ = 0, bookedBefore_ = 0;
  bool isToRead_ = false;
  std::string shown_ = "none", gone_, read_;
  LockGuard handling{gDCMutex};
};

TEST_P(Sales, AreTakenForOnceAndBookedOnceOrTheGuestReadsWhyNot) {
  for (const Case& played : kCases) {
    const Goods& goods = GetParam();
    if (played.sales == Case::kWithBooking && !goods.booking) continue;
    if (played.sales == Case::kStaysPayable && goods.endsWithWindow) continue;
    if (played.sales == Case::kSoldOnce && goods.isEachItsOwn) continue;
    // A partner says of no payment that it was given back.
    if (played.sales == Case::kRefunded && (!goods.booking || goods.isDebt)) continue;
    if (played.sales == Case::kSoldOut && goods.buy != BuyCart) continue;
    const std::string expected = played.read ? goods.*played.read : "";
    isToRead_ = !expected.empty();
    GetReady();
    bookedBefore_ = goods.booked ? goods.booked() : 0;
    std::istringstream steps(played.steps);
    for (std::string step; steps >> step;) Happen(step);
    SCOPED_TRACE(played.steps);
    EXPECT_EQ(taken_, played.taken);
    if (goods.booked) {
      EXPECT_EQ(BookedNow(), goods.isDebt ? played.ofDebts : played.booked);
    }
    EXPECT_TRUE(expected.empty() ? read_.empty() : read_.starts_with(expected))
        << gbk::ToUtf8LeavingOut(read_);
  }
}

INSTANTIATE_TEST_SUITE_P(All, Sales, testing::ValuesIn(kGoods),
                         [](const auto& goods) { return std::string(goods.param.name); });

}  // namespace

}  // namespace ktv::tests
