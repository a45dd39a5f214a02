// One film, the venue's own or the partner's: what it is about, what it costs, its stage photos and four
// others that may please as well.

#include <utility>

#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/film_service.h"
#include "ktv/cloud/statistics.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/picture_store.h"
#include "ui/services/films/films.h"
#include "ui/services/films/home.h"
#include "ui/services/films/look.h"
#include "ui/services/films/purchase.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv::films {

std::string szSMTypeName;

namespace {

constexpr char kSource[] = "ui/films/detail_page";

enum Group : uint32_t { kTrailer = 4, kPlay = 5, kPhoto = 7, kRecommended = 8, kPackage = 10 };
constexpr uint32_t CommandOf(Group group, uint32_t number = 0) { return 0x11300000 | group << 12 | number; }

enum DetailPicture {  // of gNewMovieDetail_Pic
  kPlayPicture,
  kBuyPicture,
  kTrailerPicture,
  kTimePlate,
  kOfferPlate,
  kTagPlate,
  kSeparator,
};
enum Background { kPageBackground, kPhotoBackground };  // of gNewMovieDetailBG_Pic

constexpr uint32_t kPhotos = 4;
constexpr KMRect PhotoPlace(uint32_t n) { return {40 + 230 * int(n), 425, 220, 115}; }

struct Shown {
  FilmKey key;
  std::optional<MovieDetailInfo> film;
  std::vector<MovieListItem> recommended;
} shown;
bool homeWaits = false;  // alive below this page

HDC Pic(DetailPicture n) { return gNewMovieDetail_Pic[n].hDC; }
bool IsPartners() { return shown.key.nIsBelongtoSM; }
bool PackageIsBought() {
  const auto library = PartnerLibrary();
  return library && library->isbuy;
}

// ---- Loading

void CountVisit(const MovieDetailInfo& film) {
  constexpr const char* kWays[] = {"", "电影首页->电影详情", "电影普通分类->电影详情",
                                   "电影专题分类->电影详情", "主页轮播->电影详情"};
  const size_t way = size_t(gnWayToMovieDetail_New);
  SaveMovieMaiDianData(3, 1, way < std::size(kWays) ? kWays[way] : "", film.szMovieName.c_str(), "",
                       CompanyName(IsPartners()), 0);
  SaveMovieLastLoacation(IsPartners() ? "尚幕电影详情" : "岚沐电影详情", film.szMovieName);
}

void PrepareOwnFilm(MovieDetailInfo& film) {
  for (std::string* file : {&film.szMovieFile, &film.szMoviePreFile}) {
    if (!CheckVideoFileExistInMainVideoServer(*file)) file->clear();
  }
  SettlePrice(film);
  szSMTypeName.clear();
}

void PreparePartnerFilm(MovieDetailInfo& film) {
  const auto regions = PartsOf(StrTrim_Movie(film.szMovieRegion), 1), genres = PartsOf(film.szMovieType, 1);
  film.szMovieRegion = regions.empty() ? "" : regions[0];
  const bool cameByList = gnWayToMovieDetail_New == kFromCategory || gnWayToMovieDetail_New == kFromTopic;
  if (!cameByList && !genres.empty()) szSMTypeName = genres[0];
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  shown.key.nID = int32_t(view.llUserData);
  if (IsHaveSMServer()) GetMovieLeftNaviData();
  auto reply = AskFilm(shown.key);
  if (reply.list.empty()) {
    TellOfMissingData(reply.message);
  } else {
    MovieDetailInfo& film = shown.film.emplace(std::move(reply.list[0]));
    CountVisit(film);
    IsPartners() ? PreparePartnerFilm(film) : PrepareOwnFilm(film);
  }
  shown.recommended = GetRecommendNewMovieListDataForClientView(shown.key, szSMTypeName);
  return 1;
}

// ---- Drawing

FactsLook Facts() {
  const bool isPartners = IsPartners();
  const int left = isPartners ? 297 : 256, platesTop = isPartners ? 240 : 173;
  return {
      .plate = Pic(kTagPlate),
      .left = left,
      .platesTop = platesTop,
      .platePitch = 80,
      .tagTop = platesTop + 2 + (gNewMovieDetail_Pic[kTagPlate].nHeight - 14) / 2,
      .genres = 5,
      .tagColour = 0xFFCDCACC,
      .directors = "导演 :",
      .actors = "演员 :",
      .directorsTop = isPartners ? 297 : 213,
      .actorsTop = isPartners ? 323 : 240,
      .namesLeft = isPartners ? 401 : 332,
      .names = 3,
      .size = 15,
      .headingColour = 0xFFDFDFDF,
      .synopsisColour = 0xFFBDBBBC,
      .synopsis = isPartners ? Paragraph{left, 368, 27, 4, 941, 697} : Paragraph{left, 270, 27, 4, 946, 756}};
}

void DrawOwnFilm(HDC to, const MovieDetailInfo& film) {
  Canvas canvas(to);
  canvas.Write(256, 115, canvas.Shortened(film.szMovieName, LaidOut(38, kWhite), 760 - 256),
               LaidOut(38, kWhite));
  canvas.Write(775, 115, CommandText("评分: %s", film.szMovieScore.c_str()), LaidOut(38, 0xFF00C0E3));
  LayAt(to, 256, 382, gNewMovie_Pic[kYuanPicture].hDC);
  canvas.Write(280, 372, film.szMoviePrice.empty() ? "0.00" : film.szMoviePrice, LaidOut(37, kOrange));
  if (IsSoldSingly(film)) {
    LayAt(to, 383, 370, Pic(kTimePlate));
    int x = canvas.Write(413, 385, "购买后", LaidOut(17, kOrange));
    x = canvas.Write(x, 385, Hours(film.nMovieRepeatTime), LaidOut(17, kWhite));
    canvas.Write(x, 385, "内可以播放", LaidOut(17, kOrange));
  }
  DrawPicture(to, {40, 115, 200, 300}, film.szMoviePosterUrl, {kMovieDetailPage});
  for (uint32_t n = 0; n < kPhotos; ++n)
    DrawPicture(to, PhotoPlace(n), film.szMovieSmallStagePic[n], {kMovieDetailPage});
}

void DrawPartnerFilm(HDC to, const MovieDetailInfo& film) {
  Canvas canvas(to);
  canvas.Write(297, 167, canvas.Shortened(film.szMovieName, LaidOut(40, kWhite), 600), LaidOut(40, kWhite));
  DrawPicture(to, {40, 172, 238, 357}, film.szMoviePosterUrl, {kMovieDetailPage});
  const auto library = PartnerLibrary();
  if (!library) return;
  if (library->isbuy) {
    LayAt(to, 545, 486, Pic(kTimePlate));
    canvas.Write(297, 490, "已购", Plain(40, kOrange));
    canvas.Write(canvas.Write(575, 501, "已购", LaidOut(18, kWhite)), 501, "本库,点击立即播放",
                 LaidOut(17, kOrange));
    return;
  }
  LayAt(to, 503, 483, Pic(kOfferPlate));
  LayAt(to, 297, 500, gNewMovie_Pic[kYuanPicture].hDC);
  canvas.Write(326, 490, library->szSMPrice, LaidOut(37, kOrange));
  int x = canvas.Write(530, 501, "购买即可享受", LaidOut(18, kOrange));
  x = canvas.Write(x, 501, Hours(library->watchtime), LaidOut(18, kWhite));
  canvas.Write(x + 5, 501, "包场特权", LaidOut(18, kOrange));
}

bool IsThere(uint32_t group) {
  if (group == kPreviousGroup || group == kNextGroup) return false;
  if (group == kBackGroup || group == kHomeGroup || group == kRecommended) return true;
  if (!shown.film) return false;
  if (group == kPackage) return IsPartners() && !PackageIsBought();
  return group != kPlay || !IsPartners() || PackageIsBought();
}

int Draw(WindowRecord& view, int) {
  for (Hotspot& button : view.Hotspots()) SetLiveIf(button, IsThere(GroupOf(button.dwID)));
  const HDC to = BeginFlatPage(view);
  if (!shown.film) return 1;
  DrawRecommendNewMovieListViewForClientView(to, shown.recommended, kMovieDetailPage);
  LayAt(to, 973, 112, Pic(kSeparator));
  DrawFacts(to, *shown.film, Facts());
  IsPartners() ? DrawPartnerFilm(to, *shown.film) : DrawOwnFilm(to, *shown.film);
  return 1;
}

// ---- Commands

void PlayOrBuyPackage(const SongEntry& film) {
  GetMovieLeftNaviData();
  const auto library = PartnerLibrary();
  if (library && library->isbuy == 1) AskWhenToPlay(film);
  if (library && library->isbuy == 0) OfferPackage(film);
}

void PlayOrBuyFilm(const SongEntry& film, const std::string& price) {
  const auto reply = AskPayState(int(film.dwSongID));
  if (reply.list.empty()) return KRMessageBox(MessageOr(reply.message, kNoPayState), kFailure);
  if (reply.list[0].PayState == MovieDemandedInfo::kPaid) return AskWhenToPlay(film);
  if (IsToBePaid(reply.list[0])) OfferFilm(film, price, true);
}

void Play() {
  CountButton("A100000046");
  if (RefusesOrder() || !shown.film) return;
  const SongEntry film = FilmEntry(*shown.film, IsPartners());
  if (RefusesFilm(film)) return;
  if (IsPartners()) return PlayOrBuyPackage(film);
  if (IsSoldSingly(*shown.film)) return PlayOrBuyFilm(film, shown.film->szMoviePrice);
  if (AddFilm(film, FilmTurn::kLast, shown.film->szMoviePrice.empty())) ShowAddedHint();
}

void BuyPackage() {
  CountButton("A100000053");
  if (RefusesOrder() || !shown.film) return;
  if (gnMovieAppState != kFilmAppBound) return KRMessageBox("绑定尚幕服务器失败\t无法点播电影!!", kFailure);
  PlayOrBuyPackage(FilmEntry(*shown.film, true));
}

void EnlargePhoto(uint32_t n) {
  CountButton("A100000055");
  if (!shown.film || n >= kPhotos) return;
  if (shown.film->szMovieStagePic[n].empty()) return DebugLog(kSource, __LINE__, "第%d张剧照为NULL", int(n));
  OpenTopMenu(kStagePictureMenu, {.text = shown.film->szMovieStagePic[n]});
}

void GoBack(WindowRecord& view) {
  if (!std::exchange(homeWaits, false)) return OpenMainPage();
  CloseTopMenu();
  ResetCurLButtonDownView();
  view.Destroy();
  gnWayToMovieDetail_New = 0;
  ReturnToHome();
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  const uint32_t n = command & 0xF;
  switch (GroupOf(command)) {
    case kBackGroup:
      GoBack(view);
      break;
    case kHomeGroup:
      OpenMainPage();
      break;
    case kTrailer:
      CountButton("A100000047");
      PlayTrailer(shown.film ? &*shown.film : nullptr);
      break;
    case kPlay:
      Play();
      break;
    case kPackage:
      BuyPackage();
      break;
    case kPhoto:
      EnlargePhoto(n);
      break;
    case kRecommended:
      CountButton("A100000056");
      if (n >= shown.recommended.size()) break;
      OpenMovieDetail(shown.recommended[n].key, WayToDetail(int(gnWayToMovieDetail_New)));
      break;
  }
  return 1;
}

void Destroy(WindowRecord& view) {
  shown = {};
  RestoreBackground(&view);  // the home page's, before that brings back its own
  if (std::exchange(homeWaits, false)) gClientView[kMovieHomeView].Destroy();
  gnLabelViewFlag = 1;
}

// A film that did not open is over as soon as the next song begins.
void Follow(WindowRecord&, uint32_t changes) {
  if (changes & kFilmFailed) MessageBoxWndProcHint("播放电影失败 !!", kFailure);
}

void InitMovieDetailHotSpot(WindowRecord& view) {
  AppendRecommendNewMovieHotSpotForClientView(view, CommandOf(kRecommended));
  AddButton(view, CommandOf(kPlay, 2), {795, IsPartners() ? 496 : 380}, gNewMovieDetail_Pic[kPlayPicture]);
  if (IsPartners()) {
    AddButton(view, CommandOf(kPackage), {795, 496}, gNewMovieDetail_Pic[kBuyPicture]);
    return;
  }
  AddButton(view, CommandOf(kTrailer, 1), {628, 380}, gNewMovieDetail_Pic[kTrailerPicture]);
  for (uint32_t n = 0; n < kPhotos; ++n) AddArea(view, CommandOf(kPhoto, n), PhotoPlace(n));
}

// ---- A stage photo, large. The pop-up's text is its address.

int DrawPhoto(WindowRecord& menu, int) {
  DrawPicture(BeginPopUp(menu), {353, 221, 572, 299}, menu.czNavigation, {menu.dwModuleID});
  return 1;
}

int ClosePhoto(WindowRecord& menu, uint32_t) {
  ClosePopUp(menu);
  return 1;
}

}  // namespace

