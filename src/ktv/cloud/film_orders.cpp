#include "ktv/cloud/film_orders.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <mutex>

#include "device/box.h"
#include "device/clock.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/net/media_paths.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ktv/queue/playlist.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/film_orders";
constexpr char kNotPaid[] = "电影未付费 !!";

std::mutex paidLock;
std::map<int, int64_t> paidUntil;  // by film, on the monotonic clock

// A film that is not paid is forgotten: it reaches the queue only by a new purchase, with all its time.
void Remember(int filmId, const MovieDemandedInfo& state) {
  std::lock_guard held(paidLock);
  if (state.PayState == MovieDemandedInfo::kPaid && state.watchtime > 0)
    paidUntil[filmId] = MonotonicMs() + state.watchtime * int64_t{1000};
  else
    paidUntil.erase(filmId);
}

bool PlayNow(const SongEntry& film) {
  const bool isPartner = film.MvFlg == SONGPLAY_SMMOVIE;
  const bool isInserted = InsertSendSong(film);
  // A client box inserts nothing: it hands the film to the main box, which starts it.
  if (gBoxType != kMainBox) return true;
  if (!isInserted) {
    KRDebugFunction(kLog, __LINE__, isPartner ? "Insert SM Movie ====  error\n" : "InsertMovie====  error\n");
    return false;
  }
  if (!(isPartner ? GetSongListPlayingIsSMMovieOrNot(film.MvUrl.c_str())
                  : GetSongListPlayingIsMovieOrNot(film.dwSongID)))
    KRKtvNext();
  return true;
}

MovieDemandedInfo ReadPayState(JsonValue item) {
  return {item["PayState"].Int(), item["PlayRate"].Int(), item["watchtime"].Int()};
}

MoviePayOrder ReadOrder(JsonValue item) {
  return {FilmText(item["QRCodeUrl"], 256), FilmText(item["OrderID"], 64), item["OrderState"].Int() == 1};
}

}  // namespace

void SettlePrice(MovieDetailInfo& film) {
  if (atof(film.szMoviePrice.c_str()) == 0) film.szMoviePrice.clear();
  if (!IsSoldSingly(film)) film.nMovieRepeatTime = 0;
}

bool IsSoldSingly(const MovieDetailInfo& film) {
  return !film.szMoviePrice.empty() && !film.nMovieIsPackPayedFlag;
}

SongEntry FilmEntry(const MovieDetailInfo& film, bool isPartner) {
  SongEntry entry;
  entry.dwSongID = isPartner ? 0 : uint32_t(film.nMovieID);
  entry.szSongName = {film.szMovieName, Script::kChinese};
  entry.ActorNm = "电影";
  entry.MvFlg = isPartner ? SONGPLAY_SMMOVIE : SONGPLAY_MOVIE;
  entry.MvTmLen = film.nMovieFileLength;
  entry.MvReTm = film.nMovieRepeatTime;
  if (isPartner)
    entry.MvUrl = film.movieuuid;
  else if (!film.szMovieFile.empty())
    entry.MvUrl = std::to_string(film.nMovieVolumePercent) + "@" + ServerAddress(kDiskPath, film.szMovieFile);
  return entry;
}

bool QueueFilm(const SongEntry& film, FilmTurn turn) {
  if (turn == FilmTurn::kNow) return PlayNow(film);
  if (AppendMedia(-1, film)) return true;
  KRDebugFunction(kLog, __LINE__, "AppendMedia  error\n");
  return false;
}

void CountFilmPlay(const SongEntry& film) {
  if (film.MvFlg != SONGPLAY_MOVIE) return;
  QueryStatus(Ask::kCloudSongs, CommandText("MovieStatisticPlayCount movieid:%d roomip:%s\r\n\r\n",
                                            int(film.dwSongID), m_szMyIP));
}

FilmReply<MovieDemandedInfo> AskPayState(int filmId) {
  auto reply = FilmEnvelope(CommandText("GetMovieWheatherDemanded_NewVersion roomip:%s ID:%d\r\n\r\n",
                                        m_szMyIP, filmId))
                   .Read(ReadPayState);
  if (!reply.list.empty()) Remember(filmId, reply.list[0]);
  return reply;
}

bool IsToBePaid(const MovieDemandedInfo& state) {
  using enum MovieDemandedInfo::State;
  DebugLog(kLog, __LINE__, "nMovieState->PayState ============  %d\n", state.PayState);
  return state.PayState == kUnpaid || state.PayState == kUsedUp || state.PayState == kCodeExpired;
}

std::optional<int> PaidSecondsOfFilm(int filmId) {
  const auto state = AskPayState(filmId);
  if (state.list.empty()) return {};
  return IsToBePaid(state.list[0]) ? 0 : state.list[0].watchtime;
}

std::optional<int> PaidSecondsOfPartnerFilms() {
  GetMovieLeftNaviData();
  const auto library = PartnerLibrary();
  if (!library) return {};
  return library->isbuy ? library->watchtime : 0;  // before the purchase it is the time on offer
}

std::optional<int> RememberedSecondsOfFilm(int filmId) {
  std::lock_guard held(paidLock);
  const auto found = paidUntil.find(filmId);
  if (found == paidUntil.end()) return {};
  return int(std::max<int64_t>(found->second - MonotonicMs(), 0) / 1000);
}

const char* WhyFilmIsNotPaid(const SongEntry& film) {
  if (film.MvFlg == SONGPLAY_SMMOVIE) {
    GetMovieLeftNaviData();
    const auto library = PartnerLibrary();
    return !library ? kNoPayState : library->isbuy ? nullptr : kNotPaid;
  }
  const auto reply = AskPayState(int(film.dwSongID));
  if (reply.list.empty()) return kNoPayState;
  const MovieDemandedInfo& state = reply.list[0];
  if (state.PayState != MovieDemandedInfo::kPaid)
    return state.PayState == MovieDemandedInfo::kUsedUp ? kFilmTimeIsOver : kNotPaid;
  return film.MvReTm > 0 && state.watchtime <= 0 ? kFilmTimeIsOver : nullptr;
}

FilmReply<MoviePayOrder> PlaceFilmOrder(FilmGoods goods, int id, FilmPayType payment) {
  return FilmEnvelope(CommandText("GetMoviePayQRCodeImageByString_NewVersion Width:%d Height:%d roomip:%s "
                                  "nType:%d ID:%d nPayType:%d\r\n\r\n",
                                  kFilmCodeSide, kFilmCodeSide, m_szMyIP, int(goods), id, int(payment)),
                      true)
      .Read(ReadOrder);
}

FilmEnvelope CancelFilmOrder(int filmId, const std::string& order, bool isFromFilmPage) {
  FilmEnvelope reply(CommandText("CancelMoviePayOrder_NewVersion ID:%d OrderId:%s roomip:%s nType:%d\r\n\r\n",
                                 filmId, order.c_str(), m_szMyIP, int(isFromFilmPage)),
                     true);
  KRDebugFunction(
      kLog, __LINE__,
      reply.code == kFilmReplyOk ? "cancel movie pay order sucess!!" : "cancel movie pay order fail!!");
  return reply;
}

}  // namespace ktv
