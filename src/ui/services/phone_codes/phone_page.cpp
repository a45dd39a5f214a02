// A row of the phone applications' icons; of the chosen one its description, its code and the room's number.

#include <algorithm>
#include <string>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/qr_codes.h"
#include "ktv/cloud/statistics.h"
#include "ktv/play_state.h"
#include "ktv/queue/playlist.h"
#include "ktv/room/room_state.h"
#include "ui/bars/panels.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/picture_store.h"
#include "ui/lists/qr_box.h"
#include "ui/services/phone_codes/phone_codes.h"
#include "ui/services/users/users.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/phone_page";
enum Command : uint32_t { kApplication = 0x11301000, kSeparator = 0x11302001, kDownload = 0x11304001 };
// Bits 8 to 15 tell the group; the byte below them carries the entry in the table of applications.
// 0x11301003 is thus of kApplication's group and means entry 3.
constexpr uint32_t kGroupBits = 0xFF00;
constexpr int kRowRight = 1240, kRowTop = 22, kIconWidth = 74, kIconHeight = 46, kIconPitch = 75;

bool IsOfGroup(uint32_t command, uint32_t other) { return (command & kGroupBits) == (other & kGroupBits); }

// ---- The row of icons

HDC AddButton(WindowRecord& view, uint32_t command, const KMRect& place, uint16_t frames) {
  // Two frames, one above the other, hence twice the height: callers paint the usual look from 0
  // and the other from place.h down. If it can't be had, no button is added and the caller gets
  // null.
  const HDC strip = CreateCompatibleDCEx(ghDC, place.w, 2 * place.h);
  if (!strip) {
    DebugLog(kSource, __LINE__, "InitSelectedTopmenuHst:%d Error\n", __LINE__);
    return nullptr;
  }
  Hotspot& button = view.Hotspots().emplace_front();
  button.dwID = command;
  button.wFlags = kLive | kStateFrame | frames;
  button.rcHotspot = {place.x, place.y, place.x + place.w, place.y + place.h};
  // The button owns the strip from here on. The handle that is returned serves for painting and
  // must not be freed by the caller.
  button.hBitmap = OwnPicture(strip);
  return strip;
}

// Small as it is, large when it is chosen.
void AddIcon(WindowRecord& view, int entry, int right) {
  const HDC strip = AddButton(view, kApplication + uint32_t(entry),
                              {right - kIconWidth, kRowTop, kIconWidth, kIconHeight}, kStateFrame >> kHeld);
  if (!strip) return;
  // Borrowed from the shared table, so the caller has to hold gLoadQRCodeLock, as InitPhoneViewHst
  // does.
  const HDC icon = gQRCodeDcInfo_st[size_t(entry)].pictures[1].dc.get();
  // Both sizes are centred in a frame of 74 by 46: 30 pixels leave 22 and 8 at the sides, and the
  // full height of 46 leaves 14 and 0.
  LayScaled(strip, {22, 8, 30, 30}, icon);
  LayScaled(strip, {14, kIconHeight, kIconHeight, kIconHeight}, icon);
}

void AddSeparator(WindowRecord& view, int x) {
  constexpr int kTop = 30, kHeight = 30;
  if (HDC strip = AddButton(view, kSeparator, {x, kTop, 1, kHeight}, 0))
    ClearArea(strip, {0, 0, 1, kHeight}, 0x19FFFFFF);
}

void AddDownload(WindowRecord& view, int right) {
  const KRImage *up = gpApachePic[48], *down = gpApachePic[49];
  if (!up || !down) return;
  // Each frame is as large as the larger picture in either direction, so that both fit; the loop
  // below centres each in its own frame.
  const int w = std::max(up->mWidth, down->mWidth), h = std::max(up->mHeight, down->mHeight);
  const HDC strip =
      AddButton(view, kDownload, {right - w, kRowTop + (kIconHeight - h) / 2, w, h}, kPressedFrame);
  if (!strip) return;
  for (int top = 0; const KRImage* frame : {up, down}) {
    KRFillBoxWithPng(strip, (w - frame->mWidth) / 2, top + (h - frame->mHeight) / 2, frame->mWidth,
                     frame->mHeight, frame);
    top += h;
  }
}

// Builds the row from the right, last application first. With three, their right edges are at
// 1240, 1165 and 1090, with separators at 1165 and 1090; x ends at 1015, and the download button's
// right edge at 1002. Without applications x stays at kRowRight and there is no download button
// either.
void InitPhoneViewHst(WindowRecord& view) {
  constexpr int kBeforeIcons = 13;
  // Initialize can come here again for a view that has its buttons already; without this they
  // would be there twice.
  view.pHotspot.reset();
  AddBackAndHome(view);
  // Held to the end, since AddIcon reads the icons from the table.
  LockGuard codes(gLoadQRCodeLock);
  int x = kRowRight;
  for (int entry = ApplicationCount(); entry >= 1; --entry, x -= kIconPitch) {
    AddIcon(view, entry, x);
    if (x != kRowRight) AddSeparator(view, x);
  }
  if (x != kRowRight) AddDownload(view, x - kBeforeIcons);
}

// ---- The chosen application

struct Chosen {
  std::string description;  // its picture's name
  Picture code;             // a copy
  bool hasCode, bindsRoom;
};

