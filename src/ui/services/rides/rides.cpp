// Two fields and a button that orders the ride; below them what has become of the room's earlier orders.

#include "ui/services/rides/rides.h"

#include <array>
#include <string>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/business.h"
#include "ktv/net/servers.h"
#include "ktv/net/typed_value.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/qr_box.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/errand.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/ride_notice.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/rides";

// The lowest digit of a button's command.
enum Kind : uint32_t {
  // Zero, so a command whose lowest hex digit is 0 means leaving the page; RunCommand then tells
  // home from back by the whole command.
  kLeave,
  kFirstField,
  kSecondField,
  kOrderTaxi,
  kOrderDrivers,
  kTaxiPicture,
  kTaxiLabel,
  kDriverLabel,
  kRefresh
};
constexpr uint32_t kOwnButtons = 0x69000000;
// Keeps the lowest four bits, so 0x69000003 gives kOrderTaxi. Kinds therefore have to stay below
// 16, and a digit from 9 to 15 matches no name and falls to the default branches.
Kind KindOf(uint32_t command) { return Kind(command & 0xF); }

constexpr int kFieldTop = 185, kFieldSize = 18, kWidestDestination = 274, kLongestDestination = 90;
constexpr uint32_t kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;

// `most` is the limit handed to the keyboard and `right` the edge handed to the canvas.
// `onlyDigits` does two jobs: it restricts the keyboard, and it exempts the field from
// FitDestination.
struct FieldLook {
  const char *label, *hint;
  int labelLeft, left, right, most;
  bool onlyDigits;
};
// Everything in which the two pages differ. The functions below read it through ride.service, so
// one set of them serves both, and a new difference belongs here rather than in another branch.
struct Service {
  FieldLook fields[2];
  Kind order;
  const char *listRequest, *orderRequest, *secondKey, *failure, *logged;
  int notice;
};
constexpr Service kTaxi = {{{"手机号:", "方便与您联系", 269, 338, 700, 11, true},
                            {"目的地:", "请输入您的目的地", 509, 580, 884, kLongestDestination, false}},
                           kOrderTaxi,
                           "GetKTVTaxiMsgInfo",
                           "SubmitRoomTakingTaxi",
                           "End",
                           "打车失败",
                           "TaxiInfo",
                           kTaxiMessageMenu};
constexpr Service kDrivers = {
    {{"手机号:", "", 269, 338, 700, 11, true}, {"司机人数:", "", 509, 600, 884, 4, true}},
    kOrderDrivers,
    "GetKTVInsteadDriverMsgInfo",
    "SubmitRoomGetDriver",
    "Count",
    "代驾失败",
    "DriverInfo",
    kDrivingMessageMenu};

// ---- Data

struct TaxiMsgRecord {
  // Not stored in reading order: DrawOrders writes `first`, `highlighted` and `main` on one line
  // and `secondLine` below them.
  char first[16], main[100], secondLine[100], highlighted[16];
};
struct TaxiSubmitReply {
  char text[256], codeAddress[256];
};
// 16 + 100 + 100 + 16 = 232 and 256 + 256 = 512; an array length that alters a total stops the
// build.
static_assert(sizeof(TaxiMsgRecord) == 232 && sizeof(TaxiSubmitReply) == 512);

struct Field {
  std::string text;
  // Until it is set the field shows its hint; afterwards it shows its text, even an empty one.
  bool wasTapped = false;
};
constexpr int kNoField = -1;
// One state for both pages. Create fills it and Destroy resets it, so `view` is null while neither
// is open.
struct {
  WindowRecord* view = nullptr;
  const Service* service = &kTaxi;
  std::array<Field, 2> fields;
  int edited = kNoField;
  bool isOrdered = false;  // since a field was tapped last
  // Whether the last list that AskOrders requested was answered. Without that, AwaitOrder has no
  // earlier count worth comparing with.
  bool areOrdersKnown = false;
  uint32_t taxis = 0;
} ride;

bool IsTaxi() { return ride.service == &kTaxi; }

// Takes the service as a parameter and leaves `ride` alone, because AwaitOrder also runs it as the
// work of an errand.
Answer<TaxiMsgRecord> QueryOrders(const Service& service) {
  return Query<TaxiMsgRecord>(Ask::kCloudSongs,
                              CommandLine(service.listRequest).Add("roomip", m_szMyIP).End());
}

