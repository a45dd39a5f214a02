#include "ui/home/modules.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <string>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/business_settings.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/service_info.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ui/bars/labels.h"
#include "ui/bars/panels.h"
#include "ui/home/first_page_tiles.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/partner/partner.h"
#include "ui/services/red_packets/red_packets.h"
#include "ui/services/rides/rides.h"
#include "ui/services/survey/survey.h"
#include "ui/services/users/users.h"
#include "ui/services/weather/weather.h"
#include "ui/songs/theme_view.h"
#include "ui/window/background.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/modules";
constexpr int32_t kShowWithNeighbours = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);

// ---- What was tapped

enum Where : uint8_t {
  kTile = 1,     // of the first page, with a single picture
  kPicture = 2,  // one of several on such a tile
  kSection = 4,  // a section's tile
  kPosterOfTile = 8,
  kPosterOfPicture = 16,
  kPosterOfSection = 32,
};
constexpr uint8_t kFirstPage = kTile | kPicture, kPosterOfFirstPage = kPosterOfTile | kPosterOfPicture;
constexpr uint8_t kFirstPageOrPoster = kFirstPage | kPosterOfFirstPage,
                  kSectionOrPoster = kSection | kPosterOfSection;

struct Tapped {
  Where where;
  int kind;
  int id;        // of the module, or of the picture on a tile with several
  int moduleId;  // always the module's
  int background;
  std::string name;
  const TilePicture* picture = nullptr;
};

Tapped Describe(const Tile& tile, Where where) {
  return {where,          tile.nModuleType, tile.nModuleID,
          tile.nModuleID, tile.nBGIndex,    std::string(gbk::Field(tile.szModuleName))};
}

Tapped Describe(const TilePicture& picture, Where where) {
  const SubModule& record = picture.record;
  return {where,
          record.nModuleNodeType,
          record.nSubModuleID,
          record.nModuleID,
          record.nBGIndex,
          std::string(gbk::Field(record.szSubModuleName)),
          &picture};
}

Tapped Describe(const LabelModuleRecord& module, Where where) {
  return {where,          int(module.nModuleNodeType), int(module.id),
          int(module.id), int(module.background),      std::string(gbk::Field(module.name))};
}

int32_t UsualShow(const Tapped& tapped) {
  return tapped.where == kSection ? kShowWhole : kShowWithNeighbours;
}

// ---- Kinds that need more than a row of the table

enum Result {
  kGoOn,  // to the page of the row
  kDone,
  kRefused,  // and no visit is counted
};

Result Tell(const char* text, int kind = kFailure) {
  KRMessageBox(text, kind);
  return kDone;
}

// The taxi and driving pages have the background of their section, when it names them.
void UseSectionBackground(const Tapped& tapped) {
  gnBGIndex = tapped.background;
  const LabelList labels = ActiveLabels();
  if (!labels) return;
  for (const Label& label : *labels) {
    auto module = std::find_if(label.modules.begin(), label.modules.end(),
                               [&](const LabelModule& m) { return int(m.nModuleNodeType) == tapped.kind; });
    if (module == label.modules.end() || int32_t(module->background) < 0) continue;
    gnBGIndex = int32_t(module->background);
    return;
  }
}

Result OpenMyLibrary(const Tapped&) {
  OpenLibrary();
  return kDone;
}

Result OpenLottery(const Tapped& tapped) {
  static constexpr int kPages[] = {CLIENTVIEW_VIEWSHISHICAI, CLIENTVIEW_VIEWKUAISAN,
                                   CLIENTVIEW_VIEWSHUANGSEQIU};
  const bool ofSection = tapped.where == kSection;
  if (!gIsGetLotterySystemTimeFlag) KRGetLotteryTimeOffset();
  if (!gIsGetLotterySystemTimeFlag) return Tell("同步系统时间失败!");
  KRDebugFunction(kSource, __LINE__, "syn time success!");
  const int records = KRGetLotteryNewTypes();
  if (gLotterySwitch.gamesOn < 1) {
    if (records == 0) return Tell("网络错误");
    return records == 1 && !ofSection ? Tell("没有权限") : kDone;
  }
  int32_t& game = gLotterySwitch.defaultGame;
  const bool isChosen = game == 1 || game == 2;
  if (!isChosen) game = gLotterySwitch.games[0];
  if (game >= 1 && game <= int(std::size(kPages)))
    SwitchView(kPages[game - 1], {.show = UsualShow(tapped), .caption = tapped.name});
  return ofSection && !isChosen ? kRefused : kDone;
}

