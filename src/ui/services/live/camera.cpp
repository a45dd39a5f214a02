/*
 * Puts a USB camera or the HDMI input on the TV as a live picture, and shares it through an
 * encoder if asked. Opening starts the device first, then clears competing video and places the
 * windows; closing ends the encoder before the device. An engine video can suspend the picture,
 * and Resume later brings it back together with its sharing. The mutex guards the suspended state
 * and the wish to share, while the slow opening of the encoder runs in a job and reports back to
 * the message thread.
 */
#include "ui/services/live/camera.h"

#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/camera_state.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/recorder.h"
#include "ktv/live_camera.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ktv/player/network_video.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/tv_windows.h"
#include "ktv/queue/playlist.h"
#include "ktv/records.h"
#include "ktv/room/room_state.h"
#include "ktv/room_slots.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "platform/board.h"
#include "ui/bars/labels.h"
#include "ui/bars/right_top_panel.h"
#include "ui/services/live/live.h"
#include "ui/services/live/telling.h"
#include "ui/window/window.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/camera";
constexpr int kStreamWidth = 800, kStreamHeight = 480, kStreamBitRate = 0x100000;

struct RoomRtmpAddr {
  int32_t unused;
  char szAddr[512];  // whoever knows it can send as this room: never logged
};
// Query reads the reply straight into this struct, so its layout is fixed: 4 bytes, then 512 of
// address.
static_assert(sizeof(RoomRtmpAddr) == 516);

struct VideoInput {
  // Each of these returns 0 on success.
  int32_t (*open)(), (*start)(), (*stop)(), (*close)();
  CameraStatus off, on, failed;
  const char *notOpened, *notStarted, *notClosed;
  bool mustStop;  // else only the closing counts
};
// By gnInputType.
constexpr VideoInput kInputs[] = {
    {SP_USB_Camera_Open, SP_USB_Camera_Start, SP_USB_Camera_Stop, SP_USB_Camera_Close, kCameraOff, kCameraOn,
     kCameraFailed, "打开USB摄像头失败", nullptr, "停止摄像头失败，请重试", true},
    {SP_HDMIRX_Open, SP_HDMIRX_Start, SP_HDMIRX_Stop, SP_HDMIRX_Close, kHdmiOff, kHdmiOn, kHdmiFailed,
     "打开HDMI输入失败", "打开HDMI输入失败", "停止HDMI输入失败，请重试s", false},
};
constexpr const VideoInput &kCamera = kInputs[0], &kHdmi = kInputs[1];

struct Suspended {
  bool wasShared;
};
struct Wish {
  // False when Resume restarts the sharing, which then succeeds without a message.
  bool tells;
};

// The threads of phones' messages and red packets suspend the input. No window is touched under this lock.
std::mutex switching;
// Set from a suspension until Resume takes it. Opening, closing or ForgetSuspendedCamera empties
// it, and then nothing comes back.
std::optional<Suspended> suspended;
std::optional<Wish> wishToShare;  // while the server is being called
// Allows one opening of the encoder at a time. A further request meanwhile only renews the wish,
// which the running call will serve.
bool callsServer = false;         // message thread

void PageChanged() { KM_SendNotifyMessage(nullptr, kMsgLiveShowType, GetLiveBroadcastShowType(), 0); }

bool PhoneShowsVideo() {
  return gKtvNetVideo.video && (gKtvNetVideo.nType == kPhoneLive || gKtvNetVideo.nType == kSmallVideo);
}

// ---- With `switching` held

bool EndEncoder() {
  // Also calls off a sharing that is still being opened: TakeEncoder then finds no wish and closes
  // the encoder again.
  wishToShare.reset();
  if (!gnUSBCameraEncoder) return true;
  // On failure gnUSBCameraEncoder stays set, so the stop can be tried again.
  if (SP_Encoder_Stop() != 0 || SP_Encoder_Close() != 0) return false;
  gnUSBCameraEncoder = 0;
  // A fire alarm ends the sharing too: nothing waits for the cloud.
  StartJob("sharing ends", [](Worker&) {
    QueryStatus(Ask::kCloudSongs, CommandText("StbUpdateRoomRtmpState ip:%s state:%d\r\n\r\n", m_szMyIP, 0));
  });
  return true;
}

