// Live sharing: the room's camera on and off, its place on the TV, and the code with which friends watch.

#include <string_view>
#include <utility>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/statistics.h"
#include "ktv/live_camera.h"
#include "ktv/player/other_videos.h"
#include "ktv/queue/playlist.h"
#include "ktv/room/room_state.h"
#include "osd/wx_code.h"
#include "ui/bars/playback_bar.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/qr_box.h"
#include "ui/services/live/camera.h"
#include "ui/services/live/live.h"
#include "ui/services/live/telling.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/errand.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/live_sharing";

// The low byte of an id tells when its button is there.
enum Button : uint8_t {
  kPhoneOrdering = 0x02,
  kStopSharing = 0x11,
  kShare = 0x12,
  // The types take the ids above this one: kShowTypes | 2 is the button of show type 2.
  kShowTypes = 0x20,  // and the type
  kLastUnusedType = 0x26,
  kOpen = 0x31,
  kClose = 0x32
};
// Their low bytes, 0x01 and 0x13, belong to no Button, so SetUpButton treats them as plain and
// Show passes over them.
constexpr uint32_t kFirstPicture = 0x7f000001, kSecondPicture = 0x7f000013;  // nothing to press

constexpr KMRect kCodePlace = {1108, 101, 130, 130};
constexpr KRRect kHint = {832, 144, 1091, 190}, kFirstLine = {79, 303, 766, 321};
constexpr int kHintPitch = 20, kLinePitch = 32;
constexpr const char* szLiveBroadcatsInfo[] = {
    "使用微信“岚沐点歌台”可以直接发送视频，图片，语言，文字到你的包房大屏幕~",
    "使用APP移动悦唱屋，还可以让不在身边的好友发直播给这里哦~你唱歌，ta祝福~使",
    "用微信“岚沐点歌台”还可以直接发送视频，图片，语言，文字到你的包房大屏幕~"};

// Both outlive the page. The errand fills shareCode, Draw paints it and Destroy empties it;
// otherwise the next visit would begin with the old code.
QrCode shareCode;
Errand fetchingCode;

// Asks for a picture of exactly the size of kCodePlace. An empty answer is logged and becomes an
// empty QrCode, which still replaces shareCode, so that Share can see that there is none and ask
// again.
void FetchCode() {
  const auto fetch = [] {
    const auto file =
        Query<char>(Ask::kCloudSongs, CommandText("GetStbRtmpShareQrCode ip:%s width:%d height:%d\r\n\r\n",
                                                  m_szMyIP, kCodePlace.w, kCodePlace.h));
    if (!file.empty()) return QrCode::FromBytes(file.records());
    KRDebugFunction(kLog, __LINE__, "ERROR: Get Live broadcast QR code");
    return QrCode();
  };
  fetchingCode.Start("share code", fetch, [](QrCode code) {
    shareCode = std::move(code);
    // The guest may have gone to another page while the code was being fetched.
    RedrawIfCurrent(kLiveSharingPage);
  });
}

// Stop and share exclude each other, as do open and close: while sharing, the comparison is true
// for kStopSharing and false for kShare. Of the show types, the current one is held down, and the
// others can be pressed only while the live picture is on and up to kSongSmall.
void SetUpButton(Hotspot& button) {
  const int kind = button.dwID & 0xFF, showType = kind - kShowTypes;
  const bool isOn = LivePictureIsOn();
  if (kind == kStopSharing || kind == kShare) return SetLiveIf(button, IsSharing() == (kind == kStopSharing));
  if (kind == kOpen || kind == kClose) return SetLiveIf(button, isOn == (kind == kClose));
  // Ids outside the range of the types are always live; 0x20 itself is one of them, so the types
  // handled below begin at 1.
  if (kind <= kShowTypes || kind > kLastUnusedType) return SetLive(button);
  if (showType == GetLiveBroadcastShowType()) return SetLive(button, kHeld);
  SetLive(button, isOn && showType <= kSongSmall ? kNormal : kDisabled);
}

int Draw(WindowRecord& view, int) {
  for (Hotspot& button : view.Hotspots()) SetUpButton(button);
  const HDC layer = BeginFlatPage(view);
  DrawQrBox(layer, shareCode, {.place = kCodePlace, .corners = QrCorners::kSquare});
  Canvas canvas(layer);
  canvas.Write(832, 102, "直播分享", {.font = 2, .size = 24, .colour = 0xFFD2D2D2, .laidOut = true});
  const TextStyle small = {.font = 2, .size = 16, .colour = 0xFFE5E5E5};
  const std::string_view hint = "扫描二维码就可以给朋友们分享直播视频";
  // Fit gives the beginning of the hint that goes into 259 pixels; its length is where the second
  // line, 20 lower, takes over. If everything fits, that line is empty.
  const std::string_view above = canvas.Fit(hint, small, kHint.right - kHint.left);
  canvas.Write(kHint.left, kHint.top, above, small);
  canvas.Write(kHint.left, kHint.top + kHintPitch, hint.substr(above.size()), small);
  int y = kFirstLine.top;
  for (const char* line : szLiveBroadcatsInfo) {
    canvas.Write(kFirstLine.left, y, line, {.font = 2, .size = 18, .colour = 0xFFFE60FF}, kFirstLine.right);
    y += kLinePitch;
  }
  return 1;
}

