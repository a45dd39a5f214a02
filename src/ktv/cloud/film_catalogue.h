// What the cloud song server knows of films: libraries, categories, lists, and one film in detail. Texts are
// GBK. Every function waits for its answer and may be called on any thread.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "device/json.h"

namespace ktv {

// ---- Replies

constexpr int kFilmReplyOk = 200;

template <typename Record>
struct FilmReply {
  std::vector<Record> list;  // empty after any failure
  int code = 0;              // 0: no answer, or none that can be read
  std::string message;       // the server's, for the guest
};

// {"code", "msg", "list"}. An empty request is not sent.
struct FilmEnvelope {
  explicit FilmEnvelope(std::string_view request, bool isOrder = false);

  template <typename Record>
  FilmReply<Record> Read(Record (*read)(JsonValue)) const {
    FilmReply<Record> reply = {{}, code, message};
    for (JsonValue item : list) reply.list.push_back(read(item));
    return reply;
  }

  Json whole;
  bool isGarbled = false;
  int code = 0;
  std::string message;
  JsonValue list;  // an array, or nothing
};

std::string FilmText(JsonValue value, size_t field);  // as much as a field of so many bytes holds

// ---- Libraries

enum MovieType : int { kNoPartnerLibrary = 0, kOwnLibrary = 1, kPartnerLibrary = 2 };
void setMovieType(MovieType type);  // which the guest has chosen
MovieType getMovieType();
const char* CompanyName(bool isPartner);  // for the statistics

struct MovieLeftNaviData {
  int libraryid = 0;
  std::string szSMPrice, szSMBuyHint, szSMBoughtHint;  // of the package; the last may have a part in < >
  bool lsmovie = false;                                // the venue's own
  int isbuy = 0;
  int watchtime = 0;  // seconds
};

int GetMovieLeftNaviData();  // asks anew: how many there are, -1 without an answer, which leaves none
std::optional<MovieLeftNaviData> PartnerLibrary();

// ---- Lists, of the library that is chosen

// An own film is known by its number, one of the partner's by his id.
struct FilmKey {
  int nID = 0;
  std::string szSMuuID = {};
  bool nIsBelongtoSM = false;  // never without the partner's service
};

struct MovieTypeInfo {
  int nID = 0;
  std::string szName, szBGUrl;
  bool nIsFirstPage = false;
};

struct MovieFirstPageModule {
  enum Kind : int { kFilm = 1, kTopic = 2 };
  FilmKey key;  // a topic has its number here
  int nType = 0;
  std::string szName, szPicUrl, szLTLabelUrl, szBGUrl;
  int nX = 0, nY = 0, nW = 0, nH = 0;
};

struct MovieListItem {
  FilmKey key;
  std::string szName, szPicUrl, szLTLabelUrl;
};

std::vector<MovieTypeInfo> GetNewMovieTypeNaviData();
FilmReply<MovieFirstPageModule> AskFirstPageModules();
FilmReply<MovieListItem> AskFilmsOf(int categoryOrTopic);
FilmReply<MovieListItem> SearchFilms(const std::string& name);  // in both libraries
std::vector<MovieListItem> GetRecommendNewMovieListDataForClientView(const FilmKey& film,
                                                                     const std::string& partnerCategory);

// ---- One film

struct MovieDetailInfo {
  int nMovieID = 0;
  std::string movieuuid;
  std::string szMoviePrice;            // yuan
  int nMovieRepeatTime = 0;            // seconds of viewing that a purchase gives
  bool nMovieIsPackPayedFlag = false;  // a package that the room has paid covers it
  std::string szMovieFile, szMoviePreFile;
  int nMovieFileLength = 0, nMoviePreFileLength = 0;  // seconds
  int nMovieVolumePercent = 0;
  std::string szMovieName, szMovieTime, szMovieReview, szMovieScore, szMoviePosterUrl;
  std::string szMovieDirectorName, szMovieType, szMovieActor, szMovieRegion;  // several are parted by "/"
  std::array<std::string, 8> szMovieStagePic, szMovieSmallStagePic;
};

FilmReply<MovieDetailInfo> AskFilm(const FilmKey& film);
FilmReply<MovieDetailInfo> AskFilmOfAnyLibrary(int id);  // as phones name it
bool CheckVideoFileExistInMainVideoServer(const std::string& path);

// ---- Where the guest was last among the films: the statistics take it when his visit ends

void SaveMovieLastLoacation(std::string_view place, std::string_view name);  // no name: it stays
std::string TakeMovieLastLocation();

}  // namespace ktv