void AskOrders(WindowRecord& view, const char* caller) {
  auto orders = QueryOrders(*ride.service);
  // Read before the answer is moved into the view. The total tested afterwards is 0 for a failed
  // request and for an empty list alike, hence the double wording of the log line.
  ride.areOrdersKnown = orders.answered;
  view.Take(std::move(orders));
  if (view.lDBTotal == 0) DebugLog(kSource, __LINE__, "%s Get data error or Data is null", caller);
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  if (IsTaxi()) {
    const auto taxis = Query<uint32_t>(Ask::kCloudSongs, "GetKTVTaxiNumInfo\r\n\r\n");
    if (taxis.empty()) KRDebugFunction(kSource, __LINE__, "NewTaxiViewInitialize Get Num error!");
    ride.taxis = taxis.empty() ? 0 : taxis[0];
  }
  AskOrders(view, "NewTaxiViewInitialize");
  // Reports success even when both requests failed: the page then opens with 0 taxis and no
  // orders, and the guests can still order.
  return 1;
}

// ---- Drawing

TextStyle Style(int size, uint32_t colour) { return {LanguageFont(1), size, colour, true}; }

void UpdateButton(Hotspot& button) {
  auto heldIf = [](bool isHeld) { return isHeld ? kHeld : kNormal; };
  switch (const Kind kind = KindOf(button.dwID)) {
    case kFirstField:
    case kSecondField:
      // kFirstField is 1 and kSecondField 2, so the difference is the field's index, 0 or 1.
      // kNoField is -1 and holds down neither.
      return SetLive(button, heldIf(ride.edited == int(kind - kFirstField)));
    case kOrderTaxi:
    case kOrderDrivers:
      // The page has a button for each service, and the one that isn't this service's is not live.
      // The other looks held from the order until Edit clears isOrdered.
      return SetLiveIf(button, kind == ride.service->order, heldIf(ride.isOrdered));
    case kTaxiPicture:
    case kTaxiLabel:
      return SetLiveIf(button, IsTaxi());
    case kDriverLabel:
      return SetLiveIf(button, !IsTaxi());
    case kRefresh:
      // Compared as a whole, because another button's command may also end in 8.
      return SetLiveIf(button, button.dwID == (kOwnButtons | kRefresh));
    default:
      return SetLive(button);
  }
}

// The measure of a text leaves out the blanks at its end.
int WidthWithBlanks(Canvas& canvas, const std::string& text, const TextStyle& style) {
  // A visible character behind the text turns the blanks at the end into blanks in the middle,
  // which are measured; its own width is then taken off. If the text with it measures 60 and the
  // character 18, the result is 42.
  return canvas.Width(text + "你", style) - canvas.Width("你", style);
}

void DrawField(Canvas& canvas, int n) {
  const FieldLook& look = ride.service->fields[n];
  const Field& field = ride.fields[size_t(n)];
  const TextStyle style = Style(kFieldSize, kBlack);
  canvas.Write(look.labelLeft, kFieldTop, look.label, style);
  canvas.Write(look.left, kFieldTop, field.wasTapped ? field.text : look.hint, style, look.right);
  // The cursor stands behind the typed text. Edit sets wasTapped together with `edited`, so the
  // text measured here is the one just drawn and not the hint.
  if (ride.edited == n)
    canvas.Write(look.left + WidthWithBlanks(canvas, field.text, style), kFieldTop, "|",
                 Style(kFieldSize, 0xFFFF0000), look.right);
}

void DrawOrders(Canvas& canvas, std::span<const TaxiMsgRecord> orders) {
  constexpr int kLeft = 337, kWidth = 590, kMostLines = 5, kSize = 20, kPitch = 44, kToSecondLine = 32;
  const TextStyle plain = {LanguageFont(1), kSize, kWhite},
                  highlighted = {LanguageFont(1), kSize, 0xFFFEB311};
  int y = 342, lines = 0;
  for (const TaxiMsgRecord& order : orders) {
    // Tested only where an order starts, so an order that has begun also gets its second line. A
    // one-line order moves y by 44; a two-line one by 32 + 44 = 76, so after the first at 342 the
    // next stands at 418.
    if (lines++ >= kMostLines) return;
    int x = canvas.Write(kLeft, y, gbk::Field(order.first), plain);
    x = canvas.Write(x, y, gbk::Field(order.highlighted), highlighted);
    canvas.Write(x, y, gbk::Field(order.main), plain, x + kWidth);
    if (order.secondLine[0]) {
      canvas.Write(kLeft, y += kToSecondLine, gbk::Field(order.secondLine), plain, kLeft + kWidth);
      ++lines;
    }
    y += kPitch;
  }
}

