// What a tap on the first page does: which page, pop-up or service a tile stands for.

#include <algorithm>
#include <iterator>
#include <string>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/lock.h"
#include "device/log.h"
#include "ktv/cloud/service_info.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ui/bars/labels.h"
#include "ui/bars/left_top_panel.h"
#include "ui/home/first_page_tiles.h"
#include "ui/window/background.h"
#include "ui/window/message_box.h"
#include "ui/window/offsets.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/refresh.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr int32_t kShowWithNeighbours = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);

void CountButton(const char* code) { SaveOperateButtonData(1, 1, 1, 0, code); }

// ---- What was tapped

struct Tapped {
  int kind;
  int id;        // of the module, or of the picture on a tile with several
  int moduleId;  // always the module's
  int background;
  std::string name;
  const TilePicture* picture;  // null: a tile with a single one
};

Tapped Describe(const Tile& tile) {
  return {tile.nModuleType,
          tile.nModuleID,
          tile.nModuleID,
          tile.nBGIndex,
          std::string(gbk::Field(tile.szModuleName)),
          nullptr};
}

Tapped Describe(const TilePicture& picture) {
  const SubModule& record = picture.record;
  return {record.nModuleNodeType,
          record.nSubModuleID,
          record.nModuleID,
          record.nBGIndex,
          std::string(gbk::Field(record.szSubModuleName)),
          &picture};
}

// ---- Commands that need more than a row of the table

enum Result { kDone, kRefused };  // a refused tap is no visit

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

// Only a server's own "valid" lets a stored number in.
bool LibraryLoginIsValid() {
  if (!szMyLibNO[0]) return false;
  const Status login = QueryStatus(Ask::kVenue, CommandText("Login_MyLib Mobile_NO:%s\r\n\r\n", szMyLibNO));
  return login.answered && login.value == 0;
}

Result OpenMyLibrary(const Tapped&) {
  if (!LibraryLoginIsValid()) {
    SwitchView(kMyLibLoginView, {.module = kLibraryLoginPage, .show = kShowAgain, .caption = "收藏歌曲"});
    return kDone;
  }
  const std::string text = std::string(UserText(55)) + ">>" + szMyLibNO;
  SwitchView(
      kMyLibSongView,
      {.data = intptr_t(szMyLibNO), .text = text, .show = kShowWithNeighbours, .caption = UserText(55)});
  return kDone;
}

