#include "ktv/cloud/film_catalogue.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <utility>

#include "device/box.h"
#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/film_service.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/film_catalogue";
constexpr size_t kAddress = 256, kSentence = 256, kPrice = 8;
constexpr int kBoxKind = 0;  // "stb_type"

std::atomic<MovieType> gnMovieType{kNoPartnerLibrary};
std::mutex lock;  // of the next two
std::vector<MovieLeftNaviData> libraries;
std::string gMovieLastLocation;

JsonValue ArrayOf(JsonValue value) {
  if (!value.IsArray()) {
    KRDebugFunction(kLog, __LINE__, "ERROR: cJSON_GetObjectItem pArray == NULL");
    return {};
  }
  if (value.Size() == 0) DebugLog(kLog, __LINE__, "ERROR: cJSON_GetArraySize nTotal == %d", 0);
  return value;
}

}  // namespace

FilmEnvelope::FilmEnvelope(std::string_view request, bool isOrder) {
  if (request.empty()) return;
  const TextAnswer answer = QueryJson(Ask::kCloudSongs, request, isOrder);
  if (answer.text.empty()) return;
  whole = Json::Parse(answer.text);
  isGarbled = !whole;
  if (isGarbled) KRDebugFunction(kLog, __LINE__, "ERROR: cJSON_Parse json == NULL");
  code = whole["code"].Int();
  message = FilmText(whole["msg"], kSentence);
  if (code == kFilmReplyOk) list = ArrayOf(whole["list"]);
}

std::string FilmText(JsonValue value, size_t field) { return std::string(gbk::Cut(value.Text(), field - 1)); }

// ---- Libraries

namespace {

MovieLeftNaviData ReadLibrary(JsonValue item) {
  return {.libraryid = item["libraryid"].Int(),
          .szSMPrice = FilmText(item["szSMPrice"], kPrice),
          .szSMBuyHint = FilmText(item["szSMBuyHint"], kSentence),
          .szSMBoughtHint = FilmText(item["szSMBoughtHint"], kSentence),
          .lsmovie = item["lsmovie"].Int() != 0,
          .isbuy = item["isbuy"].Int(),
          .watchtime = item["watchtime"].Int()};
}

// Of several the last; the first of all stands in for an own one.
std::optional<MovieLeftNaviData> Library(bool isPartner) {
  std::lock_guard held(lock);
  const auto found = std::find_if(libraries.rbegin(), libraries.rend(),
                                  [&](const auto& library) { return library.lsmovie != isPartner; });
  if (found != libraries.rend()) return *found;
  if (isPartner || libraries.empty()) return {};
  return libraries.front();
}

// How requests name it. Nothing: it is not known, and nothing can be asked.
std::optional<int> LibraryId(bool isPartner) {
  if (!IsHaveSMServer()) return 0;
  const auto library = Library(isPartner);
  return library ? std::optional(library->libraryid) : std::nullopt;
}

std::optional<int> ChosenLibraryId() {
  return gnMovieType == kNoPartnerLibrary ? 0 : LibraryId(gnMovieType == kPartnerLibrary);
}

}  // namespace

void setMovieType(MovieType type) { gnMovieType = type; }
MovieType getMovieType() { return gnMovieType; }
const char* CompanyName(bool isPartner) { return isPartner ? "尚幕" : "岚沐"; }

int GetMovieLeftNaviData() {
  auto reply = FilmEnvelope(CommandText("GetMovieLeftNav roomip:%s stb_type:%d \r\n\r\n", m_szMyIP, kBoxKind))
                   .Read(ReadLibrary);
  const int count = reply.code ? int(reply.list.size()) : -1;
  DebugLog(kLog, __LINE__, "SM GetMovieLeftNaviData gpLeftNaviNum ====== %d", count);
  std::lock_guard held(lock);
  libraries = std::move(reply.list);
  return count;
}

std::optional<MovieLeftNaviData> PartnerLibrary() { return Library(true); }

// ---- Lists

