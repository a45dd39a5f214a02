// Lottery pay pop-up: consent and sum, the agreement's text, the order's QR code. The guest pays on his
// phone; the box asks nothing more about the order.

#include <algorithm>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/service_info.h"
#include "ui/bars/panels.h"
#include "ui/lists/qr_box.h"
#include "ui/lists/text_sheet.h"
#include "ui/services/lottery/lottery.h"
#include "ui/services/lottery/page.h"
#include "ui/window/buttons.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

using namespace lottery;

namespace {

// Runs one pop-up through three stages held in dwTopID: consent with the sum, the agreement's
// text, the order's QR code. GoTo moves between them: it forgets the old stage's answer, sets the
// new stage, starts its question if it has one and refreshes. An errand returns a delivery, which
// stores the answer and calls ShowAnswer to draw it. Drawing and button looks follow from the
// stage, hasAnswer and the consent flag, so a change to any of these needs a redraw. The order is
// placed only on the way to the QR code, after Pay has checked consent and WhatForbidsOrder.
enum Stage : uint32_t {  // dwTopID
  kConfirm = kLotteryPayPopUp,
  kAgreement = kLotteryAgreementPopUp,
  kQrCode = kLotteryCodePopUp
};
enum Command : uint32_t {
  kClose = 0x11300000,
  kConsentBox = 0x1130e001,
  kReadAgreement = 0x1130e002,
  kConsentText = 0x1130e003,
  kPay = 0x1130f001,
  kCancel = 0x1130f002,
  kBackToConfirm = 0x1130f003,
};
// Keeps the highest and the lowest hex digit of the id's lower half: 0x1130f002 gives 0xF002. Ids
// that differ elsewhere count as the same kind of button.
constexpr uint32_t ClassOf(uint32_t id) { return id & 0xF00F; }
// Kinds of button that belong to a single stage. SetLooks turns them off in the others; a kind
// without a row, such as that of kClose, is not limited here.
constexpr struct {
  uint32_t id;
  Stage stage;
} kOnlyIn[] = {{0xA000, kQrCode},           {kConsentBox, kConfirm}, {kReadAgreement, kConfirm},
               {kConsentText, kConfirm},    {kPay, kConfirm},        {kCancel, kConfirm},
               {kBackToConfirm, kAgreement}};

constexpr int kLeft = 335, kTop = 104;
constexpr uint32_t kTitleGreen = 0xFF79DE00;

void ShowAgreement();

bool gnIsSelectLotteryContent = true;  // he consents
// Tells "still waiting" from "came back empty": the agreement and the QR box are drawn only once
// this is true.
bool hasAnswer = false;                // to the question of this stage
QrCode code;
PixelList agreement({.pane = {kLeft + 83, kTop + 133, kLeft + 517, kTop + 357},
                     .pitch = TextSheet::kPitch,
                     .slack = 0,
                     .glide = nullptr},
                    ShowAgreement);
Errands errands;

WindowRecord& Menu() { return gTopMenu[kLotteryPayMenu]; }

// ---- Questions

void ShowAnswer() {
  hasAnswer = true;
  Menu().Draw();
  if (!IsFullScreenVideo()) Menu().Show();
}

// LinesOf gives views, and the text they look into ends with this call. The delivery runs later,
// so it takes the lines as strings of its own.
Errands::Delivery FetchAgreement() {
  const std::string text = AskAgreement();
  const std::vector<std::string_view> lines = LinesOf(text);
  DebugLog(kSource, __LINE__, "NLINE:%d", int(lines.size()) - 1);
  return [lines = std::vector<std::string>(lines.begin(), lines.end())] {
    constexpr int kWidth = 414;
    // The painter holds its own copy of the lines, as it is called for rows long after the
    // delivery has ended.
    agreement.Fill(int(lines.size()),
                   [lines](HDC to, int row) { Canvas(to).Write(0, 0, lines[size_t(row)], {}, kWidth); });
    ShowAnswer();
  };
}

// Game and bets are copied when the errand is made, so later changes to the globals don't reach
// this order. Without an address the code stays empty, but ShowAnswer still runs and the stage
// counts as answered.
Errands::Errand PlaceOrder() {
  return [game = GameCode(gLotterySwitch.defaultGame), bets = gLotteryPlayData] {
    const std::optional<std::string> address = OrderTicket(game, bets);
    const QrCode fetched = address ? QrCode::FromAddress(*address) : QrCode();
    if (address && !fetched.picture)
      DebugLog(kSource, __LINE__, "Get Lottery TwoCodeUrl ERROR: %s", address->c_str());
    return [fetched] {
      code = fetched;
      ShowAnswer();
    };
  };
}

// Serves both a change of stage and the pop-up's end. Consent is not reset here, so it survives a
// visit to the agreement.
void ForgetStage(WindowRecord&) {
  errands.Drop();
  hasAnswer = false;
  code = {};
  agreement.Clear();
}

// ---- Drawing

void SetLooks(WindowRecord& menu) {
  for (Hotspot& button : menu.Hotspots()) {
    const uint32_t kind = ClassOf(button.dwID);
    const bool isElsewhere = std::ranges::any_of(
        kOnlyIn, [&](const auto& row) { return ClassOf(row.id) == kind && row.stage != menu.dwTopID; });
    // The whole id is compared, because by ClassOf the close button would be 0 as well.
    const bool isUnderAgreement = menu.dwTopID == kAgreement && (button.dwID == 0 || button.dwID == 3);
    HotspotState state = kNormal;
    if (kind == ClassOf(kConsentBox) && gnIsSelectLotteryContent) state = kHeld;
    if (kind == ClassOf(kPay) && !gnIsSelectLotteryContent) state = kDisabled;
    SetLiveIf(button, !isElsewhere && !isUnderAgreement, state);
  }
}

void DrawSum(HDC to) {
  const LotteryPlayData& bets = gLotteryPlayData;
  Canvas(to).Write(kLeft + 189, kTop + 176, CommandText("您共选择了%d注，共%d元", bets.Bets(), bets.Yuan()),
                   {.font = LanguageFont(1), .colour = 0xFF6BB81A});
}

void DrawAgreement(HDC to) {
  // Nothing is written while the answer is awaited; otherwise the "no data" line would show before
  // the text has come.
  if (!hasAnswer) return;
  Canvas canvas(to);
  if (agreement.Rows() == 0) return canvas.WriteCentred(kLeft + 343, kTop + 200, "暂无资料~~~~", {});
  canvas.Write(kLeft + 189, kTop + 82, "KTV购彩用户服务协议",
               {.font = LanguageFont(1), .size = 20, .colour = kTitleGreen});
  agreement.Draw(to);
}

void DrawOrder(HDC to) {
  const TextStyle hint = {.font = LanguageFont(1), .size = 18, .colour = 0xFFECE9E9};
  Canvas canvas(to);
  canvas.Write(kLeft + 119, kTop + 80, "请使用微信扫描二维码",
               {.font = LanguageFont(1), .colour = kTitleGreen});
  canvas.Write(kLeft + 174, kTop + 386, "手动关注微信公众号乐唱趣游", hint);
  canvas.Write(kLeft + 147, kTop + 406, "在我的账户中就可以看到彩票的信息", hint);
  if (hasAnswer)
    DrawQrBox(to, code,
              {.place = {kLeft + 192, kTop + 140, 200, 200}, .notice = {{kLeft + 162, kTop + 220}}});
}

int Draw(WindowRecord& menu, int) {
  SetLooks(menu);
  const HDC to = BeginPopUp(menu);
  if (menu.dwTopID == kConfirm) DrawSum(to);
  if (menu.dwTopID == kAgreement) DrawAgreement(to);
  if (menu.dwTopID == kQrCode) DrawOrder(to);
  return 1;
}

// The list's own way to repaint: only its area is drawn and shown again, not the whole pop-up.
void ShowAgreement() {
  agreement.Draw(ContentOf(Menu()));
  ShowContent(Menu(), ContentOf(Menu()), agreement.Area());
}

// The consent box is left out: RunCommand refreshes the whole pop-up after it flips the flag.
void Show(WindowRecord& menu, Hotspot* button, int32_t how) {
  if (!button || button->dwID != kConsentBox) ShowFramed(menu, button, how);
}

// ---- Commands and pen

void GoTo(WindowRecord& menu, Stage stage, std::vector<Errands::Errand> questions = {}) {
  // Must come before Run: it drops errands, and would drop the new stage's question too.
  ForgetStage(menu);
  menu.dwTopID = stage;
  if (!questions.empty()) errands.Run(std::move(questions));
  RefreshPopUp(menu);
}

// Sales may have ended, or those of the next issue begun, while he was reading.
void Pay(WindowRecord& menu) {
  // GoTo leaves kConfirm at once, so a second press of the pay button ends here and places no
  // second order.
  if (menu.dwTopID != kConfirm || !gnIsSelectLotteryContent) return;
  const char* reason = WhatForbidsOrder();
  if (!reason) return GoTo(menu, kQrCode, {PlaceOrder()});
  ClosePopUp(menu);
  KRMessageBox(reason, kFailure);
}

int RunCommand(WindowRecord& menu, uint32_t command) {
  if (command == kConsentBox) {
    gnIsSelectLotteryContent = !gnIsSelectLotteryContent;
    RefreshPopUp(menu);
  }
  // FetchAgreement is itself the errand, whereas PlaceOrder is called to make one.
  if (command == kReadAgreement) GoTo(menu, kAgreement, {FetchAgreement});
  if (command == kBackToConfirm) GoTo(menu, kConfirm);
  if (command == kPay) Pay(menu);
  if (command == kCancel || command == kClose) ClosePopUp(menu);
  return 1;
}

void PenDown(WindowRecord& menu, uint32_t tick, int x, int y) {
  if (menu.dwTopID == kAgreement) agreement.PenDown(tick, x, y);
  Hotspot* button = ButtonAt(menu, x, y);
  if (!button || button->dwID == kConsentText) return;
  // The next SetLooks sets the state again from the consent flag.
  if (button->dwID == kConsentBox) button->wState = kNormal;  // a held button would take no press
  PressButtonAt(menu, x, y);
}

void PenMove(WindowRecord&, uint32_t tick, int, int y) { agreement.PenMove(tick, y); }

void PenUp(WindowRecord& menu, uint32_t, int x, int y) {
  agreement.PenUp(x, y);
  ReleaseButtonAt(menu, x, y);
}

}  // namespace

// Consent starts as given each time the pop-up is made, whatever he chose before.
void LotteryPayPeTopMenuCreate(WindowRecord& menu) {
  gnIsSelectLotteryContent = true;
  SetUpPopUp(menu,
             {.place = {kLeft, kTop, 931, 600},
              .shadows = {42, 54, 54, 42},
              .staysAgainst = [](const WindowRecord& window) -> uint8_t {
                return window.dwTopID == kQrCode ? kAnything : 0;
              }},
             {.Destroy = ForgetStage,
              .LBtnUp = PenUp,
              .LBtnDown = PenDown,
              .MouseMove = PenMove,
              .HandleLBtnUp = RunCommand,
              .Draw = Draw,
              .Show = Show});
}

}  // namespace ktv
