#include "ui/services/staff_call/call_staff.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/staff_call.h"
#include "ui/window/canvas.h"
#include "ui/window/glide.h"
#include "ui/window/message_box.h"
#include "ui/window/pop_up.h"
#include "ui/window/pop_up_frame.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "widget/krdc.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt dwallType{0}, gnUseTovelService{0};

bool CallStaff(int type, bool lightsOnAnyBox, const StaffId* by) {
  const ActResult call = SendStaffCall(type, lightsOnAnyBox, by);
  if (call.done())
    KRSecondaryMessageBox("呼叫成功!", kSuccess);
  else
    KRSecondaryMessageBox(call.ReasonOr("呼叫失败!"), kFailure);
  return call.done();
}

namespace {

constexpr char kSource[] = "ui/call_staff";

// ---- The call

void CancelCall() {
  if (CancelStaffCall())
    KRMessageBox("取消呼叫成功", kSuccess);
  else
    KRSecondaryMessageBox("通讯失败", kFailure);
}

// ---- The strip of tiles, dragged sideways when there are more than it has room for

constexpr KRRect kStrip = {82, 163, 582, 322};  // in the pop-up
constexpr int kStripWidth = 500, kStripHeight = 159;
constexpr int kTile = 80, kPitch = 85, kMargin = 50, kTilesAtRest = 5;
constexpr int kTapRange = 19;

struct Strip {
  int offset = kMargin;  // of the first tile's left edge
  int tiles = 0;
  int pressed = -1;
  bool dragged = false;
  int downX = 0, lastX = 0, lastStep = 0;
  MemoryDC picture;

  std::vector<TovelService> services;  // of the partner's system; empty: the venue's own kinds of calls
  int selected = -1;                   // a service that asks how many
  int quantity = 1;

