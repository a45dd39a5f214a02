// Song change: ends what plays and finds what plays next.
//
// Before the next song of the queue may come a confession's second video, advertisements, a welcome, a
// countdown and a game's result; with an empty queue the venue's own videos or an advertisement.

#include <algorithm>
#include <cstdio>
#include <string>
#include <utility>

#include "device/clock.h"
#include "device/event.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/RoomSerial.h"
#include "ktv/RoomSerialTable.h"
#include "ktv/broadcast.h"
#include "ktv/confession.h"
#include "ktv/effect_sounds.h"
#include "ktv/effects_box.h"
#include "ktv/engine.h"
#include "ktv/engine_parts.h"
#include "ktv/external_player.h"
#include "ktv/film_service.h"
#include "ktv/media_paths.h"
#include "ktv/medley.h"
#include "ktv/network_video.h"
#include "ktv/notices.h"
#include "ktv/other_videos.h"
#include "ktv/partner_players.h"
#include "ktv/phone_messages.h"
#include "ktv/play_state.h"
#include "ktv/playback.h"
#include "ktv/preview.h"
#include "ktv/record_play.h"
#include "ktv/room_slots.h"
#include "ktv/score_state.h"
#include "ktv/song_events.h"
#include "ktv/song_list.h"
#include "ktv/tv_windows.h"
#include "ktv/video.h"
#include "platform/board.h"
#include "widget/input.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktv";
constexpr int kSongStarted = 21;  // draw message
constexpr int kSameMoment = 500;  // ms
constexpr int kProjectorControls = 1;
constexpr int kVoiceChat = 3, kSoundSong = 4, kEffectSound = 5;  // audio play types

// When a video's own end has changed the song last. Read and written with the engine lock held.
int64_t gLastOwnEnd = -kSameMoment;

// ---- Ending what plays

void CloseSportRelay(ClosingFor what) {
  if (!KRGetNetSportEventInLive() || !KRGetNetSportEventLiveStatus()) return;
  // A relay that timed out is reported as such whatever closes it; otherwise the text names what
  // takes its place.
  const char* text = KRGetNetSportEventLiveStatus() == 2 ? "超时，赛事转播失败!!"
                     : what == ClosingFor::kNetworkVideo ? "退出赛事转播,\t切换到网络视频播放!!"
                                                         : "退出赛事转播,\t切换到唱歌服务!!";
  KRKtvRunCommandCallback("REDRAWNETSPORTLIVEVIEW", text);
  KRKTVCloseNetSportEventLive();
}

// A paused song is not heard again when it ends: only the state goes on.
void UnpauseSilently() {
  // Muted before the picture runs on, so that no remainder of the song is heard. If the video is
  // not paused or not open, the mute is all that happens.
  KM_MpegDecoderSetMute(0, 1);
  if (info.VideoStatus != 2 || !info.IsVideoOpen) return;
  if (bDanRuAudio) KM_MpegDecoderSetVolume(0, 0);
  info.VideoStatus = 1;
  PovVideoShowPause(0);
  if (bDanRuAudio) KR_SetDanRuFlag(1);
}

}  // namespace

void ShowCaptionInLog() {
  // The exchange clears the flag as it is read, so one showing of a caption is logged once.
  if (gKtv.mCaptionShown.exchange(0)) KRDebugFunction(kLog, __LINE__, KRKtvCaptionText().c_str());
}

void CloseMainVideo(ClosingFor what) {
  if (!hKtvVideo) return;
  // A broadcast has its own way of being closed. Taking the video empties `hKtvVideo`, so the
  // general part below is skipped for it. In the other branch the main video is still there after
  // the relay has been closed.
  if (KRGetBroadcastStatus()) {
    KRBroadcastVideoDestroy(hKtvVideo.Take());
    if (what == ClosingFor::kRecordingOrConfession) nCurrBroadcast = 0;
    KRKtvRunCommandCallback("REDRAWBROADCASTVIEW", "TRUE");
  } else {
    CloseSportRelay(what);
  }
  if (hKtvVideo) {
    // A paused video is set going before it is destroyed. For a song change this happens without
    // sound; for other reasons the ordinary play call does it.
    if (!gKtv.mKtvPlaying) what == ClosingFor::kSong ? UnpauseSilently() : void(KRKtvVideoPlay());
    KRKtvVideoDestroy(hKtvVideo.Take());
  }
  nPlayingVideoType = PLAYING_NONE;
}