// Works out, under the lock, all that Draw needs of the application, so that painting can go on
// after the table is released.
Chosen ChosenOf(const WindowRecord& view) {
  LockGuard codes(gLoadQRCodeLock);
  const size_t entry = size_t(view.llUserData & 0xFF);
  // An entry beyond the table falls back to the first application. PhoneViewCreate checks the
  // command's group but not its entry, so this check is needed.
  const QRCodeDcInfo& application = gQRCodeDcInfo_st[entry < gQRCodeDcInfo_st.size() ? entry : 1];
  const std::string& tag = application.tag;
  // The applications tagged for WeChat and Alipay have codes of their own in gQRBindDcInfo_st; the
  // others share the code in entry 0 of the applications' table, which is why the row of icons
  // begins at 1.
  const QRCodeDcInfo& withCode = tag == kWeChatTag   ? gQRBindDcInfo_st[0]
                                 : tag == kAlipayTag ? gQRBindDcInfo_st[1]
                                                     : gQRCodeDcInfo_st[0];
  return {application.path3, QrCode::FromContext(withCode.pictures[0].dc.get()).picture, tag != kThirdTag,
          tag == kWeChatTag || tag == kAlipayTag || tag == kThirdTag};
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  // The exchange takes the request to reload and clears it in one step, so one request rebuilds
  // the row once. A view without a back button hasn't been given its buttons yet.
  if (gnNeedReloadSoftwareLogo.exchange(0) || !view.Find(kBackCommand)) InitPhoneViewHst(view);
  // RunCommand calls Initialize for each newly chosen application, so one whose code is lacking
  // gets here again when it is chosen.
  if (gRoom.IsAlwaysOpen() || !ChosenOf(view).code) updateQRCodeInfo();
  return 1;
}

void DrawDescription(HDC to, const WindowRecord& view, const std::string& name) {
  constexpr int kTop = 185;
  // An application without a picture name is no error: nothing is painted and nothing logged.
  if (name.empty()) return;
  const std::string address =
      CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), gpVersionPath.Get().c_str(), name.c_str());
  if (DrawPicture(to, {0, kTop, view.Width(), view.rcWindow.bottom - kTop}, address, {kPhonePage},
                  {.fit = Fitting::kOwnSize, .fetch = PictureOfWebServer}) == PictureState::kMissing)
    DebugLog(kSource, __LINE__, "Error: pImage == NULL: %s", address.c_str());
}

int Draw(WindowRecord& view, int) {
  // The chosen application is the one whose command equals llUserData. Held, its button shows the
  // lower frame of its strip, with the large icon.
  for (Hotspot& button : view.Hotspots()) SetLive(button, button.dwID == view.llUserData ? kHeld : kNormal);
  const HDC layer = BeginFlatPage(view);
  const Chosen chosen = ChosenOf(view);
  DrawDescription(layer, view, chosen.description);
  // Code and room number are both shown only while the room takes orders; the description is
  // painted in any case.
  const bool isOpen = gRoom.TakesOrders();
  if (isOpen && chosen.hasCode && chosen.code)
    LayScaled(layer, {1050, 313, 150, 150}, chosen.code.get());
  else
    KRDebugFunction(kSource, __LINE__, "没有获取到二维码或房台状态不正确，请重启服务后重启机顶盒试试~");
  if (isOpen && chosen.bindsRoom)
    Canvas(layer).Write(1049, 488, "房台码：" + gcWxCode_a.Get(), {1, 18, 0xFF787878}, 1249);
  return 1;
}

// ---- Commands

void GoBack() { UserPageLiesBelow() ? ReturnToUserPage() : void(SwitchView(kMainView)); }

int RunCommand(WindowRecord& view, uint32_t command) {
  // Choosing the application that is already open does nothing. Otherwise llUserData must change
  // first, because Initialize and Draw both find the application through it.
  if (IsOfGroup(command, kApplication) && command != view.llUserData) {
    view.llUserData = command;
    view.Initialize();
    RefreshFlatPage(view);
  }
  if (IsOfGroup(command, kDownload)) OpenTopMenu(kSoftwareDownloadMenu);
  if (IsOfGroup(command, kBackCommand)) GoBack();
  if (IsOfGroup(command, kHomeCommand)) LeaveForFirstPage();
  return 1;
}

}  // namespace

void PhoneViewCreate(WindowRecord& view) {
  // Whoever opens the page may have left something else in llUserData, or nothing; then it begins
  // with the first application.
  if (!IsOfGroup(uint32_t(view.llUserData), kApplication)) view.llUserData = kApplication + 1;
  SetUpFlatPage(view, {},
                {.Initialize = Initialize, .HandleLBtnUp = RunCommand, .Draw = Draw, .RecordOf = OfNoRecord});
  AddModuleDataToChain();
}

void ShowNewRoomCodes() {
  const uint32_t page = ModuleOf(gpCurClientView);
  if (page != kPhonePage && page != kCommunityHomePage && page != kMainPage) return;
  // Drawn even when it is covered, so that the new codes are in the page's picture already;
  // showing it then would paint over what covers it.
  gpCurClientView->Draw();
  // The first page has the personal space beside it, and shows that only while it is dragged.
  if (page != kMainPage && !PageIsCovered()) gpCurClientView->Show();
}

}  // namespace ktv
