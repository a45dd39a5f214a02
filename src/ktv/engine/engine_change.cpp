// Song change: ends what plays, and has what comes next begin (before_songs.cpp, song_rounds.cpp).

#include <string>
#include <utility>

#include "device/clock.h"
#include "device/event.h"
#include "device/log.h"
#include "ktv/cloud/film_service.h"
#include "ktv/confession.h"
#include "ktv/engine/broadcast.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/engine/recorder.h"
#include "ktv/net/stream_reader.h"
#include "ktv/play_state.h"
#include "ktv/player/external_player.h"
#include "ktv/player/network_video.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/partner_players.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/player/video.h"
#include "ktv/queue/medley.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/song_list.h"
#include "ktv/room/notices.h"
#include "ktv/room_slots.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "platform/board.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr int kSameMoment = 500;  // ms
constexpr int kProjectorControls = 1;

// When a video's own end has changed the song last, and what followed it. Used with the engine lock held.
int64_t gLastOwnEnd = -kSameMoment;
VideoId gFollower = 0;

// ---- Ending what plays

// A paused song is not heard again when it ends: only the state goes on.
void UnpauseSilently() {
  KM_MpegDecoderSetMute(0, 1);
  if (info.VideoStatus == 2 && info.IsVideoOpen) SayPaused(false);
}

}  // namespace

void CloseSportRelay(ClosingFor what) {
  const int status = KRGetNetSportEventLiveStatus();
  if (status == 0 || (!KRGetNetSportEventInLive() && WhatPlays().place != PLAYING_SPORT)) return;
  const char* text = status == 2                         ? "超时，赛事转播失败!!"
                     : what == ClosingFor::kNetworkVideo ? "退出赛事转播,\t切换到网络视频播放!!"
                     : what == ClosingFor::kBroadcast ? "退出赛事转播,\t切换到大厅转播服务!!"
                                                      : "退出赛事转播,\t切换到唱歌服务!!";
  gRoomSlots.relayHasEnded(text);
  KRKTVCloseNetSportEventLive();
}

void ShowCaptionInLog() {
  if (gKtv.mCaptionShown.exchange(0)) KRDebugFunction(kLog, __LINE__, KRKtvCaptionText().c_str());
}

void ResumeToClose() {
  constexpr int kPauseNotice = 7;
  if (gKtv.mKtvPlaying) return;
  KRKtvVideoPlay();
  STBSendInfo(kPauseNotice, 0);
}

static void EndPause(ClosingFor what) {
  if (!gKtv.mKtvPlaying && what == ClosingFor::kSong) return UnpauseSilently();
  ResumeToClose();
}

void CloseMainVideo(ClosingFor what) {
  if (!hKtvVideo) return;
  if (KRGetBroadcastStatus()) {
    KRBroadcastVideoDestroy(hKtvVideo.Take());
    if (what == ClosingFor::kRecordingOrConfession) nCurrBroadcast = 0;
    gRoomSlots.broadcastHasChanged();
  } else {
    CloseSportRelay(what);
  }
  if (hKtvVideo) {
    EndPause(what);
    KRKtvVideoDestroy(hKtvVideo.Take());
  }
  SayItHasEnded();
}

void CloseNetVideo(ClosingFor what) {
  const VideoPtr video = gKtvNetVideo.video.Get();
  if (!video) return;
  if (video->mVideoIndex == kMainDecoder) EndPause(what);
  KRKtvNetVideoDestroy(gKtvNetVideo.video.Take(video->id));
  gKtvNetVideo.nType = kNoNetVideo;
}

