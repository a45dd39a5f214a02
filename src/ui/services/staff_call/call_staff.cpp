/*
 * Calls staff to the room, either directly or through a pop-up with a strip of tiles.
 * KRCallService and KRCallService1 choose between the two. When the pop-up opens, Initialize fills
 * the strip with the partner system's services or, if there are none, with the venue's kinds of
 * calls; whether strip.services is empty then decides how tiles look and what a tap does. Press,
 * Drag and Release share `strip` to tell a tap from a drag or a throw, and a tap ends in
 * RunCommand. Initialize has to come before drawing and touching, and Destroy empties the strip.
 */
#include "ui/services/staff_call/call_staff.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/staff_call.h"
#include "osd/shared_pictures.h"
#include "ui/services/drinks/drinks.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "widget/krdc.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

// gnTovelServiceNum is how many things are asked for; it stays between 1 and 99 and starts again
// at 1 whenever another service is tapped.
SharedInt gnUseTovelService{0}, gnTovelServiceNum{1};

bool CallStaff(int type, bool lightsOnAnyBox, const StaffId* by) {
  const ActResult call = SendStaffCall(type, lightsOnAnyBox, by);
  // Both outcomes are shown to the guests here, so callers need no message of their own; a failure
  // shows the reply's reason if it gave one.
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
// The size of kStrip, 582 - 82 and 322 - 163; these change together.
constexpr int kStripWidth = 500, kStripHeight = 159;
// Tiles of 80 with gaps of 5. Five of them from the margin end at 50 + 4 * 85 + 80 = 470 and so
// fit into 500, which is why the strip moves only from the sixth on.
constexpr int kTile = 80, kPitch = 85, kMargin = 50, kTilesAtRest = 5;
// A finger may stray this many pixels from where it came down and still be tapping.
constexpr int kTapRange = 19;

struct Strip {
  int offset = kMargin;  // of the first tile's left edge
  int tiles = 0;
  // The tile under the pen, or -1. It stays -1 on the selected tile, where pressedButton takes its
  // place.
  int pressed = -1;
  bool dragged = false;
  // Where the pen came down, where it was last, and the length of its last move, which becomes the
  // speed of a throw.
  int downX = 0, lastX = 0, lastStep = 0;
  int pressedButton = -1;  // of the selected tile, among kQuantityPlaces
  MemoryDC tile;           // each is drawn here, and then cut to the strip

  std::vector<TovelService> services;  // of the partner's system; empty: the venue's own kinds of calls
  int selected = -1;                   // a service that asks how many

  bool CanMove() const { return tiles > kTilesAtRest; }
  // The offset never exceeds the margin and never goes below 475 - 85 * tiles. With 8 tiles that
  // is -205, where the last tile ends at -205 + 595 + 80 = 470. With 5 or fewer both limits are 50
  // and nothing moves.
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
  // With `along` at 90 the rest is 5 and the tile 1; at 82 it is the gap behind tile 0 and gives
  // -1. The test for negatives is needed because -10 / 85 is 0 and would pass for the first tile.
  return along >= 0 && along % kPitch < kTile && along / kPitch < strip.tiles ? along / kPitch : -1;
}

// Initialize puts the cancel tile last, and only among the venue's own kinds of calls; this relies
// on both.
bool IsCancelTile(int tile) { return gnShowCancelCall && strip.services.empty() && tile == strip.tiles - 1; }

// What the tile of a service grows when it asks how many; places inside the tile.
enum QuantityButton : uint32_t { kFewer = 0x11301001, kMore, kCallService };
struct QuantityPlace {
  QuantityButton command;
  KRRect place;  // for the pen
};
constexpr QuantityPlace kQuantityPlaces[] = {
    {kFewer, {0, 100, 40, 130}}, {kMore, {40, 100, 80, 130}}, {kCallService, {3, 130, 77, 160}}};

int QuantityButtonAt(const WindowRecord& menu, int x, int y) {
  // The test for a selection comes first: without one, `selected` is -1, which is also what TileAt
  // returns beside the tiles.
  if (strip.selected < 0 || TileAt(menu, x, y) != strip.selected) return -1;
  const KRRect place = PlaceOf(menu, kStrip);
  const KRPoint inside = {x - place.left - strip.offset - kPitch * strip.selected, y - place.top};
  for (int n = 0; n < int(std::size(kQuantityPlaces)); ++n) {
    if (KRPtInRect(&kQuantityPlaces[n].place, inside)) return n;
  }
  return -1;
}

// The strip finds and draws them itself. As buttons they tell which taps count.
void PlaceQuantityButtons(WindowRecord& menu) {
  const int left = kStrip.left + strip.offset + kPitch * strip.selected, top = kStrip.top;
  for (const auto& [command, place] : kQuantityPlaces) {
    // Added the first time and found again at later drawings, so repeated drawing adds no
    // duplicates.
    Hotspot* button = menu.Find(command);
    if (!button) button = &menu.Hotspots().emplace_front();
    button->dwID = command;
    SetLiveIf(*button, strip.selected >= 0);
    // Worked out at each drawing, because the places move with the strip's offset and with the
    // selected tile.
    button->rcHotspot = {left + place.left, top + place.top, left + place.right, top + place.bottom};
  }
}

bool IsPressed(QuantityButton button) {
  return strip.pressedButton >= 0 && kQuantityPlaces[strip.pressedButton].command == button;
}

void Redraw(WindowRecord& menu) {
  menu.Draw();
  menu.Show();
}

// ---- Drawing

enum SkinPicture { kFewerPicture = 194, kMorePicture, kQuantityPicture };
constexpr uint32_t kWhite = 0xFFFFFFFF, kPressedInk = 0xFF303030;

// Frame `frame` of `frames` below one another.
void LayFrame(SkinPicture number, int x, int frame, int frames) {
  constexpr int kTop = 107, kOver = 49;
  const KRImage* image = gpPngPic[number];
  const MemoryDC picture(image ? CreateCompatibleDCExFromImage(ghDC, image) : nullptr);
  if (!picture) return;
  // The frames share the image's height equally: with two frames in 60 rows, frame 1 starts at row
  // 30. Width and height are cut so that nothing reaches beyond the tile.
  const int width = std::min(image->mWidth, kTile - x), pitch = image->mHeight / frames;
  const int height = std::min(pitch, kStripHeight - kTop);
  const HDC to = strip.tile.get();
  KRBitBltEx(to, x, kTop, width, height, kOver, picture.get(), 0, frame * pitch, width, height, to, x, kTop,
             width, height, 0, 255);
}

void WriteLine(Canvas& canvas, int y, std::string_view text, int size, bool isPressed = false) {
  canvas.WriteNarrow(kTile / 2, y, text,
                     {.size = size, .colour = isPressed ? kPressedInk : kWhite, .laidOut = true},
                     kTile - size / 2);
}

void DrawQuantity(Canvas& canvas) {
  const KRImage* more = gpPngPic[kMorePicture];
  LayFrame(kQuantityPicture, 20, 0, 1);
  // The pressed state serves as the frame number: 0 for the upper picture, 1 for the lower.
  LayFrame(kFewerPicture, 0, IsPressed(kFewer), 2);
  if (more) LayFrame(kMorePicture, std::max(kTile - more->mWidth, 0), IsPressed(kMore), 2);
  WriteLine(canvas, 108, std::to_string(gnTovelServiceNum), 16);
  ClearArea(strip.tile.get(), {3, 130, 77, 154}, IsPressed(kCallService) ? kWhite : 0x55FFFFFF);
  WriteLine(canvas, 135, "呼叫", 16, IsPressed(kCallService));
}

// A long one takes two lines, as large as they have room for. In the smallest letters its end matters more
// than whole words.
void WriteName(Canvas& canvas, std::string_view name, bool isPressed) {
  constexpr int kLargest = 20, kSmallest = 12;
  const auto fit = [&](std::string_view text, int size) {
    return canvas.Fit(text, {.size = size, .laidOut = true}, kTile - size / 2);
  };
  // Whether one line will do is judged at size 16, though the line is written at kLargest.
  if (fit(name, 16) == name) return WriteLine(canvas, 70, name, kLargest, isPressed);
  // Tries 20, 18, 16, 14 and 12. At each size the first line takes the whole words that fit, and
  // the size is accepted if the second line shows all the rest. At 12 there is no further try, so
  // the first line takes as many letters as fit, even from the middle of a word.
  for (int size = kLargest; size >= kSmallest; size -= 2) {
    const auto showsAll = [&](std::string_view first) {
      const std::string_view second = name.substr(first.size());
      return fit(second, size) == second;
    };
    const std::string_view line = fit(name, size);
    std::string_view first = WholeWords(line, name);
    if (!showsAll(first)) {
      if (size > kSmallest) continue;
      first = line;
    }
    // Smaller letters start lower, by 4 pixels at size 12, to stay near the middle of their line.
    const int lower = (kLargest - size) / 2;
    WriteLine(canvas, 57 + lower, first, size, isPressed);
    return WriteLine(canvas, 81 + lower, name.substr(first.size()), size, isPressed);
  }
}

void DrawTile(Canvas& canvas, int tile, std::string_view name) {
  const bool isPressed = tile == strip.pressed;
  // All tiles are drawn on the same small picture, so the one before has to be cleared away
  // completely.
  ClearArea(strip.tile.get(), {0, 0, kTile, kStripHeight}, isPressed ? kWhite : 0x33FFFFFF);
  if (strip.services.empty()) return WriteName(canvas, name, isPressed);
  WriteLine(canvas, 55, name, 20, isPressed);
  // The tile's number is also the service's index, since Initialize makes one record for each
  // service in the same order.
  WriteLine(canvas, 80, strip.services[tile].secondLine, 16, isPressed);
  if (tile == strip.selected) DrawQuantity(canvas);
}

int Draw(WindowRecord& menu, int) {
  ClearArea(ghScrMemDC2, menu.rcWindow);
  PlaceQuantityButtons(menu);
  // The quantity buttons are placed even when there is no picture to draw the tiles on.
  if (!strip.tile) return 1;
  Canvas canvas(strip.tile.get());
  const KRRect place = PlaceOf(menu, kStrip);
  const auto types = menu.Records<CallType>();
  for (int tile = 0; tile < int(types.size()); ++tile) {
    const int x = strip.offset + kPitch * tile;
    // Cuts the tile to the strip. At offset -35 tile 0 runs from 0 to 45 and is copied from its
    // column 35 on; at offset 50 tile 5 starts at 475 and shows only its first 25 columns.
    const int left = std::max(x, 0), right = std::min(x + kTile, kStripWidth);
    if (right <= left) continue;
    DrawTile(canvas, tile, gbk::Field(types[tile].name));
    KRBitBlt(ghScrMemDC2, place.left + left, place.top, right - left, kStripHeight, strip.tile.get(),
             left - x, 0);
  }
  return 1;
}

void Show(WindowRecord& menu, Hotspot* button, int32_t code) {
  // A single button needs no showing of its own, as a press is drawn with the whole strip.
  if (!button) ShowPopUp(menu, code);
}

// ---- The pen

void Press(WindowRecord& menu, uint32_t, int x, int y) {
  const int tile = TileAt(menu, x, y);
  // The selected tile doesn't light up as a whole; only its quantity buttons react.
  strip.pressed = tile == strip.selected ? -1 : tile;
  strip.pressedButton = QuantityButtonAt(menu, x, y);
  strip.dragged = false;
  strip.downX = strip.lastX = x;
  strip.lastStep = 0;
  // A strip that can't move shows the press at once. In one that can, this may be the start of a
  // drag, so Release shows it.
  if (tile >= 0 && !strip.CanMove()) Redraw(menu);
}

void Drag(WindowRecord& menu, uint32_t, int x, int) {
  // Comes before the return below so that it works for a resting finger: a step of 40 falls to 20,
  // 10 and 5, and 5 is too slow for a throw in Release.
  if (x == strip.lastX) strip.lastStep /= 2;  // a finger that rests ends the throw
  if (!strip.CanMove() || x == strip.lastX) return;
  if (std::abs(x - strip.downX) > kTapRange) {
    strip.dragged = true;
    // Once it is a drag it can't become a tap again, even if the finger returns to where it
    // started.
    strip.pressed = strip.pressedButton = -1;
  }
  if (strip.dragged) {
    strip.lastStep = x - strip.lastX;
    strip.Move(strip.lastStep);
    Redraw(menu);
  }
  // Kept up to date before the drag begins too, so the strip starts with the latest small step and
  // doesn't jump by the whole distance.
  strip.lastX = x;
}

void Fling(WindowRecord& menu) {
  const int direction = strip.lastStep < 0 ? -1 : 1;
  RunFling(std::abs(strip.lastStep), {.cap = 30, .untilTouch = false}, [&](int step) {
    const int before = strip.offset;
    strip.Move(direction * step);
    Redraw(menu);
    // False once Move has reached a limit, which tells RunFling that the strip no longer moves.
    return strip.offset != before;
  });
}

void Release(WindowRecord& menu, uint32_t, int x, int y) {
  constexpr int kSlowest = 5, kPressedMs = 100;
  if (strip.dragged && std::abs(strip.lastStep) > kSlowest) return Fling(menu);
  const int tile = strip.pressed, button = strip.pressedButton;
  // A slow drag ends here as well, since Drag has cleared both.
  if (tile < 0 && button < 0) return;
  if (strip.CanMove()) {  // there the press may have been the start of a drag, so it shows only now
    Redraw(menu);
    SleepMs(kPressedMs);
  }
  // Cleared before the command runs, which works with the copies taken above; the command may
  // close the pop-up or draw it again.
  strip.pressed = strip.pressedButton = -1;
  Redraw(menu);
  // The pen must leave the same button or tile it came down on; sliding off calls nobody.
  if (button >= 0 && QuantityButtonAt(menu, x, y) == button) {
    menu.HandleLBtnUp(kQuantityPlaces[button].command);
  } else if (tile >= 0 && TileAt(menu, x, y) == tile) {
    menu.HandleLBtnUp(uint32_t(tile));
  }
}

void CallWithStaffLogin(const CallType& type) {
  if (gpCurSecondaryTopMenu) return CloseSecondaryTopMenu();
  DebugLog(kSource, __LINE__, "DWALLTYPEID:%d", type.id);
  // The id is copied into the callback because `type` belongs to the caller and may be gone when
  // the login is completed.
  OpenStaffLogin(kLoginForCallPopUp, [kind = type.id](const StaffId& by) {
    DebugLog(kSource, __LINE__, "DWALLTYPEID2:%d", kind);
    CallStaff(kind, true, &by);
  });
}

// ---- Services of the partner's system

void CallAfterLogin(const std::string& code, int count) {
  // Code and count are copied, as the callback closes the pop-up before it calls, and closing
  // empties the strip. A login that finds no staff member leaves everything open.
  OpenPartnerLogin(kLoginForPartnerCallPopUp,
                   [code, count](const std::string& number, const std::string& password) {
                     gpTovelStaff = GetTovelStaff(0, number, password);
                     if (!gpTovelStaff) return;
                     CloseTopMenu();
                     CallTovelService(code, count);
                   });
}

// Only staff may call for a number of things: by card, or by a login.
void CallSelectedService() {
  constexpr int kByCard = 1;
  if (strip.selected < 0) return;
  if (GetTovelCheckType() != kByCard)
    return CallAfterLogin(strip.services[strip.selected].code, gnTovelServiceNum);
  // Forgets whoever was found earlier, so that each call needs a card of its own.
  gpTovelStaff.reset();
  const std::string card = GetTovelCardIdNo();
  if (card.empty()) {
    KRSecondaryMessageBox("请刷卡...", kPrompt);
    gnTovelLastButtonID = kCallService;  // a message that the prompt replaces would clear it
    return;
  }
  gpTovelStaff = GetTovelStaff(kByCard, card, "");
  if (!gpTovelStaff) return KRSecondaryMessageBox("未获取到员工信息", kPrompt);
  CallTovelService(strip.services[strip.selected].code, gnTovelServiceNum);
}

void RunServiceCommand(WindowRecord& menu, uint32_t command) {
  constexpr int kMostThings = 99;
  if (command == kCallService) return CallSelectedService();
  if (command == kFewer || command == kMore) {
    gnTovelServiceNum = std::clamp(gnTovelServiceNum + (command == kMore ? 1 : -1), 1, kMostThings);
    return Redraw(menu);
  }
  // Tile numbers share this function with the button commands; anything beyond the services is
  // ignored, as is a tap on the tile already selected.
  if (command >= strip.services.size() || int(command) == strip.selected) return;
  const TovelService service = strip.services[command];
  // A service that asks how many is only selected and waits for kCallService. Any other is called
  // at once with a count of 0, and clears an earlier selection.
  strip.selected = service.asksQuantity ? int(command) : -1;
  gnTovelServiceNum = 1;
  Redraw(menu);
  if (!service.asksQuantity) CallTovelService(service.code, 0);
}

int RunCommand(WindowRecord& menu, uint32_t tile) {
  if (!strip.services.empty()) return RunServiceCommand(menu, tile), 0;
  const auto types = menu.Records<CallType>();
  if (tile >= types.size()) return 0;
  const CallType type = types[tile];
  // Tested first, because the cancel tile is a record like the others but stands for no kind of
  // call.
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
    // Only the name is carried over, so that Draw finds the same sort of record for services and
    // for kinds of calls; the rest of a service is read from strip.services.
    gbk::Copy(types.emplace_back().name, service.name);
  }
  if (types.empty()) types = StaffCallTypes();
  if (gnShowCancelCall && strip.services.empty()) {
    CallType& cancel = types.emplace_back();
    gbk::Copy(cancel.name, "取消");
  }
  menu.lDBTotal = strip.tiles = int(types.size());
  // The extra byte keeps the request above zero when there are no types at all.
  menu.pData.reset(malloc(types.size() * sizeof(CallType) + 1));
  std::copy(types.begin(), types.end(), static_cast<CallType*>(menu.pData.get()));
  strip.tile.reset(CreateCompatibleDCEx(ghDC, kTile, kStripHeight));
  return 1;
}