bool SwitchOff() {
  if (!LivePictureIsOn()) return true;
  if (!EndEncoder()) {
    MessageBoxWndProcHint("停止分享失败，请重试", kFailure);
    return false;
  }
  const VideoInput& input = gnCameraStatus == kCameraOn ? kCamera : kHdmi;
  // For the camera a failed stop skips the closing and counts as failure. For HDMI the result of
  // stop is ignored and close alone decides.
  if ((input.stop() != 0 && input.mustStop) || input.close() != 0) {
    MessageBoxWndProcHint(input.notClosed, kFailure);
  } else {
    gnCameraStatus = input.off;
    PlaceTvWindowsForCamera(kNoLivePicture);
    KRDebugFunction(kLog, __LINE__, "the live picture is off");
  }
  PageChanged();
  // True says that the sharing has ended, even if the device did not close; LivePictureIsOn tells
  // about the device.
  return true;
}

// ---- Opening

bool Start(const VideoInput& input) {
  const bool isOpen = input.open() == 0;
  if (isOpen && input.start() == 0) return true;
  // An input that opened but did not start is closed again. The camera has no notStarted text, so
  // that case stays silent.
  if (isOpen) input.close();
  gnCameraStatus = input.failed;
  if (const char* text = isOpen ? input.notStarted : input.notOpened) TellGuest(text, kFailure);
  return false;
}

void MakeWayFor(const VideoInput& input) {
  gRightTopPanel.HandleLBtnUp(kStopRecordCommand);
  if (PhoneShowsVideo()) {
    KRKtvNetVideoDestroy(gKtvNetVideo.video.Take());
    gKtvNetVideo.nType = kNoNetVideo;
  } else if (&input == &kHdmi && gKtvNetVideo.video) {
    KRKtvNext();
  }
}

// The song's lyrics stand over the live picture.
void StartLyrics() {
  // The exchange lets one caller through: if the flag was already 1, the lyrics have been
  // announced and are not sent twice.
  if (gnIsVideoStart.exchange(1) == 1) return;
  if (const std::optional<SongEntry> song = GetPlayingMediaNode()) {
    Tell(gSongEvents.lyrics, song->szMediaSerialNo.c_str(), song->szSongName,
         SingerName(song->ActorNm).c_str(), static_cast<const char*>(nullptr));
  }
}

// ---- Coming back

void Resume() {
  if (PhoneVideoIsBesideSong()) return;  // the next one has begun already
  std::optional<Suspended> before;
  {
    std::lock_guard held(switching);
    // Taken out under the lock, so a second Resume finds nothing. The copy is needed because
    // OpenLiveBroadcastCamera resets suspended.
    before = std::exchange(suspended, {});
    // A video that was there first has taken the window with it.
    if (LivePictureIsOn()) PlaceTvWindowsForCamera(GetLiveBroadcastShowType());
  }
  if (!before || !gRoom.TakesOrders()) return;
  // Runs after the lock is released: the opening locks the same mutex, which is not recursive, and
  // would hang.
  if (OpenLiveBroadcastCamera(true) && before->wasShared) StartShareLiveBroadcastCamera(false);
}

// ---- Sharing

void TakeEncoder(bool isOpen) {
  callsServer = false;
  std::optional<Wish> wish;
  {
    std::lock_guard held(switching);
    wish = std::exchange(wishToShare, {});
    gnUSBCameraEncoder = wish && isOpen && SP_Encoder_Start() == 0;
    // Closes an encoder that opened but is no longer wanted, or that did not start.
    if (isOpen && !gnUSBCameraEncoder) SP_Encoder_Close();
  }
  if (!wish) return;
  if (!gnUSBCameraEncoder) return TellGuest("地址打开失败", kFailure);
  RefreshLiveSharing(0, 0);
  if (wish->tells) TellGuest("分享成功", kSuccess);
}

void CallServer(std::string address) {
  // Opening the encoder may wait for the server, so it runs in a job. The result returns to the
  // message thread, where callsServer is kept.
  callsServer = StartJob("sharing begins", [address = std::move(address)](Worker&) {
    const bool isOpen = SP_Encoder_Open(kStreamWidth, kStreamHeight, kStreamBitRate, address.c_str(), 0) == 0;
    CallOnMessageThread([isOpen] { TakeEncoder(isOpen); });
  });
  // If no job could be started, this clears the wish and tells the guest that it failed.
  if (!callsServer) TakeEncoder(false);
}

}  // namespace