// The films that the venue publishes on line: the film home, a class, a topic with its own background, or one
// film.
Result OpenOnlineFilms(const Tapped& tapped) {
  if (!tapped.picture || gnNewModuleType != kOnlinePicture) return kDone;
  const int data = tapped.picture->nModuleDataID;
  const std::string name = tapped.picture->name;
  gszMovieTopicBackground[0] = 0;
  Opening how = {.userData = data, .show = kShowAgain, .caption = name};
  int page = kMovieHomeView;
  switch (tapped.picture->nModuleDataType) {
    case 0:
      how.top = kMovieFirstPage;
      gnMovieNaviSelected = 0;
      break;
    case 1:
      how.top = kMovieClassListPage;
      how.mode = data;
      gnWayToMovieCommTypeList_New = 2;
      break;
    case 3:
      how.top = kMovieTopicListPage;
      how.mode = data;
      how.text = name;
      gnWayToMovieSpecTypeList_New = 2;
      gbk::Copy(gszMovieTopicBackground, tapped.picture->background);
      break;
    case 2:
      page = kMovieDetailView;
      how.caption = "电影详情";
      gnWayToMovieDetail_New = 4;
      break;
    default:
      return kDone;
  }
  gnLabelViewEffect = 1;
  gnCurLable = int(gnMovieLabelFlag);
  SwitchView(page, how);
  return kDone;
}

Result OpenFilmHome(const Tapped&) {
  const bool blurs = !gnLabelViewFlag.exchange(1);
  gnLabelViewEffect = 1;
  gnCurLable = int(gnMovieLabelFlag);
  SwitchView(kMovieHomeView,
             {.top = kMovieFirstPage, .show = kShowAgain, .caption = "电影首页", .blur = blurs});
  return kDone;
}

Result StartGame(const Tapped& tapped) {
  const bool ofSection = tapped.where == kSection;
  KRMessageBox("正在加载资源，请稍候~", kNotice);
  gServiceSlots.gameClick(1, 1);
  downloadScoreGamePic();
  Opening how = {.module = MODULE_GAME_LEVEL,
                 .show = UsualShow(tapped),
                 .keepPopUp = true,  // the notice, while the map is fetched
                 .keepPage = !ofSection};
  if (ofSection) {
    gnBGIndex = tapped.background;
    how.caption = tapped.name;
  } else {
    gnCurModuleID = tapped.moduleId;
  }
  SwitchView(CLIENTVIEW_GAMEINFO, how);
  CloseTopMenu();
  if (ofSection) RefreshPanel(gBottomPanel);
  return kDone;
}

// The game tells by the result of its Initialize whether it can be played; if not, it is never drawn.
Result StartStarSlap(const Tapped& tapped) {
  decltype(WindowSlots::Initialize) initialize = nullptr;
  bool isOpen = false;
  SwitchView(
      kStarSlapView,
      {.top = kStarSlapPage,
       .show = kShowAgain,
       .caption = tapped.name,
       .afterCreate = [&](WindowRecord& page) { initialize = std::exchange(page.on.Initialize, nullptr); },
       .afterInitialize =
           [&](WindowRecord& page) {
             page.on.Initialize = initialize;
             isOpen = page.Initialize() == 1;
             if (!isOpen) LeavePage();
           }});
  if (isOpen) return kDone;
  KRMessageBox("暂不支持此功能", kNotice);
  return kRefused;
}

Result OpenCommunity(const Tapped& tapped) {
  if (!giUseInternetVersion) {
    KRMessageBox("此功能不可用!", kFailure);
    return kRefused;
  }
  if (!tapped.picture) gnModuleID = tapped.id;
  gnBGIndex = tapped.background;
  gnActorTypeIndex = 0;
  gnMasterType = 1;
  gnMasterTotalType = 4;
  gszSquareSongSearchWord[0] = gszMasterSearchWord[0] = 0;
  SwitchView(kMastersView, {.draw = 1, .show = kShowWithNeighbours, .caption = tapped.name, .blur = true});
  return kDone;
}

