#include "ktv/player/partner_players.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "device/clock.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/film_service.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/net/media_paths.h"
#include "ktv/play_state.h"
#include "ktv/player/audio_song.h"
#include "ktv/player/external_player.h"
#include "ktv/player/playback.h"
#include "platform/board.h"
#include "widget/messages.h"
#include "widget/screens.h"

namespace ktv {

char gzMovieFileID[128] = {};

namespace {

constexpr char kLog[] = "ktv/ktvvideo";
constexpr char kPicture[] = "TempRecordVideo.mpg";
constexpr int kFirstBuffer = 512 * 1024, kBuffer = 168 * 1024;
constexpr int kFullRest = 10;
constexpr int kReconnects = 10;

// An area of the main decoder, or one of no size while it is full.
struct Area {
  void* bytes = nullptr;
  int32_t size = 0;
};
Area NextArea(bool isFirst) {
  Area area;
  KM_MpegDecoderGetBuffer(kMainDecoder, &area.bytes, &area.size);
  area.size = std::min(area.size, isFirst ? kFirstBuffer : kBuffer);
  return area;
}

// The picture that the box shows while another player sings or shows: over and over.
class Placeholder {
 public:
  explicit Placeholder(const VideoPtr& video) : video_(*video), stream_(video->mVideoStream.get()) {}

  // Bytes that were shown, 0 for none; -1: it ends.
  int Show() {
    video_.AnswerOrder(0);
    Area area = NextArea(isFirst_);
    if (area.size <= 0) return video_.Rest(kFullRest) ? 0 : -1;
    int got = 0;
    const int read = KRVideoStreamRead(stream_, area.bytes, area.size, &got);
    if (video_.Stopping()) return -1;
    if (got > 0) {
      KM_MpegDecoderPushBuffer(kMainDecoder, area.bytes, got);
      info.IsVideoOpen = 1;
      isFirst_ = false;
      return got;
    }
    return (read ? Restart() : ChangeServer()) ? 0 : -1;
  }

 private:
  bool Restart() {
    KRDebugFunction(kLog, __LINE__, "read local default  video ");
    video_.RestWhenEmpty();
    KRVideoStreamSetOffset(stream_, 0);
    if (KRVideoStreamChangeServer_LocalVideo(stream_, 0)) return video_.Rest(1);
    KRDebugFunction(kLog, __LINE__, "Prekview change server error");
    return false;
  }
  bool ChangeServer() { return KRVideoStreamReconnect(stream_, 1) && reconnects_-- >= 0 && video_.Rest(1); }