namespace {

void CloseNetVideo(bool onlyOnMainDecoder) {
  VideoPtr video = gKtvNetVideo.video.Get();
  // A network video on another decoder does not stand in the way of the next song and may go on.
  if (!video || (onlyOnMainDecoder && video->mVideoIndex != kMainDecoder)) return;
  // Taken by the id that was looked at, so a video that has replaced it in the meantime is not
  // meant.
  KRKtvNetVideoDestroy(gKtvNetVideo.video.Take(video->id));
}

// True: the main video was a broadcast and is closed already.
bool StopSideActivities() {
  Tell(gSongEvents.loopPicture, 0);
  // Has to be noted before the broadcast is closed, because the answer is the caller's only sign
  // that the main video has gone already.
  const bool isBroadcast = KRGetInBroadcast() && KRGetBroadcastStatus();
  if (isBroadcast) KRKTVCloseBroadcast();
  ResetKeyShift();
  if (KRGetRecordCommandType() == kRecordSceneSound) KRSetRecordStop();
  if (KRGetCurrentAudioPlayType() == kVoiceChat) Tell(gSongEvents.stopVoiceChat);
  if (KRGetCurrentAudioPlayType() == kEffectSound || KRGetRecordCommandType() == kRecordEffectSound)
    StopEffectSound();
  return isBroadcast;
}

// ---- What plays now

void Begin(VideoPtr video, int playing, int playType) {
  // Video and state change together: the slot takes ownership, and the two types tell the rest of
  // the engine what occupies it.
  hKtvVideo.Put(std::move(video));
  nPlayingVideoType = playing;
  gnCurrentVideoPlayType = playType;
  gKtv.mKtvPlaying = 1;
}

// The address is noted even if the video fails, but what plays and its types change only after it
// has opened.
bool PlayUrl(const std::string& url, int playing, int playType) {
  gbk::Copy(gszVideoUrl, url);
  VideoPtr video = KRKtvVideoCreate(url.c_str(), 0, 0, nullptr, nullptr, 0);
  if (!video) {
    DebugLog(kLog, __LINE__, "%s does not play", url.c_str());
    return false;
  }
  Begin(std::move(video), playing, playType);
  return true;
}

void PlayEmergencyVideo() {
  KRDebugFunction(kLog, __LINE__, "EMERGENCY VIDEO");
  std::string url = KRKtvEmergencyVideo().video;
  if (VideoPtr video = KRKtvVideoCreate(url.c_str(), 0, 0, nullptr, nullptr, 0)) {
    hKtvVideo.Put(std::move(video));
    gKtv.mKtvPlaying = 1;
  }
  // Cleared even if the video did not open: one alarm makes one attempt here.
  gKtv.mEmergencyPending = 0;
}

// ---- Before the songs. Each says whether it plays something.

void ForgetConfession() {
  SetConfessingFlag(0);
  SetConfessSecVideoFlag(0);
}

bool PlayConfessionSecondVideo() {
  // Another value means that no second video is due. This also ends a confession whose second
  // video has played, because starting it resets the flag below.
  if (GetConfessSecVideoFlag() != SONGPLAY_CONFESS2) {
    ForgetConfession();
    return false;
  }
  auto record = ConfessingData();
  if (!record || !GetConfessingFlag()) return false;
  if (!record->secondVideo[0] || !record->secondVideoPath[0]) {
    ForgetConfession();
    KRDebugFunction(kLog, __LINE__, "Confess sec video play error !!　path error !! ....\n");
    return false;
  }
  // Needed before the opening, not only after it as with other videos. The failure path sets it
  // back to 0.
  gnCurrentVideoPlayType = SONGPLAY_CONFESS2;  // the video loops by that
  Tell(gRoomSlots.confessionNames, false);
  if (PlayUrl(ServerAddress(kDiskPath, record->secondVideo), PLAYING_CONFESSION, SONGPLAY_CONFESS2)) {
    Tell(gRoomSlots.confessionNames, true);
    // The next song change therefore finds no second video due and forgets the confession as a
    // whole.
    SetConfessSecVideoFlag(0);
    KRDebugFunction(kLog, __LINE__, "Confess sec video play sucess ....\n");
    return true;
  }
  ForgetConfession();
  nPlayingVideoType = gnCurrentVideoPlayType = 0;
  KRDebugFunction(kLog, __LINE__, "Confess sec video play error  ....\n");
  return false;
}

// Opens an advertisement of a list. The list is not held meanwhile, so the entry is looked at again
// afterwards. It counts as playing from the start: a short one may have ended before the opening returns.
struct AdList {
  // A reference to the list's global pointer, not a copy: after the lock is taken again it shows
  // the entry that is current then.
  OnlineAdInfo*& current;
  void (*enter)();
  void (*leave)();
};
const AdList kBetweenSongs{gpOnlineAdInfo, EnterOnlineAdInfoMsgCrtSec, LeaveOnlineAdInfoMsgCrtSec};
const AdList kWithinSongs{gpMidVideoVideoInfo, EnterOnlineMidAdVideoInfoMsgCrtSec,
                          LeaveOnlineMidAdVideoInfoMsgCrtSec};

bool PlayAdOf(const AdList& list, OnlineAdInfo* chosen, const std::string& url) {
  if (PlayUrl(url, PLAYING_OTHER, VIDEO_ONLINEAD)) return true;
  list.enter();
  // `chosen` is touched only if it is still the current entry. Otherwise the list has moved on
  // while the video was being opened, and the entry may no longer be there.
  if (list.current == chosen) {
    chosen->playing = chosen->nPlayedTime = 0;
    list.current = chosen->next;
  }
  list.leave();
  return false;
}

bool PlayOnlineAd() {
  // State 1 means an advertisement is due, and 2 that one has been chosen. After a failure it is 1
  // again if another entry follows, else 3, which ends the loop.
  while (gnADVideoPlayStates == 1) {
    std::string url;
    EnterOnlineAdInfoMsgCrtSec();
    if (!gpOnlineAdInfo) gpOnlineAdInfo = GetOnlineAdInfoNextMsg();
    // An entry that has had its turn is not chosen again. Since `played` is set before the
    // opening, a row of failing entries comes to an end.
    OnlineAdInfo* chosen = gpOnlineAdInfo && !gpOnlineAdInfo->played ? gpOnlineAdInfo : nullptr;
    if (chosen) {
      url = ServerAddress(kDiskPath, chosen->szAdUrl);
      chosen->playing = chosen->played = 1;
      gnADVideoPlayStates = 2;
    }
    LeaveOnlineAdInfoMsgCrtSec();
    if (!chosen) return false;
    if (PlayAdOf(kBetweenSongs, chosen, url)) return true;
    gnADVideoPlayStates = gpOnlineAdInfo ? 1 : 3;
  }
  return false;
}

bool PlayWelcome() {
  // The exchange uses up the welcome with the first attempt, whether its video opens or not. Later
  // changes find 0 and do not build the address.
  return gnOpenRoomFirstPlay.exchange(0) == 1 &&
         PlayUrl(ServerAddress(kOpenRoomPath, "welcome.mpg"), PLAYING_OTHER, VIDEO_WELCOME);
}

// Ten characters or fewer do not count as an address. The length is bounded by the buffer, which
// need not be terminated.
bool CountdownIsDue() { return strnlen(gszCountDownVideoAddr, sizeof gszCountDownVideoAddr) > 10; }

bool PlayCountdown() {
  bool plays = CountdownIsDue() && PlayUrl(gszCountDownVideoAddr, PLAYING_COUNTDOWN, VIDEO_COUNTDOWN);
  // Cleared after success and failure alike. A remaining address would keep CountdownIsDue true
  // and play again at the next change.
  gszCountDownVideoAddr[0] = 0;
  return plays;
}

// Takes the type of what ended from the caller. A game that ended is followed by its result; a
// result that ended only resets the type, so the search goes on to the songs.
bool PlayGameResult(int endedType) {
  if (endedType == VIDEO_GAMERESULT) gnCurrentVideoPlayType = 0;
  if (endedType != SONGPLAY_GAME) return false;
  gnCurrentVideoPlayType = VIDEO_GAMERESULT;
  // A returned value below 1 shows fail.mpg; from 1 on it is score.mpg.
  std::string url = ServerAddress(kSongPath, Tell(gSongEvents.gameOil) < 1 ? "fail.mpg" : "score.mpg");
  VideoPtr video = KRKtvVideoCreateCircle(url.c_str(), 0, 0, nullptr, nullptr, 0);
  if (video) Begin(std::move(video), PLAYING_NONE, VIDEO_GAMERESULT);
  return hKtvVideo.Id() != 0;
}

// ---- The rounds. Each asks the queue once; an entry that does not open is finished by the next question.

enum class Mode { kNext, kStart };  // a song change, or a start from silence (KRKtvOk)

// One question to the queue, made anew for each turn of the loops in FindNext and KRKtvOk, so that
// `done_` is 1 and no song is noted when it begins. The mode decides about interval and mid-song
// advertisements, which belong to a song change only.
class Round {
 public:
  explicit Round(Mode mode) : mode_(mode) {}
  bool Play();  // false: ask again

