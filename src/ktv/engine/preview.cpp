/*
 * Shows videos of the second decoder in a panel window, or on the TV for a login video, and
 * answers questions about progress, light programs and a shared bill. A preview is opened under
 * the engine lock, but its window opens later, from a job that checks that the same video still
 * plays and that the window has not been shown or hidden since. The video's id serves as the
 * handle, so a late close with an old handle cannot end a newer preview. Where both locks are
 * needed, the engine lock is taken before placing.
 */
#include "ktv/engine/preview.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>
#include <string>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/json.h"
#include "device/log.h"
#include "device/tv_places.h"
#include "device/worker.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/draw_codes.h"
#include "ktv/engine/engine.h"
#include "ktv/live_camera.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/query.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/playback.h"
#include "ktv/player/second_video.h"
#include "ktv/room/notices.h"
#include "platform/board.h"
#include "widget/decoder_windows.h"
#include "widget/input.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr int kUntilShown = 1000, kUntilPlaced = 500;
constexpr int kFirstLight = 32;
constexpr int kProgressNotice = 21;
constexpr double kProgressStep = 0.01;
constexpr int kProgressPause = 9;  // seconds

// With the engine lock held.
bool SecondDecoderIsBusy() {
  const bool isBusy = PhoneVideoIsBesideSong() || LivePictureIsOn() || KRGetMoviePreviewVideo() ||
                      (KRGetInBroadcast1() && KRGetBroadcastStatus1());
  if (isBusy) KRDebugFunction(kLog, __LINE__, "the second video is busy\n");
  return isBusy;
}

// The preview's place on the TV, hidden: its picture is for the panel.
void HideOnTv() {
  gnResolution <= 480 ? SetSecondTVWindow(157, 80, 310, 198, 0, 1, 0)
                      : SetSecondTVWindow(137, 120, 310, 198, 0, 1, 0);
}

// A window opens when the picture has begun, unless another video has come by then.
template <typename Show>
uint32_t WhenBegun(VideoId video, int milliseconds, Show show) {
  // The job runs without the caller's locks and may find the slot empty or used again. Comparing
  // the ids covers both cases.
  StartJob("preview", [=](Worker& self) {
    self.Wait(milliseconds);
    if (!self.Stopping() && hKtvVideo1.Id() == video) show();
  });
  return static_cast<uint32_t>(video);
}

// Held over both the count and the window call, so that the two cannot drift apart.
std::mutex placing;
int placings = 0;  // how often the window has been shown or hidden

void Place(const KMRect& place, bool isShown) {
  std::lock_guard held(placing);
  ++placings;
  SetSlaveWindow(place.x, place.y, place.w, place.h, isShown, 0);
}

// What the guest chooses meanwhile holds.
uint32_t ShowWhenBegun(VideoId video, const KMRect& place) {
  std::lock_guard held(placing);
  // The count is taken now and compared after the wait. If it is 5 here and the guest hides the
  // preview meanwhile, Place makes it 6 and the job leaves the window alone.
  return WhenBegun(video, kUntilShown, [place, before = placings] {
    std::lock_guard later(placing);
    if (placings == before) SetSlaveWindow(place.x, place.y, place.w, place.h, 1, 0);
  });
}

template <typename Open>
uint32_t Preview(const KMRect& place, Open open) {
  LockGuard engine(gKtv.mKtvLock);
  HideOnTv();
  KM_MpegDecoderSetMute(kSecondDecoder, 1);
  // Besides hiding the window this raises placings, so a job still waiting from an earlier call
  // gives up.
  HidePreview(place);
  // A video already in the slot is kept and shown at the new place. Open is not called then, and
  // the handle is the id of the video that plays.
  if (VideoPtr playing = hKtvVideo1.Get()) {
    KRDebugFunction(kLog, __LINE__, "has playing\n");
    return ShowWhenBegun(playing->id, place);
  }
  if (SecondDecoderIsBusy()) return 0;
  VideoPtr video = open();
  if (!video) {
    KRDebugFunction(kLog, __LINE__, "KRKtvVideoCreate1 error @@@@@@@@@@@@@@@@! \n");
    return 0;
  }
  hKtvVideo1.Put(video);
  return ShowWhenBegun(video->id, place);
}

}  // namespace

uint32_t OpenPreview(const char* url, const KMRect& place) {
  return Preview(place, [=] { return KRKtvVideoCreate1(url, 0, 0, nullptr, 0); });
}