  KtvVideo& video_;
  VideoStream* const stream_;
  bool isFirst_ = true;
  int reconnects_ = kReconnects;
};

VideoPtr CreateWithPicture(const std::string& url, int playType, const char* name, VideoPump pump) {
  auto video = std::make_shared<KtvVideo>(kMainDecoder, playType);
  video->mVideoStream = KRVideoStreamOpen(url.c_str(), 32780, 0, 0);
  if (!video->mVideoStream) {
    KRDebugFunction(kLog, __LINE__, "open video stream error");
    return nullptr;
  }
  const VideoStream& stream = *video->mVideoStream;
  OpenVideo(GetVideoIDFromChar(stream.mStreamVideoFormat.c_str()),
            GetSoundIDFromChar(stream.mStreamAudioFormat.c_str()), video->id);
  KM_SetGraphicsFramebuffer(1, 0, ghTVWindowSurface);
  if (StartPump(video, name, pump)) return video;
  CloseVideo(video->id);
  return nullptr;
}

void BeginPump() {
  gCanBroadcast = 0;
  info.IsVideoOpen = 1;
  gnIsPauseOrPlay = 1;
  gnReStartPlayTVAD = -1;
}

}  // namespace

// ---- Songs of the partner's player

namespace {

// It has not begun, or it has forgotten to say that it has ended.
bool PartnerIsLate(int64_t begin) {
  constexpr int kMostToBegin = 20, kLongestSong = 360;  // seconds; a pause does not count
  const int64_t seconds = (MonotonicMs() - begin) / 1000;
  if (seconds > kMostToBegin && SetDamModleInModle(DAM_STATE_STARTPLAY, kPartnerStartTimeout)) return true;
  return gnDamModleFlag != kPartnerIdle && gdwDamPauseStart == 0 &&
         seconds - gdwDamPauseTime / 1000 > kLongestSong;
}

void NoteViewTime(uint32_t& first) {
  uint32_t now = 0;
  if (first == 0) KM_MpegDecoderGetFirstVideoPts(kMainDecoder, &first);
  KM_MpegDecoderGetVideoPts(kMainDecoder, &now);
  if (now != 0) gnMovieViewTime = (now - first) / 1000;
}

void DamVideoThread(VideoPtr video) {
  BeginPump();
  gdwDamPauseTime = gdwDamPauseStart = 0;
  const int64_t begin = MonotonicMs();
  Placeholder picture(video);
  uint32_t first = 0;
  while (!video->Stopping() && !PartnerIsLate(begin) && picture.Show() >= 0) NoteViewTime(first);
  gnReStartPlayTVAD = -1;
  DamKtvVideoDestroy();
  CloseVideo(video->id);
  gnVLNIsShow = gnISAutoNextSong = 0;
  const bool stopped = video->Stopping();
  video->MarkEnded();
  if (stopped) return;
  {
    LockGuard engine(gKtv.mKtvLock);  // it may have ended before the engine had it in its place
    if (hKtvVideo.Id() != video->id) return;
  }
  KRDebugFunction(kLog, __LINE__, "Play error");
  KM_SendNotifyMessage(nullptr, WM_UDP_NEXTMEDIA, 0, 0);
}

}  // namespace

VideoPtr KRDamVideoCreate(const char* song) {
  if (KRGetCurrentPingDao()) return KRKtvVideoCreate(nullptr, 0, 0, nullptr, nullptr, 0);
  SetDamModle(DAM_STATE_STARTPLAY);  // first: a quick player answers before the picture is there
  SendDamCmd(kPartnerPlay, song);
  VideoPtr video =
      CreateWithPicture(ServerAddress(kSongPath, kPicture), SONGPLAY_DAMSONG, "partner song", DamVideoThread);
  if (!video) {
    SendDamCmd(kPartnerNext, nullptr);
    SetDamModle(kPartnerIdle);
  }
  return video;
}

void DamKtvVideoDestroy() {
  constexpr int kLook = 200, kAgain = 100;
  SetDamModleInModle(kPartnerPlays, DAM_STATE_STARTSTOP);
  MutePartnerAsRoom();  // the next song may be another party's
  if (gnDamModleFlag >= kPartnerStartTimeout) SendDamCmd(kPartnerNext, nullptr);
  const int64_t begin = MonotonicMs();
  for (int64_t asked = begin; gnDamModleFlag != kPartnerIdle && gnDamModleFlag != kPartnerStopped;) {
    const int64_t now = MonotonicMs();
    if (now - begin > gnDamStopWaitTime) {
      SetDamModleInModle(DAM_STATE_STARTSTOP, kPartnerStopTimeout);
      SetDamModleInModle(kPartnerStartTimeout | kPartnerStopped, kPartnerIdle);
      return;
    }
    if (now - asked > kAgain && gnDamModleFlag >= kPartnerStartTimeout) {
      SendDamCmd(kPartnerNext, nullptr);
      asked = now;
    }
    SleepMs(std::min(kLook, std::max(gnDamStopWaitTime.load(), 1)));
  }
  SetDamModle(kPartnerIdle);
}

// ---- Films that the projector shows

namespace {

// Asks the film's player how it is, now and then. False: it has ended.
class FilmWatch {
 public:
  explicit FilmWatch(int interval) : interval_(interval) {}
  bool GoesOn() {
    if (MonotonicMs() - asked_ < interval_) return true;
    asked_ = MonotonicMs();
    StbAppMControlGetPlaystate(gzMovieRoomID);
    return gnStbMControlState != 0;
  }