// Also releases the tile picture and forgets the selection, so the next opening starts afresh.
void Destroy(WindowRecord&) { strip = {}; }

}  // namespace

void CallTovelService(const std::string& code, int count) {
  const std::string reply = SelectTovelService(code, count);
  // An empty reply shows no message.
  if (!reply.empty()) KRSecondaryMessageBox(reply, kPrompt);
}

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
              .Show = Show,
              .Counts = CountsAmong<~0u, kFewer, kMore>});
}

// `choose`: the choice opens even for one kind, or none.
static int CallOrChoose(const std::vector<CallType>& types, bool choose) {
  // Calls without asking when there is just one kind, or when MODULE_TOPMENU_AWOKE is open and
  // there is at least one; the first kind is then taken.
  if (!choose && (types.size() == 1 || (ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_AWOKE && !types.empty()))) {
    // Pressed again while the message is up, the button puts it away and sends no second call. The
    // result is 2 for that, 3 for a closed pop-up, and otherwise 1 or 0 for success or failure.
    if (ModuleOf(gpCurSecondaryTopMenu) == kMessageBoxPopUp) return CloseSecondaryTopMenu(), 2;
    if (gpCurTopMenu) return CloseTopMenu(), 3;
    return CallStaff(types[0].id, false);
  }
  if (!choose && types.empty()) {
    if (gpCurTopMenu) return CloseTopMenu(), 3;
    KRSecondaryMessageBox("获取呼叫类型失败!", kFailure);
    return 0;
  }
  // The same button closes the choice again when it is already open.
  if (ModuleOf(gpCurTopMenu) == MODULE_TOPMENU_DRINK_CALLTYPE) return CloseTopMenu(), 3;
  OpenTopMenu(kCallStaffMenu);
  return 1;
}

int KRCallService() {
  gnUseTovelService = GetTovelServer() > 0 && !TovelServices().empty();
  // The list can be empty here, since `choose` skips every use of it and Initialize fetches the
  // services itself.
  if (gnUseTovelService) return CallOrChoose({}, true);
  // While a call can be cancelled the strip opens even for a single kind, because only there is
  // the cancel tile.
  return CallOrChoose(StaffCallTypes(), gnShowCancelCall);
}

int KRCallService1() { return CallOrChoose(PlainCallTypes(), false); }

}  // namespace ktv
