// Buying a star: the order's QR code over its card, and then the offer to play at once.

#include <utility>

#include "device/command_line.h"
#include "ui/lists/flat_page.h"
#include "ui/services/payments/payments.h"
#include "ui/services/star_slap/game.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv::star_slap {

namespace {

constexpr int kPayWidth = 178, kPayTop = 217, kPayBottom = 444, kCodeSide = 120, kPollMs = 200;

// Also the index into kResultTexts, so both must keep the same order.
enum PayResult : uint32_t { kOrdering, kNoOrder, kPaid, kNotPaid };  // dwTopID
enum Command : uint32_t { kPlayNow = 0xf3600200, kLater, kPayAgain };

struct ResultTexts {
  const char* title;
  KRPoint titleAt;
  const char* note = "";
  KRPoint noteAt = {};
};
constexpr ResultTexts kResultTexts[] = {{"正在获取订单", {120, 165}},
                                        {"订单获取失败", {120, 165}},
                                        {"支付成功", {150, 105}, "将于下次游戏生效", {130, 175}},
                                        {"支付失败", {150, 105}, "亲支付好像遇到问题哦", {110, 175}}};

std::shared_ptr<CodePayment> payment;  // of the open pop-up

// Both pop-ups keep their star in llUserData. False: the skin can't be had.
bool OpenWithSkin(int index, const std::string& file, uint32_t variant, int star) {
  WindowRecord skin;
  // The skin is loaded before anything opens, so a failure leaves the screen as it was. The result
  // is also false when OpenTopMenu gives null.
  if (!LoadGameSkin(file, skin, "PaPaPaPay.hst parse FAILED...")) return false;
  return OpenTopMenu(index, {.top = variant, .userData = star, .beforeCreate = [&](WindowRecord& menu) {
                               menu.hBGBitmap = skin.hBGBitmap;
                               menu.pHotspot = skin.pHotspot;
                             }}) != nullptr;
}

void DropSkin(WindowRecord& menu) {
  menu.hBGBitmap.reset();
  menu.pHotspot.reset();
}

// A star takes the place of the one that was bought before. A payment that is learnt of late takes nothing
// away: the guest may have bought another star since.
bool Book(int starId, int star, bool isShown) {
  // isShown tells a payment made under the guest's eyes from one learnt of late. The first
  // replaces the earlier star, closes the code and opens the offer to play; the second just adds
  // its star and leaves open pop-ups alone.
  if (isShown) papapagamedata.paidStars.clear();
  // The set holds ids, while `star` is a place in the list, which the result pop-up hands to
  // PlayStar.
  papapagamedata.paidStars.insert(starId);
  if (isShown) CloseTopMenu();
  if (gPage && View().dwTopID == kStarSlapPage) View().Draw();
  if (gPage && isShown) View().Show();
  // The plain message steps in when the payment came late, the page is closed or the result pop-up
  // can't open.
  if (!isShown || !gPage || !OpenWithSkin(kStarSlapResultMenu, gPage->resources.payResultSkin, kPaid, star))
    TellAboutPayment("支付成功", kSuccess);
  return true;
}

// ---- The code

int DrawCode(WindowRecord& menu, int) {
  ShowOnly(menu, {});
  const HDC to = BeginPopUp(menu);
  const int left = menu.rcWindow.left, top = menu.rcWindow.top;
  ClearArea(to, PlaceOf(menu, {28, 23, 149, 144}), 0xff9372ff);
  // (178 - 120) / 2 puts the code 29 pixels from the left edge.
  const QrBox box = {{left + (menu.Width() - kCodeSide) / 2, top + 27, kCodeSide, kCodeSide},
                     QrCorners::kSquare};
  // Without a code a text stands in its place. The payment is set only after the pop-up has
  // opened, so a null one reads as still loading.
  if (!payment || !DrawQrBox(to, payment->order().code, box))
    papapaDrwaStrOnDC(to, payment && payment->hasAsked() ? "加载失败" : "加载中...", {left + 49, top + 77},
                      20, 0xfa6700);
  return 1;
}

void CancelOrder(WindowRecord& menu) {
  DropSkin(menu);
  // The global is emptied before the calls below, while the local pointer keeps the payment alive
  // through them. It is null if the pop-up goes before a payment has started.
  const auto left = std::exchange(payment, {});
  if (!left) return;
  left->Leave();
  left->Cancel();
}

// ---- The result

int DrawResult(WindowRecord& menu, int) {
  // Keeps the index within the four texts, whatever dwTopID holds.
  const uint32_t result = std::min<uint32_t>(menu.dwTopID, kNotPaid);
  // The last hex digit halved picks the result: kPlayNow and kLater give 0 and belong to kPaid,
  // kPayAgain gives 1 and belongs to kNotPaid.
  for (Hotspot& button : menu.Hotspots()) SetLiveIf(button, kPaid + (button.dwID & 0xf) / 2 == result);
  const HDC to = BeginPopUp(menu);
  const ResultTexts& texts = kResultTexts[result];
  const auto onScreen = [&](KRPoint at) {
    return KRPoint{menu.rcWindow.left + at.x, menu.rcWindow.top + at.y};
  };
  papapaDrwaStrOnDC(to, texts.title, onScreen(texts.titleAt), 30);
  papapaDrwaStrOnDC(to, texts.note, onScreen(texts.noteAt), 20);
  return 1;
}

int RunResultCommand(WindowRecord& menu, uint32_t command) {
  // Read before the pop-up is closed, since the star is kept in its record.
  const int star = int(menu.llUserData);
  CloseTopMenu();
  // The choices below work on the open page; without one the pop-up merely closes.
  if (!gPage) return 1;
  if (command == kPlayNow) PlayStar(star);
  if (command == kLater) gPage->chosenStar = star;
  if (command == kPayAgain) PaPaPaShowPayTopMenu(star);
  return 1;
}

}  // namespace

