#include "ktv/player/network_video.h"

#include <algorithm>
#include <chrono>
#include <climits>
#include <filesystem>
#include <future>
#include <memory>
#include <optional>
#include <utility>

#include "device/clock.h"
#include "device/file.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/live_camera.h"
#include "ktv/play_state.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/playback.h"
#include "ktv/player/second_video.h"
#include "ktv/room_slots.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "platform/board.h"
#include "widget/decoder_windows.h"
#include "widget/messages.h"

namespace ktv {

const char* const kDownloadFolder = "/opt/kavimor/video/";

namespace {

constexpr char kLog[] = "ktv/netvideo";
constexpr int kMostWait = 120000;
constexpr int kEnoughBytes = 2 * 1024 * 1024;  // a file may play while the rest still comes
constexpr int kDownloadPatience = 30000, kDownloadPoll = 500;
constexpr int kTotalTimePatience = 1000;
constexpr int kWatchPoll = 30, kAddressPoll = 100;
constexpr int kStall = 29999, kStallAtEnd = 999, kNearEnd = 499;
constexpr int kTracksApart = 1000;
constexpr int kPlays = 1, kPaused = 2;  // VideoStatus

// Says when a position has stood still for too long. A guest's pause does not count.
class StallClock {
 public:
  explicit StallClock(const KtvVideo& video) : state_(video.mVideoIndex == kMainDecoder ? info : info1) {}

  int StandsStill(int64_t position) {
    const int64_t now = MonotonicMs();
    if (position != last_ || state_.VideoStatus == kPaused) {
      last_ = position;
      since_ = now;
    }
    return static_cast<int>(std::min<int64_t>(now - since_, INT_MAX));
  }

 private:
  const PlaybackState& state_;
  int64_t last_ = -1, since_ = MonotonicMs();
};

// A stream whose picture stands still may go on; one that has broken off will not.
int PatienceWith(const KtvVideo& video) {
  return SP_FileStreamCheckPlayEnd(video.mVideoIndex) ? kStallAtEnd : kStall;
}

// Nobody can jump in these videos: whoever asks gets his answer at once.
bool Rest(KtvVideo& video, int milliseconds) {
  const bool goesOn = video.Rest(milliseconds);
  if (video.HasOrder()) video.AnswerOrder(0);
  return goesOn;
}

void StopAndWait(KtvVideo& video) {
  video.AskToStop();
  if (!video.mVideoStream) StopFileStream(video.mVideoIndex, video.id);  // its source may hang
  if (!video.WaitForEnd(kMostWait)) KRDebugFunction(kLog, __LINE__, "the video does not end");
}

// What has played before may have left the decoder silent, or at its own volume.
void BeginMainSound(int (*setVolume)(int level), int volume) {
  KM_MpegDecoderSetMute(kMainDecoder, info.Mute);
  setVolume(bDanRuAudio ? 0 : volume);
}

// ---- Phones' videos

class PhoneVideo {
 public:
  PhoneVideo(VideoPtr video, int type, int size) : video_(std::move(video)), type_(type), size_(size) {}

  void Run() {
    const char* name = video_->mVideoAddress.c_str();
    info.IsVideoOpen = 1;
    DebugLog(kLog, __LINE__, "filename ==== %s\n", name);
    if ((type_ != kPhoneVideos || HasCome()) && !video_->Stopping()) {
      KRDebugFunction(kLog, __LINE__, "SP_FileStreamPlay start\n");
      if (PlayFileStream(video_->mVideoIndex, video_->id, name)) Watch();
    }
    Finish();
  }

