// What guests do to the song that plays: pause, jump, sing again, speed, and voice or accompaniment.

#include <cstdio>
#include <string>
#include <utility>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/cloud/film_service.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/engine/recorder.h"
#include "ktv/play_state.h"
#include "ktv/player/external_player.h"
#include "ktv/player/other_videos.h"
#include "ktv/player/partner_players.h"
#include "ktv/player/playback.h"
#include "ktv/player/second_video.h"
#include "ktv/player/song_image.h"
#include "ktv/player/tv_windows.h"
#include "ktv/player/video.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/song_list.h"
#include "ktv/queue/song_lookup.h"
#include "ktv/records.h"
#include "ktv/room/notices.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "platform/board.h"
#include "widget/input.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr int kPauseNotice = 7, kVocalNotice = 9;
constexpr int kPausedLight = 35;

void PausePartner() {
  if (gnDamModleFlag != kPartnerPlays) return;
  SendDamCmd(kPartnerPause, nullptr);
  if (uint32_t since = gdwDamPauseStart.exchange(0)) {
    gdwDamPauseTime += GetTickCount() - since;
  } else {
    gdwDamPauseStart = GetTickCount();
  }
}

void SetPhoneVideoPaused(const KtvVideo& video, bool paused) {
  SayPaused(paused);
  paused ? SP_FileStreamPause(video.mVideoIndex) : SP_FileStreamResume(video.mVideoIndex);
}

void NotePaused(bool paused) {
  gKtv.mKtvPlaying = !paused;
  gnIsPauseOrPlay = paused ? 2 : 1;
  if (gnAutoLight && isAutoLightSelected) SendLight(paused ? kPausedLight : ComComm_bak.load());
}

// The scorer stands still with the song.
void KeepScorerInStep() {
  if (gScoreThrdStat == 2) {
    ScoreInfo.state = 2;
    if (gResultStatue == 1) gResultStatue = 4;
    gScoreThrdStat = 3;
  } else if (gScoreThrdStat == 3) {
    ScoreInfo.state = 4;
    gScoreThrdStat = 2;
    if (gResultStatue == 4) gResultStatue = 1;
  }
}

// With the engine lock held.
void TogglePause(const VideoPtr& song, const VideoPtr& phoneVideo) {
  const bool pauses = gKtv.mKtvPlaying;
  if (phoneVideo) {
    SetPhoneVideoPaused(*phoneVideo, pauses);
    NotePaused(pauses);
  } else if (!pauses) {
    song->mBeginsPaused = 0;
    KRKtvVideoPlay();
    NotePaused(false);
  } else if (KRKtvVideoGetSpeed(song) == 1) {
    KRKtvVideoPause();
    song->mBeginsPaused = info.VideoStatus != 2;
    NotePaused(true);
  } else {
    gKtv.mPlayModeResult = KRKtvVideoPlayCommand(song, 1);
    gKtv.mPlaySpeed = KRKtvVideoGetSpeed(song);
  }
  if (gnOsdShowLoopPicTime > 0) Tell(gSongEvents.loopPicture, int(!gKtv.mKtvPlaying));
  KeepScorerInStep();
}

bool AdvertisementPlays() {
  bool online = OnlineAdPlays();
  EnterOnlineMidAdVideoInfoMsgCrtSec();
  bool within = gpMidVideoVideoInfo && gpMidVideoVideoInfo->playing;
  LeaveOnlineMidAdVideoInfoMsgCrtSec();
  if (online) KRDebugFunction(kLog, __LINE__, "Ad video playing ");
  return online || within;
}

}  // namespace

static std::atomic<bool> gSceneHoldsSong{false};

int KRKtvPause() {
  if (PartnersFilmPlays() && !SwitchPartnersFilm(gKtv.mKtvPlaying ? kFilmPause : kFilmResume)) return 0;
  gSceneHoldsSong = false;
  PausePartner();
  EndSound(Recorder::kSceneSound);
  {
    LockGuard engine(gKtv.mKtvLock);
    VideoPtr song = hKtvVideo.Get();
    VideoPtr phoneVideo = gKtvNetVideo.nType == kPhoneVideos ? gKtvNetVideo.video.Get() : nullptr;
    if (song || phoneVideo) TogglePause(song, phoneVideo);
    if (IsPlaySongImage()) SongImageAudioSetPause(!gKtv.mKtvPlaying);
  }
  STBSendInfo(kPauseNotice, 0);
  return 0;
}