 private:
  const int interval_;
  int64_t asked_ = 0;
};

// The film that is asked for may be gzMovieFileID itself.
bool AskToPlay(const std::string& film, int startSeconds) {
  gzMovieFileID[0] = 0;
  if (!StbAppMControl(gzMovieAppID, kFilmPlay, film.c_str(), startSeconds)) return false;
  gbk::Copy(gzMovieFileID, film);
  return true;
}

void EndFilm(const VideoPtr& video) {
  gnReStartPlayTVAD = -1;
  ThirdKtvVideoDestroy();
  CloseVideo(video->id);
  gnVLNIsShow = gnISAutoNextSong = 0;
}

void ThirdKtvVideoThread(VideoPtr video) {
  BeginPump();
  info.VideoStatus = 1;
  Placeholder picture(video);
  FilmWatch film(2000);
  for (int shown = 0; !video->Stopping() && film.GoesOn() && (shown = picture.Show()) >= 0;) {
    gnMovieViewTime = static_cast<uint32_t>(gnMovieMoviePlayTime);
    gnCurrentMovieLength += shown;
  }
  EndFilm(video);
  FinishPump(video, VideoEnd::kFilm);
}

}  // namespace

VideoPtr KRThirdVideoCreate(const char* fileId, int playType, int startSeconds) {
  if (KRGetCurrentPingDao()) return KRKtvVideoCreate(nullptr, 0, 0, nullptr, nullptr, 0);
  if (AskToPlay(fileId, startSeconds)) {
    const std::string picture = std::string("vsp://0/c:\\kavimor\\video\\") + kPicture;
    if (VideoPtr video = CreateWithPicture(picture, playType, "projector", ThirdKtvVideoThread)) return video;
    ThirdKtvVideoDestroy();
  }
  gnStbMControlState = MCONTROL_NOTHING;  // no pump will ask again, and "ready" would hold every song back
  return nullptr;
}

void ThirdKtvVideoDestroy() {
  constexpr int kMostWait = 40000, kLook = 200, kAgain = 1000;
  if (gnMovieAppState == kFilmAppUnknown) return;  // also without an address: nobody registers there
  StbAppMControlGetPlaystate(gzMovieRoomID);
  if (!PartnersFilmPlays()) return;
  const int64_t begin = MonotonicMs();
  StbAppMControl(gzMovieAppID, kFilmStop, gzMovieFileID, 0);
  for (int64_t asked = begin; PartnersFilmPlays() && MonotonicMs() - begin <= kMostWait;) {
    SleepMs(kLook);
    StbAppMControlGetPlaystate(gzMovieRoomID);
    if (!gnHwMoviePlayer || !PartnersFilmPlays() || MonotonicMs() - asked < kAgain) continue;
    asked = MonotonicMs();
    StbAppMControl(gzMovieAppID, kFilmStop, gzMovieFileID, 0);
  }
  gnStbMControlState = 0;
}

// ---- Films that the partner's library brings

namespace {

class FilmPump {
 public:
  explicit FilmPump(VideoPtr video) : video_(std::move(video)) {}

  void Run() {
    if (!PlaygetfromNet_data_dy ||
        !OpenVideo(GetVideoIDFromChar("MPEG1"), GetSoundIDFromChar("AC3"), video_->id))
      return;
    auto block = std::make_unique<NetDataBlock>();
    while (MayGoOn() && Fetch(*block) && Push(*block)) {
    }
  }

 private:
  bool MayGoOn() {
    video_->AnswerOrder(0);
    return !video_->Stopping() && film_.GoesOn() && gnStbMControlState != 0;
  }