void PaPaPaShowPayTopMenu(int index) {
  const PaPaPaStar& star = gPage->resources.stars.at(size_t(index));
  PushPaPaPaClicks(kBuyClick);
  // No order is made unless there is a pop-up to show its code.
  if (!OpenWithSkin(kStarSlapPayMenu, gPage->resources.paySkin, 0, index)) return;
  // The callbacks copy the star's id, name and fee instead of holding `star`, which refers into
  // the page's resources and would dangle once the page is gone.
  payment = Payments().Start({
      .sale = {Sale::kStar, star.id},
      .order = [id = star.id, name = star.name,
                fee = star.fee](const CodeOrder&) { return GetPaPaPaPayOrders(id, name, fee); },
      .query = PaPaPaQueryPay,
      .cancel = PaPaPaCancelPay,
      .periodMs = kPollMs,
      .changed = [] { RefreshPopUp(gTopMenu[kStarSlapPayMenu]); },
      .book = [id = star.id, index](const CodeOrder&, bool isShown,
                                    bool) { return Book(id, index, isShown); },
  });
}

}  // namespace ktv::star_slap

namespace ktv {

using namespace star_slap;

void TopMenuPaPaPaPayCreate(WindowRecord& menu) {
  // Centres the pop-up over its card, whose place comes from llUserData; with the page closed the
  // card counts as standing at 0.
  const int left = (gPage ? gPage->strip.CardAt(int(menu.llUserData)).x : 0) + (kCardWidth - kPayWidth) / 2;
  const int top = View().rcWindow.top;
  // With CancelOrder as Destroy, putting the pop-up away also leaves and cancels its order.
  SetUpPopUp(menu,
             {.place = {left, top + kPayTop, left + kPayWidth, top + kPayBottom},
              .backdrop = Backdrop::kPlain,
              .staysAgainst = AtAnyStage<kMessage | kOtherPage | kAttractScreen | kOtherKey>},
             {.Destroy = CancelOrder, .HandleLBtnUp = ViewHandleLBtnUpShell, .Draw = DrawCode});
}

void TopMenuPaPaPaPayResultCreate(WindowRecord& menu) {
  SetUpPopUp(
      menu,
      {.place = {419, 183, 839, 543}, .backdrop = Backdrop::kPlain, .staysAgainst = AtAnyStage<kAnything>},
      {.Destroy = DropSkin, .HandleLBtnUp = RunResultCommand, .Draw = DrawResult});
}

}  // namespace ktv