Result EnterDrinks(const Tapped& tapped) {
  KRDebugFunction(kSource, __LINE__, "MAINPAGE_DRINK");
  if (!isSurportDrink()) return Tell("不支持酒水!");
  gnBGIndex = tapped.background;
  ForgetDrinksVisit();
  const bool toChannels = tapped.where == kPosterOfSection && gnVerIsTamsel;
  SwitchView(toChannels ? CLIENTVIEW_NEWDRINKCHANNEL : kDrinkMainView, {.caption = tapped.name});
  return kDone;
}

Result WriteGreetings(const Tapped&) {
  OpenGreetings();
  return kDone;
}

// With the partner's management its promotions take the place of the VIP pages.
Result OpenVip(const Tapped& tapped) {
  constexpr int kByCard = 1;
  const bool hasPartner = GetTovelServer() > 0;
  if (hasPartner && GetTovelCheckType() != kByCard)
    return Tell("本场所未启用刷卡，不支持促销功能！", kNotice);
  if (!hasPartner && !gnVIPMode) return Tell("不支持VIP");
  gnBGIndex = tapped.background;
  if (hasPartner)
    SwitchView(kPartnerHostessView, {.caption = "促销"});
  else if (gnVIPPassword)
    OpenStaffLogin(kLoginForVipPopUp);
  else
    SwitchView(kVipMainView, {.caption = tapped.name});
  return kDone;
}

Result PrepareSurvey(const Tapped&) {
  if (!gnIsNewSurvey) return kDone;
  CloseSecondaryTopMenu();
  if (StaysOpen(gpCurTopMenu, kOtherPage)) return kDone;
  CloseTopMenu();
  if (!LoadSurveySkin()) return kRefused;
  gpPreClientView = gpCurClientView;
  return kGoOn;
}

Result NeedsScorePictures(const Tapped&) {
  if (gIsScoreSwitchStatue) return kGoOn;
  KRMessageBox("获取图片失败，不能进入打分功能", kFailure);
  return kRefused;
}

// That edition has the offers in a section of their own.
Result UnlessOffersHaveSection(const Tapped&) { return gnVerIsTamsel ? kDone : kGoOn; }

Result DoNothing(const Tapped&) { return kDone; }

// ---- The table

enum Sets : uint32_t {
  kBackground = 1,    // gnBGIndex
  kModule = 2,        // gnModuleID, gnModuleType
  kMainBoxOnly = 4,   // refused on a client box
  kBlurs = 8,         // the old page becomes the blurred background
  kOverOldPage = 16,  // which stays as it is
  kAsSection = 32,    // gnLabelViewFlag
  kLabelEffect = 64,  // no fade
};

struct Details {
  int service = 0;               // the room needs the right to it
  uint32_t module = 0, top = 0;  // variants of the page
  intptr_t mode = 0, data = 0;   // for Initialize
  int draw = 0;
  std::optional<int32_t> show = {};  // none: UsualShow
  const char* caption = nullptr;     // null: the module's name; empty: it stays as it is
  void (*prepare)(const Tapped&) = nullptr;
  void (*beforeCreate)(WindowRecord&) = nullptr;
};

struct Command {
  int kind;
  uint8_t where;
  uint32_t sets;
  Result (*run)(const Tapped&);  // null: goes on
  int page = 0;
  Details details = {};
};

void FirstSingers(const Tapped&) { gnActorTypeIndex = 0; }
void FirstThemes(const Tapped&) { gnThemeOffset = 0; }
void FirstShows(const Tapped&) { gnBarleyTypeIndex = 0; }
void ChartsOfId(const Tapped& tapped) { gnCurModuleID = tapped.id; }
void ChartsOfModule(const Tapped& tapped) { gnCurModuleID = tapped.moduleId; }
void SongsOfModule(const Tapped& tapped) { gnCurSongModuleID = tapped.id; }
void SongsOfSectionModule(const Tapped& tapped) {
  gnCurSongModuleID = tapped.id;
  gnModuleType = 2;
}
void ShowWithoutMotion(WindowRecord&) { gnEffectState = 1; }
void EnterAsSongModule(WindowRecord& page) { page.nEntryType = 102; }

constexpr uint32_t kSongs = kBackground | kModule;