bool OpenLiveBroadcastCamera(bool fromEngine) {
  const bool records = IsRecording();
  if (records || gIsScoreSecondFlag) {
    TellGuest(records ? "正在录音摄像功能不可用" : kScoreVideoPlays, kSuccess);
    return false;
  }
  const size_t kind = size_t(gnInputType.load());
  // A negative type becomes a huge number here, so the one comparison below rejects it too.
  if (kind >= std::size(kInputs) || LivePictureIsOn()) return true;
  const VideoInput& input = kInputs[kind];
  if (&input == &kHdmi) {
    DebugLog(kLog, __LINE__, "SP_HDMI_Status == %d\n", SP_HDMI_Status);
    if (SP_HDMI_Status != 0) return true;
  }
  // Started before MakeWayFor, so an input that fails leaves a recording or a phone's video
  // undisturbed.
  if (!Start(input)) return false;
  MakeWayFor(input);
  if (!fromEngine) Tell(gSongEvents.stopVoiceChat);  // else it belongs to the phone's video that has ended
  {
    std::lock_guard held(switching);
    suspended.reset();
    gnCameraStatus = input.on;
    // HDMI chosen in the room keeps the song small; the camera, or any input that comes back after
    // a suspension, is itself the small one.
    PlaceTvWindowsForCamera(&input == &kHdmi && !fromEngine ? kSongSmall : kInputSmall);
    if (&input == &kHdmi) {
      gnIsLyricVisible = 1;
      gnIsTransLyricVisible = 0;
    }
  }
  StartLyrics();
  KRDebugFunction(kLog, __LINE__, "the live picture is on");
  PageChanged();
  return true;
}

bool CloseLiveBroadcastCamera() {
  const bool wasOn = LivePictureIsOn();
  {
    std::lock_guard held(switching);
    suspended.reset();
    if (!SwitchOff()) return false;
  }
  // Moves on only if this call really turned the picture off while a phone's video was there. The
  // lock is already released by now.
  if (wasOn && !LivePictureIsOn() && PhoneShowsVideo()) KRKtvNext();
  return true;
}

bool SwitchLiveBroadcastCamera(int on) {
  if (on) {
    // Only queues Resume, so true does not mean that the picture is back.
    CallOnMessageThread(Resume);
    return true;
  }
  std::lock_guard held(switching);
  if (!LivePictureIsOn()) return true;  // what an earlier video has put aside stays so
  // Read before SwitchOff, because EndEncoder clears both. A sharing still being opened counts as
  // shared and is begun again on return.
  const Suspended now = {gnUSBCameraEncoder || wishToShare};
  if (!SwitchOff()) return false;
  suspended = now;
  return true;
}

void ForgetSuspendedCamera() {
  std::lock_guard held(switching);
  suspended.reset();
}

void ChooseShowType(int showType) {
  std::lock_guard held(switching);
  if (!LivePictureIsOn()) return;
  PlaceTvWindowsForCamera(showType);
  if (showType == kSongSmall) gnIsVideoStart = 1;
}

void StartShareLiveBroadcastCamera(bool tells) {
  if (gIsScoreThread == 1) return TellGuest("请先关闭打分，重新分享", kSuccess);
  const auto addresses =
      Query<RoomRtmpAddr>(Ask::kCloudSongs, CommandText("GetStbRoomRtmpAddress ip:%s\r\n\r\n", m_szMyIP));
  if (addresses.empty()) return TellGuest("获取分享地址失败", kFailure);
  {
    std::lock_guard held(switching);
    // Tested only after the query, which runs without the lock: the picture may have gone off, or
    // a sharing begun, while the server was asked.
    if (!LivePictureIsOn() || gnUSBCameraEncoder) return;
    wishToShare = Wish{tells};
  }
  if (tells) TellGuest("正在准备分享，请稍后", kSuccess);
  // With a call already under way the new address is not used; that call's TakeEncoder picks up
  // the wish set above.
  if (!callsServer) CallServer(std::string(gbk::Field(addresses[0].szAddr)));
}

bool StopSharing() {
  std::lock_guard held(switching);
  return EndEncoder();
}

bool IsSharing() { return gnUSBCameraEncoder != 0; }

void ConnectCamera() {
  gRoomSlots.camera = SwitchLiveBroadcastCamera;
  gRoomSlots.closeCamera = [] { CloseLiveBroadcastCamera(); };
}

}  // namespace ktv
