#include "ktv/player/other_videos.h"

#include <algorithm>
#include <utility>

#include "device/event.h"
#include "device/file.h"
#include "device/json.h"
#include "device/log.h"
#include "device/settings.h"
#include "ktv/confession.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/engine/recorder.h"
#include "ktv/live_camera.h"
#include "ktv/net/media_paths.h"
#include "ktv/play_state.h"
#include "ktv/player/network_video.h"
#include "ktv/player/partner_players.h"
#include "ktv/player/playback.h"
#include "ktv/player/second_video.h"
#include "ktv/player/tv_windows.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/room_slots.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"

namespace ktv {

NetVideo gKtvNetVideo;
EventObject* gpRedPacketEvent = CreateEvent();
Mp3Info gMp3Info;

namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr int kQueueNotice = 1;
constexpr char kMusicCheck[] = "/musics/check?bzno=", kMusicFolder[] = "/BzMusic/";
constexpr char kMusicService[] = "musicservice",
               kMusicStore[] = "musicstore";  // hosts, in the box's settings
constexpr size_t kLongestSerial = 7;

SharedInt gShownType{kNoNetVideo};  // of the video in gKtvNetVideo

bool IsBesideSong(int type) { return type >= kPhoneLive && type <= kRedPacketVideo; }

// A song ends only for a video that can be played.
bool IsPlayable(int type) {
  LockGuard engine(gKtv.mKtvLock);
  return type != kPhoneVideos || PhoneNamesVideo(type);
}

bool MayInterrupt(int type) {
  if (type != kPhoneVideos && !IsBesideSong(type)) return false;
  if (!IsPlayable(type)) {
    DebugLog(kLog, __LINE__, "%s is no video of a phone", gMobileMovieMsg.files.c_str());
    return false;
  }
  if (OnlineAdPlays()) {
    KRDebugFunction(kLog, __LINE__, "Ad video playing ");
    return false;
  }
  if (GetConfessingFlag()) {
    KRDebugFunction(kLog, __LINE__, "GetConfessing doing ");
    return false;
  }
  if (type == kPhoneVideos || !gRoomSlots.camera || gRoomSlots.camera(0)) return true;
  KRDebugFunction(kLog, __LINE__, "关闭摄像头失败不能切到网络视频");
  return false;
}

void CloseSideActivities(int type) {
  if (type == kPhoneVideos && KRGetInBroadcast() && KRGetBroadcastStatus()) KRKTVCloseBroadcast();
  if (KRGetInBroadcast1() || KRGetBroadcastStatus1()) KRKTVCloseBroadcast1();
  ResetKeyShift();
  if (IsBesideSong(type))
    Tell(gSongEvents.stopSceneSound);  // and the song goes on
  else
    EndSound(Recorder::kSceneSound);
}

VideoPtr Open(int type) {
  const std::string& address = gMobileMovieMsg.files;
  switch (type) {
    case kPhoneLive:
      Tell(gSongEvents.smallVideoStart, 0);
      return KRKtvNetVideoCreate();
    case kSmallVideo:
      gnPhoneMsgPlayStatus |= kPhoneVideoBit;
      DebugLog(kLog, __LINE__, "KTV_VIDEO_TYPE_SMALLVIDEO %s\n", address.c_str());
      if (address.starts_with(gServerVidePath[kUnifiedVideoPath]))
        return KRKtvSecondVideoCreateNotCycle(address.c_str());
      return KRKtvNetVideoCreate();
    case kRedPacketVideo:
      DebugLog(kLog, __LINE__, "KTV_VIDEO_TYPE_REDPACKET %s\n", address.c_str());
      return KRKtvSecondVideoCreateNotCycle(address.c_str());
    default:
      return KRKtvNetVideoCreate();
  }
}

// With the engine lock held.
bool Show(int type) {
  ShowCaptionInLog();
  if (type == kPhoneVideos || GetLiveBroadcastShowType() > 0) {
    CloseMainVideo(ClosingFor::kNetworkVideo);
    Tell(gSongEvents.smallVideoEnd);
    SayItHasEnded();
  }
  CloseNetVideo(ClosingFor::kNetworkVideo);
  gKtvNetVideo.nType = gShownType = type;
  VideoPtr video = Open(type);
  if (!video) return false;
  gKtvNetVideo.video.Put(std::move(video));
  if (type == kPhoneVideos) {
    SayPlace(PLAYING_SONG);
    gKtv.mKtvPlaying = 1;
  }
  PlaceTvWindowsForPhone(type);
  return true;
}

void ShowUnlessRefused(int type) {
  bool shown = false;
  if (gKtv.mEmergency) {
    KRKtvNext();
  } else if (MayInterrupt(type)) {
    CloseSideActivities(type);
    LockGuard engine(gKtv.mKtvLock);
    shown = Show(type);
    if (!shown && IsBesideSong(type)) gRoomSlots.camera(1);
    KRKtvRunCallback();
  }
  if (!shown) {
    gnPhoneMsgPlayStatus &= ~kPhoneVideoBit;
    gKtvNetVideo.nType = gKtvNetVideo.video ? gShownType.load() : int(kNoNetVideo);
  }
  if (type == kPhoneVideos) TellWhatPlays();
}

}  // namespace