namespace {

FilmKey ReadKey(JsonValue item) {
  return {item["nID"].Int(), FilmText(item["szSMuuID"], 64), IsHaveSMServer() && item["nIsBelongtoSM"].Int()};
}

MovieTypeInfo ReadCategory(JsonValue item) {
  return {.nID = item["nID"].Int(),
          .szName = FilmText(item["szName"], 20),
          .szBGUrl = FilmText(item["szBGUrl"], kAddress),
          .nIsFirstPage = item["nIsFirstPage"].Int() != 0};
}

MovieFirstPageModule ReadModule(JsonValue item) {
  return {.key = ReadKey(item),
          .nType = item["nType"].Int(),
          .szName = FilmText(item["szName"], 32),
          .szPicUrl = FilmText(item["szPicUrl"], kAddress),
          .szLTLabelUrl = FilmText(item["szLTLabelUrl"], kAddress),
          .szBGUrl = FilmText(item["szBGUrl"], kAddress),
          .nX = item["nX"].Int(),
          .nY = item["nY"].Int(),
          .nW = item["nW"].Int(),
          .nH = item["nH"].Int()};
}

MovieListItem ReadListItem(JsonValue item) {
  return {.key = ReadKey(item),
          .szName = FilmText(item["szName"], 64),
          .szPicUrl = FilmText(item["szPicUrl"], kAddress),
          .szLTLabelUrl = FilmText(item["szLTLabelUrl"], kAddress)};
}

FilmReply<MovieListItem> ReadFilms(FilmEnvelope& reply) {
  if (reply.isGarbled) reply.message = "获取数据失败，重新尝试 !!";
  return reply.Read(ReadListItem);
}

}  // namespace

std::vector<MovieTypeInfo> GetNewMovieTypeNaviData() {
  const auto library = ChosenLibraryId();
  if (!library) return {};
  auto reply = FilmEnvelope(CommandText("GetMovieTypeInfo_NewVersion Ip:%s stb_type:%d libraryid:%d\r\n\r\n",
                                        m_szMyIP, kBoxKind, *library))
                   .Read(ReadCategory);
  DebugLog(kLog, __LINE__, "SM nGetNewMovieTypeNaviData NaviTotalNum ====== %d", int(reply.list.size()));
  return std::move(reply.list);
}

FilmReply<MovieFirstPageModule> AskFirstPageModules() {
  const auto library = ChosenLibraryId();
  if (!library) return {};
  return FilmEnvelope(
             CommandText(
                 "GetKTVMovieFirstPageModuleInfo_NewVersion roomip:%s stb_type:%d libraryid:%d\r\n\r\n",
                 m_szMyIP, kBoxKind, *library))
      .Read(ReadModule);
}

FilmReply<MovieListItem> AskFilmsOf(int categoryOrTopic) {
  const auto library = ChosenLibraryId();
  if (!library) return {};
  FilmEnvelope reply(
      CommandText("GetKTVMovieListInfo_NewVersion roomip:%s ModuleID:%d stb_type:%d libraryid:%d\r\n\r\n",
                  m_szMyIP, categoryOrTopic, kBoxKind, *library));
  // The films lie one level further in; of several groups the last one counts.
  for (JsonValue group : std::exchange(reply.list, {})) {
    reply.list = ArrayOf(group["data"]);
    if (!reply.list) break;
  }
  return ReadFilms(reply);
}

FilmReply<MovieListItem> SearchFilms(const std::string& name) {
  FilmEnvelope reply(
      CommandText("GetKTVMovieSearchListInfo_NewVersion_RongHe roomip:%s SearchStr:%s stb_type:%d \r\n\r\n",
                  m_szMyIP, name.c_str(), kBoxKind));
  return ReadFilms(reply);
}

std::vector<MovieListItem> GetRecommendNewMovieListDataForClientView(const FilmKey& film,
                                                                     const std::string& partnerCategory) {
  const bool isPartner = film.nIsBelongtoSM;
  const auto library = LibraryId(isPartner);
  if (!library) return {};
  auto reply = FilmEnvelope(CommandText("GetRecommendMovie_NewVersion roomip:%s movieid:%d stb_type:%d "
                                        "libraryid:%d libtypeName:%s szSMuuID:%s\r\n\r\n",
                                        m_szMyIP, isPartner ? 0 : film.nID, kBoxKind, *library,
                                        isPartner ? partnerCategory.c_str() : "",
                                        isPartner ? film.szSMuuID.c_str() : ""))
                   .Read(ReadListItem);
  if (reply.list.empty()) KRDebugFunction(kLog, __LINE__, "Get recommend movie data error or Data is null");
  return std::move(reply.list);
}