Result OpenLottery(const Tapped& tapped) {
  static constexpr int kPages[] = {CLIENTVIEW_VIEWSHISHICAI, CLIENTVIEW_VIEWKUAISAN,
                                   CLIENTVIEW_VIEWSHUANGSEQIU};
  if (!gIsGetLotterySystemTimeFlag) KRGetLotteryTimeOffset();
  if (!gIsGetLotterySystemTimeFlag) {
    KRMessageBox("同步系统时间失败!", kFailure);
    return kDone;
  }
  const int records = KRGetLotteryNewTypes();
  if (gLotterySwitch.gamesOn < 1) {
    if (records == 0 || records == 1) KRMessageBox(records ? "没有权限" : "网络错误", kFailure);
    return kDone;
  }
  int game = gLotterySwitch.defaultGame;
  if (game != 1 && game != 2) game = gLotterySwitch.games[0];
  if (game >= 1 && game <= int(std::size(kPages)))
    SwitchView(kPages[game - 1], {.show = kShowWithNeighbours, .caption = tapped.name});
  return kDone;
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
  KRMessageBox("正在加载资源，请稍候~", kNotice);
  gServiceSlots.gameClick(1, 1);
  downloadScoreGamePic();
  gnCurModuleID = tapped.moduleId;
  SwitchView(CLIENTVIEW_GAMEINFO,
             {.module = MODULE_GAME_LEVEL, .show = kShowWithNeighbours, .keepPage = true});
  CloseTopMenu();  // the notice
  return kDone;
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

Result DoNothing(const Tapped&) { return kDone; }

// ---- The table

enum Where : uint8_t { kTile = 1, kPicture = 2, kBoth = 3 };  // tiles with a single picture; one of several
enum Sets : uint32_t {
  kBackground = 1,      // gnBGIndex
  kModule = 2,          // gnModuleID, gnModuleType
  kMainBoxOnly = 4,     // refused on a client box
  kBlurs = 8,           // the first page becomes the blurred background
  kOverFirstPage = 16,  // which stays as it is
  kAsSection = 32,      // gnLabelViewFlag
  kLabelEffect = 64,    // no fade
};

struct Details {
  uint32_t module = 0, top = 0;  // variants of the page
  intptr_t mode = 0, data = 0;   // for Initialize
  int draw = 0;
  int32_t show = kShowWithNeighbours;
  const char* caption = nullptr;  // null: the tile's name
  void (*prepare)(const Tapped&) = nullptr;
  void (*beforeCreate)(WindowRecord&) = nullptr;
};

struct Command {
  int kind;
  Where where;
  uint32_t sets;
  Result (*run)(const Tapped&);  // null: opens the page
  int page = 0;
  Details details = {};
};

void FirstSingers(const Tapped&) { gnActorTypeIndex = 0; }
void FirstThemes(const Tapped&) { gnThemeOffset = 0; }
void FirstShows(const Tapped&) { gnBarleyTypeIndex = 0; }
void ChartsOfId(const Tapped& tapped) { gnCurModuleID = tapped.id; }
void ChartsOfModule(const Tapped& tapped) { gnCurModuleID = tapped.moduleId; }
void SongsOfModule(const Tapped& tapped) { gnCurSongModuleID = tapped.id; }
void ShowWithoutMotion(WindowRecord&) { gnEffectState = 1; }
void EnterAsSongModule(WindowRecord& page) { page.nEntryType = 102; }

constexpr uint32_t kSongs = kBackground | kModule;

// clang-format off
const Command kCommands[] = {
    {1, kTile, 0, nullptr, kSingerView, {.draw = 1, .prepare = FirstSingers}},
    {1, kPicture, kBackground, nullptr, kSingerView, {.draw = 1, .prepare = FirstSingers}},
    {2, kBoth, kSongs, nullptr, kAllSongsView},
    {3, kTile, kSongs, nullptr, CLIENTVIEW_Theme, {.show = kShowWhole, .prepare = FirstThemes}},
    {3, kPicture, kSongs, nullptr, CLIENTVIEW_Theme,
     {.show = kShowWhole, .prepare = FirstThemes, .beforeCreate = ShowWithoutMotion}},
    {4, kBoth, kBackground, nullptr, CLIENTVIEW_TOPLIB,
     {.module = kChartsPage, .data = 7, .show = kShowWhole, .prepare = ChartsOfId}},
    {5, kBoth, 0, OpenCommunity},
    {7, kTile, 0, OpenMyLibrary},
    {14, kBoth, kSongs, nullptr, kNewSongView},
    {16, kTile, kBackground | kOverFirstPage, nullptr, kWeatherView,
     {.mode = intptr_t(&gClientView[kWeatherView]), .show = kShowWhole}},
    {17, kPicture, kAsSection | kBlurs, nullptr, kOffersView, {.module = kHotelOffersPage}},
    {18, kPicture, 0, nullptr, kTaxiView, {.show = kShowAgain, .prepare = UseSectionBackground}},
    {19, kPicture, 0, nullptr, kDrivingView, {.show = kShowAgain, .prepare = UseSectionBackground}},
    {23, kPicture, 0, nullptr, kOffersView, {.module = kLotteryOffersPage}},
    {23, kTile, kMainBoxOnly, OpenLottery},
    {24, kPicture, kAsSection | kBlurs, nullptr, kOffersView, {.module = kShowOffersPage, .prepare = FirstShows}},
    {26, kTile, kSongs, nullptr, kUserShowSongView, {.data = 1}},
    {26, kPicture, kSongs, nullptr, kUserShowSongView},
    {27, kPicture, 0, OpenOnlineFilms},
    {27, kTile, 0, OpenFilmHome},
    {29, kBoth, kBackground, nullptr, kChangeSkinView, {.show = kShowAgain}},
    {30, kBoth, kSongs, nullptr, kUserShowSongView2},
    {31, kTile, kMainBoxOnly | kOverFirstPage, nullptr, kMusicMakerView, {.top = kMusicMakerHomePage, .show = kShowAgain}},
    {34, kTile, kMainBoxOnly | kLabelEffect, nullptr, kMedleyView, {.show = kShowAgain, .caption = "自制串烧歌曲"}},
    {34, kPicture, 0, DoNothing},
    {35, kBoth, kBackground, nullptr, CLIENTVIEW_TOPLIB,
     {.module = kScoredSongsPage, .data = 7, .show = kShowWhole, .prepare = ChartsOfModule}},
    {37, kBoth, kMainBoxOnly, StartGame},
    {38, kBoth, kMainBoxOnly, nullptr, kRedPacketView, {.prepare = FirstSingers}},
    {39, kPicture, kBlurs | kOverFirstPage, nullptr, kConfessionView, {.top = MODULE_CONFESS_HOME, .show = kShowAgain}},
    {102, kTile, kSongs, nullptr, kAllSongsView, {.prepare = SongsOfModule}},
    {102, kPicture, kSongs, nullptr, kAllSongsView, {.prepare = SongsOfModule, .beforeCreate = EnterAsSongModule}},
    {104, kBoth, kBackground, nullptr, CLIENTVIEW_TOPLIB,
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
              .show = page.show,
              .caption = page.caption ? std::string_view(page.caption) : std::string_view(tapped.name),
              .beforeCreate = page.beforeCreate,
              .blur = bool(command.sets & kBlurs),
              .keepPage = bool(command.sets & kOverFirstPage)});
}