void HoldSongForScene() {
  if (GetVideoStatus() != 1) return;
  KRKtvPause();
  gSceneHoldsSong = true;
}

void LetHeldSongGoOn() {
  if (gSceneHoldsSong.exchange(false) && !gKtv.mKtvPlaying) KRKtvPause();
}

int KRKtv1Pause() {
  LockGuard engine(gKtv.mKtvLock);
  if (hKtvVideo1) GetVideo1Status() == 2 ? KR_Video1Resume() : KR_Video1Pause();
  return 0;
}

int KRKtvJump(int position) {
  bool wasPaused;
  int result;
  {
    LockGuard engine(gKtv.mKtvLock);
    VideoPtr video = hKtvVideo.Get();
    if (WhatPlays().place == PLAYING_NONE || !video) return 0;
    wasPaused = !gKtv.mKtvPlaying;
    if (wasPaused) TogglePause(video, nullptr);
    result = KRKtvVideoJumpCommand(video, position);
  }
  if (wasPaused) STBSendInfo(kPauseNotice, 0);
  return result;
}

int KRKtv1Jump(int position) {
  LockGuard engine(gKtv.mKtvLock);
  VideoPtr video = hKtvVideo1.Get();
  return video && GetVideo1Status() != 2 ? KRKtvVideoJump1Command(video, position) : 0;
}

// ---- Sing again

namespace {

// What must be known of a video to open it once more.
struct Source {
  VideoId firstId;
  PlayingVideo playing;
  int playType;
  int group = 0, mediaId = 0;
  std::string url = {};
};

Source SourceOf(const KtvVideo& video, int playType) {
  Source source{video.mFirstId, WhatPlays().place, playType};
  if (!video.mVideoStream) return source;
  source.group = video.mVideoStream->mStreamGroup;
  source.mediaId = video.mVideoStream->mStreamMediaID;
  source.url = video.mVideoStream->mStreamUrl;
  return source;
}

VideoPtr OpenAgain(const Source& source, int offset) {
  switch (source.playType) {
    case SONGPLAY_MOVIE:
    case SONGPLAY_URLMOVIE:
      return KRKtvVideoCreate(source.url.c_str(), 0, 0, "", nullptr, 0, source.playType);
    case SONGPLAY_SMMOVIE:
      return gnHwMoviePlayer ? KRThirdVideoCreate(gzMovieFileID, source.playType, offset)
                             : KRHwVideoCreate(gzMovieFileID, source.playType, offset);
  }
  if (!source.url.empty())
    return KRKtvVideoCreate(source.url.c_str(), source.group, source.mediaId, nullptr, nullptr, 0,
                            source.playType);
  std::string serial;
  GetMediaSerialNoBYMediaID(static_cast<uint32_t>(source.mediaId), serial);
  PrepareRecordOf(source.group, static_cast<uint32_t>(source.mediaId), serial);
  return KRKtvVideoCreate(nullptr, source.group, source.mediaId, serial.c_str(), nullptr, offset,
                          source.playType);
}

// As for a new song, but a package, or a queue entry without its texts, takes them from the database.
void AnnounceAgain(int playType) {
  uint32_t id = 0;
  uint8_t mediaType = 0;
  SongName name;
  std::string serial, singers;
  GetPlayingMediaMoreInfo(id, name, mediaType, serial, singers);
  if (playType == VIDEO_SONGIMAGE || name.text.empty() || singers.empty()) {
    std::string first, second;
    GetMediaInfoBySerialNO(serial.c_str(), &name, nullptr, nullptr, nullptr);
    GetSongerNameBySerialNO(serial.c_str(), &first, &second);
    singers = SingerName(first) + " " + SingerName(second);
    DebugLog(kLog, __LINE__, "----------------szSerialNO %s,szSongName %s,szSinger %s", serial.c_str(),
             name.text.c_str(), singers.c_str());
  }
  Tell(gSongEvents.lyrics, serial.c_str(), name, SingerName(singers).c_str(),
       static_cast<const char*>(nullptr));
}

// With the engine lock held.
void PlayAgain(VideoPtr playing, int playType, int offset) {
  const Source source = SourceOf(*playing, playType);
  playing.reset();
  if (!gKtv.mKtvPlaying) KM_MpegDecoderSetMute(0, 1);
  SayItBeginsAgain();
  CloseMainVideo(ClosingFor::kStart);
  SayWhatOpens(playType);
  VideoPtr video = OpenAgain(source, offset);
  KRDebugFunction(kLog, __LINE__, "ktv replay");
  if (!video) {
    if (source.playing == PLAYING_SONG && WaitForServers()) SayNothingPlays();
    return;
  }
  const bool isSong = source.playing == PLAYING_SONG, isGame = playType == SONGPLAY_GAME;
  if (isSong && video->mVideoStream)
    playType =
        PlayTypeOfFile(video->mVideoStream->mStreamFileName, isGame ? int(SONGPLAY_GAME) : int(VIDEO_SONG));
  video->mFirstId = source.firstId;
  BeginVideo(std::move(video), source.playing, playType);
  if (isSong && !isGame) AnnounceAgain(playType);
  PlaceTvWindows(WindowsFor::kStart);
  SongImageAudioSetPause(0);
}

}  // namespace