// clang-format off
const Command kCommands[] = {
    {1, kTile | kPosterOfTile, 0, nullptr, kSingerView, {.draw = 1, .prepare = FirstSingers}},
    {1, kPicture | kPosterOfPicture, kBackground, nullptr, kSingerView, {.draw = 1, .prepare = FirstSingers}},
    {2, kFirstPage | kSectionOrPoster, kSongs, nullptr, kAllSongsView},
    {2, kPosterOfFirstPage, kSongs, nullptr, kAllSongsView, {.show = kShowAgain}},
    {3, kTile | kPosterOfTile, kSongs, nullptr, CLIENTVIEW_Theme, {.show = kShowWhole, .prepare = FirstThemes}},
    {3, kPicture | kPosterOfPicture, kSongs, nullptr, CLIENTVIEW_Theme,
     {.show = kShowWhole, .prepare = FirstThemes, .beforeCreate = ShowWithoutMotion}},
    {4, kFirstPageOrPoster, kBackground, nullptr, CLIENTVIEW_TOPLIB,
     {.module = kChartsPage, .data = 7, .show = kShowWhole, .prepare = ChartsOfId}},
    {5, kFirstPage, 0, OpenCommunity},
    {7, kTile, 0, OpenMyLibrary},
    {7, kSection, 0, nullptr, kMyLibLoginView, {.show = kShowAgain, .caption = "收藏歌曲"}},
    {8, kSectionOrPoster, 0, EnterDrinks},
    {9, kSectionOrPoster, 0, WriteGreetings},
    {10, kSection, 0, UnlessOffersHaveSection, kOffersView, {.module = kOffersPage}},
    {11, kSection, kMainBoxOnly, nullptr, CLIENTVIEW_MOVIEANDBROADCAST, {.top = kBroadcastPage}},
    {11, kPosterOfSection, 0, nullptr, CLIENTVIEW_MOVIEANDBROADCAST, {.top = kBroadcastPage}},
    {12, kSection, kMainBoxOnly, nullptr, CLIENTVIEW_MOVIEANDBROADCAST, {.top = kFilmsAndBroadcastsPage}},
    {12, kPosterOfSection, 0, nullptr, CLIENTVIEW_MOVIEANDBROADCAST, {.top = kFilmsAndBroadcastsPage}},
    {13, kSection, 0, OpenVip},
    {14, kFirstPage, kSongs, nullptr, kNewSongView},
    {14, kPosterOfFirstPage, kSongs, nullptr, kNewSongView, {.show = kShowAgain}},
    {16, kTile | kPosterOfTile, kBackground | kOverOldPage, nullptr, kWeatherView,
     {.mode = intptr_t(&gClientView[kWeatherView]), .show = kShowWhole}},
    {16, kSection, kBackground, nullptr, kWeatherView, {.service = kWeatherService}},
    {16, kPosterOfSection, kBackground | kOverOldPage, nullptr, kWeatherView,
     {.mode = intptr_t(&gClientView[kUserInfoView]), .show = kShowWhole}},
    {17, kPicture, kAsSection | kBlurs, nullptr, kOffersView, {.module = kHotelOffersPage}},
    {17, kSection, 0, nullptr, kOffersView, {.service = kHotelService, .module = kHotelOffersPage}},
    {17, kPosterOfSection, 0, nullptr, kOffersView, {.module = kHotelOffersPage}},
    {18, kPicture, 0, nullptr, kTaxiView, {.show = kShowAgain, .prepare = UseSectionBackground}},
    {18, kSection, kBackground, nullptr, kTaxiView, {.service = kTaxiService, .show = kShowAgain}},
    {18, kPosterOfSection, kBackground, nullptr, kTaxiView, {.show = kShowAgain}},
    {19, kPicture, 0, nullptr, kDrivingView, {.show = kShowAgain, .prepare = UseSectionBackground}},
    {19, kSection, kBackground, nullptr, kDrivingView, {.service = kDrivingService, .show = kShowAgain}},
    {19, kPosterOfSection, kBackground, nullptr, kDrivingView, {.show = kShowAgain}},
    {22, kSection, kMainBoxOnly, NeedsScorePictures, CLIENTVIEW_TOPLIB,
     {.service = kScoreService, .module = kScoredSongsPage, .data = 7}},
    {22, kPosterOfSection, 0, nullptr, kScoreView},
    {23, kTile | kSection, kMainBoxOnly, OpenLottery},
    {23, kPicture | kPosterOfSection, 0, nullptr, kOffersView, {.module = kLotteryOffersPage}},
    {24, kPicture, kAsSection | kBlurs, nullptr, kOffersView, {.module = kShowOffersPage, .prepare = FirstShows}},
    {24, kSectionOrPoster, 0, nullptr, kOffersView, {.module = kShowOffersPage, .prepare = FirstShows}},
    {26, kTile | kPosterOfFirstPage | kSectionOrPoster, kSongs, nullptr, kUserShowSongView, {.data = 1}},
    {26, kPicture, kSongs, nullptr, kUserShowSongView},
    {27, kTile, 0, OpenFilmHome},
    {27, kPicture, 0, OpenOnlineFilms},
    {28, kSection, 0, PrepareSurvey, kSurveyView, {.caption = ""}},
    {29, kFirstPage | kSection, kBackground, nullptr, kChangeSkinView, {.show = kShowAgain}},
    {30, kFirstPage, kSongs, nullptr, kUserShowSongView2},
    {31, kTile, kMainBoxOnly | kOverOldPage, nullptr, kMusicMakerView, {.top = kMusicMakerHomePage, .show = kShowAgain}},
    {31, kSectionOrPoster, kMainBoxOnly, nullptr, kMusicMakerView, {.top = kMusicMakerHomePage, .show = kShowAgain}},
    // Live sport has no right of its own.
    {33, kSection, kMainBoxOnly, nullptr, CLIENTVIEW_NETSPORTSEVENTSLIVE,
     {.service = kWeatherService, .top = kLiveSportListPage, .show = kShowAgain, .caption = "体育赛事"}},
    {34, kTile, kMainBoxOnly | kLabelEffect, nullptr, kMedleyView, {.show = kShowAgain, .caption = "自制串烧歌曲"}},
    {34, kSection, kLabelEffect, nullptr, kMedleyView, {.show = kShowAgain, .caption = "自制串烧歌曲"}},
    {34, kPicture, 0, DoNothing},
    {35, kFirstPage, kBackground, nullptr, CLIENTVIEW_TOPLIB,
     {.module = kScoredSongsPage, .data = 7, .show = kShowWhole, .prepare = ChartsOfModule}},
    {36, kSection, kMainBoxOnly, StartStarSlap},
    {37, kFirstPage | kSection, kMainBoxOnly, StartGame},
    {38, kFirstPage | kSection, kMainBoxOnly, nullptr, kRedPacketView, {.prepare = FirstSingers}},
    {39, kPicture, kBlurs | kOverOldPage, nullptr, kConfessionView, {.top = MODULE_CONFESS_HOME, .show = kShowAgain}},
    {39, kSection, kBlurs, nullptr, kConfessionView, {.top = MODULE_CONFESS_HOME, .show = kShowAgain}},
    {41, kSection, 0, nullptr, kDeviceCheckView, {.prepare = FirstShows}},
    {42, kSection, 0, nullptr, kWaiterView, {.prepare = FirstShows}},
    {102, kTile | kPosterOfSection, kSongs, nullptr, kAllSongsView, {.prepare = SongsOfModule}},
    {102, kPicture, kSongs, nullptr, kAllSongsView, {.prepare = SongsOfModule, .beforeCreate = EnterAsSongModule}},
    {102, kSection, kSongs, nullptr, kAllSongsView, {.prepare = SongsOfSectionModule}},
    {102, kPosterOfFirstPage, kSongs, nullptr, kAllSongsView, {.show = kShowAgain, .prepare = SongsOfModule}},
    {104, kFirstPageOrPoster, kBackground, nullptr, CLIENTVIEW_TOPLIB,
     {.module = kChartsPage, .data = 7, .show = kShowWhole, .prepare = ChartsOfId}},
};
// clang-format on