 private:
  // Beside this thread: whoever ends the video waits for that, and a phone may be silent.
  std::optional<int32_t> AskLength() const {
    const auto ask = std::make_shared<std::packaged_task<std::optional<int32_t>()>>(
        [name = video_->mVideoAddress] { return FindLength(name.c_str()); });
    auto length = ask->get_future();
    if (!StartJob("phone video's length", [ask](Worker&) { (*ask)(); })) return {};
    while (length.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
      if (!Rest(*video_, kWatchPoll)) return {};
    return length.get();
  }

  // Enough of the file, or all of it. A stream has no size to wait for.
  bool HasCome() const {
    const char* name = video_->mVideoAddress.c_str();
    if (*name != '/' && !video_->mVideoAddress.starts_with("http://")) return true;
    for (int64_t end = MonotonicMs() + kDownloadPatience; MonotonicMs() < end;) {
      const auto length = AskLength();
      if (video_->Stopping()) return false;
      if (!length) {
        DebugLog(kLog, __LINE__, "KRKtvVideoNet Thread cannot open file %s\n", name);
        return false;
      }
      DebugLog(kLog, __LINE__, "szie %d,total size %d\n", *length, size_);
      if (*length >= std::min(size_, kEnoughBytes)) return true;
      if (!Rest(*video_, kDownloadPoll)) return false;
    }
    DebugLog(kLog, __LINE__, "download file[%s] timeout 30s\n", name);
    return false;
  }

  void SetSound() const {
    const bool isSmall = type_ == kSmallVideo;
    const int volume = isSmall ? (info.CurrentVolume + 1) / 2 : info.CurrentVolume.load();
    if (bDanRuAudio || isSmall) info.SecondVolume = volume;
    if (type_ == kPhoneVideos) {
      BeginMainSound(KR_VideoSetVolume, volume);
    } else if (bDanRuAudio) {
      gnDanRuFlag2 = 1;
    } else if (isSmall) {
      KM_MpegDecoderSetVolume(kSecondDecoder, volume);
    }
  }

  bool FindTotalTime() {
    for (int64_t end = MonotonicMs() + kTotalTimePatience; MonotonicMs() < end; SleepMs(1)) {
      if (SP_FileStreamGetTotalTime(video_->mVideoIndex, &total_) != 0) break;
      if (total_ == 0) continue;
      DebugLog(kLog, __LINE__, "stream total time %u\n", total_ / 1000);
      return true;
    }
    KRDebugFunction(kLog, __LINE__, "KRKtvVideothreadNet get stream total time failed!\n");
    return false;
  }

  using ReadTime = int32_t (*)(int32_t decoder, uint32_t* time);
  int64_t Played(ReadTime readNow, ReadTime readFirst) const {
    uint32_t now = 0, first = 0;
    readNow(video_->mVideoIndex, &now);
    readFirst(video_->mVideoIndex, &first);
    return now > first ? now - first : 0;
  }

  int64_t Position() const {
    if (type_ == kPhoneLive) {
      uint32_t now = 0;
      SP_FileStreamGetVideoPTS(video_->mVideoIndex, &now);
      return now;
    }
    const int64_t picture = Played(SP_FileStreamGetVideoPTS, SP_FileStreamGetVideoFirstPTS);
    const int64_t sound = Played(SP_FileStreamGetAudioPTS, SP_FileStreamGetAudioFirstPTS);
    return std::abs(picture - sound) > kTracksApart ? std::max(picture, sound) : picture;
  }

  void FrameFirstPicture() {
    uint32_t now = 0;
    SP_FileStreamGetVideoPTS(video_->mVideoIndex, &now);
    if (framed_ || now == 0) return;
    framed_ = true;
    if (type_ == kPhoneLive || (type_ == kPhoneVideos && GetLiveBroadcastShowType() > 0)) {
      Tell(gSongEvents.smallVideoStart, 1);
    }
  }

  bool HasEnded(StallClock& clock) const {
    const int64_t position = Position(), left = std::abs(int64_t(total_) - position);
    const int still = clock.StandsStill(position);
    if (type_ != kPhoneLive && (left <= kNearEnd || (left == 0 && still > kStallAtEnd))) return true;
    if (still <= PatienceWith(*video_)) return false;
    KRDebugFunction(kLog, __LINE__, "超时,播放失败-----");
    return true;
  }

  void Watch() {
    SetSound();
    SetSecondVideoSound(type_, video_->id);
    if (type_ != kPhoneLive && !FindTotalTime()) return;
    StallClock clock(*video_);
    while (Rest(*video_, kWatchPoll) && OwnsDecoder(video_->mVideoIndex, video_->id)) {
      if (video_->mVideoIndex == kMainDecoder && gnIsMp3End.exchange(0)) return;
      FrameFirstPicture();
      if (HasEnded(clock)) return;
    }
  }

  void Finish() {
    StopFileStream(video_->mVideoIndex, video_->id);
    if (video_->mVideoIndex == kSecondDecoder) {
      gnResolution <= 480 ? SetSecondTVWindow(157, 80, 310, 198, 0, 1, 0)
                          : SetSecondTVWindow(137, 120, 310, 198, 0, 1, 0);
    }
    Tell(gSongEvents.smallVideoEnd);
    gnPhoneMsgPlayStatus &= ~kPhoneVideoBit;
    const VideoId id = video_->id;
    const bool isOnMain = video_->mVideoIndex == kMainDecoder, stopped = video_->Stopping();
    video_->MarkEnded();
    if (stopped) return;
    if (isOnMain) {
      KRKtvVideoOver(id, VideoEnd::kFilm);
    } else if (TakeEndedNetVideo(id)) {
      gRoomSlots.camera(1);
    }
  }

  const VideoPtr video_;
  const int type_, size_;
  uint32_t total_ = 0;
  bool framed_ = false;
};

// The next name of the list; the others are one name.
std::string NextFile(MobilePicMsg& message, int type, int& size) {
  if (type == kPhoneLive) return message.files;
  const size_t index = static_cast<size_t>(message.nCurIndex++);
  size = index < message.sizes.size() ? message.sizes[index] : 0;
  if (type == kSmallVideo) return message.files;
  if (index == 0) message.splitPosition = 0;
  const std::string& files = message.files;
  const size_t begin = std::min(files.find_first_not_of('|', message.splitPosition), files.size());
  message.splitPosition = std::min(files.find('|', begin), files.size());
  return files.substr(begin, message.splitPosition - begin);
}

}  // namespace

std::string PhoneVideoAddress(const std::string& name) {
  if (name.starts_with("mms://")) return "mmsh" + name.substr(3);
  if (name.find("://") != std::string::npos && !name.starts_with("file:"))
    return name;  // the board knows which
  namespace fs = std::filesystem;
  std::error_code fault;
  const fs::path folder = fs::weakly_canonical(kDownloadFolder, fault);
  const fs::path file = fs::weakly_canonical(fs::path(kDownloadFolder) / name, fault);
  if (fault || !fs::is_regular_file(file, fault)) return "";
  const auto [end, ignored] = std::mismatch(folder.begin(), folder.end(), file.begin(), file.end());
  return end == folder.end() || end->empty() ? file.string() : "";
}

bool PhoneNamesVideo(int type) {
  int size = 0;
  MobilePicMsg message = gMobileMovieMsg;
  return !PhoneVideoAddress(NextFile(message, type, size)).empty();
}

VideoPtr KRKtvNetVideoCreate() {
  const int type = gKtvNetVideo.nType;
  int size = 0;
  const std::string name = NextFile(gMobileMovieMsg, type, size);
  if (name.empty()) return nullptr;
  const bool isOnMain = type == kPhoneVideos;
  auto video = std::make_shared<KtvVideo>(isOnMain ? kMainDecoder : kSecondDecoder);
  video->mVideoAddress = PhoneVideoAddress(name);
  if (video->mVideoAddress.empty()) {
    DebugLog(kLog, __LINE__, "%s is no video of a phone", name.c_str());
    return nullptr;
  }
  if (!isOnMain) EndPreview();
  (isOnMain ? info : info1).VideoStatus = kPlays;
  KRDebugFunction(kLog, __LINE__, "ktvnetvideo open");
  if (!StartJob("phone video", [=](Worker&) { PhoneVideo(video, type, size).Run(); })) return nullptr;
  KM_SendNotifyMessage(nullptr, kMsgSecondVideoOpened, type, static_cast<intptr_t>(video->id));
  return video;
}

void KRKtvNetVideoDestroy(VideoPtr video) {
  if (!video) {
    KRDebugFunction(kLog, __LINE__, "KRKtvNetVideoDestroy pVideo = NULL return\n");
    return;
  }
  StopAndWait(*video);
}

// ---- Broadcasts and relays

namespace {

void SetAddressSound(const KtvVideo& video) {
  if (video.mVideoIndex == kSecondDecoder) {
    SetSecondTVWindowInvisible();
  } else if (KRGetNetSportEventLiveStatus()) {
    BeginMainSound(KR_VideoSetVolume, info.CurrentVolume);
  } else {
    BeginMainSound(KR_BroadcastSetVolume, info.CurrentBroadcastVolume);
  }
}

void WatchAddress(KtvVideo& video) {
  StallClock clock(video);
  uint32_t shown = 0;
  while (Rest(video, kAddressPoll) && OwnsDecoder(video.mVideoIndex, video.id)) {
    SP_FileStreamGetVideoPTS(video.mVideoIndex, &shown);
    if (clock.StandsStill(shown) > PatienceWith(video)) break;
  }
}

void KRKtvVideoThreadRtsp(VideoPtr video) {
  info.IsVideoOpen = 1;
  DebugLog(kLog, __LINE__, "%s on decoder %d", video->mVideoAddress.c_str(), video->mVideoIndex);
  if (PlayFileStream(video->mVideoIndex, video->id, video->mVideoAddress.c_str())) {
    SetAddressSound(*video);
    WatchAddress(*video);
  }
  const VideoId id = video->id;
  const bool stopped = video->Stopping(), isOnMain = video->mVideoIndex == kMainDecoder;
  if (!stopped) KRDebugFunction(kLog, __LINE__, "超时,播放失败!!!");
  if (!stopped && isOnMain && KRGetNetSportEventLiveStatus()) KRSetNetSportEventLiveStatus(2);
  StopFileStream(video->mVideoIndex, id);
  video->MarkEnded();
  if (stopped) return;
  isOnMain ? KRKtvVideoOver(id, VideoEnd::kFilm) : EndedBroadcast1(id);
}

VideoPtr OpenAddress(int decoder, const std::string& address) {
  auto video = std::make_shared<KtvVideo>(decoder);
  video->mVideoAddress = address;
  (decoder == kMainDecoder ? info : info1).VideoStatus = kPlays;
  return StartPump(video, "relay", KRKtvVideoThreadRtsp) ? video : nullptr;
}

}  // namespace

VideoPtr KRKtvRtspVideoCreate(int decoder, const std::string& address) {
  decoder == kSecondDecoder ? KRSetBroadcastStatus1(1) : KRSetBroadcastStatus(1);
  return OpenAddress(decoder == kSecondDecoder ? kSecondDecoder : kMainDecoder, address);
}

void KRKtvRtspVideoDestroy(VideoPtr video) {
  if (!video) return;
  StopAndWait(*video);
  ForgetBroadcast(video->mVideoIndex);
}

VideoPtr KRKtvNetSportLiveVideoCreate(const std::string& address) {
  KRSetNetSportEventLiveStatus(1);
  return OpenAddress(kMainDecoder, address);
}

void KRKtvNetSportLiveVideoDestroy(VideoPtr video) {
  if (!video) return;
  StopAndWait(*video);
  KRSetNetSportEventLiveStatus(0);
  KRSetNetSportEventInLive(0);
}

}  // namespace ktv