int KRKtvReplay(int offset) {
  if (gResultStatue == 1 || gResultStatue == 4) gResultStatue = 3;
  if (IntervalAdPlays() || NowPlays(SONGPLAY_MEDLEY)) {
    if (!IntervalAdPlays()) gnReplayFlag = 1;
    KRKtvNext();
    return 0;
  }
  KRSetSongClimaxStatus(0);
  if (AdvertisementPlays()) return 0;
  if (KRGetNetSportEventLiveStatus()) {
    KRDebugFunction(kLog, __LINE__, "Net Sport Live is playing ,can not replay return");
    return 0;
  }
  if (gnDamModleFlag && NowPlays(SONGPLAY_DAMSONG)) return 0;

  Tell(gSongEvents.loopPicture, 0);
  ResetKeyShift();
  if (IsSceneSoundOn()) {
    KM_SendNotifyMessage(nullptr, kMsgSceneSoundEnded, 0, 0);
    KRKtvPause();
  }
  {
    LockGuard engine(gKtv.mKtvLock);
    VideoPtr video = hKtvVideo.Get();
    const NowPlaying now = WhatPlays();
    if (video && now.place != PLAYING_NONE && now.place != PLAYING_COUNTDOWN) {
      if (offset == 0 || now.type != SONGPLAY_SMMOVIE) KR_OsdShowReply();
      PlayAgain(std::move(video), now.type, offset);
    }
  }
  STBSendInfo(kPauseNotice, 0);
  return 0;
}

int KRKtvPlayModeChange(int mode) {
  LockGuard engine(gKtv.mKtvLock);
  gKtv.mPlayMode = mode;
  gKtv.mPlayModeResult = KRKtvVideoPlayCommand(hKtvVideo.Get(), mode);
  if (gKtv.mPlayModeResult) KRDebugFunction(kLog, __LINE__, "ktv play mode changed ok");
  return gKtv.mPlayModeResult;
}

int KRKtvAudioSwitch(int word) {
  if (AdvertisementPlays()) return word;
  if (gnDamModleFlag && gnDamModleFlag != kPartnerStopTimeout && !VoiceRests())
    SendDamCmd(kPartnerVocal, nullptr);
  {
    LockGuard engine(gKtv.mKtvLock);
    KRKtvVideoAudioSwitch(0);
    if (IsPlaySongImage()) SongImageAudioSwitch(info.AudioChannel);
  }
  STBSendInfo(kVocalNotice, 0);
  return 1;
}

void KRKtvVideoFFore() { LockGuard engine(gKtv.mKtvLock); }
void KRKtvVideoFBack() { LockGuard engine(gKtv.mKtvLock); }

}  // namespace ktv