uint32_t OpenPreview(int group, int mediaId, const KMRect& place) {
  return Preview(place, [=] { return KRKtvVideoCreate1(nullptr, group, mediaId, nullptr, 0); });
}

void ClosePreview(uint32_t handle) {
  LockGuard engine(gKtv.mKtvLock);
  if (handle == 0 || static_cast<uint32_t>(hKtvVideo1.Id()) == handle) EndPreview();
}

void ShowPreview(const KMRect& place) { Place(place, true); }
void HidePreview(const KMRect& place) { Place(place, false); }

static VideoId gLoginVideo = 0;  // the last one; the engine lock guards it

int KRLoginVideo(const char* name) {
  LockGuard engine(gKtv.mKtvLock);
  if (SecondDecoderIsBusy()) return 0;
  // Comes after the busy test, so that a refused call leaves a running preview alone.
  EndPreview();
  gnIsMoviePreview = 1;
  VideoPtr video = KRKtvVideoCreate1(ServerAddress(kDiskPath, name).c_str(), 0, 0, nullptr, 0);
  if (!video) {
    KRDebugFunction(kLog, __LINE__, "the second video open error");
    return 0;
  }
  video->mVideoCycle = 0;
  // EndLoginVideo compares this id, so it does not close a preview that has come since.
  gLoginVideo = video->id;
  hKtvVideo1.Put(video);
  WhenBegun(video->id, kUntilPlaced, [] {
    SetFirstTVWindow(0, 0, KROSDWIDTH, KROSDHEIGHT, 1, 1, 0);
    SetSecondTVWindow(0, 0, KROSDWIDTH, KROSDHEIGHT, 1, 1, 0);
  });
  return 1;
}

void EndLoginVideo() {
  LockGuard engine(gKtv.mKtvLock);
  if (hKtvVideo1.Id() == gLoginVideo) EndPreview();
}

int CheckSecondVideo() { return hKtvVideo1.Id() != 0; }

int GetCurrentVideoIndex(const VideoPtr& video) { return video ? video->mVideoIndex : 0; }

int GetKtvPlayStatus() {
  const int status = gKtv.mKtvPlaying;
  return status >= 0 && status <= 2 ? status : -1;
}

// ---- Light and tune

int GetLightByMediaId(uint32_t mediaId) {
  const std::string question =
      CommandText("CheckNewMediaIsDiscoByID MediaID:%u NlightNum:%d\r\n\r\n", mediaId, gnLightNum);
  const int program = QueryStatus(Ask::kVenue, question).value;
  DebugLog(kLog, __LINE__, "Get Light From Database Return:%d", program);
  if (program < 1 || program > 8) {
    DebugLog(kLog, __LINE__, "Get light error Return=%d", program);
    return 0;
  }
  // Programs 1 to 8 become codes 32 to 39: program 3 gives 32 + 3 - 1 = 34. An answer out of range
  // never gets here and leaves the former code standing.
  ComComm_bak = kFirstLight + program - 1;
  return 1;
}

int SetLightByMediaId(uint32_t mediaId) {
  // Must succeed before anything is sent: after a failure ComComm_bak still holds an earlier code.
  if (!GetLightByMediaId(mediaId)) return 0;
  SendLight(ComComm_bak);
  return 1;
}

void SetDefaultTune() { KM_SendDrawNotifyMessage(nullptr, DRAWMSG_DEFAULTTUNE, 0, 0); }

// ---- Progress

namespace {

struct Progress {
  double told = 0;
  int toldAt = 0;  // seconds, 0 never

  // 1: not worth telling.
  bool IsNews(uint32_t length, uint32_t current) {
    // Kilobytes times 1024 over bytes give a fraction: 2500 KB of 10240000 bytes are 0.25. The
    // caller has to rule out a length of zero.
    const double part = current * 1024.0 / length;
    // A rise counts when it is more than one hundredth, a fall at once, as when another song
    // begins. After 0.25, a part of 0.255 is dropped, while 0.27 and 0.1 pass.
    if (part >= told && part - told <= kProgressStep) return false;
    told = part;
    return true;
  }
  // Works in whole seconds and notes the time when it says yes. After a yes at 100 the next one
  // comes at 110 at the earliest, since a difference of 9 is still too soon.
  bool IsTime() {
    const int now = MonotonicMs() / 1000;
    if (toldAt != 0 && now - toldAt <= kProgressPause) return false;
    toldAt = now;
    return true;
  }
};

}  // namespace