  // False: the film ends.
  bool Fetch(NetDataBlock& block) {
    constexpr int kNothingYet = 100;
    for (;;) {
      block.length = block.flag = 0;
      const bool came = PlaygetfromNet_data_dy(&block, 1) != -1;
      if (came && (block.length < 0 || block.length > int{sizeof block.data})) return false;
      if (came && block.length > 0) return true;
      if (came && block.flag == 1) {
        KRDebugFunction(kLog, __LINE__, "file.flag == DATA_END ---- 3");
        while (!WaitForVideoEnd(*video_) && MayGoOn()) {
        }
        Report(0, 2);
        return false;
      }
      if (!video_->Rest(kNothingYet) || !MayGoOn()) return false;
    }
  }

  bool Push(const NetDataBlock& block) {
    ReportTime();
    for (int at = 0; at < block.length;) {
      const Area area = NextArea(!heard_);
      if (area.size <= 0) {
        if (!video_->Rest(kFullRest) || !MayGoOn()) return false;
        continue;
      }
      const int count = std::min(area.size, block.length - at);
      memcpy(area.bytes, block.data + at, count);
      KM_MpegDecoderPushBuffer(kMainDecoder, area.bytes, count);
      at += count;
    }
    gnCurrentMovieLength += block.length;
    info.IsVideoOpen = 1;
    if (!heard_) {
      KM_MpegDecoderSetMute(kMainDecoder, info.Mute);
      KR_VideoSetVolume(info.CurrentVolume);
    }
    heard_ = true;
    return true;
  }

  void ReportTime() {
    uint32_t now = 0, first = gnSMMovieFirstPts;
    KM_MpegDecoderGetVideoPts(kMainDecoder, &now);
    if (first == 0) {
      KM_MpegDecoderGetFirstVideoPts(kMainDecoder, &first);
      gnSMMovieFirstPts = first;
    }
    if (now != 0) gnMovieViewTime = (now - first) / 1000;
    if (gnMoviePlayerState == 1 || gnStbMControlState != 2) return;
    if (now / 1000 > reported_ / 1000) {
      Report(static_cast<int>(now / 1000), 0);
      reported_ = now;
    } else if (now < reported_) {
      Report(static_cast<int>(reported_ / 1000), 0);
    }
  }

  static void Report(int seconds, int state) {
    if (PlayerSetTimeFlag_dy) PlayerSetTimeFlag_dy(seconds, state);
  }

  const VideoPtr video_;
  FilmWatch film_{1000};
  bool heard_ = false;
  uint32_t reported_ = 0;
};

void HwKtvVideoThread(VideoPtr video) {
  BeginPump();
  info.VideoStatus = 1;
  KRDebugFunction(kLog, __LINE__, "SM  start HwKtvVideoThread");
  FilmPump(video).Run();
  EndFilm(video);
  gnStbMControlState = 4;
  FinishPump(video, VideoEnd::kFilm);
}

}  // namespace

VideoPtr KRHwVideoCreate(const char* fileId, int playType, int startSeconds) {
  const std::string film = fileId;
  AskToPlay(film, startSeconds);
  DebugLog(kLog, __LINE__,
           "KRHwVideoCreate jump time ========= %d s/ %d 分钟 pVideoUrl== %s gzMovieFileID == %s\n",
           startSeconds, startSeconds / 60, film.c_str(), gzMovieFileID);
  KM_SetGraphicsFramebuffer(1, 0, ghTVWindowSurface);
  auto video = std::make_shared<KtvVideo>(kMainDecoder, playType);
  return StartPump(video, "partner film", HwKtvVideoThread) ? video : nullptr;
}

void KRKtvHWMovieVideoThreadDestroy(const VideoPtr& video) {
  constexpr int kMostWait = 120000;
  if (!video) return;
  video->AskToStop();
  video->WaitForEnd(kMostWait);
}

}  // namespace ktv