// ---- One film

namespace {

bool ReadPhotos(JsonValue addresses, std::array<std::string, 8>& photos) {
  for (size_t n = 0; n < photos.size(); ++n) {
    if (addresses[int(n)].IsText()) photos[n] = FilmText(addresses[int(n)], kAddress);
  }
  return bool(addresses);
}

MovieDetailInfo ReadDetail(JsonValue item) {
  MovieDetailInfo film;
  film.nMovieID = item["nMovieID"].Int();
  film.szMoviePrice = FilmText(item["szMoviePrice"], kPrice);
  film.nMovieRepeatTime = item["nMovieRepeatTime"].Int();
  film.nMovieIsPackPayedFlag = item["nMovieIsPackPayedFlag"].Int() != 0;
  film.szMovieFile = FilmText(item["szMovieFile"], 128);
  film.szMoviePreFile = FilmText(item["szMoviePreFile"], 128);
  film.nMovieFileLength = item["nMovieFileLength"].Int();
  film.nMoviePreFileLength = item["nMoviePreFileLength"].Int();
  film.nMovieVolumePercent = item["nMovieVolumePercent"].Int();
  film.szMovieName = FilmText(item["szMovieName"], 64);
  film.szMovieTime = FilmText(item["szMovieTime"], 32);
  film.szMovieReview = FilmText(item["szMovieReview"], 1024);
  film.szMovieScore = FilmText(item["szMovieScore"], 8);
  film.szMoviePosterUrl = FilmText(item["szMoviePosterUrl"], kAddress);
  film.szMovieDirectorName = FilmText(item["szMovieDirectorName"], 64);
  film.szMovieType = FilmText(item["szMovieType"], 64);
  film.szMovieActor = FilmText(item["szMovieActor"], 128);
  film.szMovieRegion = FilmText(item["szMovieRegion"], 128);
  // A record ends where a list of photos is missing.
  if (ReadPhotos(item["szMovieStagePic"], film.szMovieStagePic) &&
      ReadPhotos(item["szMovieSmallStagePic"], film.szMovieSmallStagePic))
    film.movieuuid = FilmText(item["movieuuid"], 64);
  return film;
}

FilmReply<MovieDetailInfo> AskDetail(int id, int library, const std::string& partnerId) {
  return FilmEnvelope(CommandText("GetMovieDetailInfo_NewVersion roomip:%s MovieId:%d stb_type:%d "
                                  "libraryid:%d szSMuuID:%s\r\n\r\n",
                                  m_szMyIP, id, kBoxKind, library, partnerId.c_str()))
      .Read(ReadDetail);
}

}  // namespace

FilmReply<MovieDetailInfo> AskFilm(const FilmKey& film) {
  const auto library = LibraryId(film.nIsBelongtoSM);
  if (!library) return {};
  return film.nIsBelongtoSM ? AskDetail(0, *library, film.szSMuuID) : AskDetail(film.nID, *library, "");
}

FilmReply<MovieDetailInfo> AskFilmOfAnyLibrary(int id) { return AskDetail(id, 0, ""); }

bool CheckVideoFileExistInMainVideoServer(const std::string& path) {
  constexpr int kNotUsable = 1, kUsable = 2, kDatabasePort = 3233;
  if (path.empty()) return false;
  const std::string request = CommandText("CheckFileExistWithPath FilePath:%s\r\n\r\n", path.c_str());
  for (int n = 0;; ++n) {
    std::string address;
    int id = 0;
    const int server = GetConnectedMainServerByNum(address, id, n);
    if (server != kUsable && server != kNotUsable) return false;
    if (server == kUsable && GetMainDatabaseSql(request, nullptr, 0, address, kDatabasePort) > 0) return true;
  }
}

// ---- Statistics

void SaveMovieLastLoacation(std::string_view place, std::string_view name) {
  if (name.empty()) return;
  const std::string location(gbk::Cut(std::string(place).append(":").append(name), 63));
  DebugLog(kLog, __LINE__, "电影当前停留位置 : %s \n", location.c_str());
  std::lock_guard held(lock);
  gMovieLastLocation = location;
}

std::string TakeMovieLastLocation() {
  std::lock_guard held(lock);
  return std::exchange(gMovieLastLocation, {});
}

}  // namespace ktv