void ShowNetVideo(NetVideoType type, MobilePicMsg files) {
  {
    LockGuard engine(gKtv.mKtvLock);
    gMobileMovieMsg = std::move(files);
  }
  ShowUnlessRefused(type);
}

void KRKtvNextNet() { ShowUnlessRefused(gKtvNetVideo.nType); }

void EndPhoneLive() {
  if (gKtvNetVideo.nType == kPhoneLive) EndVideoBesideSong();
}

void EndVideoBesideSong() {
  {
    LockGuard engine(gKtv.mKtvLock);  // a red packet's thread may open the next one meanwhile
    if (!IsBesideSong(gKtvNetVideo.nType)) return;
    VideoPtr video = gKtvNetVideo.video.Take();
    if (!video) return;
    KRKtvNetVideoDestroy(std::move(video));
    gKtvNetVideo.nType = kNoNetVideo;
  }
  gRoomSlots.camera(1);
}

bool TakeEndedNetVideo(VideoId video) {
  if (!gKtvNetVideo.video.Take(video)) return false;
  gKtvNetVideo.nType = kNoNetVideo;
  return true;
}

bool PhonesVideoPlays() { return gKtvNetVideo.nType == kPhoneVideos && gKtvNetVideo.video; }

bool PhoneVideoIsBesideSong() {
  VideoPtr video = gKtvNetVideo.video.Get();
  return video && video->mVideoIndex == kSecondDecoder;
}

int KRKTVPlayConfessVideo(const char* url, const char* name, int playType) {
  gRoomSlots.closeCamera();
  LockGuard engine(gKtv.mKtvLock);
  KRDebugFunction(kLog, __LINE__, "KRKTVPlayConfessVideo ");
  if (gKtv.mEmergency) return 0;  // the alarm's video stays
  if (NowPlays(SONGPLAY_MOVIE)) StopMovieReports();
  CloseMainVideo(ClosingFor::kRecordingOrConfession);
  CloseNetVideo(ClosingFor::kRecordingOrConfession);

  SayWhatOpens(playType);
  VideoPtr video = KRKtvVideoCreate(url, 0, 0, "", nullptr, 0, playType);
  ReplaceCurrentPlaySong(gbNeedPlayed, name, nullptr, 0, 0, 0, "", playType);
  const int plays = video != nullptr;
  if (plays) {
    BeginVideo(std::move(video), PLAYING_CONFESSION, playType);
  } else {
    SayNothingPlays();
    KRDebugFunction(kLog, __LINE__, "KRKTVPlayConfessVideo  failed !!");
  }
  KRDebugFunction(kLog, __LINE__, "KRKTVPlayConfessVideo !!!!");
  KRKtvRunCallback();
  STBSendInfo(kQueueNotice, 0);  // it stands in the queue
  TellWhatPlays();
  return plays;
}

// ---- The cloud's music

int KRGetMp3Info(const char* serial) {
  gMp3Info.serial = std::string(serial ? serial : "").substr(0, kLongestSerial);
  const std::string service = ReadSetting(kDecoderSettings, kMusicService).value_or("");
  if (service.empty()) return 0;
  const FileHandle file(KRFileOpen((service + kMusicCheck + gMp3Info.serial).c_str()));
  const HeapBlock<char> text = ReadWhole(file.get());
  if (!file || (!text && KRFileLength(file.get()) > 0)) return 0;
  const Json reply = text ? Json::Parse(text.get()) : Json();
  const JsonValue song = reply["list"][0];
  if (!song) return 1;
  const int track = song["BzZTrack"].Int();
  if (track == 1 || track == 2) {
    info.VocalTrack = track;
    info.AccompanyTrack = 3 - track;
  }
  gMp3Info.name = song["BzCaption"].Text();
  gMp3Info.singer = song["BzSingerName1"].Text();
  gMp3Info.url =
      ReadSetting(kDecoderSettings, kMusicStore).value_or("") + kMusicFolder + song["BzPath"].Text();
  gMp3Info.lyricUrl.clear();
  if (song["lyrictype"].Int() != 1 && gMp3Info.url.size() > 3)
    gMp3Info.lyricUrl = gMp3Info.url.substr(0, gMp3Info.url.size() - 3) + "tsl";
  gMp3Info.vocalTrack = track;
  return 1;
}

}  // namespace ktv
