// One film of a class, as the older requests tell of it: facts, price, trailer and order.

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/net/media_paths.h"
#include "ui/home/label_page.h"
#include "ui/lists/flat_page.h"
#include "ui/services/films/films.h"
#include "ui/services/films/look.h"
#include "ui/services/films/purchase.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "widget/window_ids.h"

namespace ktv::films {

namespace {

constexpr char kSource[] = "ui/films/class_film_page";
constexpr uint32_t kTrailer = 0x11304001, kOrder = 0x11305002;
enum ClassPicture {
  kOrderPicture,
  kTrailerPicture,
  kTimePlate,
  kYuanSign,
  kTagPlate
};  // gLabelMovie_Detail_st

struct [[gnu::packed]] LabelMovieDetailRecord {
  int32_t nMovieID;
  char price[8];
  int32_t length, repeatTime, isPaid, MoviePreFileLength, featureLength;
  char date[32], title[64], directors[64], genres[64], actors[128], region[128];
  char poster[128], MoviePreFile[128], MovieFile[128], synopsis[1024];
};
static_assert(sizeof(LabelMovieDetailRecord) == 1920);

std::optional<MovieDetailInfo> shown;

MovieDetailInfo FilmOf(const LabelMovieDetailRecord& record) {
  MovieDetailInfo film;
  film.nMovieID = record.nMovieID;
  film.szMoviePrice = gbk::Field(record.price);
  film.nMovieRepeatTime = record.repeatTime;
  film.nMoviePreFileLength = record.MoviePreFileLength;
  film.nMovieFileLength = record.featureLength;
  film.szMovieTime = gbk::Field(record.date);
  film.szMovieName = gbk::Field(record.title);
  film.szMovieDirectorName = gbk::Field(record.directors);
  film.szMovieType = gbk::Field(record.genres);
  film.szMovieActor = gbk::Field(record.actors);
  film.szMovieRegion = gbk::Field(record.region);
  film.szMoviePosterUrl = gbk::Field(record.poster);
  film.szMoviePreFile = gbk::Field(record.MoviePreFile);
  film.szMovieFile = gbk::Field(record.MovieFile);
  film.szMovieReview = gbk::Field(record.synopsis);
  SettlePrice(film);
  return film;
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  const auto found = Query<LabelMovieDetailRecord>(
      Ask::kCloudSongs,
      CommandText("GetMovieDetailInfo roomip:%s MovieId:%d\r\n\r\n", m_szMyIP, int32_t(view.llUserData)));
  if (found.empty())
    KRDebugFunction(kSource, __LINE__, "ViewLabelMovieInitialize Get data error or Data is null");
  shown = found.empty() ? std::nullopt : std::optional(FilmOf(found[0]));
  return shown.has_value();
}

// ---- Drawing

void DrawPrice(HDC to, const MovieDetailInfo& film) {
  Canvas canvas(to);
  LayAt(to, 414, 425, gLabelMovie_Detail_st[kYuanSign].hDC);
  canvas.Write(436, 415, film.szMoviePrice.empty() ? "0.00" : film.szMoviePrice, LaidOut(38, 0xFFF76608));
  if (film.szMoviePrice.empty()) return;
  LayAt(to, 565, 345, gLabelMovie_Detail_st[kTimePlate].hDC);
  int x = canvas.Write(642, 428, "点播后可在", LaidOut(20, 0xFFF66608));
  x = canvas.Write(x, 428, Hours(film.nMovieRepeatTime), LaidOut(20, 0xFFFFFFFD));
  canvas.Write(x, 428, "内进行重复观看", LaidOut(20, 0xFFF66608));
}

int Draw(WindowRecord& view, int) {
  for (Hotspot& button : view.Hotspots())
    SetLiveIf(button, GroupOf(button.dwID) != kPreviousGroup && GroupOf(button.dwID) != kNextGroup);
  const HDC to = BeginFlatPage(view);
  if (!shown) return 1;
  DrawPrice(to, *shown);
  Canvas(to).Write(414, 163, shown->szMovieName, Plain(36, kWhite), 1014);
  DrawFacts(to, *shown,
            {.plate = gLabelMovie_Detail_st[kTagPlate].hDC,
             .left = 414,
             .platesTop = 215,
             .platePitch = 76,
             .tagTop = 223,
             .genres = 8,  // to the screen's edge
             .tagColour = 0xFFA1A1A1,
             .directors = "导演:",
             .actors = "演员:",
             .directorsTop = 260,
             .actorsTop = 288,
             .namesLeft = 0,
             .names = 4,
             .size = 16,
             .headingColour = kWhite,
             .synopsisColour = kWhite,
             .synopsis = {414, 322, 30, 3, 1174, 806}});
  DrawPicture(to, {123, 163, 414 - 123, view.rcWindow.bottom - 163}, shown->szMoviePosterUrl,
              {kLabelMoviePage}, {.fit = Fitting::kOwnSize, .corners = Rounding::kLarge});
  return 1;
}

// ---- Commands

void PlayOrBuy(const SongEntry& film, const std::string& price) {
  const auto state = Query<MovieDemandedInfo>(
      Ask::kCloudSongs,
      CommandText("GetMovieWheatherDemanded roomip:%s MovieId:%d\r\n\r\n", m_szMyIP, int(film.dwSongID)));
  if (state.empty()) {
    KRDebugFunction(kSource, __LINE__, "ERROR: Get MOVIE PLAY STATE");
    return KRMessageBox("网络错误，请稍后重试 !!", kFailure);
  }
  if (state[0].PayState == MovieDemandedInfo::kPaid) return ShowAsPaid(film);
  if (IsToBePaid(state[0])) OfferFilm(film, price, false);
}

void Order() {
  if (RefusesOrder() || !shown) return;
  SongEntry film = FilmEntry(*shown);
  if (RefusesFilm(film)) return;
  film.MvUrl = ServerAddress(kDiskPath, shown->szMovieFile);  // these records know no volume
  if (shown->szMoviePrice.empty())
    AddFilm(film, FilmTurn::kLast, true);
  else
    PlayOrBuy(film, shown->szMoviePrice);
}

void GoBack() {
  if (gnMovieWayToMovDetailFg == kFilmFromClasses)
    SwitchView(kMovieClassView, {.caption = "电影分类"});
  else if (gnMovieWayToMovDetailFg == kFilmFromList)
    SwitchView(kLabelView, {.mode = gnCurLable - 1, .caption = "电影列表"});
  else
    OpenMainPage();
}

int HandleLBtnUp(WindowRecord&, uint32_t command) {
  if (command == kTrailer)
    PlayTrailer(shown ? &*shown : nullptr);
  else if (command == kOrder)
    Order();
  else if (GroupOf(command) == kHomeGroup)
    OpenMainPage();
  else
    GoBack();
  return 1;
}

void Destroy(WindowRecord&) {
  shown.reset();
  gnLabelViewFlag = 1;
}

}  // namespace

}  // namespace ktv::films

void ktv::ViewLabelMovieCreate(WindowRecord& view) {
  using namespace films;
  SetUpFlatPage(view,
                {.background = PageBackground::kOwn,
                 .skin = "Public.hst",
                 .badSkin = "LabelMovie skin parse Error ......"},
                {.Destroy = Destroy, .Initialize = Initialize, .HandleLBtnUp = HandleLBtnUp, .Draw = Draw});
  view.pNavigation = &gNavigationView;
  gnLabelViewFlag = 0;
  LayPageBackground(gLabelMovie_BG.hDC);
  AddButton(view, kTrailer, {414, 480}, gLabelMovie_Detail_st[kTrailerPicture]);
  AddButton(view, kOrder, {709, 480}, gLabelMovie_Detail_st[kOrderPicture]);
}