int Draw(WindowRecord& view, int) {
  for (Hotspot& button : view.Hotspots()) UpdateButton(button);
  Canvas canvas(BeginFlatPage(view));
  // The order matters: UpdateButton makes the service's label live, BeginFlatPage runs with it in
  // that state, and only then is it hidden. The next drawing makes it live again first.
  for (Kind label : {kTaxiLabel, kDriverLabel}) {
    if (Hotspot* drawn = view.Find(kOwnButtons | label)) SetHidden(*drawn);  // from the pen
  }
  if (IsTaxi()) canvas.WriteCentred(716, 118, std::to_string(ride.taxis), Style(kFieldSize, 0xFFFF7800));
  DrawField(canvas, 0);
  DrawField(canvas, 1);
  DrawOrders(canvas, view.Records<TaxiMsgRecord>());
  return 1;
}

// A field keeps its text while it is pressed.
void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  // No button means the whole page is to be shown; it counts as kLeave and so passes the test
  // below.
  const Kind kind = button ? KindOf(button->dwID) : kLeave;
  if (kind != kFirstField && kind != kSecondField && kind != kTaxiPicture) ShowFlatPage(view, button, code);
}

// ---- Typing

// What the field has no room for is left out, and the keyboard takes no more until there is room again.
void FitDestination(std::string& text) {
  Canvas canvas(nullptr);
  auto isTooWide = [&] { return canvas.Width(text, Style(kFieldSize, kBlack)) > kWidestDestination; };
  // The limit is set while the text still has its excess. If 30 bytes are too wide, the limit
  // becomes 29; if the last character has two bytes, the loop then leaves 28. A text that fits
  // brings the limit back to kLongestDestination.
  LimitTyping(isTooWide() ? int(text.size()) - 1 : kLongestDestination);
  while (isTooWide()) text.erase(gbk::Before(text, text.size()));
}

void Take(const char* text) {
  if (ride.edited == kNoField) return;
  // A reference to the stored text, so that FitDestination shortens the field itself and not a
  // copy.
  std::string& typed = ride.fields[size_t(ride.edited)].text = text;
  if (!ride.service->fields[ride.edited].onlyDigits) FitDestination(typed);
  RefreshFlatPage(*ride.view);
}

void EndTyping() {
  ride.edited = kNoField;
  // Destroy resets `ride`, and after that there is no view left to draw.
  if (ride.view) ride.view->Draw();
}

void Edit(WindowRecord& view, int n) {
  // While a pop-up is open, a tap on a field only closes it; the field has to be tapped again to
  // be edited.
  if (gpCurTopMenu) return CloseTopMenu();
  // Set before the keyboard opens, since Take drops whatever arrives while no field is being
  // edited.
  ride.edited = n;
  ride.fields[size_t(n)].wasTapped = true;
  ride.isOrdered = false;
  RefreshFlatPage(view);
  const FieldLook& look = ride.service->fields[n];
  OpenSpellingKeyboard(kTaxiSpellMenu, {.text = ride.fields[size_t(n)].text,
                                        .most = look.most,
                                        .onlyDigits = look.onlyDigits,
                                        .changed = Take,
                                        .closed = EndTyping});
}

// ---- Commands

void KeepAnswer(const TaxiSubmitReply& reply) {
  const std::string address(gbk::Field(reply.codeAddress));
  gbk::Copy(gCallTaxiDcInfo.text, gbk::Field(reply.text));
  DebugLog(kSource, __LINE__, "%s:%s", ride.service->logged, gCallTaxiDcInfo.text);
  const QrCode code = QrCode::FromAddress(address);
  // Without a picture the notice keeps its text, and its size and code stay as Order cleared them.
  if (!code.picture)
    return DebugLog(kSource, __LINE__, "Error: KRImageLoadSync == NULL: %s", address.c_str());
  const int width = gCallTaxiDcInfo.width = WidthOf(code.picture),
            height = gCallTaxiDcInfo.height = HeightOf(code.picture);
  if (HDC white = CreateCompatibleDCEx(ghDC, width, height)) {
    // From here gCallTaxiDcInfo.code owns the picture, which keeps `white` valid for the drawing
    // below and for the notice later.
    gCallTaxiDcInfo.code = OwnPicture(white);
    DrawQrBox(white, code, {.place = {0, 0, width, height}, .corners = QrCorners::kSquare});
  }
}

