// Staff see the room's smart devices, and those that it could have, as cards on a gDevicesStrip. A tap on one
// of the room's opens its configuration.
#include <algorithm>
#include <string>

#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "gfx3d/display.h"
#include "ktv/devices/smart_devices.h"
#include "ktv/room_slots.h"
#include "ui/bars/left_top_panel.h"
#include "ui/lists/strip_flings.h"
#include "ui/services/devices/pages.h"
#include "ui/services/devices/pictures.h"
#include "ui/services/devices/schemes.h"
#include "ui/services/devices/strip.h"
#include "ui/window/background.h"
#include "ui/window/frame.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "ui/window/service_slots.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/devices_page";
// Cards count from the first visible place, up to 15, as RunCommand takes the last four bits for
// them.
constexpr uint32_t kFirstCard = 0x94001000, kReturn = 0x94004003;
constexpr int kRow = 197, kCardWidth = 330, kCardHeight = 158;
// Two cards make a column: 197 + 158 = 355 high, with 20 between columns.
constexpr StripPlace kStripPlace = {.firstSlot = 360,
                                    .ring = 9,
                                    .left = 40,
                                    .top = 162,
                                    .pitch = 350,
                                    .width = kCardWidth,
                                    .height = kRow + kCardHeight};
constexpr int kLocalTitle = 378, kPublicTitle = 379, kReturnSlot = 403;
constexpr int kTitleWidth = 340, kTitleHeight = 28, kTitleTop = 126;
constexpr KRRect kReturnPlace = {1174, 541, 1244, 580};

// Positions in the list of pictures that ViewSmartDevicesCreate loads; keep both in the same
// order.
enum { kCardPicture, kReturnPicture };

PagePictures pictures;

// The room's devices come first, in columns of their own.
struct Devices {
  std::vector<SmartDeviceInfo> local, others;
  // 2 or 4 places, thus whole columns. With 3 local devices place 3 is blank and place 4 holds the
  // first of the others.
  int LocalPlaces() const { return local.size() > 2 ? 4 : 2; }
  // Null stands for a blank place, which PaintColumn skips and CommandAt ignores.
  const SmartDeviceInfo* At(int place) const {
    const bool isLocal = place < LocalPlaces();
    const auto& list = isLocal ? local : others;
    const size_t n = size_t(isLocal ? place : place - LocalPlaces());
    return n < list.size() ? &list[n] : nullptr;
  }
};
// Initialize replaces it as a whole and the lists are const here, so the strip's painter can share
// them. It starts empty rather than null because DrawFrame and CommandAt read through it without a
// test.
std::shared_ptr<const Devices> devices = std::make_shared<Devices>();

// ---- Cards

void DrawCard(HDC to, int y, const SmartDeviceInfo& device, const Picture& card, bool withLogo) {
  constexpr KRRect kLogo = {20, 20, 150, 138};
  constexpr int kTextLeft = 170, kName = 38, kModel = 74;
  LayPicture(to, 0, y, card);
  if (withLogo)
    LayWebPicture(to, {kLogo.left, y + kLogo.top, kLogo.right, y + kLogo.bottom}, gbk::Field(device.logo));
  Canvas canvas(to);
  canvas.Write(kTextLeft, y + kName, gbk::Field(device.name), PageText(), kCardWidth - 8);
  canvas.Write(kTextLeft, y + kModel, gbk::Field(device.model), PageText(), kCardWidth - 8);
}

// Without whole, the logos are left out, as they may have to come from a server.
MemoryDC PaintColumn(const Devices& shown, const Picture& card, int column, bool whole) {
  MemoryDC picture(CreateCompatibleDCEx(ghDC, kStripPlace.width, kStripPlace.height));
  for (int row = 0; row < 2; ++row) {
    if (const SmartDeviceInfo* device = shown.At(2 * column + row))
      DrawCard(picture.get(), row * kRow, *device, card, whole);
  }
  return picture;
}

void ShowReturnKey(bool isPressed) {
  const Picture& both = (*pictures)[kReturnPicture];
  // The two looks lie side by side, the pressed one on the right.
  const int width = WidthOf(both) / 2, height = HeightOf(both);
  // An empty picture would give a size of 0, so the bitmap is made at least 1 by 1.
  MemoryDC key(CreateCompatibleDCEx(ghDC, std::max(width, 1), std::max(height, 1)));
  KRBitBlt(key.get(), 0, 0, width, height, both.get(), isPressed ? width : 0, 0);
  ShowInSlot(kReturnSlot, key.get(), width, height);
}

