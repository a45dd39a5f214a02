// Asks the queue for the next entry until one plays. An entry that does not open is finished by the next
// question.

#include <algorithm>
#include <cstdio>
#include <string>
#include <utility>

#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/film_service.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/devices/effects_box.h"
#include "ktv/draw_codes.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/engine_parts.h"
#include "ktv/engine/preview.h"
#include "ktv/engine/recorder.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/stream.h"
#include "ktv/play_state.h"
#include "ktv/player/external_player.h"
#include "ktv/player/partner_players.h"
#include "ktv/player/playback.h"
#include "ktv/player/tv_windows.h"
#include "ktv/queue/phone_messages.h"
#include "ktv/queue/song_list.h"
#include "ktv/records.h"
#include "ktv/song_events.h"
#include "widget/input.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/ktv";

// One question to the queue. PlayFromQueue makes a new object for each, so `done_` and `mediaId_`
// start afresh and nothing of a failed entry reaches the next one.
class Round {
 public:
  explicit Round(RoundsFor mode) : mode_(mode) {}
  bool Play();  // false: ask again

 private:
  bool PlayFilm(const NextFilm& film);
  void FilmBegins(VideoPtr video, const NextFilm& film, PlayingVideo playing);
  void LeaveFilm();
  bool PlayIntervalAd();
  bool PlaySong(const NextSong& song);
  void PlayWithoutSong();
  bool PlayCustomVideo();
  void PlayServerAd();
  void EnterSongMode();
  void SetLight();

  const RoundsFor mode_;
  int done_ = 1;  // the stream client's word: 1 ask again
  uint32_t mediaId_ = 0;
};

void TellChannel(int channel) {
  // The last channel is kept as its number plus one, so channel 0 is stored as 1 and a stored 0
  // matches neither channel. Repeated calls for the same channel send nothing.
  if (gpLastChannel == channel + 1) return;
  gpLastChannel = channel + 1;
  if (gpChangeChannel[channel]) SendLight(gpChangeChannel[channel]);
}

void Round::SetLight() {
  if (gnAutoLight && isAutoLightSelected && !SetLightByMediaId(mediaId_)) {
    KRDebugFunction(kLog, __LINE__, "Auto set light error!");
  }
}

void Round::FilmBegins(VideoPtr video, const NextFilm& film, PlayingVideo playing) {
  gnMovieTotalTimeLength = film.total;
  gnMovieRepeatTimeLength = film.repeat;
  gnMovieID = static_cast<int>(film.id);
  gIsMovieOpenErrorFlag = 0;
  gnMovieViewTime = gnSMMovieFirstPts = 0;
  BeginVideo(std::move(video), playing, film.playType);
  if (film.playType != SONGPLAY_SMMOVIE) {
    TellChannel(1);
    if (gIsSonixOnline) {
      gnIsSoNixInMovieMode = 1;
      SetSoNixMode(gSoNixMovieEffect);
    }
  }
  if (film.playType != SONGPLAY_URLMOVIE) StartMovieReports(film.playType);
}

bool Round::PlayFilm(const NextFilm& film) {
  DebugLog(kLog, __LINE__, "film %d %s %s", film.playType, film.name.c_str(), film.url.c_str());
  StopMovieReports();  // of the film before, whatever kind follows it
  if (!film.name.empty()) gbk::Copy(gszMovieName, film.name);
  std::string url = film.url;
  gnMovieVolumePercent = 0;
  gnCurrentMovieLength = 0;
  // A film's address may carry its volume in front: "60@path" gives a volume of 60 and the address
  // "path". Without an '@' the volume stays 0. Other kinds keep their address whole.
  if (size_t at = url.find('@'); film.playType == SONGPLAY_MOVIE && at != std::string::npos) {
    gnMovieVolumePercent = atoi(url.c_str());
    url.erase(0, at + 1);
  }
  SayWhatOpens(film.playType);

  VideoPtr video;
  if (film.playType == SONGPLAY_DAMSONG) {
    video = KRDamVideoCreate(url.c_str());
    if (video) BeginVideo(std::move(video), PLAYING_PARTNERSONG, film.playType);
    done_ = 0;  // the partner's player says itself when a song does not play
  } else {
    const bool isPartners = film.playType == SONGPLAY_SMMOVIE;
    video = !isPartners
                ? KRKtvVideoCreate(url.c_str(), 0, static_cast<int>(film.id), "", nullptr, 0, film.playType)
            : gnHwMoviePlayer ? KRThirdVideoCreate(url.c_str(), film.playType, 0)
                              : KRHwVideoCreate(url.c_str(), film.playType, 0);
    if (video) {
      FilmBegins(std::move(video), film, isPartners ? PLAYING_PROJECTOR : PLAYING_FILM);
      done_ = 0;
    } else {
      // Takes back what SayWhatOpens has announced before the attempt. `done_` stays 1, so the
      // caller sees the failure.
      SayNothingPlays();
      gIsMovieOpenErrorFlag = 1;
      if (mode_ == RoundsFor::kStart) KRKtvRunCallback();
    }
  }
  if (hKtvVideo) {
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_MYSONGKLIB_DRAWANDSHOW2, 0, 0);
    gnCustomVideoIsPlay = 0;
    gKtv.mKtvPlaying = 1;
    SetDefaultTune();
  }
  SetLight();
  return done_ == 0;
}