namespace {

// True: the main video was a broadcast and is closed already.
bool StopSideActivities() {
  Tell(gSongEvents.loopPicture, 0);
  const bool isBroadcast = KRGetInBroadcast() && KRGetBroadcastStatus();
  if (isBroadcast) KRKTVCloseBroadcast();
  ResetKeyShift();
  EndSound(Recorder::kSceneSound);
  EndShortSounds();
  return isBroadcast;
}

void PlayEmergencyVideo() {
  KRDebugFunction(kLog, __LINE__, "EMERGENCY VIDEO");
  SayNothingPlays();
  std::string url = KRKtvEmergencyVideo().video;
  if (VideoPtr video = KRKtvVideoCreate(url.c_str(), 0, 0, nullptr, nullptr, 0))
    BeginVideo(std::move(video), PLAYING_NONE, VIDEO_NONE);
  gKtv.mEmergencyPending = 0;
}

void TellRoom() {
  STBSendInfo(1, 0);
  STBSendInfo(39, 0);
  TellWhatPlays();
}

void WakeDisplay() {
  if (NowPlays(VIDEO_SONG)) SetEvent(CheckCommUDPSendEvent);
}

// Something that must play now, whatever just ended.
bool SomethingIsDue() {
  const bool confessionIsEnded = NowPlays(SONGPLAY_CONFESS2) && !GetConfessingFlag();
  return confessionIsEnded || gKtv.mEmergency || CountdownIsDue() || gnADVideoPlayStates == 1 ||
         gnOpenRoomFirstPlay || gnReplayFlag;
}

// Who wants the change: a guest, or a video that has ended by itself.
struct Wish {
  VideoId ended = 0;  // 0: a guest
  VideoEnd end = VideoEnd::kFilm;
  int64_t time = MonotonicMs();
  bool isClosed = false;  // what ended has left its place
};

// The song or film that ended by itself has only lost its servers. One may be back by now: what came before
// is played out first.
bool LostItsServers(const Wish& wish) {
  if (!wish.ended || wish.end != VideoEnd::kSong || !QueuePlays()) return false;
  if (NowPlays(SONGPLAY_MEDLEY) || NowPlays(SONGPLAY_GAME)) return false;
  const VideoPtr video = hKtvVideo.Get();
  if (!video || !video->mVideoStream || !IsCutOff(*video->mVideoStream)) return false;
  return video->mVideoStream->serversWereGone || !VideoServerAnswers(video->mVideoStream->mStreamMediaID);
}

// It waits as the next one until a server is back. Not twice running: the file may be what breaks them.
bool BeginsAgain(bool lostItsServers) {
  static uint32_t last = 0;
  const uint32_t song = lostItsServers ? GetPalyingSongMediaID() : 0;
  last = song != last ? song : 0;
  return last && WaitAsNext();
}

// With the engine lock held.
void FindNext(bool lostItsServers) {
  const int endedType = WhatPlays().type;
  if (BeginsAgain(lostItsServers)) {
    StopMovieReports();
    SayNothingPlays();
  } else {
    if (!(gnISAutoNextSong && ChuanShaoJudgeOSDHideNext())) KR_OsdShowNext();
    if (!PlayBeforeSongs(endedType)) PlayFromQueue(RoundsFor::kNext);
  }
  DeleteMovieNodeFromSelectedList(0);
  KRKtvRunCallback();
  WakeDisplay();
}

void NoteChange() {
  gnCanRecordAndAddToDatabase = 0;
  showRankFlag = 1;
  scoreRankShowFlag = 3;
  gnCurrentSongMediaID = 0;
  if (gResultStatue == 1 || gResultStatue == 4) gResultStatue = 2;
}

bool IsRefused() {
  if (gKtv.mEmergency) {
    SetDamModleInModle(DAM_STATE_STARTPLAY, 2);
    return false;
  }
  if (OnlineAdPlays()) {
    KRDebugFunction(kLog, __LINE__, "Ad video playing ");
    return true;
  }
  if (gnDamModleFlag == DAM_STATE_STARTPLAY || gnDamModleFlag == DAM_STATE_STARTSTOP) {
    KRDebugFunction(kLog, __LINE__,
                    "gnDamModleFlag == DAM_STATE_STARTPLAY || gnDamModleFlag == DAM_STATE_STARTSTOP");
    return true;
  }
  return gnStbMControlState == kProjectorControls;
}

// True: the emergency video plays, nothing else may.
bool CloseForNext() {
  ShowCaptionInLog();
  CloseSportRelay(ClosingFor::kSong);
  CloseMainVideo(ClosingFor::kSong);
  if (gKtv.mEmergency || !PhoneVideoIsBesideSong()) CloseNetVideo(ClosingFor::kSong);
  if (!gKtv.mEmergency) return false;
  PlayEmergencyVideo();
  return true;
}

// A guest who presses "next" as a song ends means the song that ended: its own end changes it, once.
bool IsStale(const Wish& wish) {
  if (wish.ended && wish.isClosed) return hKtvVideo.Id() != 0;
  if (wish.ended) return hKtvVideo.Id() != wish.ended && gKtvNetVideo.video.Id() != wish.ended;
  return hKtvVideo.Id() == gFollower && wish.time < gLastOwnEnd + kSameMoment && !SomethingIsDue();
}

void NoteOwnEnd(VideoEnd end) {
  const bool isSong = end != VideoEnd::kFilm, isMedley = NowPlays(SONGPLAY_MEDLEY);
  gnVLNIsShow = end == VideoEnd::kSong && gnSelectedIsHaveSong;
  gnISAutoNextSong = isSong && (isMedley || !gnPublicSetting);  // its next part follows in any case
  if (isSong && isMedley && ChuanShaoJudgeSongNumIsLast()) ChuanShaoPushSongNum();
}

void ChangeSong(Wish wish) {
  {
    LockGuard engine(gKtv.mKtvLock);
    if (IsStale(wish)) return;
  }
  NoteChange();
  if (IsRefused() || gBoxType != kMainBox) return;
  wish.isClosed = StopSideActivities();
  bool isEmergency;
  {
    LockGuard engine(gKtv.mKtvLock);
    if (IsStale(wish)) return;
    wish.ended ? NoteOwnEnd(wish.end) : void(gnISAutoNextSong = 0);
    const bool lostItsServers = LostItsServers(wish);
    isEmergency = CloseForNext();
    if (!isEmergency) FindNext(lostItsServers);
    if (wish.ended) {
      gLastOwnEnd = MonotonicMs();
      gFollower = hKtvVideo.Id();
    }
  }
  isEmergency ? void(STBSendInfo(1, 0)) : TellRoom();
}

}  // namespace