void WriteTitle(int slot, const char* text) {
  MemoryDC title(CreateCompatibleDCEx(ghDC, kTitleWidth, kTitleHeight));
  Canvas(title.get()).Write(0, 0, text, PageText(), kTitleWidth);
  ShowInSlot(slot, title.get(), kTitleWidth, kTitleHeight);
}

// ---- The page

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  constexpr int kRoom = 1240;
  // Filled before devices points to it, so that nobody meets a half-filled list.
  auto found = std::make_shared<Devices>();
  found->local = LocalDevices();
  found->others = GetDeviceInfo();
  devices = found;
  view.lDBTotal = found->LocalPlaces() + PlacesFor(found->others.size());
  for (int slot : {kLocalTitle, kPublicTitle}) MakePictureSlot(slot, kTitleWidth, kTitleHeight);
  MakePictureSlot(kReturnSlot, kReturnPlace.right - kReturnPlace.left,
                  kReturnPlace.bottom - kReturnPlace.top);
  const int columns = view.lDBTotal / 2;
  // Five columns give 5 * 350 - 1240 = 510. The fifth ends at 40 + 1400 + 330 = 1770, which a
  // scroll by 510 brings to 1260. The painter holds the device lists and the card picture itself,
  // so it does not need the global pictures that Destroy resets.
  gDevicesStrip.Open(columns, columns * kStripPlace.pitch - kRoom,
                     [found, card = (*pictures)[kCardPicture]](int n, bool whole) {
                       return PaintColumn(*found, card, n, whole);
                     });
  return 1;
}

int Draw(WindowRecord&, int) {
  gDevicesStrip.PaintVisible();
  WriteTitle(kLocalTitle, "您正在使用以下智能KTV设备");
  WriteTitle(kPublicTitle, "还有这些设备可以使用");
  ShowReturnKey(false);
  return 1;
}

void DrawFrame(WindowRecord& view, int repaint) {
  FrameLock frame;
  GFX3D_Display_Clear3D(ghDisplay);
  gDevicesStrip.Draw();
  const int left = kStripPlace.left - gDevicesStrip.Offset();
  DrawSlot(kLocalTitle, left, kTitleTop);
  // Stands above the first column of the others: with 3 local devices that is 4 / 2 * 350 = 700 to
  // the right of the first title.
  DrawSlot(kPublicTitle, left + devices->LocalPlaces() / 2 * kStripPlace.pitch, kTitleTop);
  DrawSlot(kReturnSlot, kReturnPlace.left, kReturnPlace.top);
  if (repaint) GFX3D_GetDisplay();
}

void Present(WindowRecord& view) {
  // Held around both calls, so that no other frame comes between drawing and showing; DrawFrame
  // locks again inside.
  FrameLock frame;
  DrawFrame(view, 0);
  GFX3D_Display_Show(ghDisplay);
}

void Show(WindowRecord& view, Hotspot*, int32_t code) {
  if ((code & 0xffff) == kKeepShowing) return;
  const bool springs = code == kShowSpringEnd || code == kShowSpringStart;
  // While the strip springs back, Present is its callback; otherwise a single frame is shown.
  if (!springs || !gDevicesStrip.SpringBack([&] { Present(view); })) Present(view);
}

uint32_t CommandAt(WindowRecord& view, int x, int y) {
  if (KRPtInRect(&kReturnPlace, {x, y})) return kReturn;
  const int column = gDevicesStrip.ColumnAt(x), down = y - kStripPlace.top;
  if (column < 0 || down < 0 || down % kRow >= kCardHeight || down / kRow > 1) return 0;
  // RunCommand needs this first place to undo the subtraction below. With column 2 first, the
  // lower card of column 4 is place 9: lCurData is 4 and the command kFirstCard + 5, and 4 + 5
  // gives 9 again. lCurObject holds a place here, not a column.
  view.lCurObject = view.lCurData = 2 * gDevicesStrip.FirstVisible();
  const int place = 2 * column + down / kRow;
  return devices->At(place) ? kFirstCard + uint32_t(place - view.lCurData) : 0;
}

void ShowKey(WindowRecord& view, uint32_t command, bool isPressed) {
  if (command != kReturn) return;
  ShowReturnKey(isPressed);
  Present(view);
}

const StripPage kStripPage = {gDevicesStrip, CommandAt, ShowKey,
                              [](const WindowRecord& view) { return view.lDBTotal > 0; }};

void GoToFirstPage() {
  gnCurLable = 0;
  SwitchView(kMainView);
}