 private:
  bool PlayFilm(const NextFilm& film);
  void FilmBegins(VideoPtr video, const NextFilm& film, int playing);
  void LeaveFilm();
  bool PlayIntervalAd();
  bool PlaySong(NextSong& song, bool isGame);
  void PlayWithoutSong();
  void PlayMidSongAd();
  void PlayCustomVideo();
  void PlayServerAd();
  void EnterSongMode();
  void SetLight();

  const Mode mode_;
  int done_ = 1;  // the stream client's word: 1 ask again
  uint32_t mediaId_ = 0;
};

void TellChannel(int channel) {
  // Kept as channel plus one: channel 0 is stored as 1, channel 1 as 2, and a stored 0 matches
  // neither. The light is sent only on a real change.
  if (gpLastChannel == channel + 1) return;
  gpLastChannel = channel + 1;
  if (gpChangeChannel[channel]) SendLight(gpChangeChannel[channel]);
}

void Round::SetLight() {
  if (gnAutoLight && isAutoLightSelected && !SetLightByMediaId(mediaId_)) {
    KRDebugFunction(kLog, __LINE__, "Auto set light error!");
  }
}

void Round::FilmBegins(VideoPtr video, const NextFilm& film, int playing) {
  gnMovieTotalTimeLength = film.total;
  gnMovieRepeatTimeLength = film.repeat;
  gnMovieID = static_cast<int>(film.id);
  gIsMovieOpenErrorFlag = 0;
  gnMovieViewTime = gnSMMovieFirstPts = 0;
  Begin(std::move(video), playing, film.playType);
  if (film.playType != SONGPLAY_SMMOVIE) {
    TellChannel(1);
    if (gIsSonixOnline) {
      gnIsSoNixInMovieMode = 1;
      SetSoNixMode(gSoNixMovieEffect, 1);
    }
  }
  if (film.playType == SONGPLAY_URLMOVIE) return;
  StopMovieReports();
  StartMovieReports(film.playType);
}

bool Round::PlayFilm(const NextFilm& film) {
  DebugLog(kLog, __LINE__, "film %d %s %s", film.playType, film.name.c_str(), film.url.c_str());
  if (!film.name.empty()) gbk::Copy(gszMovieName, film.name);
  std::string url = film.url;
  gnMovieVolumePercent = 0;
  // "60@path" is a film with a volume of 60 and the address "path". atoi stops at the '@', and the
  // erase takes the '@' with it. Without one the volume stays 0.
  if (size_t at = url.find('@'); film.playType == SONGPLAY_MOVIE && at != std::string::npos) {
    gnMovieVolumePercent = atoi(url.c_str());
    url.erase(0, at + 1);
  }
  gnCurrentVideoPlayType = film.playType;

  VideoPtr video;
  if (film.playType == SONGPLAY_DAMSONG) {
    video = KRDamVideoCreate(url.c_str());
    if (video) Begin(std::move(video), PLAYING_PARTNERSONG, film.playType);
    // Set even if no video was created, so a partner's song that fails here does not make the loop
    // ask the queue again.
    done_ = 0;  // the partner's player says itself when a song does not play
  } else {
    const bool isPartners = film.playType == SONGPLAY_SMMOVIE;
    // The venue's films come over the ordinary stream. A partner's film goes to one of two
    // players, depending on gnHwMoviePlayer.
    video = !isPartners       ? KRKtvVideoCreate(url.c_str(), 0, static_cast<int>(film.id), "", nullptr, 0)
            : gnHwMoviePlayer ? KRThirdVideoCreate(url.c_str(), film.playType, 0)
                              : KRHwVideoCreate(url.c_str(), film.playType, 0);
    if (video) {
      FilmBegins(std::move(video), film, isPartners ? PLAYING_PROJECTOR : PLAYING_FILM);
      done_ = 0;
    } else {
      // Undoes the type set before the attempt. `done_` is still 1, so PlayFilm returns false and
      // the queue is asked again.
      gnCurrentVideoPlayType = nPlayingVideoType = 0;
      gIsMovieOpenErrorFlag = 1;
      if (mode_ == Mode::kStart) KRKtvRunCallback();
    }
  }
  if (hKtvVideo) {
    KM_SendDrawNotifyMessage(nullptr, kSongStarted, 0, 0);
    gnCustomVideoIsPlay = 0;
    gKtv.mKtvPlaying = 1;
    SetDefaultTune();
  }
  SetLight();
  return done_ == 0;
}

// What a film or a partner's song left behind.
void Round::LeaveFilm() {
  constexpr int kFilms[] = {4, SONGPLAY_MOVIE, SONGPLAY_URLMOVIE, SONGPLAY_DAMSONG, SONGPLAY_SMMOVIE};
  // The type still describes the video that has ended, so this must run before PlaySong overwrites
  // it.
  if (gnSoundEffect && std::count(std::begin(kFilms), std::end(kFilms), gnCurrentVideoPlayType.load())) {
    KR_VideoSoundEffectInit();
  }
  KRSetSongClimaxStatus(0);
  // Within a medley the next part follows without the cleaning up below.
  if (gnCurrentVideoPlayType == SONGPLAY_MEDLEY) return;
  StopMovieReports();
  ShowMovieProgressBarThreadExit = 0;  // the thread looks at the song before it draws
}

// Every few songs an advertisement comes between two of them.
bool Round::PlayIntervalAd() {
  if (!SelectedIsHaveSong()) return false;
  DebugLog(kLog, __LINE__, "gnCurPlayIsAD = %d, gnISAutoNextSong = %d\n", gnCurPlayIsAD.load(),
           gnISAutoNextSong.load());
  if (gKtvnextAccompanyModel) info.AudioChannel = 1;
  // Reads and clears the mark in one step: if an advertisement has just ended, a song follows it
  // and not a second one.
  if (gnCurPlayIsAD.exchange(0)) return false;
  // With an interval of 3, the counter must have reached 3. Even then the change must be
  // automatic, unless the venue wants advertisements after a guest's "next" too.
  if (gIntervalSongs < gnADIntervalSongs || !(gnISAutoNextSong || gnNextMediaStillPlayAD)) return false;
  gIntervalSongs = 0;
  // The stored number is copied when the list is built, so storing into it below does not alter
  // the row. With 4 stored, 4.mpg is tried, then 1.mpg, and the number kept is 5 or 2.
  for (int number : {gnNextSongADIndex.load(), 1}) {
    gnCurPlayIsAD = 1;  // nothing of it is scored
    gnNextSongADIndex = number + 1;
    if (PlayUrl(ServerAddress(kAdvertisementPath, std::to_string(number) + ".mpg"), PLAYING_OTHER,
                VIDEO_INTERVALAD)) {
      return true;
    }
  }
  // Neither file opened. Left set, the mark would make the next song count as an advertisement.
  gnCurPlayIsAD = 0;
  return false;
}

bool Holds(const std::string& name, const char* upper, const char* lower) {
  return name.find(upper) != std::string::npos || name.find(lower) != std::string::npos;
}

}  // namespace

