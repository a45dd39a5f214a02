// The configuration of one of the room's smart devices: what it is, the schemes that this room has had, and
// those that other venues offer for it, on a gSchemesStrip. The effects box's own parameters are kept as the
// room's newest scheme.
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <string>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "gfx3d/display.h"
#include "gfx3d/object.h"
#include "ktv/devices/effects_box.h"
#include "ui/bars/left_top_panel.h"
#include "ui/lists/strip_flings.h"
#include "ui/services/devices/pages.h"
#include "ui/services/devices/schemes.h"
#include "ui/services/devices/strip.h"
#include "ui/window/background.h"
#include "ui/window/frame.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

// FinishPage and the strip's painter hold copies of this pointer; FinishPage also compares it to
// tell one visit from another.
PagePictures gpSmartDeviceConfigDC;
// Set by Initialize and emptied by Destroy. Draw reads it without a test, so it has to run between
// the two.
std::optional<SmartDeviceInfo> gpCurDevice;
std::vector<SchemeInfo> gpSchemeData;
std::vector<LocalSchemeInfo> gpLocalSchemeData;

namespace {

constexpr char kLog[] = "ui/device_configuration";

// The low 16 bits choose the action in RunCommand. Scheme cards count from kFirstScheme relative
// to the first visible column, the room's own schemes from kFirstRoomScheme by their index in
// gpLocalSchemeData.
enum Command : uint32_t {
  kFirstScheme = 0x93001001,
  kFirstRoomScheme = 0x93002000,
  kCity = 0x93004001,
  kRoomModel = 0x93004002,
  kReturn = 0x93004003
};

constexpr int kRow = 180, kCardHeight = 160;
// A column holds two cards: the second starts 180 below the first, so the height is 180 + 160 =
// 340. Pitch less width leaves 20 between columns.
constexpr StripPlace kStripPlace = {.firstSlot = 382,
                                    .ring = 7,
                                    .left = 951,
                                    .top = 162,
                                    .pitch = 410,
                                    .width = 390,
                                    .height = kRow + kCardHeight};
constexpr int kPanelTop = 162, kPanelWidth = 480, kPanelHeight = 360;
constexpr int kDevicePanel = 380, kDeviceLeft = 40, kHistoryPanel = 381,
              kHistoryLeft = 450;  // slots, places on the strip

struct FixedKey {
  uint32_t command;
  int slot;
  ConfigPicture picture;
  KRRect place;
};
constexpr FixedKey kFixedKeys[] = {{kCity, 401, kCityKey, {951, 107, 1039, 147}},
                                   {kRoomModel, 400, kRoomModelKey, {1059, 107, 1147, 147}},
                                   {kReturn, 403, kReturnKey, {1174, 541, 1244, 580}}};
constexpr int kCaptionSlot = 402, kCaptionWidth = 400, kCaptionHeight = 28;

const std::vector<Picture>& Pictures() { return *gpSmartDeviceConfigDC; }

// ---- The room's schemes, in a list that scrolls up and down inside the history panel

constexpr int kListSlot = 389, kListLeft = 20, kListTop = 46;  // in the panel
// The sheet is 468 high and 280 of it is seen. With 10 places the end is 185, and 185 + 280 = 465
// still lies on the sheet.
constexpr int kListWidth = 416, kListHeight = 280, kWholeList = 468;
constexpr int kItemX = 213, kItemY = 90, kItemWidth = 203, kItemHeight = 80;
constexpr int kBarSlot = 404, kBarLeft = 460, kBarTop = 56, kBarWidth = 3, kBarHeight = 260;

struct {
  SharedInt offset{0}, end{0};
  bool hasPen = false;  // the finger came down on it, and has not moved sideways
  // The same factor sizes and moves the thumb, so the thumb stops at the bar's foot. For an end of
  // 95 it is 260 / 355, about 0.73: the thumb is 190 high and moves down by at most 69. An end of
  // 0 gives 0, and no thumb.
  float BarScale() const { return end ? float(double(kBarHeight) / (end + kBarHeight)) : 0; }
} list;

void DrawItem(HDC sheet, int n, bool isPressed) {
  drawLocalSchemeItem(sheet, n % 2 * kItemX, n / 2 * kItemY, gpLocalSchemeData[size_t(n)], isPressed,
                      Pictures());
}

// Paints the whole list on one sheet; scrolling then just moves the part that DrawListFrame shows.
// -1 matches no item, so none looks pressed.
void DrawList(int pressed = -1) {
  MemoryDC sheet(CreateCompatibleDCEx(ghDC, kListWidth, kWholeList));
  for (int n = 0; n < int(gpLocalSchemeData.size()); ++n) DrawItem(sheet.get(), n, n == pressed);
  ShowInSlot(kListSlot, sheet.get(), kListWidth, kWholeList);
}

void MeasureList() {
  // Six items make three rows, 3 * 90 - 10 = 260, and fit into 280. Eight places give an end of (8
  // - 6) / 2 * 90 + 5 = 95.
  constexpr int kAtRest = 6;
  const int places = PlacesFor(gpLocalSchemeData.size());
  // Back to the top, since the old offset may lie beyond the new end.
  list.offset = 0;
  list.end = places > kAtRest ? (places - kAtRest) / 2 * kItemY + 5 : 0;
  MemoryDC bar(CreateCompatibleDCEx(ghDC, kBarWidth, kBarHeight));
  const Picture& thumb = Pictures()[kScrollBar];
  const int height = int(list.BarScale() * kBarHeight);
  if (height > 0)
    KRBitBltEx(bar.get(), 0, 0, kBarWidth, height, 49, thumb.get(), 0, 0, WidthOf(thumb), HeightOf(thumb),
               bar.get(), 0, 0, kBarWidth, height, 0, 255);
  // Shown even when it is empty, to replace the thumb of a longer list.
  ShowInSlot(kBarSlot, bar.get(), kBarWidth, kBarHeight);
}

// The strip's offset is added because the history panel slides with the strip. With the strip at
// rest the list's corner is at 470, 208 on the screen.
bool InList(int x, int y) {
  const int inX = x + gSchemesStrip.Offset() - kHistoryLeft - kListLeft, inY = y - kPanelTop - kListTop;
  return inX >= 0 && inX < kListWidth && inY >= 0 && inY < kListHeight;
}

// Gives -1 for a gap, an empty place or a point outside. With the strip at rest and the list
// scrolled by 90, a tap at 700, 310 is at 230, 192 on the sheet: row 2, column 1, so item 5. The
// remainders 17 and 12 lie inside the item's 203 by 80.
int ItemAt(int x, int y) {
  if (!InList(x, y)) return -1;
  const int inX = x + gSchemesStrip.Offset() - kHistoryLeft - kListLeft;
  const int inY = y - kPanelTop - kListTop + list.offset;
  const int n = inY / kItemY * 2 + inX / kItemX;
  const bool isInside = inX % kItemX < kItemWidth && inY % kItemY < kItemHeight;
  return isInside && n < int(gpLocalSchemeData.size()) ? n : -1;
}

// True when the list has taken the movement. Once a step goes sideways by more than 4 beyond its
// up-and-down part, the list gives the finger up until the next press.
bool DragList(KRPoint step) {
  constexpr int kTooFar = -10;  // a jump of the finger
  if (std::abs(step.x) > std::abs(step.y) + 4) list.hasPen = false;
  if (!list.hasPen || list.end == 0) return false;
  // From offset 5 a step of 12 gives -7 and stops at 0; a step of 30 gives -25 and is dropped, yet
  // still counts as taken.
  if (const int next = list.offset - step.y; next >= kTooFar)
    list.offset = std::clamp<int>(next, 0, list.end);
  return true;
}

void DrawListFrame(int left) {
  if (GFX3D_Object* object = gh3DObject[kListSlot]) {
    // The object's vertices cut the 280 seen lines out of the sheet, so a scroll needs no repaint.
    KMRect seen = {0, list.offset, kListWidth, kListHeight};
    GFX3D_Object_Update_Vertices(ghDisplay, object, &seen);
  }
  DrawSlot(kListSlot, left + kListLeft, kPanelTop + kListTop);
  DrawSlot(kBarSlot, left + kBarLeft, kPanelTop + kBarTop + int(float(list.offset) * list.BarScale()));
}

// ---- Panels

Picture PaintDevice(const SmartDeviceInfo& device, const KtvRoomInfo& room,
                    const std::vector<Picture>& pictures, bool withLogo) {
  constexpr KRRect kLogo = {20, 17, 86, 83};
  Picture panel = OwnPicture(CreateCompatibleDCEx(ghDC, kPanelWidth, kPanelHeight));
  LayPicture(panel.get(), 0, 0, pictures[kPanelPicture]);
  // The logo may have to come from a server, so Draw leaves it out and FinishPage's job paints the
  // panel again with it.
  if (withLogo) LayWebPicture(panel.get(), kLogo, gbk::Field(device.logo));
  LayPicture(panel.get(), 0, 122, pictures[kRoomPicture]);
  Canvas canvas(panel.get());
  auto write = [&](int x, int y, std::string_view text) { canvas.Write(x, y, text, PageText(), 380); };
  write(110, 25, gbk::Field(device.name));
  write(110, 60, gbk::Field(device.model));
  // %s needs text with a closing null, hence the strings and c_str().
  const std::string venue(gbk::Field(room.venue)), name(gbk::Field(room.room)), type(gbk::Field(room.type));
  write(20, 186, CommandText("%s %s", venue.c_str(), name.c_str()));
  write(20, 221, CommandText("房型信息  %s", type.c_str()));
  write(20, 256, CommandText("调试信息  %d次", room.debuggings));
  write(20, 291, CommandText("设备更换  %d次", room.replacements));
  return panel;
}

void DrawHistoryPanel() {
  MemoryDC panel(CreateCompatibleDCEx(ghDC, kPanelWidth, kPanelHeight));
  LayPicture(panel.get(), 0, 0, Pictures()[kHistoryPicture]);
  Canvas(panel.get()).Write(20, 17, "包房调试记录", PageText());
  ShowInSlot(kHistoryPanel, panel.get(), kPanelWidth, kPanelHeight);
}

// Both looks of a key are in one picture: beside each other for the return key, one above the
// other for the rest. The pressed look is the right or the lower half, and the copy is cut to the
// key's size.
void DrawFixedKey(const FixedKey& key, bool isPressed) {
  const int width = key.place.right - key.place.left, height = key.place.bottom - key.place.top;
  const Picture& frames = Pictures()[key.picture];
  const bool areBeside = key.picture == kReturnKey;
  MemoryDC picture(CreateCompatibleDCEx(ghDC, width, height));
  const int w = areBeside ? WidthOf(frames) / 2 : WidthOf(frames),
            h = areBeside ? HeightOf(frames) : HeightOf(frames) / 2;
  KRBitBlt(picture.get(), 0, 0, std::min(w, width), std::min(h, height), frames.get(),
           isPressed && areBeside ? w : 0, isPressed && !areBeside ? h : 0);
  ShowInSlot(key.slot, picture.get(), width, height);
}

// ---- Schemes of other venues

void OpenStrip() {
  // The painter gets its own copy, so it does not depend on gpSchemeData, which Destroy clears.
  auto schemes = std::make_shared<const std::vector<SchemeInfo>>(gpSchemeData);
  const int columns = PlacesFor(schemes->size()) / 2;
  // Three columns give 3 * 410 - 340 = 890. The third ends at 951 + 820 + 390 = 2161, which is
  // 1271 after a scroll by 890.
  gSchemesStrip.Open(columns, columns * kStripPlace.pitch - 340,
                     [schemes, pictures = gpSmartDeviceConfigDC](int column, bool) {
                       MemoryDC picture(CreateCompatibleDCEx(ghDC, kStripPlace.width, kStripPlace.height));
                       for (int row = 0; row < 2; ++row) {
                         if (const size_t n = size_t(2 * column + row); n < schemes->size())
                           drawPublicSchemeItem(picture.get(), row * kRow, (*schemes)[n], *pictures);
                       }
                       return picture;
                     });
}

// ---- The box's own parameters: the service keeps them as the room's newest scheme

void KeepParameters(const SmartDeviceInfo& device) {
  // Runs in FinishPage's job. The schemes are fetched after the parameters have been synchronised,
  // so that the list can include the newest. The fetch stands in the lambda's capture and so
  // happens on this thread, not on the message thread.
  if (!SynchroniseParameters(device)) return;
  CallOnMessageThread(
      [schemes = GetLocalSchemeInfo(device)] {
        if (ModuleOf(gpCurClientView) != kSmartDeviceConfigPage) return;
        // Seconds after the page has opened: the strip stays where the guest has put it.
        StopDrawThread();
        gpLocalSchemeData = schemes;
        MeasureList();
        DrawList();
        // Under a pop-up the slots are renewed, but the page is not shown over it.
        if (!gpCurTopMenu) gpCurClientView->Show();
      },
      kSmartDeviceConfigPage);
}

// What takes servers: nobody waits for it.
void FinishPage(const SmartDeviceInfo& device, const KtvRoomInfo& room, const PagePictures& pictures) {
  // The job may outlive this call, so [=] copies the device, the room and the pictures that came
  // by reference.
  StartJob("device page", [=](Worker&) {
    CallOnMessageThread(
        [panel = PaintDevice(device, room, *pictures, true), pictures] {
          if (gpSmartDeviceConfigDC != pictures) return;  // another visit
          ShowInSlot(kDevicePanel, panel.get(), kPanelWidth, kPanelHeight);
          if (!gpCurTopMenu) gpCurClientView->Show();
        },
        kSmartDeviceConfigPage);
    // Comes after the panel, so that a slow box does not hold up the logo.
    KeepParameters(device);
  });
}

// ---- The page

KtvRoomInfo room;

// The sizes are those that the painters later pass to ShowInSlot; change both together.
void MakeSlots() {
  for (int slot : {kDevicePanel, kHistoryPanel}) MakePictureSlot(slot, kPanelWidth, kPanelHeight);
  MakePictureSlot(kListSlot, kListWidth, kWholeList);
  MakePictureSlot(kBarSlot, kBarWidth, kBarHeight);
  MakePictureSlot(kCaptionSlot, kCaptionWidth, kCaptionHeight);
  for (const FixedKey& key : kFixedKeys)
    MakePictureSlot(key.slot, key.place.right - key.place.left, key.place.bottom - key.place.top);
}

// place is an index into LocalDevices(). The list is asked for anew, so an index past its end is
// possible and gives an empty device.
int Initialize(WindowRecord& view, intptr_t place, intptr_t, intptr_t) {
  const auto devices = LocalDevices();
  gpCurDevice = size_t(place) < devices.size() ? devices[size_t(place)] : SmartDeviceInfo();
  ForgetSchemeChoices();
  gpSchemeData = GetSchemeInfo(*gpCurDevice);
  gpLocalSchemeData = GetLocalSchemeInfo(*gpCurDevice);
  room = GetRoomInfo(*gpCurDevice);
  // A total of 0 makes DrawFrame leave out the panels and the strip, and CommandAt ignore them.
  view.lDBTotal = PlacesFor(gpSchemeData.size());
  MakeSlots();
  OpenStrip();
  MeasureList();
  CloseTopMenu();  // "please wait"
  FinishPage(*gpCurDevice, room, gpSmartDeviceConfigDC);
  return 1;
}

int Draw(WindowRecord&, int) {
  const Picture device = PaintDevice(*gpCurDevice, room, Pictures(), false);
  ShowInSlot(kDevicePanel, device.get(), kPanelWidth, kPanelHeight);
  DrawHistoryPanel();
  DrawList();
  for (const FixedKey& key : kFixedKeys) DrawFixedKey(key, false);
  MemoryDC caption(CreateCompatibleDCEx(ghDC, kCaptionWidth, kCaptionHeight));
  Canvas(caption.get()).Write(0, 0, "您的设备方案都将记录保存在设备", PageText());
  ShowInSlot(kCaptionSlot, caption.get(), kCaptionWidth, kCaptionHeight);
  gSchemesStrip.PaintVisible();
  return 1;
}

void DrawFrame(WindowRecord& view, int repaint) {
  FrameLock frame;
  GFX3D_Display_Clear3D(ghDisplay);
  if (view.lDBTotal > 0) {
    // Read once, so that both panels and the list stay together while the strip moves.
    const int offset = gSchemesStrip.Offset();
    DrawSlot(kDevicePanel, kDeviceLeft - offset, kPanelTop);
    DrawSlot(kHistoryPanel, kHistoryLeft - offset, kPanelTop);
    DrawListFrame(kHistoryLeft - offset);
    gSchemesStrip.Draw();
  }
  for (const FixedKey& key : kFixedKeys) DrawSlot(key.slot, key.place.left, key.place.top);
  DrawSlot(kCaptionSlot, 40, 515);
  if (repaint) GFX3D_GetDisplay();
}

void Present(WindowRecord& view) {
  // DrawFrame takes this lock again, so it has to be re-entrant. Held here too, it keeps another
  // frame from coming between drawing and showing.
  FrameLock frame;
  DrawFrame(view, 0);
  GFX3D_Display_Show(ghDisplay);
}

void Redraw(WindowRecord& view) {
  StopDrawThread();
  // Without a scheme the old total stays: at 0 the device and history panels would vanish with the
  // strip.
  if (!gpSchemeData.empty()) view.lDBTotal = PlacesFor(gpSchemeData.size());
  view.lCurData = view.lCurObject = 0;
  OpenStrip();
  MeasureList();
  DrawList();
  gSchemesStrip.PaintVisible();
}

void Show(WindowRecord& view, Hotspot*, int32_t code) {
  if ((code & 0xffff) == kKeepShowing) return;
  if (code == kRedrawSchemes) Redraw(view);
  if (code == kRedrawSchemes && gpCurTopMenu) return DrawFrame(view, 1);  // below the pop-up
  // SpringBack is asked just for the two spring codes and draws through the callback; when it
  // returns false, one frame is shown here.
  const bool springs = code == kShowSpringEnd || code == kShowSpringStart;
  if (!springs || !gSchemesStrip.SpringBack([&] { Present(view); })) Present(view);
}

// ---- Keys

uint32_t CommandAt(WindowRecord& view, int x, int y) {
  for (const FixedKey& key : kFixedKeys) {
    if (KRPtInRect(&key.place, {x, y})) return key.command;
  }
  if (view.lDBTotal == 0) return 0;
  if (const int item = ItemAt(x, y); item >= 0) return kFirstRoomScheme + uint32_t(item);
  const int column = gSchemesStrip.ColumnAt(x), down = y - kStripPlace.top;
  // The 20 lines between two cards hit nothing, nor does a point below the second row.
  if (column < 0 || down < 0 || down % kRow >= kCardHeight || down / kRow > 1) return 0;
  // RunCommand adds lCurData back, so it is set together with the command. With column 4 first and
  // the lower card of column 5 hit, lCurData is 8 and the command kFirstScheme + 3; RunCommand
  // then finds 8 + 0x1004 - 0x1001 = 11, which is 2 * 5 + 1.
  view.lCurObject = gSchemesStrip.FirstVisible();
  view.lCurData = 2 * view.lCurObject;
  return kFirstScheme + uint32_t(2 * column + down / kRow - view.lCurData);
}

void ShowKey(WindowRecord& view, uint32_t command, bool isPressed) {
  for (const FixedKey& key : kFixedKeys) {
    if (key.command == command) DrawFixedKey(key, isPressed);
  }
  // A release repaints the list with -1. Cards on the strip have no pressed look.
  if (command >= kFirstRoomScheme && command < kFirstRoomScheme + gpLocalSchemeData.size())
    DrawList(isPressed ? int(command - kFirstRoomScheme) : -1);
  Present(view);
}

const StripPage kStripPage = {
    gSchemesStrip, CommandAt, ShowKey,
    [](const WindowRecord& view) { return view.lDBTotal > 0 || gpLocalSchemeData.size() > 6; }, DragList};

// An open pop-up goes first, and takes the tap with it.
bool ClosesPopUp() {
  if (gpCurSecondaryTopMenu) return CloseSecondaryTopMenu(), true;
  if (!gpCurTopMenu) return false;
  // The tap is used up even when the pop-up stays open.
  if (!StaysOpen(gpCurTopMenu, kTapOutside)) CloseTopMenu();
  return true;
}

int RunCommand(WindowRecord& view, uint32_t command) {
  const uint32_t id = command & 0xffff;
  DebugLog(kLog, __LINE__, "Handle Touch-up: 0x%x\n", id);
  // These two ways out of the page come before ClosesPopUp, so an open pop-up does not take their
  // tap.
  if (id == 0x9000) return gLeftTopPanel.HandleLBtnUp(kBackButton);
  if (id == 0x3000) {
    gnCurLable = 0;
    SwitchView(kMainView);
    return 1;
  }
  if (ClosesPopUp()) return 1;
  if (id >= 0x1001 && id <= 0x1008) {
    const size_t n = size_t(view.lCurData) + id - 0x1001;
    // A blank place in the last column gives an index past the end and opens nothing.
    if (n < gpSchemeData.size()) OpenSchemeMenu(gpSchemeData[n]);
  } else if (id >= 0x2000 && id < 0x2000 + gpLocalSchemeData.size()) {
    OpenSchemeMenu(gpLocalSchemeData[id - 0x2000]);
  } else if (command == kCity) {
    OpenCityMenu();
  } else if (command == kRoomModel) {
    OpenRoomModelMenu();
  } else if (command == kReturn) {
    OpenSmartDevices();
  }
  return 1;
}

void Destroy(WindowRecord& view) {
  // The draw thread uses the strip and the slots, so it stops before they go.
  StopDrawThread();
  view.lCurData = view.lCurObject = view.lDBTotal = 0;
  view.SetText({});
  gSchemesStrip.Close();
  for (int slot : {kDevicePanel, kHistoryPanel, kListSlot, kBarSlot, kCaptionSlot}) DropPictureSlot(slot);
  for (const FixedKey& key : kFixedKeys) DropPictureSlot(key.slot);
  gpSchemeData.clear();
  gpLocalSchemeData.clear();
  gpCurDevice.reset();
  // From here on a late message from FinishPage finds another pointer and drops its panel.
  gpSmartDeviceConfigDC.reset();
  KR3D_UpdateBGSurface();
}

}  // namespace