void OpenMovieDetail(const FilmKey& film, WayToDetail way) {
  const bool isFromHome = ModuleOf(gpCurClientView) == kMovieHomePage;
  const bool keepsHome = std::exchange(homeWaits, false) || isFromHome;
  gnWayToMovieDetail_New = way;
  SwitchView(kMovieDetailView, {.userData = film.nID,
                                .caption = "电影详情",
                                .beforeCreate =
                                    [film, keepsHome](WindowRecord&) {
                                      shown.key = film;
                                      homeWaits = keepsHome;
                                    },
                                .keepPage = isFromHome});
}

}  // namespace ktv::films

void ktv::ViewMovieDetailCreate(WindowRecord& view) {
  using namespace films;
  SetUpFlatPage(view,
                {.background = PageBackground::kOwn,
                 .skin = "Public.hst",
                 .badSkin = "Movie Detail skin parse Error ......"},
                {.Destroy = Destroy,
                 .Initialize = Initialize,
                 .HandleLBtnUp = HandleLBtnUp,
                 .Draw = Draw,
                 .Follow = Follow});
  view.pNavigation = &gNavigationView;
  gnLabelViewFlag = 0;
  LayPageBackground(gNewMovieDetailBG_Pic[kPageBackground].hDC);
  InitMovieDetailHotSpot(view);
}

void ktv::TopMenuStagePicScaleCreate(WindowRecord& menu) {
  using namespace films;
  menu.pHotspot = std::make_shared<HotspotList>();
  SetUpPopUp(menu, {.place = {353, 184, 998, 520}, .backdrop = Backdrop::kVeil, .veil = 0},
             {.HandleLBtnUp = ClosePhoto, .Draw = DrawPhoto});
  if (HDC veil = menu.pFrame->cover.get()) LayAt(veil, 0, 0, gNewMovieDetailBG_Pic[kPhotoBackground].hDC);
  AddDestroyHotSpotToTopmenu(menu);
}