  bool CanMove() const { return tiles > kTilesAtRest; }
  void Move(int step) {
    offset = std::min(offset + step, kMargin);
    offset = std::max(offset, std::min(kStripWidth - 25 - kPitch * tiles, kMargin));
  }
};
Strip strip;

int TileAt(const WindowRecord& menu, int x, int y) {
  const KRRect place = PlaceOf(menu, kStrip);
  if (x < place.left || x > place.right || y < place.top || y > place.bottom) return -1;
  const int along = x - place.left - strip.offset;
  return along >= 0 && along % kPitch < kTile && along / kPitch < strip.tiles ? along / kPitch : -1;
}

bool IsCancelTile(int tile) { return gnShowCancelCall && strip.services.empty() && tile == strip.tiles - 1; }

// What the tile of a service grows when it asks how many; places inside the tile.
enum QuantityButton : uint32_t { kFewer = 0x11301001, kMore, kCallService };
struct QuantityPlace {
  QuantityButton command;
  KRRect place;
  std::string_view caption;
};
constexpr QuantityPlace kQuantityPlaces[] = {{kFewer, {0, 100, 28, 128}, "-"},
                                             {kMore, {52, 100, 80, 128}, "+"},
                                             {kCallService, {3, 130, 77, 156}, "呼叫"}};

void Redraw(WindowRecord& menu) {
  menu.Draw();
  menu.Show();
}

// ---- Drawing

void DrawQuantity(Canvas& canvas, int x) {
  const TextStyle style = {.size = 16, .colour = 0xFFFFFFFF, .laidOut = true};
  for (const QuantityPlace& button : kQuantityPlaces) {
    const KRRect place = {x + button.place.left, button.place.top, x + button.place.right,
                          button.place.bottom};
    if (place.left < 0 || place.right > kStripWidth) continue;
    ClearArea(strip.picture.get(), place, 0x55FFFFFF);
    canvas.WriteCentred((place.left + place.right) / 2, place.top + 5, button.caption, style);
  }
  if (x >= 0 && x + kTile <= kStripWidth)
    canvas.WriteCentred(x + kTile / 2, 105, std::to_string(strip.quantity), style);
}

void DrawTile(Canvas& canvas, int x, std::string_view name, bool pressed) {
  const int kTextTop = strip.services.empty() ? 70 : 45;
  constexpr int kLargest = 20, kSmallest = 14;
  const HDC to = strip.picture.get();
  const KRRect seen = {std::max(x, 0), 0, std::min(x + kTile, kStripWidth), kStripHeight};
  if (seen.right <= seen.left) return;
  ClearArea(to, seen, pressed ? 0xFFFFFFFF : 0x33FFFFFF);
  TextStyle style = {.size = kLargest, .colour = pressed ? 0xFF303030 : 0xFFFFFFFF, .laidOut = true};
  while (style.size > kSmallest && canvas.Width(name, style) > kTile - style.size / 2) style.size -= 2;
  const std::string_view text = canvas.Fit(name, style, kTile - style.size / 2);
  const int left = x + (kTile - canvas.Width(text, style)) / 2;
  if (left >= 0) canvas.Write(left, kTextTop, text, style, kStripWidth);
}

int Draw(WindowRecord& menu, int) {
  ClearArea(ghScrMemDC2, menu.rcWindow);
  if (!strip.picture) return 1;
  ClearArea(strip.picture.get(), {0, 0, kStripWidth, kStripHeight});
  {
    Canvas canvas(strip.picture.get());
    int x = strip.offset, tile = 0;
    for (const CallType& type : menu.Records<CallType>()) {
      DrawTile(canvas, x, gbk::Field(type.name), tile == strip.pressed);
      if (!strip.services.empty() && x >= 0 && x + kTile <= kStripWidth)
        canvas.WriteCentred(x + kTile / 2, 75, strip.services[tile].secondLine,
                            {.size = 14, .laidOut = true});
      if (tile == strip.selected) DrawQuantity(canvas, x);
      ++tile;
      x += kPitch;
    }
  }
  const KRRect place = PlaceOf(menu, kStrip);
  KRBitBlt(ghScrMemDC2, place.left, place.top, kStripWidth, kStripHeight, strip.picture.get(), 0, 0);
  return 1;
}

void Show(WindowRecord& menu, Hotspot* button, int32_t code) {
  if (!button) ShowPopUp(menu, code);
}

// ---- The pen

void Press(WindowRecord& menu, uint32_t, int x, int y) {
  strip.pressed = TileAt(menu, x, y);
  strip.dragged = false;
  strip.downX = strip.lastX = x;
  strip.lastStep = 0;
  if (strip.pressed >= 0 && !strip.CanMove()) Redraw(menu);
}

void Drag(WindowRecord& menu, uint32_t, int x, int) {
  if (!strip.CanMove()) return;
  if (std::abs(x - strip.downX) > kTapRange) {
    strip.dragged = true;
    strip.pressed = -1;
  }
  if (strip.dragged) {
    strip.lastStep = x - strip.lastX;
    strip.Move(strip.lastStep);
    Redraw(menu);
  }
  strip.lastX = x;
}

void Fling(WindowRecord& menu) {
  const int direction = strip.lastStep < 0 ? -1 : 1;
  RunFling(std::abs(strip.lastStep), {.cap = 30, .untilTouch = false}, [&](int step) {
    const int before = strip.offset;
    strip.Move(direction * step);
    Redraw(menu);
    return strip.offset != before;
  });
}

void Release(WindowRecord& menu, uint32_t, int x, int y) {
  constexpr int kSlowest = 5, kPressedMs = 100;
  if (strip.dragged && std::abs(strip.lastStep) > kSlowest) return Fling(menu);
  const int tile = strip.pressed;
  if (tile < 0) return;
  if (strip.CanMove()) {  // there the press may have been the start of a drag, so it shows only now
    Redraw(menu);
    SleepMs(kPressedMs);
  }
  strip.pressed = -1;
  Redraw(menu);
  if (TileAt(menu, x, y) != tile) return;
  const KRRect place = PlaceOf(menu, kStrip);
  const KRPoint inside = {x - place.left - strip.offset - kPitch * tile, y - place.top};
  for (const QuantityPlace& button : kQuantityPlaces) {
    if (tile == strip.selected && KRPtInRect(&button.place, inside))
      return void(menu.HandleLBtnUp(button.command));
  }
  menu.HandleLBtnUp(uint32_t(tile));
}

void CallWithStaffLogin(const CallType& type) {
  if (gpCurSecondaryTopMenu) return CloseSecondaryTopMenu();
  dwallType = type.id;
  DebugLog(kSource, __LINE__, "DWALLTYPEID:%d", type.id);
  OpenTopMenu(kStaffLoginMenu,
              {.afterInitialize = [](WindowRecord& login) { login.dwModuleID = kLoginForCallPopUp; }});
}

// ---- Services of the partner's system

void CallService(const std::string& code, int count) {
  const std::string reply = SelectTovelService(code, count);
  if (!reply.empty()) KRSecondaryMessageBox(reply, kPrompt);
}

// Only staff may call for a number of things: by card, or by a login.
void CallSelectedService() {
  constexpr int kByCard = 1;
  if (strip.selected < 0) return;
  if (GetTovelCheckType() != kByCard) {
    OpenTopMenu(kStaffLoginMenu, {.afterInitialize = [](WindowRecord& login) {
                  login.dwModuleID = kLoginForPartnerCallPopUp;
                }});
    return;
  }
  const std::string card = GetTovelCardIdNo();
  if (card.empty()) {
    gnTovelLastButtonID = kCallService;
    return KRSecondaryMessageBox("请刷卡...", kPrompt);
  }
  gpTovelStaff = GetTovelStaff(kByCard, card, "");
  if (!gpTovelStaff) return KRSecondaryMessageBox("未获取到员工信息", kPrompt);
  CallService(strip.services[strip.selected].code, strip.quantity);
}

void RunServiceCommand(WindowRecord& menu, uint32_t command) {
  constexpr int kMostThings = 99;
  if (command == kCallService) return CallSelectedService();
  if (command == kFewer || command == kMore) {
    strip.quantity = std::clamp(strip.quantity + (command == kMore ? 1 : -1), 1, kMostThings);
    return Redraw(menu);
  }
  if (command >= strip.services.size() || int(command) == strip.selected) return;
  const TovelService service = strip.services[command];
  strip.selected = service.asksQuantity ? int(command) : -1;
  strip.quantity = 1;
  Redraw(menu);
  if (!service.asksQuantity) CallService(service.code, 0);
}

int RunCommand(WindowRecord& menu, uint32_t tile) {
  if (!strip.services.empty()) return RunServiceCommand(menu, tile), 0;
  const auto types = menu.Records<CallType>();
  if (tile >= types.size()) return 0;
  const CallType type = types[tile];
  if (IsCancelTile(int(tile)))
    CancelCall();
  else if (type.extra != 0)
    CallWithStaffLogin(type);
  else
    CallStaff(type.id, true);
  return 0;
}

// ---- Opening and closing

int Initialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  strip.services = TovelServices();
  gnUseTovelService = !strip.services.empty();
  std::vector<CallType> types;
  for (const TovelService& service : strip.services) {
    gbk::Copy(types.emplace_back().name, service.name);
  }
  if (types.empty()) types = StaffCallTypes();
  if (gnShowCancelCall && strip.services.empty()) {
    CallType& cancel = types.emplace_back();
    gbk::Copy(cancel.name, "取消");
  }
  menu.lDBTotal = strip.tiles = int(types.size());
  menu.pData.reset(malloc(types.size() * sizeof(CallType) + 1));
  std::copy(types.begin(), types.end(), static_cast<CallType*>(menu.pData.get()));
  strip.picture.reset(CreateCompatibleDCEx(ghDC, kStripWidth, kStripHeight));
  return 1;
}