// The room's devices fill the first places without gaps, so a place below their number is also
// their index, and the configuration page gets it as its mode.
void EnterDevice(int place) {
  DebugLog(kLog, __LINE__, "Enter into device No.%d\n", place);
  if (place >= int(devices->local.size())) return;  // not in this room
  KRMessageBox("智能设备努力加载中，请稍候..", kSuccess);
  // keepPopUp leaves the message up while the page loads; that page's Initialize closes it.
  const WindowRecord* page =
      SwitchView(kSmartDeviceConfigView, {.mode = place, .show = kShowAgain, .keepPopUp = true});
  // Without its pictures the configuration page has no Initialize, and the guest comes back to
  // this list.
  if (page && page->on.Initialize) return;
  OpenSmartDevices();
}

int RunCommand(WindowRecord& view, uint32_t command) {
  // Drops the high half and the last four bits: 0x94001005 becomes 0x1000, and the 5 is the card.
  switch (command & 0xfff0) {
    case 0x1000:
      EnterDevice(view.lCurData + int(command & 0xf));
      break;
    case 0x4000:
      GoToFirstPage();
      break;
    case 0x9000:
      gLeftTopPanel.HandleLBtnUp(kBackButton);
      break;
  }
  return 1;
}

void Destroy(WindowRecord& view) {
  // The draw thread uses the strip and the slots, so it has to stop before they go.
  StopDrawThread();
  view.lCurData = view.lCurObject = view.lDBTotal = 0;
  view.SetText({});
  gDevicesStrip.Close();
  for (int slot : {kLocalTitle, kPublicTitle, kReturnSlot}) DropPictureSlot(slot);
  pictures.reset();
  KR3D_UpdateBGSurface();
}

// The effects box was pulled out while somebody looked at its pages.
void LeaveDevicePages() {
  // Whether a device page is open is looked up when the message arrives, as the guest may have
  // left by then.
  CallOnMessageThread([] {
    const uint32_t page = ModuleOf(gpCurClientView);
    if (page == kSmartDevicesPage || page == kSmartDeviceConfigPage) gLeftTopPanel.HandleLBtnUp(kBackButton);
  });
}

}  // namespace

ColumnStrip gDevicesStrip(kStripPlace, "smart devices", kSmartDevicesPage);

void ViewSmartDevicesCreate(WindowRecord& view) {
  // Stays like this when the pictures fail to load; OpenSmartDevices then sees no Initialize and
  // goes to the first page.
  view.on = {.Create = ViewSmartDevicesCreate};
  view.lCurData = view.lCurObject = view.lDBTotal = 0;
  view.lPageSize = 6;
  view.pNavigation = nullptr;
  pictures = LoadDevicePictures({"module_background.png", "return.png"});
  if (!pictures) {
    KRDebugFunction(kLog, __LINE__, "SmartDevice: Failed to load theme pictures");
    return;
  }
  view.on = {.Create = ViewSmartDevicesCreate,
             .Destroy = Destroy,
             .Initialize = Initialize,
             .Press = ClientViewPressShell,
             .HandleLBtnUp = RunCommand,
             .Draw = Draw,
             .Show = Show,
             .IdlePro = DrawFrame,
             .Proc = ViewWindowProcNormal};
  UseStripPen<kStripPage>(view.on);
  gLeftTopPanel.Draw();
  KR3D_UpdateBGSurface();
}

void OpenSmartDevices() {
  const WindowRecord* page = SwitchView(kSmartDevicesView, {.show = kShowAgain, .caption = "智能KTV设备"});
  if (!page || !page->on.Initialize) GoToFirstPage();
}

void OpenEquipmentPages() {
  // With neither flag set, the smart devices open if gnSmartDevice says so, or nothing happens.
  // With both set, gnRevelnst wins below.
  if (!gnRevelnst && !gnLightController) return gnSmartDevice ? OpenSmartDevices() : void();
  gnScreenTouchEnable = 0;  // until the thread has made its page
  if (gnRevelnst) KRMessageBox("欢聚阁努力加载中，请稍候..", kSuccess);
  if (gnRevelnst ? StartJob("effect page", ReverbMixThread) : StartJob("light page", LightControlSysThread))
    return;
  KRDebugFunction(
      kLog, __LINE__,
      gnRevelnst ? "Failed to create Reverb thread " : "Failed to create LightControlSys thread ");
  // No thread has started that could make a page, so the message and the blocked touch are undone
  // here.
  CloseTopMenu();
  gnScreenTouchEnable = 1;
}

void ConnectDevicePages() { gRoomSlots.effectsBoxGone = LeaveDevicePages; }

}  // namespace ktv