int KRKtvGetVideoLengthOrCurLength(uint32_t* length, uint32_t* current) {
  // Shared by all callers: whoever asks first takes the news, and the next one gets 1 for the same
  // position. Both values are filled in either way.
  static Progress progress;
  if (!length || !current) return 1;
  *length = static_cast<uint32_t>(gnVideoFileLength);
  *current = static_cast<uint32_t>(gnVideoCurrentLength);
  if (*length == 0 || !progress.IsNews(*length, *current)) return 1;
  // The result does not depend on this: news within the pause still returns 0, and only the notice
  // is left out. The notice carries a percentage, 25 for a part of 0.25.
  if (progress.IsTime()) STBSendInfo(kProgressNotice, static_cast<int>(progress.told * 100));
  return 0;
}

int KRKtvGetVideo1LengthOrCurLength(uint32_t* length, uint32_t* current) {
  static Progress progress;
  VideoPtr video = hKtvVideo1.Get();
  if (!length || !current || !video || !video->mVideoStream) return 1;
  *length = static_cast<uint32_t>(video->mVideoStream->mStreamLength);
  *current = static_cast<uint32_t>(video->mVideoStream->mStreamOffset);
  if (*length == 0) return 1;
  // Unlike for the main video, the result is 0 whenever the length is known, even if the position
  // has not moved.
  if (progress.IsNews(*length, *current)) progress.IsTime();
  return 0;
}

int KRKtvGetVideoLengthOrCurLengthForSlave(uint32_t* length, uint32_t* current) {
  VideoPtr main = hKtvVideo.Get(), second = hKtvVideo1.Get();
  // The length comes from the main stream and the position from the second one, so both videos
  // must have a stream.
  if (!length || !current || !main || !main->mVideoStream || !second || !second->mVideoStream) return 1;
  *length = static_cast<uint32_t>(main->mVideoStream->mStreamLength);
  *current = static_cast<uint32_t>(second->mVideoStream->mStreamOffset);
  return 0;
}

VideoPtr KRKtvBeginVideoShow(int mode) {
  LockGuard engine(gKtv.mKtvLock);
  if (hKtvVideo && GetVideoStatus() == 2) KR_Video1Resume();
  // Taken out of the slot before the next video is opened. With a mode other than 1 the slot stays
  // empty and the result is null.
  KRKtvVideoDestroy(hKtvVideo.Take());
  if (mode == 1)
    hKtvVideo.Put(
        KRKtvVideoCreate(ServerAddress(kSongPath, "beginvideo.mpg").c_str(), 0, 0, nullptr, nullptr, 0));
  return hKtvVideo.Get();
}

int KRKtvBgVideoShow(int word) { return word; }
int GetBGVideoSurface(int surface) { return surface; }
int GetPreviewVideoSurface(int surface) { return surface; }
int GetTVVideoSurface(int surface) { return surface; }

// ---- A shared bill

int ParseBillShareJsonString(char** text) {
  KRDebugFunction(kLog, __LINE__, "ParseBillShareJsonString START");
  if (!text || !*text) return 0;
  const Json reply = Json::ParseGbk(*text);
  // The text must come from malloc, since it is freed here even when the reply turns out bad.
  // After such a failure *text is null and the caller has nothing left to free.
  free(*text);
  *text = nullptr;
  if (!reply) {
    KRDebugFunction(kLog, __LINE__, "ERROR: cJSON_Parse json == NULL\n");
    return 0;
  }
  if (reply["code"].Int() != 200) return 0;
  std::string money = reply["money"].Text();
  // Cuts to two decimals without rounding: in 12.3456 the point is at 2, so 5 characters stay,
  // 12.34. The minimum keeps a short 12.5 from being lengthened.
  if (const size_t point = money.find('.'); point != std::string::npos)
    money.resize(std::min(money.size(), point + 3));
  // From calloc, because the caller gets it through the same char pointer and releases it with
  // free.
  auto* bill = static_cast<BillShare*>(calloc(1, sizeof(BillShare)));
  gbk::Copy(bill->money, money);
  gbk::Copy(bill->city, reply["city"].Text());
  gbk::Copy(bill->ktvname, reply["ktvname"].Text());
  gbk::Copy(bill->codeurl, reply["codeurl"].Text());
  *text = reinterpret_cast<char*>(bill);
  return 1;
}

}  // namespace ktv