void Destroy(WindowRecord&) { strip = {}; }

}  // namespace

void TopmenuJustCallCreate(WindowRecord& menu) {
  menu.lPageSize = 3;
  SetUpPopUp(menu,
             {.place = {521, 248, 1185, 693},
              .shadows = {82, 82, 82, 75},
              .entrance = Entrance::kFromBar,
              .pageAgain = PageAgain::kAsItNeeds},
             {.Destroy = Destroy,
              .Initialize = Initialize,
              .LBtnUp = Release,
              .LBtnDown = Press,
              .MouseMove = Drag,
              .HandleLBtnUp = RunCommand,
              .Draw = Draw,
              .Show = Show});
}

int KRCallService() {
  gnUseTovelService = GetTovelServer() > 0 && !TovelServices().empty();
  const std::vector<CallType> types = gnUseTovelService ? std::vector<CallType>() : StaffCallTypes();
  const bool choose = gnUseTovelService || gnShowCancelCall;
  if (!choose && (types.size() == 1 || (ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_AWOKE && !types.empty()))) {
    if (ModuleOf(gpCurSecondaryTopMenu) == kMessageBoxPopUp) return CloseSecondaryTopMenu(), 2;
    if (gpCurTopMenu) return CloseTopMenu(), 3;
    return CallStaff(types[0].id, false);
  }
  if (!choose && types.empty()) {
    if (gpCurTopMenu) return CloseTopMenu(), 3;
    KRSecondaryMessageBox("获取呼叫类型失败!", kFailure);
    return 0;
  }
  if (ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_DRINK_CALLTYPE) return CloseTopMenu(), 3;
  OpenTopMenu(kCallStaffMenu);
  return 1;
}

}  // namespace ktv