// What a film or a partner's song left behind.
void Round::LeaveFilm() {
  // Has to be asked before the next song is announced, for PlaySong replaces the kind of video
  // that is noted.
  if (gnSoundEffect && FilmOrPartnerPlays()) KR_VideoSoundEffectInit();
  KRSetSongClimaxStatus(0);
  if (NowPlays(SONGPLAY_MEDLEY)) return;
  StopMovieReports();
  ShowMovieProgressBarThreadExit = 0;  // the thread looks at the song before it draws
}

// Every few songs an advertisement comes between two of them.
bool Round::PlayIntervalAd() {
  if (!SelectedIsHaveSong()) return false;
  DebugLog(kLog, __LINE__, "gnCurPlayIsAD = %d, gnISAutoNextSong = %d\n", int(IntervalAdPlays()),
           gnISAutoNextSong.load());
  if (gKtvnextAccompanyModel) info.AudioChannel = 1;
  if (SayIntervalAdIsOver()) return false;
  // The count starts again at 0 below, even if neither file opens, so a venue without such files
  // is not asked again until as many songs have played.
  if (gIntervalSongs < gnADIntervalSongs || !(gnISAutoNextSong || gnNextMediaStillPlayAD)) return false;
  gIntervalSongs = 0;
  // If the file whose turn it is does not open, the row begins again. With 4 stored, 4.mpg is
  // tried and 5 stored; should it fail, 1.mpg is tried and 2 stored.
  for (int number : {gnNextSongADIndex.load(), 1}) {
    SayIntervalAdPlays();  // nothing of it is scored
    gnNextSongADIndex = number + 1;
    if (PlayUrl(ServerAddress(kAdvertisementPath, std::to_string(number) + ".mpg"), PLAYING_OTHER,
                VIDEO_INTERVALAD)) {
      return true;
    }
  }
  SayIntervalAdIsOver();
  return false;
}

bool Holds(const std::string& name, const char* upper, const char* lower) {
  return name.find(upper) != std::string::npos || name.find(lower) != std::string::npos;
}

}  // namespace

// The marks count anywhere in the name and in this order, so a name with both "QY" and "mp3" is a
// song image. Mixed case such as "Mp3" is not recognised, and the caller's type stays.
int PlayTypeOfFile(const std::string& name, int playType) {
  if (Holds(name, "QY", "qy")) return VIDEO_SONGIMAGE;
  if (Holds(name, "WAV", "wav")) return VIDEO_WAV;
  if (Holds(name, "MP3", "mp3")) return VIDEO_MP3;
  return playType;
}

void AnnounceSong() {
  uint32_t id = 0;
  uint8_t mediaType = 0;
  SongName name;
  std::string serial, singers;
  GetPlayingMediaMoreInfo(id, name, mediaType, serial, singers);
  Tell(gSongEvents.lyrics, serial.c_str(), name, SingerName(singers).c_str(),
       static_cast<const char*>(nullptr));
}

void PrepareRecordOf(int group, uint32_t mediaId, const std::string& serial) {
  Piece song = CurrentPiece();
  song.serial = serial;
  // Number and group stand together without a separator: 1234 in group 5 becomes "12345".
  song.video = std::to_string(mediaId) + std::to_string(group);
  NoteSong(std::move(song));
}

// Starts from an empty piece, so file, formats and tracks of the song before do not carry over.
// The title must be in place first, because PrepareRecordOf copies the current piece and adds to
// it.
void NoteQueuesSong(const NextSong& song) {
  gnCurrentSongMediaID = static_cast<int>(song.id);
  uint32_t id = 0;
  Piece piece;
  GetPlayingMedia(id, piece.title, piece.language);
  NoteSong(std::move(piece));
  PrepareRecordOf(song.group, song.id, song.serial);
}

namespace {

bool Round::PlaySong(const NextSong& song) {
  mediaId_ = song.id;
  SayWhatOpens(song.playType);
  int playType = song.playType == SONGPLAY_SONG ? int(VIDEO_SONG) : song.playType;
  // Before the video is opened, since this replaces the whole piece: formats noted earlier would
  // be lost.
  NoteQueuesSong(song);
  VideoPtr video = KRKtvVideoCreate(nullptr, song.group, static_cast<int>(song.id), song.serial.c_str(),
                                    &done_, 0, playType);
  if (!video) {
    DebugLog(kLog, __LINE__, "no server plays song %u %s, the next one follows", song.id,
             song.serial.c_str());
    return false;
  }
  gnCustomVideoIsPlay = 0;
  ++gIntervalSongs;
  // The file's name is read while `video` still owns the stream; the next statement moves it away.
  playType = PlayTypeOfFile(video->mVideoStream->mStreamFileName, playType);
  BeginVideo(std::move(video), PLAYING_SONG, playType);
  if (song.playType != SONGPLAY_GAME) AnnounceSong();
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_MYSONGKLIB_DRAWANDSHOW2, 0, 0);
  return true;
}

