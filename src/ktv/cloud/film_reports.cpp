// While a film plays: tells the cloud when it begins and ends and how far it has got, and counts the time
// that the room has paid for.

#include <string>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/cloud/close_room_hint.h"
#include "ktv/cloud/film_orders.h"
#include "ktv/cloud/statistics.h"
#include "ktv/engine/engine.h"
#include "ktv/guest_message.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ktv/player/partner_players.h"
#include "ktv/queue/song_list.h"

namespace ktv {

SharedInt gnMovieLeftTimeAfterPayment{0};

namespace {

constexpr char kLog[] = "ktv/movierate";
constexpr int kSecond = 1000, kRateEvery = 900;  // seconds
enum Moment { kBegins = 1, kEnds = 2 };

struct Film {
  int playType, id;
  bool isLimited;
  std::string name;
  VideoId video;
};

Worker gReporter;

void TellMoment(const Film& film, Moment moment) {
  const int result =
      QueryStatus(Ask::kCloudSongs,
                  CommandText("SaveMoviePlayTime Movieid:%d roomip:%s type:%d", film.id, m_szMyIP, moment))
          .value;
  const char* which = moment == kBegins ? "start" : "end";
  DebugLog(kLog, __LINE__, "SaveMoviePlayTime %s return  == %d\n ", which, result);
  if (result == 1) DebugLog(kLog, __LINE__, "sucess %s movie SaveMoviePlayTime", which);
  if (result < 0) DebugLog(kLog, __LINE__, "fail %s movie SaveMoviePlayTime", which);
}

void TellRate(const Film& film) {
  const std::string request = CommandText("SaveMoviePlayRate movieid:%d roomip:%s rate:%lld", film.id,
                                          m_szMyIP, static_cast<long long>(gnCurrentMovieLength));
  if (QueryStatus(Ask::kCloudSongs, request).value <= 0)
    KRDebugFunction(kLog, __LINE__, "ERROR: SAVE MOVIE RATE");
}

void AskPaidTime(const Film& film) {
  const auto seconds =
      film.playType == SONGPLAY_SMMOVIE ? PaidSecondsOfPartnerFilms() : PaidSecondsOfFilm(film.id);
  if (seconds) {
    gnMovieLeftTimeAfterPayment = *seconds;
  } else if (film.playType == SONGPLAY_SMMOVIE) {
    gnMovieLeftTimeAfterPayment = 0;
  } else {
    KRDebugFunction(kLog, __LINE__, "ERROR: Get MOVIE PLAY STATE");
  }
}

// 0: something else plays by now.
VideoId PresentHandleOf(VideoId film) {
  LockGuard engine(gKtv.mKtvLock);
  const VideoPtr video = hKtvVideo.Get();
  return video && video->mFirstId == film ? video->id : 0;
}

// The engine waits for this thread when the film changes, so another one changes it.
void EndUnpaidFilm(const Film& film) {
  gnMovieLeftTimeAfterPayment = 0;
  MessageBoxWndProcHint(kFilmTimeIsOver);
  StartJob("film is over", [video = film.video](Worker&) {
    // A replay may give the film another handle at any moment.
    for (VideoId tried = 0, now; (now = PresentHandleOf(video)) && now != tried; tried = now) {
      DeleteMovieNodeFromSelectedList(1);
      KRKtvVideoOver(now, VideoEnd::kFilm);
    }
  });
}

// False: the film has outlasted its paid time.
bool Follow(const Film& film, Worker& self) {
  for (int seconds = 1; !film.isLimited || gnMovieLeftTimeAfterPayment > 0; ++seconds) {
    if (!self.Wait(kSecond)) return true;
    if (film.playType == SONGPLAY_MOVIE && seconds % kRateEvery == 0) TellRate(film);
    if (film.isLimited) --gnMovieLeftTimeAfterPayment;
  }
  return self.Stopping();
}

void SendMovieRateToHostThread(const Film& film, Worker& self) {
  KRDebugFunction(kLog, __LINE__, "SendMovieRateToHostThread start===");
  if (film.isLimited) AskPaidTime(film);
  // Another box of the room, or a phone, may have bought it.
  if (film.playType == SONGPLAY_SMMOVIE || (film.isLimited && gnMovieLeftTimeAfterPayment > 0))
    NewMovieCreateCloseRoomHintThread();
  const int64_t begin = MonotonicMs();
  TellMoment(film, kBegins);
  if (!Follow(film, self)) EndUnpaidFilm(film);
  TellMoment(film, kEnds);
  SaveMovieMaiDianData(5, 0, "", film.name.c_str(), "", CompanyName(film.playType == SONGPLAY_SMMOVIE),
                       static_cast<int>((MonotonicMs() - begin) / 1000));
  KRDebugFunction(kLog, __LINE__, "SendMovieRateToHostThread end ===");
}

}  // namespace

void StartMovieReports(int playType) {
  Film film{playType, gnMovieID, gnMovieRepeatTimeLength > 0, gszMovieName, hKtvVideo.Id()};
  // Until the cloud answers, and if it does not: never what another film has left.
  gnMovieLeftTimeAfterPayment = RememberedSecondsOfFilm(film.id).value_or(gnMovieRepeatTimeLength);
  gReporter.Start("film reports", [film](Worker& self) { SendMovieRateToHostThread(film, self); });
}

void StopMovieReports() { gReporter.Stop(); }

}  // namespace ktv
