// Paying for a film or for the partner's package: the choice of the method, the order's QR code, and then the
// question when to play.

#include <memory>
#include <utility>

#include "device/command_line.h"
#include "ktv/cloud/close_room_hint.h"
#include "ui/lists/picture_store.h"
#include "ui/services/films/films.h"
#include "ui/services/films/look.h"
#include "ui/services/films/purchase.h"
#include "ui/services/payments/payments.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv::films {

namespace {

constexpr KRRect kPlace = {303, 86, 980, 585};
constexpr Shadows kShadows = {87, 90, 90, 87};

struct Purchase {
  FilmGoods goods = FilmGoods::kFilm;
  int id = 0;  // of the film or the library
  std::string price;
  std::string hint = {};               // of the package
  std::optional<SongEntry> film = {};  // what the guest wants to see
  bool takesCoupons = false;
  FilmPayType method = FilmPayType::kWeChat;
  uint32_t page = ModuleOf(gpCurClientView);
};

// Of the pop-up that is open.
Purchase offered;
std::string codeAddress;
std::shared_ptr<CodePayment> payment;
SongEntry paidFilm;

// ---- When it is paid

void GoOnAfterPayment(const Purchase& bought, const std::string& text) {
  if (ModuleOf(gpCurClientView) != bought.page) return;
  if (bought.film) return ShowAsPaid(*bought.film);
  OpenTopMenu(kMovieAddedMenu, {.top = MODULE_TOPMENU_MOVIE_PAYDONE, .text = text});
}

bool Book(const Purchase& bought, bool isShown) {
  if (isShown) CloseTopMenu();
  NewMovieCreateCloseRoomHintThread();
  if (bought.goods == FilmGoods::kPackage) {
    GetMovieLeftNaviData();
    if (ModuleOf(gpCurClientView) == bought.page && !gpCurTopMenu) {
      gpCurClientView->Draw();
      gpCurClientView->Show();
    }
  }
  if (isShown)
    OpenBillShare(bought.price, [bought, text = gpAlipayOrderMsgEx] { GoOnAfterPayment(bought, text); });
  else
    TellAboutPayment("支付已成功!", kSuccess);
  return true;
}

// ---- The order

// A notice without an order's number may be about drinks, and a cancel is refused when it comes too late.
OrderNews AskWhetherPaid(FilmGoods goods, int id) {
  if (goods == FilmGoods::kPackage) {
    GetMovieLeftNaviData();
    const auto library = PartnerLibrary();
    return {!library ? OrderState::kUnknown : library->isbuy ? OrderState::kPaid : OrderState::kOpen};
  }
  const auto reply = AskPayState(id);
  if (reply.list.empty()) return {};
  return {reply.list[0].PayState == MovieDemandedInfo::kPaid ? OrderState::kPaid : OrderState::kOpen};
}

PaySteps StepsOf(const Purchase& purchase) {
  const auto [goods, id] = std::pair(purchase.goods, purchase.id);
  PaySteps steps{.sale = {goods == FilmGoods::kFilm ? Sale::kFilm : Sale::kFilmPackage, id}};
  steps.periodMs = 0;
  steps.query = [=](const CodeOrder&) { return AskWhetherPaid(goods, id); };
  steps.book = [purchase](const CodeOrder&, bool isShown, bool) { return Book(purchase, isShown); };
  steps.cancelEnded = [](const OrderNews& news) {
    CloseTopMenu();
    if (news.state == OrderState::kUnknown)
      TellAboutPayment("网络错误", kFailure);
    else if (!news.text.empty())
      TellAboutPayment(news.text, kFailure);
  };
  if (purchase.method == FilmPayType::kCoupon) return steps;
  steps.cancel = [id = purchase.goods == FilmGoods::kFilm ? purchase.id : 0,
                  isFromFilmPage = purchase.page != kMovieHomePage](const CodeOrder& order) {
    const FilmEnvelope reply = CancelFilmOrder(id, order.id, isFromFilmPage);
    if (reply.code == kFilmReplyOk) return OrderNews{OrderState::kCancelled, {}, reply.message};
    return OrderNews{reply.message.empty() ? OrderState::kUnknown : OrderState::kRefused, {}, reply.message};
  };
  return steps;
}

void Order(WindowRecord& menu, FilmPayType method) {
  constexpr char kNoCode[] = "获取二维码失败，请重新获取 !!";
  CloseSecondaryTopMenu();
  const auto reply = PlaceFilmOrder(offered.goods, offered.id, method);
  if (reply.list.empty()) return KRSecondaryMessageBox(kNoCode, kFailure);
  const MoviePayOrder& order = reply.list[0];
  if (!order.isOpen) return KRSecondaryMessageBox(MessageOr(reply.message, kNoCode), kFailure);
  offered.method = method;
  codeAddress = order.QRCodeUrl;
  // An order without a number is followed all the same: any notice may mean it.
  const auto started = Payments().Start(
      StepsOf(offered), {.id = order.OrderID.empty() ? "0" : order.OrderID, .number = order.OrderID});
  payment = started;
  if (!OpenTopMenu(TOPMENUVIEW_MOVIEPAYRESULT, {.top = MODULE_TOPMENU_MOVIEPAY_QRCODE})) started->Cancel();
}

// ---- The choice of the method

enum MethodButton : uint32_t { kFilmDecoration = 1, kClose = 2, kWeChat = 3, kAlipay = 4, kCoupon = 5 };

int DrawMethods(WindowRecord& menu, int) {
  const bool isFilm = offered.goods == FilmGoods::kFilm;
  for (Hotspot& button : menu.Hotspots()) SetLiveIf(button, isFilm || (button.dwID & 0xF) != kFilmDecoration);
  Canvas canvas(BeginPopUp(menu));
  const int x = BodyOf(menu).left, y = BodyOf(menu).top;
  if (isFilm)
    canvas.Write(x + 20, y + 38, "支付方式", LaidOut(20, kWhite));
  else
    WriteParagraph(canvas, CommandText("%s元%s", offered.price.c_str(), offered.hint.c_str()),
                   {x + 20, y + 40, 31, 2, x + 480, x + 432}, Plain(19, kWhite));
  return 1;
}

int ChooseMethod(WindowRecord& menu, uint32_t command) {
  const uint32_t button = command & 0xF;
  if (button == kClose) ClosePopUp(menu);
  if (button == kWeChat) Order(menu, FilmPayType::kWeChat);
  if (button == kAlipay) Order(menu, FilmPayType::kAlipay);
  if (button == kCoupon) Order(menu, FilmPayType::kCoupon);
  return 1;
}

void Offer(Purchase purchase) {
  offered = std::move(purchase);
  const bool isFilm = offered.goods == FilmGoods::kFilm;
  OpenTopMenu(kMoviePayMethodMenu,
              {.top = isFilm ? MODULE_TOPMENU_MOVIEPAY_FILM : MODULE_TOPMENU_MOVIEPAY_SMROOM});
}

// ---- The code, and the question when to play

enum ResultGroup : uint32_t { kNeverShown = 1, kWithCode = 2, kWhenToPlay = 3, kCloses = 4 };
constexpr uint32_t kAddToList = 1, kPlayNow = 2;
constexpr uint32_t kPriceDecoration = 0x102251, kLastCodeDecoration = 0x102253;
constexpr uint32_t ResultGroupOf(uint32_t command) { return command >> 4 & 0xF; }

bool ShowsCode(const WindowRecord& menu) { return menu.dwTopID == MODULE_TOPMENU_MOVIEPAY_QRCODE; }

void SetResultButton(Hotspot& button, bool showsCode) {
  const uint32_t id = button.dwID, group = ResultGroupOf(id);
  if (id == kPriceDecoration) return SetLiveIf(button, showsCode && offered.method != FilmPayType::kCoupon);
  if (group == kWithCode || (id > kPriceDecoration && id <= kLastCodeDecoration))
    return SetLiveIf(button, showsCode);
  if (group == kWhenToPlay) return SetLiveIf(button, !showsCode);
  if (group == kNeverShown || group == kCloses) SetLiveIf(button, group == kCloses);
}

void WriteCouponRules(Canvas& canvas, int x, int y) {
  constexpr const char* kRules[] = {"使用微信扫描二维码,系统", "自动识别已获得优惠卷信息",
                                    "详情请查看\"岚沐点歌台\"", "我的优惠券!(本地玩游戏", "可获得优惠卷哦)"};
  canvas.Write(x + 277, y + 85, "使用规则:", LaidOut(24, kOrange));
  for (int n = 0; n < int(std::size(kRules)); ++n)
    canvas.Write(x + 277, y + 125 + 30 * n, kRules[n], LaidOut(18, kOrange));
}

void DrawCode(HDC to, const WindowRecord& menu) {
  const int x = BodyOf(menu).left, y = BodyOf(menu).top;
  Canvas canvas(to);
  canvas.Write(x + 57, menu.rcWindow.top + 115, "房台到时后，电影将无法继续观看，请注意及时续费",
               LaidOut(18, kOrange));
  const KMRect box = {x + 56, y + 85, kFilmCodeSide, kFilmCodeSide};
  if (const Picture code = PictureAt(codeAddress, {box.w, box.h}, {menu.dwModuleID}).picture) {
    ClearArea(to, {box.x, box.y, box.x + box.w, box.y + box.h}, kWhite);
    LayAt(to, box.x, box.y, code.get());
  }
  if (offered.method == FilmPayType::kCoupon) return WriteCouponRules(canvas, x, y);
  LayScaled(to, {x + 265, y + 135, 20, 29}, gNewMovie_Pic[kYuanPicture].hDC);
  canvas.Write(x + 285, y + 125, offered.price, LaidOut(38, kOrange));
  canvas.Write(x + 265, y + 172, offered.method == FilmPayType::kAlipay ? "支付宝扫码支付" : "微信扫码支付",
               LaidOut(30, kOrange));
}

int DrawResult(WindowRecord& menu, int) {
  for (Hotspot& button : menu.Hotspots()) SetResultButton(button, ShowsCode(menu));
  const HDC to = BeginPopUp(menu);
  if (ShowsCode(menu))
    DrawCode(to, menu);
  else
    Canvas(to).Write(BodyOf(menu).left + 155, BodyOf(menu).top + 104,
                     menu.dwTopID == MODULE_TOPMENU_MOVIEPAY_PAID ? "支付已成功!" : "是否立即播放?",
                     LaidOut(30, kWhite));
  return 1;
}

void Play(WindowRecord& menu, FilmTurn turn) {
  CountButton(turn == FilmTurn::kNow ? "A100000048" : "A100000049");
  const SongEntry film = paidFilm;
  ClosePopUp(menu);
  if (!RefusesFilm(film) && AddFilm(film, turn, true)) ShowAddedHint();
}

int RunResultButton(WindowRecord& menu, uint32_t command) {
  const uint32_t group = ResultGroupOf(command), number = command & 0xF;
  if (group == kWhenToPlay && (number == kAddToList || number == kPlayNow))
    Play(menu, number == kPlayNow ? FilmTurn::kNow : FilmTurn::kLast);
  if (group != kCloses) return 1;
  if (const std::shared_ptr<CodePayment> open = payment)
    open->Cancel();  // the pop-up closes with the answer
  else
    ClosePopUp(menu);
  return 1;
}

void LeavePayment(WindowRecord&) {
  if (payment) std::exchange(payment, {})->Leave();
}

void OpenWithFilm(const SongEntry& film, uint32_t page) {
  paidFilm = film;
  OpenTopMenu(TOPMENUVIEW_MOVIEPAYRESULT, {.top = page});
}

}  // namespace