ColumnStrip gSchemesStrip(kStripPlace, "schemes", kSmartDeviceConfigPage);

void ViewSmartDeviceConfigCreate(WindowRecord& view) {
  // Until the pictures are loaded, Create is the sole slot. EnterDevice takes a missing Initialize
  // as a failed opening.
  view.on = {.Create = ViewSmartDeviceConfigCreate};
  view.lPageSize = 3;
  view.lCurData = view.lCurObject = view.lDBTotal = 0;
  view.pNavigation = nullptr;
  // Pictures() is indexed by ConfigPicture, so the order of the names matters.
  gpSmartDeviceConfigDC = LoadDevicePictures(
      {"device_info_bg.png", "ktv_info_bg.png", "config_history_bg.png", "scheme_info_bg.png",
       "local_scheme_bg.png", "recommend_badge.png", "recommend_badge_small.png", "public_badge.png",
       "location.png", "select_city.png", "select_room.png", "city_button.png", "room_button.png",
       "return.png", "progress_bar.png", "progress_bar_bg.png", "scroll_bar.png"});
  if (!gpSmartDeviceConfigDC) {
    KRDebugFunction(kLog, __LINE__, "SmartDeviceConfig: Failed to load theme pictures");
    return;
  }
  view.on = {.Create = ViewSmartDeviceConfigCreate,
             .Destroy = Destroy,
             .Initialize = Initialize,
             .Press = ClientViewPressShell,
             .HandleLBtnUp = RunCommand,
             .Draw = Draw,
             .Show = Show,
             .IdlePro = DrawFrame,
             .Proc = ViewWindowProcNormal};
  // Comes first, so that the LBtnDown set below is the one that stays. That one decides hasPen
  // anew at each press, before the strip's own handling.
  UseStripPen<kStripPage>(view.on);
  view.on.LBtnDown = [](WindowRecord& v, uint32_t tick, int x, int y) {
    list.hasPen = InList(x, y);
    PressStripPage(v, kStripPage, tick, x, y);
  };
  gLeftTopPanel.Draw();
  KR3D_UpdateBGSurface();
}

}  // namespace ktv