void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  if (!button || (button->dwID != kFirstPicture && button->dwID != kSecondPicture))
    ShowFlatPage(view, button, code);
}

// ---- Commands

void Count(const char* button) { SaveOperateButtonData(1, 1, 1, 0, button); }

// Both refusals come before the camera is touched, and a refused press is not counted.
void Open() {
  if (!gRoom.TakesOrders()) return TellGuest("未开台，请先开台~", kSuccess);
  if (gKtvNetVideo.nType == kRedPacketVideo) return TellGuest("正在播放红包视频，请稍后~", kSuccess);
  OpenLiveBroadcastCamera(false);
  Count("A100000027");
}

void Close() {
  CloseLiveBroadcastCamera();
  Count("A100000028");
}

void Share() {
  Count("A100000029");
  // The page already asks for the code when it is created. This asks again if that failed, or if
  // the answer has not yet come.
  if (!shareCode.picture) FetchCode();
  StartShareLiveBroadcastCamera(true);
}

// The press is counted even if nothing is being shared; in that case it ends without a message.
void EndSharing() {
  Count("A100000030");
  DebugLog(kLog, __LINE__, "gnCameraStatus == %d,gnUSBCameraEncoder == %d\n", gnCameraStatus.load(),
           IsSharing());
  if (!LivePictureIsOn() || !IsSharing()) return;
  if (!StopSharing()) return TellGuest("分享停止失败", kFailure);
  // SetUpButton asks IsSharing() again during this redraw, which decides whether stop or share can
  // be pressed.
  RedrawIfCurrent(kLiveSharingPage);
  TellGuest("分享停止成功", kSuccess);
}

// The type is a template parameter so that each choice becomes a function without arguments, as
// kCommands needs. Pressing the current type does nothing.
template <int showType>
void Arrange() {
  if (showType == GetLiveBroadcastShowType()) return;
  if (gKtvNetVideo.video && gKtvNetVideo.nType == kPhoneLive)
    return TellGuest("正在手机直播，不可切换窗口模式!", kSuccess);
  ChooseShowType(showType);
  RedrawIfCurrent(kLiveSharingPage);
}

void OrderByPhone() {
  constexpr int kCodeMs = 5000;
  // The code is put up only if neither top menu is open; the playback bar gets its press in either
  // case.
  if (!gpCurTopMenu && !gpCurSecondaryTopMenu) KRsetWxcodeShow(1, 1, kCodeMs);
  PressPlaybackBar(BOTTOMPANEL_PHONE);
}

// Ids are compared whole here, page included, while SetUpButton looks at the low byte only. A new
// button needs an entry here and, unless it is always live, a case there.
constexpr std::pair<uint32_t, void (*)()> kCommands[] = {
    {kLiveSharingPage | kOpen, Open},
    {kLiveSharingPage | kClose, Close},
    {kLiveSharingPage | kShare, Share},
    {kLiveSharingPage | kStopSharing, EndSharing},
    {kLiveSharingPage | kShowTypes | uint32_t(kInputAlone), Arrange<kInputAlone>},
    {kLiveSharingPage | kShowTypes | uint32_t(kInputSmall), Arrange<kInputSmall>},
    {kLiveSharingPage | kShowTypes | uint32_t(kSongSmall), Arrange<kSongSmall>},
    {kLiveSharingPage | kPhoneOrdering, OrderByPhone},
    {kBackCommand, [] { SwitchView(kMainView, {.data = 1}); }},
};

// An id that is not in the table does nothing and still returns 1.
int RunCommand(WindowRecord&, uint32_t command) {
  for (const auto& [id, run] : kCommands) {
    if (id == command) run();
  }
  return 1;
}

void Destroy(WindowRecord&) {
  fetchingCode.Drop();
  shareCode = {};
}

}  // namespace

// The page can be drawn before its code has arrived; FetchCode redraws it when the answer is
// there.
void ViewLiveBroadcastCreate(WindowRecord& view) {
  SetUpFlatPage(view, {}, {.Destroy = Destroy, .HandleLBtnUp = RunCommand, .Draw = Draw, .Show = Show});
  gLeftTopPanel.Draw();
  FetchCode();
}

void RefreshLiveSharing(intptr_t, intptr_t) { RedrawIfCurrent(kLiveSharingPage); }

}  // namespace ktv