// A slow cloud may have taken it: then it stands in the list a little later.
Errand lateOrder;

void AwaitOrder(const WindowRecord& view, const Service& service) {
  constexpr int kLateMs = 4000;
  // Asks for the list again and compares its length with the one known now: 2 before and 3 after
  // means the order was taken, 2 again brings the failure message. `service` may be captured by
  // reference because both services are constants that outlive the page.
  lateOrder.Start(
      "late ride", [&service] { return QueryOrders(service); },
      [&service, known = view.lDBTotal](Answer<TaxiMsgRecord> orders) {
        // Counted before the next line moves the records into the view.
        const bool isTaken = ride.areOrdersKnown && int(orders.size()) > known;
        if (orders.answered) ride.view->Take(std::move(orders));
        RefreshFlatPage(*ride.view);
        if (!isTaken) KRMessageBox(service.failure, kFailure);
      },
      kLateMs);
}

void Order(WindowRecord& view) {
  // While the fate of an unanswered order is open, another tap must not send a second one.
  if (lateOrder.IsUnderWay()) return;
  const Service& service = *ride.service;
  ride.isOrdered = true;
  // Shows the button held before the request, which keeps this function waiting until it returns.
  RefreshFlatPage(view);
  CommandLine request(service.orderRequest);
  request.Add("Ip", m_szMyIP)
      .Add("Mobile", TypedValue(ride.fields[0].text))
      .Add(service.secondKey, TypedValue(ride.fields[1].text));
  const auto reply = QueryOnce<TaxiSubmitReply>(Ask::kCloudSongs, request.End());
  // Cleared whatever the reply was, so that no notice shows the text or code of an earlier ride.
  gCallTaxiDcInfo = {};
  // No answer leaves the outcome open and is looked into later; an answer without a record is a
  // refusal and is reported at once.
  if (!reply.answered) return AwaitOrder(view, service);
  if (reply.empty()) return KRMessageBox(service.failure, kFailure);
  KeepAnswer(reply[0]);
  AskOrders(view, "NewTaxiViewHandleLBtnUp");
  RefreshFlatPage(view);
  OpenTopMenu(service.notice);
}

void AskAgain(WindowRecord& view) {
  // Empties the list on the screen first, so the guests see that something happens while the
  // request runs.
  view.lDBTotal = 0;
  RefreshFlatPage(view);
  AskOrders(view, "NewTaxiViewHandleLBtnUp");
  RefreshFlatPage(view);
}

int RunCommand(WindowRecord& view, uint32_t command) {
  const Kind kind = KindOf(command);
  // Any command ending in 0 arrives here, and all but kHomeCommand are treated as back.
  if (kind == kLeave) return RunBackOrHome(view, command == kHomeCommand ? kHomeCommand : kBackCommand);
  if (kind == kFirstField || kind == kSecondField) Edit(view, int(kind - kFirstField));
  if (kind == ride.service->order) Order(view);
  if (kind == kRefresh) AskAgain(view);
  return 1;
}

void Destroy(WindowRecord& view) {
  constexpr int kOnlineModule = 2;
  // Dropped before `ride` is reset, because the errand's last step uses ride.view.
  lateOrder.Drop();
  ride = {};
  gnLabelViewFlag = 1;
  if (gnNewModuleType == kOnlineModule) DropSavedBackground(&view);
}

void Create(WindowRecord& view, const Service& service) {
  // State left from an earlier page goes first; view and service must then be in place before
  // Initialize and Draw run, as both read ride.service.
  ride = {};
  ride.view = &view;
  ride.service = &service;
  gnLabelViewFlag = 0;
  SetUpFlatPage(view, {.background = PageBackground::kOwn, .keptSkin = kTaxiView},
                {.Destroy = Destroy,
                 .Initialize = Initialize,
                 .LBtnDown = ViewLBtnDownNormal,
                 .HandleLBtnUp = RunCommand,
                 .Draw = Draw,
                 .Show = Show});
  KR3D_UpdateBGSurface();
}

}  // namespace

void CallTaxiViewCreate(WindowRecord& view) { Create(view, kTaxi); }
void DrivingViewCreate(WindowRecord& view) { Create(view, kDrivers); }

}  // namespace ktv