// The file's name goes before the kind of entry: a game whose file name contains "mp3" is a sound.
// Only without such a mark does a medley stay a medley, and then a game a game. Mixed case is not
// recognised.
int PlayTypeOfFile(const std::string& name, bool isGame) {
  if (Holds(name, "QY", "qy")) return VIDEO_SONGIMAGE;
  if (Holds(name, "WAV", "wav")) return VIDEO_WAV;
  if (Holds(name, "MP3", "mp3")) return VIDEO_MP3;
  if (gnCurrentVideoPlayType == SONGPLAY_MEDLEY) return SONGPLAY_MEDLEY;
  return isGame ? int(SONGPLAY_GAME) : int(VIDEO_SONG);
}

void AnnounceSong() {
  uint32_t id = 0;
  uint8_t mediaType = 0;
  std::string name, serial, singers;
  GetPlayingMediaMoreInfo(id, name, mediaType, serial, singers);
  Tell(gSongEvents.lyrics, serial.c_str(), name.c_str(), singers.c_str(), static_cast<const char*>(nullptr));
}

void PrepareRecordOf(int group, uint32_t mediaId, const std::string& serial) {
  if (gszCurrentSongName[0]) KRPrepareRecord(serial.c_str(), gszCurrentSongName);
  // Number and group without a separator: song 1234 in group 5 gives "12345". The buffer's size
  // limits the result.
  snprintf(gRecordInfo.szVideoURL, sizeof gRecordInfo.szVideoURL, "%u%d", mediaId, group);
}