// The venue's own videos, six times through. One that cannot be played gives way to the next.
bool Round::PlayCustomVideo() {
  constexpr int kMostTimes = 5;
  const int count = static_cast<int>(gpCustomVideoInfo.size());
  // One turn for each video in the list at most, so a list in which nothing opens ends the search.
  // An empty list does not enter the loop, which keeps the clamp and the division below valid.
  for (int left = count; left > 0 && gnCustomVideoIsPlay == 1; --left) {
    const int index = std::clamp(gnCustomVideoIndex.load(), 0, count - 1);
    std::string_view name = gbk::Field(gpCustomVideoInfo[index].fileName);
    // Moved on before the attempt, so that a video that fails is not the first choice next time.
    gnCustomVideoIndex = (index + 1) % count;
    // Each wrap to the first entry counts one pass. Counted from 0, the sixth pass makes 6 > 5 and
    // switches the videos off; the last one of that pass is still played below.
    if (gnCustomVideoIndex == 0 && ++gnCustomVideoPlayTimes > kMostTimes) gnCustomVideoIsPlay = 0;
    if (name.empty()) continue;
    if (PlayUrl(ServerAddress(kDiskPath, name), PLAYING_OTHER, VIDEO_CUSTOM)) return true;
    if (!VideoServerAnswers(0)) return false;  // each would keep the room waiting
  }
  return false;
}

void Round::PlayServerAd() {
  int id = 0;
  if (!gpADInfo.empty()) {
    size_t index = std::min<size_t>(gnADIndex, gpADInfo.size() - 1);
    id = static_cast<int>(gpADInfo[index]);
    // With an id of 0 the place in the list stays where it is. Otherwise it goes round: in a list
    // of 3, index 2 is followed by 0.
    if (id) gnADIndex = static_cast<int>((index + 1) % gpADInfo.size());
  }
  VideoPtr video = KRKtvVideoCreateByType(nullptr, 0, id, "", &done_, 0, kPlayAdvertisement);
  if (video) BeginVideo(std::move(video), PLAYING_OTHER, VIDEO_SERVERAD);
}

void Round::PlayWithoutSong() {
  if (mode_ == RoundsFor::kNext) PlayMidSongAd();
  if (!hKtvVideo && !PlayCustomVideo()) PlayServerAd();
  // An empty queue is not asked again at once, even if nothing could be opened; otherwise the loop
  // in PlayFromQueue would spin.
  done_ = 0;
}

void Round::EnterSongMode() {
  TellChannel(0);
  if (gIsSonixOnline && gnIsSoNixInMovieMode.exchange(0)) SetSoNixMode(gSoNixKtvEffect);
}

bool Round::Play() {
  if (mode_ == RoundsFor::kStart) KRDebugFunction(kLog, __LINE__, "Get NextMedia!!!!(loop)");
  if (gnDamModleFlag) {
    SendDamCmd(kPartnerNext, nullptr);
  } else {
    NextFilm film;
    // A game is not opened as a film but goes on to the song path below. For a film that fails,
    // the round counts as done if the queue now waits for the servers; the projector's films do
    // not depend on them.
    if (NextMediaIsMovieOrNot(film) && film.playType != SONGPLAY_GAME)
      return PlayFilm(film) || (film.playType != SONGPLAY_SMMOVIE && WaitForServers());
  }
  LeaveFilm();
  // The song is not taken from the queue yet, so it is still next when the advertisement ends.
  if (mode_ == RoundsFor::kNext && PlayIntervalAd()) return true;
  NextSong song;
  const bool hasSong = NextMediaEx(song) != 0;
  bool fromQueue = hasSong && PlaySong(song);
  if (!hasSong) PlayWithoutSong();
  // Tells a song that can't be played from servers that can't be reached: in the second case the
  // song goes back to wait, instead of the whole queue being used up by failures.
  if (hasSong && !fromQueue && WaitForServers()) return true;
  if (hKtvVideo) {
    if (mode_ == RoundsFor::kNext)
      PlaceTvWindows(WindowsFor::kSongChange);
    else if (fromQueue)
      PlaceTvWindows(WindowsFor::kStart);
    EnterSongMode();
    gKtv.mKtvPlaying = 1;
    SetDefaultTune();
  }
  SetLight();
  // Asks again only if the stream client left `done_` at 1 and no video is open.
  return done_ != 1 || hKtvVideo;
}

}  // namespace

void PlayFromQueue(RoundsFor what) {
  // A wait from an earlier change must not start a song of its own while this search runs.
  EndWaitForServers();
  while (!Round(what).Play()) {
    if (what == RoundsFor::kStart) KRKtvRunCallback();
  }
  // What played before would refuse the next song's start: a medley above all.
  if (!hKtvVideo) SayNothingPlays();
}

}  // namespace ktv
