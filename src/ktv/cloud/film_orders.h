// Buying a film or the partner's package, and putting a film into the queue: for the pages and for phones.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "ktv/cloud/film_catalogue.h"
#include "ktv/queue/song_list.h"

namespace ktv {

// ---- Into the queue

// Of an own film: a price of 0 is none, and what is free or covered by a package has no viewing limit.
void SettlePrice(MovieDetailInfo& film);
bool IsSoldSingly(const MovieDetailInfo& film);  // after that: neither free nor covered
// Its MvUrl is empty when the venue has no file of it.
SongEntry FilmEntry(const MovieDetailInfo& film, bool isPartner = false);

enum class FilmTurn { kLast, kNow };
bool QueueFilm(const SongEntry& film, FilmTurn turn);  // false: the queue has refused it
void CountFilmPlay(const SongEntry& film);             // own films only

// ---- What the room has paid

struct MovieDemandedInfo {
  enum State : int32_t { kUnpaid = 0, kPaid = 1, kUsedUp = 2, kCodeExpired = 3 };
  int32_t PayState, PlayRate;
  int32_t watchtime;  // seconds left
};
static_assert(sizeof(MovieDemandedInfo) == 12);  // the older request sends it as it stands

FilmReply<MovieDemandedInfo> AskPayState(int filmId);
bool IsToBePaid(const MovieDemandedInfo& state);  // a state that nobody knows is only logged

// Seconds that the room may still watch; nothing: not known.
std::optional<int> PaidSecondsOfFilm(int filmId);
std::optional<int> PaidSecondsOfPartnerFilms();
// Without asking: what remains of the time that the cloud named last. Nothing: it has named none.
std::optional<int> RememberedSecondsOfFilm(int filmId);

constexpr char kFilmTimeIsOver[] = "超过电影重复观看时间 !!";
constexpr char kNoPayState[] = "ERROR: 获取当前电影的支付状态失败";
// Asks for a film that costs and comes from elsewhere than this box's pages. For the guest; null: it is paid.
const char* WhyFilmIsNotPaid(const SongEntry& film);

// ---- Orders by QR code

constexpr int kFilmCodeSide = 185;
enum class FilmGoods : int { kFilm = 1, kPackage = 4 };
enum class FilmPayType : int { kWeChat = 1, kAlipay = 2, kCoupon = 5 };

struct MoviePayOrder {
  std::string QRCodeUrl, OrderID;
  bool isOpen = false;  // else the reply's message says why not
};

// `id`: the film's, or the library's.
FilmReply<MoviePayOrder> PlaceFilmOrder(FilmGoods goods, int id, FilmPayType payment);
// `filmId` is 0 for the package. The reply has no records.
FilmEnvelope CancelFilmOrder(int filmId, const std::string& order, bool isFromFilmPage);

}  // namespace ktv