namespace {

bool Round::PlaySong(NextSong& song, bool isGame) {
  mediaId_ = song.id;
  gnCurrentSongMediaID = static_cast<int>(song.id);
  if (isGame) gnCurrentVideoPlayType = SONGPLAY_GAME;
  uint32_t id = 0;
  uint8_t mediaType = 0;
  std::string name;
  GetPlayingMedia(id, name, mediaType);
  // Must precede PrepareRecordOf, which reads this buffer and prepares no recording while it is
  // empty.
  gbk::Copy(gszCurrentSongName, name);
  gRecordSongLangID = mediaType;
  PrepareRecordOf(song.group, song.id, song.serial);
  // The stream client reports through `done_` whether the queue is to be asked again after a
  // failure.
  VideoPtr video =
      KRKtvVideoCreate(nullptr, song.group, static_cast<int>(song.id), song.serial.c_str(), &done_, 0);
  if (!video) {
    DebugLog(kLog, __LINE__, "no server plays song %u %s, the next one follows", song.id,
             song.serial.c_str());
    return false;
  }
  // From here on the song counts. One that did not open neither brings the next advertisement
  // nearer nor stops the venue's own videos.
  gnCustomVideoIsPlay = 0;
  ++gIntervalSongs;
  // The name belongs to the stream inside `video`, so it is read before Begin takes the video
  // over.
  int playType = PlayTypeOfFile(video->mVideoStream->mStreamFileName, isGame);
  bool isSound = playType == VIDEO_WAV || playType == VIDEO_MP3;
  Begin(std::move(video), PLAYING_SONG, playType);
  if (mode_ == Mode::kNext && playType != VIDEO_SONGIMAGE)
    KRSetCurrentAudioPlayType(isSound ? kSoundSong : 0);
  if (!isGame) AnnounceSong();
  KM_SendDrawNotifyMessage(nullptr, kSongStarted, 0, 0);
  return true;
}

void Round::PlayMidSongAd() {
  constexpr int kAfter[] = {VIDEO_SONG,      4, SONGPLAY_MOVIE, SONGPLAY_SMMOVIE, SONGPLAY_URLMOVIE,
                            SONGPLAY_DAMSONG};
  // Saved because the type is overwritten below. It still names what ended, and only after a song,
  // a film or a partner's song does this advertisement come.
  const int before = gnCurrentVideoPlayType;
  DebugLog(kLog, __LINE__, "gnMidVideoAdCount == %d,gnCurrentVideoPlayType == %d\n", MidVideoAdCount(),
           before);
  if (MidVideoAdCount() <= 0 || !std::count(std::begin(kAfter), std::end(kAfter), before)) return;
  gnCurrentVideoPlayType = VIDEO_ONLINEAD;
  EnterOnlineMidAdVideoInfoMsgCrtSec();
  if (!gpMidVideoVideoInfo) gpMidVideoVideoInfo = GetOnlineMidAdVideoInfoFirstMsg();
  OnlineAdInfo* chosen = gpMidVideoVideoInfo;
  // Address and mark are taken while the list is held; the slow opening happens after it has been
  // released. PlayAdOf checks the entry again if that fails.
  std::string url = chosen ? ServerAddress(kDiskPath, chosen->szAdUrl) : "";
  if (chosen) chosen->playing = 1;
  LeaveOnlineMidAdVideoInfoMsgCrtSec();
  if (chosen) PlayAdOf(kWithinSongs, chosen, url);
}

// The venue's own videos, six times through.
void Round::PlayCustomVideo() {
  constexpr int kMostTimes = 5;
  const int count = static_cast<int>(gpCustomVideoInfo.size());
  // The list must not be empty, which PlayWithoutSong has checked: with a count of 0 the clamp's
  // bounds would be reversed and the remainder below would divide by zero. An index left over from
  // a longer list becomes the last one.
  const int index = std::clamp(gnCustomVideoIndex.load(), 0, count - 1);
  std::string_view name = gbk::Field(gpCustomVideoInfo[index].fileName);
  if (!name.empty()) PlayUrl(ServerAddress(kDiskPath, name), PLAYING_OTHER, VIDEO_CUSTOM);
  gnCustomVideoIndex = (index + 1) % count;
  // A pass is counted when the index wraps to 0. Counting from 0, the sixth wrap gives 6 > 5 and
  // ends the series. The video just opened is not affected.
  if (gnCustomVideoIndex == 0 && ++gnCustomVideoPlayTimes > kMostTimes) gnCustomVideoIsPlay = 0;
}

void Round::PlayServerAd() {
  int id = 0;
  if (!gpADInfo.empty()) {
    size_t index = std::min<size_t>(gnADIndex, gpADInfo.size() - 1);
    // An id of 0 is passed on without advancing the index. Otherwise the list goes round, in one
    // of three entries from index 2 back to 0.
    id = static_cast<int>(gpADInfo[index]);
    if (id) gnADIndex = static_cast<int>((index + 1) % gpADInfo.size());
  }
  VideoPtr video = KRKtvVideoCreateByType(nullptr, 0, id, "", &done_, 0, kPlayAdvertisement);
  if (video) Begin(std::move(video), PLAYING_OTHER, VIDEO_SERVERAD);
}

void Round::PlayWithoutSong() {
  if (mode_ == Mode::kNext) PlayMidSongAd();
  if (!hKtvVideo) {
    if (!gpCustomVideoInfo.empty() && gnCustomVideoIsPlay == 1) {
      PlayCustomVideo();
    } else {
      PlayServerAd();
    }
  }
  // The queue is empty, so asking again would bring nothing. The round ends even if no video was
  // found, and the loops around it end too.
  done_ = 0;
}

void Round::EnterSongMode() {
  TellChannel(0);
  if (gIsSonixOnline && gnIsSoNixInMovieMode.exchange(0)) SetSoNixMode(gSoNixKtvEffect, 0);
}

bool Round::Play() {
  if (mode_ == Mode::kStart) KRDebugFunction(kLog, __LINE__, "Get NextMedia!!!!(loop)");
  bool isGame = false;
  if (gnDamModleFlag) {
    SendDamCmd(kPartnerNext, nullptr);
  } else {
    NextFilm film;
    if (NextMediaIsMovieOrNot(film)) {
      isGame = film.playType == SONGPLAY_GAME;
      // A game is listed among the films but played as a song: it falls through to NextMediaEx
      // with `isGame` set.
      if (!isGame) return PlayFilm(film);
    }
  }
  LeaveFilm();
  // Before the queue is asked, so the song stays next while the advertisement plays.
  if (mode_ == Mode::kNext && PlayIntervalAd()) return true;
  NextSong song;
  const bool hasSong = NextMediaEx(song) != 0;
  bool fromQueue = hasSong && PlaySong(song, isGame);
  if (!hasSong) PlayWithoutSong();
  if (hKtvVideo) {
    // After a song change the windows are placed for whatever plays; at a start only for a song
    // from the queue, not for an advertisement.
    if (mode_ == Mode::kNext)
      PlaceTvWindows(WindowsFor::kSongChange);
    else if (fromQueue)
      PlaceTvWindows(WindowsFor::kStart);
    EnterSongMode();
    gKtv.mKtvPlaying = 1;
    SetDefaultTune();
  }
  SetLight();
  // False only if `done_` is still 1 and no video is open, as after a song that no server could
  // play.
  return done_ != 1 || hKtvVideo;
}

void TellRoom(int playType) {
  STBSendInfo(1, 0);
  STBSendInfo(39, 0);
  STBSendInfo(1007, playType);
}

void WakeDisplay() {
  if (gnCurrentVideoPlayType == VIDEO_SONG) SetEvent(CheckCommUDPSendEvent);
}

// Something that must play now, whatever just ended.
bool SomethingIsDue() {
  // Lets a guest's "next" through although a song has just ended by itself; without this the rule
  // against double changes could hold these videos back.
  return gKtv.mEmergency || CountdownIsDue() || gnADVideoPlayStates == 1 || gnOpenRoomFirstPlay ||
         gnReplayFlag;
}

// With the engine lock held.
void FindNext() {
  // Kept because the attempts below overwrite the type, while PlayGameResult needs to know what
  // ended.
  const int endedType = gnCurrentVideoPlayType;
  if (endedType == VIDEO_SONGIMAGE) gnCurrentVideoPlayType = VIDEO_NONE;  // the decoder is heard again
  if (!(gnISAutoNextSong && ChuanShaoJudgeOSDHideNext())) KR_OsdShowNext();
  // The order is the order of precedence: the first that plays something ends the row, and the
  // songs come only if none does. PlayConfessionSecondVideo is asked at every search, so it can
  // also clear a confession that is over.
  if (!PlayConfessionSecondVideo() && !PlayOnlineAd() && !PlayWelcome() && !PlayCountdown() &&
      !PlayGameResult(endedType)) {
    while (!Round(Mode::kNext).Play()) {
    }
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
  // An emergency goes before every reason to refuse below, including an advertisement that must be
  // seen to its end.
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
  // An ordinary change removes a network video only from the main decoder; in an emergency it goes
  // wherever it is shown.
  CloseNetVideo(!gKtv.mEmergency);
  if (!gKtv.mEmergency) return false;
  PlayEmergencyVideo();
  return true;
}

// Who wants the change: a guest, or a video that has ended by itself.
struct Wish {
  VideoId ended = 0;  // 0: a guest
  VideoEnd end = VideoEnd::kFilm;
  // The moment of the wish, taken before any wait for the engine lock. A key pressed during a long
  // change therefore keeps its early time.
  int64_t time = MonotonicMs();
  bool isClosed = false;  // what ended has left its place
};

// A guest who presses "next" as a song ends means the song that ended: its own end changes it, once.
bool IsStale(const Wish& wish) {
  // If the side activities have closed the video, its id is gone, and a filled place means that
  // somebody else has started something. Otherwise the wish holds as long as the ended video is
  // still in one of the two places.
  if (wish.ended && wish.isClosed) return hKtvVideo.Id() != 0;
  if (wish.ended) return hKtvVideo.Id() != wish.ended && gKtvNetVideo.video.Id() != wish.ended;
  // With an own end noted at 10000, a key pressed at 10300 is dropped and one at 10500 counts. The
  // starting value of -500 lets even a wish at time 0 through.
  return wish.time < gLastOwnEnd + kSameMoment && !SomethingIsDue();
}

void NoteOwnEnd(VideoEnd end) {
  const bool isSong = end != VideoEnd::kFilm;
  gnVLNIsShow = end == VideoEnd::kSong && gnSelectedIsHaveSong;
  // Automatic means that a song ended by itself; a film's end does not count, nor does a change
  // under the public setting.
  gnISAutoNextSong = isSong && !gnPublicSetting;
  if (isSong && gnCurrentVideoPlayType == SONGPLAY_MEDLEY && ChuanShaoJudgeSongNumIsLast())
    ChuanShaoPushSongNum();
}

void ChangeSong(Wish wish) {
  {
    LockGuard engine(gKtv.mKtvLock);
    if (IsStale(wish)) return;
  }
  // Done even if the change is refused below.
  NoteChange();
  if (IsRefused() || gBoxType != kMainBox) return;
  // Runs without the engine lock, so another change can come in between. That is why staleness is
  // checked again after the lock has been retaken.
  wish.isClosed = StopSideActivities();
  bool isEmergency;
  int playType;
  {
    LockGuard engine(gKtv.mKtvLock);
    if (IsStale(wish)) return;
    wish.ended ? NoteOwnEnd(wish.end) : void(gnISAutoNextSong = 0);
    isEmergency = CloseForNext();
    if (!isEmergency) FindNext();
    // Copied under the lock, so the other boxes are told the type this change has arrived at,
    // although the message goes out after the release.
    playType = gnCurrentVideoPlayType;
    // Noted after the next video has been sought, not before. Keys pressed during a slow opening
    // have an earlier time and are dropped as meant for the song that ended.
    if (wish.ended) gLastOwnEnd = MonotonicMs();
  }
  isEmergency ? void(STBSendInfo(1, 0)) : TellRoom(playType);
}

}  // namespace

// An empty wish has the id 0 and so stands for a guest.
void KRKtvNext() { ChangeSong({}); }
void KRKtvVideoOver(VideoId video, VideoEnd end) { ChangeSong({.ended = video, .end = end}); }

// Starts playing when nothing of importance does. Returns 0 after a search and 1 if things stay as
// they are; in most of those cases the other boxes are still told the state.
int KRKtvOk() {
  KRDebugFunction(kLog, __LINE__, "KTVCMD_KTV");
  if (gBoxType != kMainBox) {
    KRDebugFunction(kLog, __LINE__, "!=MAIN_BOX");
    return 1;
  }
  if (gKtv.mEmergency || OnlineAdPlays() || gnCurrentVideoPlayType == SONGPLAY_MEDLEY) {
    STBSendInfo(1, 0);
    return 1;
  }
  const int playType = gnCurrentVideoPlayType;
  const bool isAd = playType == VIDEO_SERVERAD || playType == VIDEO_INTERVALAD || playType == VIDEO_ONLINEAD;
  if (isAd && KRGetRecordCommandType() == kRecordSceneSound) KRSetRecordStop();
  if ((KRGetInBroadcast() && KRGetBroadcastStatus()) ||
      (gKtvNetVideo.nType == kPhoneVideos && gKtvNetVideo.video)) {
    STBSendInfo(1, 0);
    KRDebugFunction(kLog, __LINE__, "It is broadcast ,now");
    return 1;
  }
  if (gnStbMControlState == kProjectorControls) return 1;
  Tell(gSongEvents.loopPicture, 0);

  // Advertisements and the venue's own videos count as idle, so a song chosen meanwhile may
  // replace them. What else plays is left alone unless the room is being cleared.
  const bool isIdle = nPlayingVideoType == PLAYING_NONE || nPlayingVideoType == PLAYING_OTHER;
  if (!isIdle && hKtvVideo && !gbIsClearRoom) {
    TellRoom(gnCurrentVideoPlayType);
    return 1;
  }
  gnCurrentSongMediaID = 0;
  // Clears the interval mark with the advertisement it belongs to; otherwise the song started here
  // would still count as one.
  if (nPlayingVideoType == PLAYING_OTHER && gnCurPlayIsAD.exchange(0)) nPlayingVideoType = PLAYING_NONE;
  ResetKeyShift();
  gbIsClearRoom = 0;
  CloseMainVideo(ClosingFor::kStart);
  if (gKtvNetVideo.nType == kNoNetVideo || gKtvNetVideo.nType == kPhoneVideos) CloseNetVideo(false);
  KRDebugFunction(kLog, __LINE__, "KtvNextBegin!!!!!!!!!!!!!!!!!!!!!");
  // An advertisement that is due goes first. Otherwise the queue is asked until a round is done,
  // and the callback runs after each failure so that the room sees the entry go.
  if (!PlayOnlineAd()) {
    while (!Round(Mode::kStart).Play()) KRKtvRunCallback();
  }
  KRKtvRunCallback();
  if (hKtvVideo) KRDebugFunction(kLog, __LINE__, "Create hKtvVideo OK!!");
  WakeDisplay();
  TellRoom(gnCurrentVideoPlayType);
  return 0;
}

// Ends what plays without looking for a successor: the queue is not asked, and only an emergency
// puts something in the empty place.
int KRKtvNextToNULL() {
  if (KRGetInBroadcast() && KRGetBroadcastStatus()) KRKTVCloseBroadcast();
  ResetKeyShift();
  if (KRGetRecordCommandType() == kRecordSceneSound) KRSetRecordStop();
  bool isEmergency;
  {
    LockGuard engine(gKtv.mKtvLock);
    // Read once under the lock, so that closing, playing and the message below agree even if the
    // alarm changes meanwhile.
    isEmergency = gKtv.mEmergency;
    ShowCaptionInLog();
    CloseMainVideo(ClosingFor::kSong);
    // A live picture from a phone stays on, except in an emergency.
    if (isEmergency || gKtvNetVideo.nType != kPhoneLive) CloseNetVideo(false);
    if (isEmergency) PlayEmergencyVideo();
  }
  if (isEmergency) STBSendInfo(1, 0);
  return 1;
}

}  // namespace ktv