Result Run(const Tapped& tapped) {
  const Where where = tapped.picture ? kPicture : kTile;
  auto command = std::find_if(std::begin(kCommands), std::end(kCommands),
                              [&](const Command& c) { return c.kind == tapped.kind && c.where & where; });
  if (command == std::end(kCommands)) {
    if (tapped.picture) gnNewModuleType = 0;
    return kDone;
  }
  if (command->sets & kMainBoxOnly && gBoxType == kClientBox) {
    KRMessageBox("从机顶盒不支持此功能", kFailure);
    return kRefused;
  }
  if (command->run) return command->run(tapped);
  OpenPage(*command, tapped);
  return kDone;
}

// ---- Tiles with several pictures

// -1, 1: the tap hit the left or the right arrow of such a tile, whose touch areas are twice as large as they
// look.
int ArrowAt(const TilePicture& shown, KRPoint at) {
  const int w = shown.record.nWidth, h = shown.record.nHeight;
  const KRImage *left = gpPngPic[66], *right = gpPngPic[67];
  if (h <= 279 || w <= 315 || !left || !right) return 0;
  auto isBeside = [&](const KRImage& arrow) {
    const int top = (h - 2 * arrow.mHeight) / 2;
    return at.y >= top && at.y <= top + 2 * arrow.mHeight;
  };
  if (at.x >= 0 && at.x <= 2 * left->mWidth && isBeside(*left)) return -1;
  return at.x >= w - 2 * right->mWidth && at.x <= w && isBeside(*right) ? 1 : 0;
}

// True: the tile shows another picture now.
bool TurnByArrow(PictureSet& set, int direction) {
  if (!direction) return false;
  CountButton(direction < 0 ? "A100000024" : "A100000025");
  LockGuard turning(gKaraokThreadMutex);
  if (!set.Step(direction) || !set.Current()->picture) return false;
  ShowCurrentPicture(set);
  KR3D_ShowHotSoptPosition();
  RestartTurningPictures();
  return true;
}

void TapTile(size_t n) {
  gnOnlineSubModuleIndex = gnNewModuleType = 0;
  TileLayout& layout = TilesInUse();
  if (n >= layout.tiles.size()) return;
  const Tile& tile = layout.tiles[n];
  Tapped tapped = Describe(tile);
  if (tile.nHasSubModule) {
    PictureSet* set = layout.SetOf(tile);
    const TilePicture* shown = set ? set->Current() : nullptr;
    if (!shown || TurnByArrow(*set, ArrowAt(*shown, gTapInTile))) return;
    gnNewModuleType = shown->source;
    if (shown->source == kOnlinePicture) gnOnlineSubModuleIndex = shown->onlineIndex;
    tapped = Describe(*shown);
  }
  if (Run(tapped) == kRefused) return;
  gnCurrentModuleID = tapped.id;
  SaveModuleData(1, 1, 1, tapped.id, "");
}

// ---- The buttons above the tiles

void OpenUserHome() {
  if (!gKUserHomeView.on.Create) {
    KRDebugFunction("ui/first_page_commands", __LINE__, "the personal space is still to come\n");
    return;
  }
  gnEffectState = 3;
  if (gpCurClientView) gpCurClientView->Destroy();
  gpCurClientView = &gKUserHomeView;
  PublishOpenWindows();
  gnKaraokOffset = 0;
  gKUserHomeView.Create();
  gKUserHomeView.Initialize();
  gKUserHomeView.Draw();
  gKUserHomeView.Show();
  CountButton("A100000026");
}

void ToggleMessages() {
  if (gpCurSecondaryTopMenu) return CloseSecondaryTopMenu();
  if (gpCurTopMenu) {
    if (!PaymentIsOpen()) CloseTopMenu();
    return;
  }
  OpenTopMenu(kMessageCentreMenu, {.show = kShowWithNeighbours});
  CountButton("A100000023");
}

void OpenBill() {
  gnHomeDrinkFlag = 0;
  SwitchView(CLIENTVIEW_NEWDRINKBILLLIST, {.show = kShowAgain, .keepPage = true});
  CountButton("A100000033");
}

void OpenRedPackets() {
  CloseTopMenu();
  if (nRedPacketTime <= 0) return;
  OpenTopMenu(kPhoneAppendMenu, {.show = kShowWithNeighbours, .afterCreate = [](WindowRecord& menu) {
                                   menu.dwTopID = kRedPacketPromptPopUp;
                                 }});
  CountButton("A100000022");
}

void PressHeadButton(uint32_t button) {
  if (gBoxType == kClientBox) return;
  switch (button) {
    case kUserHomeButton:
      return OpenUserHome();
    case kMessagesButton:
      return ToggleMessages();
    case kBillButton:
      return OpenBill();
    case kRedPacketButton:
      return OpenRedPackets();
  }
}

}  // namespace

int MainViewHandleLBtnUp(WindowRecord&, uint32_t command) {
  IsTileButton(command) ? TapTile((command & 0xFFFF) - 1) : PressHeadButton(command);
  return 1;
}

}  // namespace ktv