void OpenPage(const Command& command, const Tapped& tapped) {
  if (command.sets & kBackground) gnBGIndex = tapped.background;
  if (command.sets & kModule) {
    gnModuleID = tapped.id;
    gnModuleType = 1;
  }
  if (command.sets & kAsSection) gnLabelViewFlag = 1;
  if (command.sets & kLabelEffect) gnLabelViewEffect = 1;
  const Details& page = command.details;
  if (page.prepare) page.prepare(tapped);
  SwitchView(command.page,
             {.module = page.module,
              .top = page.top,
              .mode = page.mode,
              .data = page.data,
              .draw = page.draw,
              .show = page.show.value_or(UsualShow(tapped)),
              .caption = page.caption ? std::string_view(page.caption) : std::string_view(tapped.name),
              .beforeCreate = page.beforeCreate,
              .blur = bool(command.sets & kBlurs),
              .keepPage = bool(command.sets & kOverOldPage)});
}

Result CheckRight(int service) {
  const ServiceRight right = AskServiceRight(service);
  if (service == kWeatherService)
    DebugLog(kSource, __LINE__, "tianqi  Enable ============ %d", int(right == ServiceRight::kGranted));
  if (right == ServiceRight::kGranted) return kGoOn;
  return Tell(right == ServiceRight::kUnanswered ? "网络超时!" : "不支持此功能!");
}