void TellWhatPlays() {
  // A phone's video has taken the song's place; what has ended stays known until the next change.
  STBSendInfo(1007, PhonesVideoPlays() ? int(SONGPLAY_MAKEMV) : WhatPlays().type);
}

void KRKtvNext() { ChangeSong({}); }

void EndIntervalAd() {
  if (!IntervalAdPlays()) return;
  gnDestroyADKtvvideo = 1;
  KRKtvNext();
  gnDestroyADKtvvideo = 0;  // it may have been over by itself, and told nobody
}

void KRKtvVideoOver(VideoId video, VideoEnd end) { ChangeSong({.ended = video, .end = end}); }

int KRKtvOk() {
  KRDebugFunction(kLog, __LINE__, "KTVCMD_KTV");
  if (gBoxType != kMainBox) {
    KRDebugFunction(kLog, __LINE__, "!=MAIN_BOX");
    return 1;
  }
  const bool isMedley = NowPlays(SONGPLAY_MEDLEY);
  if (gKtv.mEmergency || OnlineAdPlays() || isMedley) {
    STBSendInfo(1, 0);
    KRDebugFunction(kLog, __LINE__,
                    gKtv.mEmergency ? "the alarm's video stays"
                    : isMedley      ? "KRKtvOk Chuanshao Is  playing return"
                                    : "Ad video playing ");
    return 1;
  }
  const int playType = WhatPlays().type;
  const bool isAd = playType == VIDEO_SERVERAD || playType == VIDEO_INTERVALAD || playType == VIDEO_ONLINEAD;
  if (isAd) EndSound(Recorder::kSceneSound);
  if ((KRGetInBroadcast() && KRGetBroadcastStatus()) || PhonesVideoPlays()) {
    STBSendInfo(1, 0);
    KRDebugFunction(kLog, __LINE__, "It is broadcast ,now");
    return 1;
  }
  if (gnStbMControlState == kProjectorControls) return 1;
  if (WaitsForServers()) {
    TellRoom();
    return 1;
  }
  Tell(gSongEvents.loopPicture, 0);

  // A work may sound over a picture that has no place.
  const bool isIdle = (WhatPlays().place == PLAYING_NONE && !IsPlayingBack()) || VenuesVideoPlays();
  if (!isIdle && hKtvVideo && !gbIsClearRoom) {
    TellRoom();
    return 1;
  }
  gnCurrentSongMediaID = 0;
  if (VenuesVideoPlays() && SayIntervalAdIsOver()) SayItHasEnded();
  ResetKeyShift();
  gbIsClearRoom = 0;
  CloseMainVideo(ClosingFor::kStart);
  if (gKtvNetVideo.nType == kNoNetVideo || gKtvNetVideo.nType == kPhoneVideos)
    CloseNetVideo(ClosingFor::kStart);
  KRDebugFunction(kLog, __LINE__, "KtvNextBegin!!!!!!!!!!!!!!!!!!!!!");
  if (!PlayOnlineAd()) PlayFromQueue(RoundsFor::kStart);
  KRKtvRunCallback();
  if (hKtvVideo) KRDebugFunction(kLog, __LINE__, "Create hKtvVideo OK!!");
  WakeDisplay();
  TellRoom();
  return 0;
}

int KRKtvNextToNULL() {
  if (KRGetInBroadcast() && KRGetBroadcastStatus()) KRKTVCloseBroadcast();
  ResetKeyShift();
  EndSound(Recorder::kSceneSound);
  bool isEmergency;
  {
    LockGuard engine(gKtv.mKtvLock);
    isEmergency = gKtv.mEmergency;
    ShowCaptionInLog();
    CloseMainVideo(ClosingFor::kSong);
    if (isEmergency || gKtvNetVideo.nType != kPhoneLive) CloseNetVideo(ClosingFor::kSong);
    if (isEmergency) PlayEmergencyVideo();
    gLastOwnEnd = -kSameMoment;  // a "next" from now on means what comes now
  }
  if (isEmergency) STBSendInfo(1, 0);
  return 1;
}

}  // namespace ktv