void AskWhenToPlay(const SongEntry& film) { OpenWithFilm(film, MODULE_TOPMENU_MOVIEPAY_PLAYASK); }
void ShowAsPaid(const SongEntry& film) { OpenWithFilm(film, MODULE_TOPMENU_MOVIEPAY_PAID); }

void OfferFilm(const SongEntry& film, const std::string& price, bool takesCoupons) {
  Offer({.id = int(film.dwSongID), .price = price, .film = film, .takesCoupons = takesCoupons});
}

void OfferPackage(const std::optional<SongEntry>& film) {
  if (const auto library = PartnerLibrary())
    Offer({FilmGoods::kPackage, library->libraryid, library->szSMPrice, library->szSMBuyHint, film});
}

}  // namespace ktv::films

void ktv::TopMenuMoviePayMethodCreate(WindowRecord& menu) {
  using namespace films;
  PopUpFrame frame = {.place = kPlace, .shadows = kShadows, .badSkin = "MoviePayMethod parse FAILED ......"};
  if (offered.takesCoupons) {
    frame.place = {284, 60, 956, 644};
    frame.shadows = {82, 90, 90, 90};
    frame.skin = "NewMoviePMConvCode.hst";
  }
  if (!SetUpPopUp(menu, frame, {.HandleLBtnUp = ChooseMethod, .Draw = DrawMethods})) ClosePopUp(menu);
}

void ktv::TopMenuMoviePayResultCreate(WindowRecord& menu) {
  using namespace films;
  if (!SetUpPopUp(menu,
                  {.place = kPlace,
                   .shadows = kShadows,
                   .badSkin = "TopMenuMoviePayResultCreate parse FAILED ......",
                   .staysAgainst = [](const WindowRecord& window) -> uint8_t {
                     return ShowsCode(window)                                ? kAnything
                            : window.dwTopID == MODULE_TOPMENU_MOVIEPAY_PAID ? kOtherPage
                                                                             : 0;
                   }},
                  {.Destroy = LeavePayment, .HandleLBtnUp = RunResultButton, .Draw = DrawResult}))
    ClosePopUp(menu);
}