Result Run(const Tapped& tapped) {
  ForgetModule();
  if (tapped.picture) {
    gnNewModuleType = tapped.picture->source;
    gnOnlineSubModuleIndex = tapped.picture->onlineIndex;
  }
  auto command = std::find_if(std::begin(kCommands), std::end(kCommands), [&](const Command& c) {
    return c.kind == tapped.kind && c.where & tapped.where;
  });
  if (command == std::end(kCommands)) {
    gnNewModuleType = 0;
    return kDone;
  }
  if (command->sets & kMainBoxOnly && RefusedOnClientBox()) return kRefused;
  Result result = command->run ? command->run(tapped) : kGoOn;
  if (result == kGoOn && command->details.service) result = CheckRight(command->details.service);
  if (result == kGoOn) OpenPage(*command, tapped);
  return result;
}

void Visit(const Tapped& tapped) {
  if (Run(tapped) == kRefused) return;
  gnCurrentModuleID = tapped.id;
  SaveModuleData(1, 1, 1, tapped.id, "");
}

// ---- Posters

struct Named {
  Tapped module;
  PosterFace face;
};

std::vector<Named> FindInSection(int32_t section, int32_t id) {
  const LabelList labels = ActiveLabels();
  if (!labels) return {};
  std::vector<Named> found;
  for (const Label& label : *labels) {
    for (const LabelModule& module : label.modules)
      if (int32_t(label.record.id) == section && int32_t(module.id) == id)
        found.push_back({Describe(module, kPosterOfSection), {module.width, module.height, module.hdc}});
  }
  return found;
}

PosterFace FaceOf(const TilePicture& shown) {
  const KRImage* image = shown.picture.get();
  if (!image) return {};
  return {image->mWidth, image->mHeight, OwnPicture(CreateCompatibleDCExFromImage(ghDC, image))};
}

std::vector<Named> FindOnFirstPage(int32_t id, int32_t pictureId) {
  TileLayout& layout = TilesInUse();
  std::vector<Named> found;
  for (const Tile& tile : layout.tiles) {
    if (tile.nModuleID != id) continue;
    if (!tile.nHasSubModule || !pictureId) {
      found.push_back({Describe(tile, kPosterOfTile), {tile.nWidth, tile.nHeight, nullptr, tile.slot}});
    } else if (const PictureSet* set = layout.SetOf(tile)) {
      for (const TilePicture& picture : set->pictures)
        if (picture.record.nSubModuleID == pictureId)
          found.push_back({Describe(picture, kPosterOfPicture), FaceOf(picture)});
    }
  }
  return found;
}

std::vector<Named> FindNamed(int32_t section, int32_t module, int32_t picture) {
  return section ? FindInSection(section, module) : FindOnFirstPage(module, picture);
}

}  // namespace

void OpenModule(const Tile& tile) { Visit(Describe(tile, kTile)); }
void OpenModule(const TilePicture& picture) { Visit(Describe(picture, kPicture)); }
void OpenModule(const LabelModuleRecord& module) { Visit(Describe(module, kSection)); }

void FollowPoster(int32_t section, int32_t module, int32_t picture) {
  const std::vector<Named> named = FindNamed(section, module, picture);
  if (!named.empty()) Run((section ? named.back() : named.front()).module);
}

std::vector<PosterFace> FacesOfPoster(int32_t section, int32_t module, int32_t picture) {
  std::vector<PosterFace> faces;
  for (Named& named : FindNamed(section, module, picture)) {
    if (named.face.picture || named.face.slot) faces.push_back(std::move(named.face));
  }
  return faces;
}

bool RefusedOnClientBox() {
  if (gBoxType == kClientBox) KRMessageBox("从机顶盒不支持此功能", kFailure);
  return gBoxType == kClientBox;
}

}  // namespace ktv
