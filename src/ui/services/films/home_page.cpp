// The films' home page: what it loads, and what its buttons do.

#include <algorithm>
#include <utility>

#include "device/log.h"
#include "ktv/cloud/film_service.h"
#include "ktv/cloud/statistics.h"
#include "ktv/room/room_state.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/services/films/films.h"
#include "ui/services/films/home.h"
#include "ui/services/films/look.h"
#include "ui/services/films/purchase.h"
#include "ui/services/films/tiles.h"
#include "ui/window/background.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "widget/window_ids.h"

namespace ktv::films {

// The state shared by the loading, tap and search handlers. Initialize empties modules and films
// and then fills just one of them, so which pointer is set tells TapTile what kind of tile was
// tapped.
Home home;

namespace {

constexpr char kSource[] = "ui/films/home_page";
constexpr char kResultCaption[] = "搜索结果";
// GoBack compares only with kFromOutside; zero and kFromThisPage both lead back to the films'
// first page.
enum WayToList { kFromThisPage = 1, kFromOutside = 2 };

WindowRecord& View() { return gClientView[kMovieHomeView]; }
bool IsPartnerChosen() { return getMovieType() == kPartnerLibrary; }

// The cast turns a negative selection into a huge index, so one comparison covers both ends. The
// result is null while there are no categories, and callers have to test for that.
const MovieTypeInfo* Chosen() {
  const size_t n = size_t(gnMovieNaviSelected);
  return n < home.categories.size() ? &home.categories[n] : nullptr;
}

// ---- Loading

void LoadCategories(WindowRecord& view) {
  // The whole vector is replaced, so a pointer got earlier from Chosen() must not be used after
  // this.
  home.categories = GetNewMovieTypeNaviData();
  AddMovieTypeNaviHotspotToView(view);
}

// What the band can't carry is left out.
bool IsOutOfPlace(const MovieFirstPageModule& tile) {
  constexpr int kLongestSheet = 1 << 20;
  const KRRect& page = View().rcWindow;
  // The height is compared with the room left below nY instead of adding nY and nH, which could
  // overflow on a wild value. With a page bottom of 700, a tile at nY 600 may be at most 100 high.
  return tile.nW < 1 || tile.nW > kPanelWidth || tile.nX < -kPanelWidth || tile.nX > kLongestSheet ||
         tile.nH < 1 || tile.nY < page.top || tile.nH > page.bottom - tile.nY;
}

void LoadFirstPage() {
  gnMovieNaviSelected = 0;
  auto reply = AskFirstPageModules();
  // Asked before the misplaced tiles are erased: the message is for an empty reply, not for one
  // whose tiles were all left out.
  if (reply.list.empty()) TellOfMissingData(reply.message);
  std::erase_if(reply.list, IsOutOfPlace);
  home.modules = std::make_shared<const std::vector<MovieFirstPageModule>>(std::move(reply.list));
}

// For a search result the id is ignored and home.sought is used. A failed search brings up no
// message here; the recommended films are fetched when FoundNothing() holds. The list is stored
// even after a failure, so films is non-null afterwards.
void LoadList(int id) {
  auto reply = home.IsResult() ? SearchFilms(home.sought) : AskFilmsOf(id);
  if (reply.code != kFilmReplyOk && !home.IsResult()) TellOfMissingData(reply.message);
  home.films = std::make_shared<const std::vector<MovieListItem>>(std::move(reply.list));
  if (home.FoundNothing()) home.recommended = GetRecommendNewMovieListDataForClientView({}, "");
}

// view.dwTopID decides what gets loaded, so it must be set before this runs. The id is kept in
// home.listId so that ReloadHome can ask for the same list again.
int Initialize(WindowRecord& view, intptr_t id, intptr_t, intptr_t) {
  home.modules.reset();
  home.films.reset();
  home.recommended.clear();
  home.listId = int(id);
  view.dwTopID == kMovieFirstPage ? LoadFirstPage() : LoadList(home.listId);
  // A search result leaves the selected tab alone, because LeaveResult goes back to it. Among
  // categories with equal ids the last one wins, as the loop doesn't stop at a match.
  if (view.dwTopID == kMovieClassListPage && !home.IsResult()) {
    for (size_t n = 0; n < home.categories.size(); ++n)
      if (home.categories[n].nID == id) gnMovieNaviSelected = int(n);
  }
  // A topic has its own background, put in home.background by TapModule or by the create function,
  // so it must not be overwritten here. Without categories the former background stays.
  if (view.dwTopID != kMovieTopicListPage) {
    if (Chosen())
      home.background = Chosen()->szBGUrl;
    else
      KRDebugFunction(kSource, __LINE__, "ERROR:new movie navi data NULL");
  }
  StartHomeTiles(view);
  return 1;
}

// Shows the page again from the data already loaded; nothing is fetched.
void Refresh(WindowRecord& view, int32_t code = kShowAgain) {
  view.Draw();
  view.Show(nullptr, code);
}

// Turns the same window into another of its pages. The mode has to be in dwTopID before
// view.Initialize, which picks the loader by it, and the drawing has to follow the loading.
void SwitchMode(uint32_t mode, const std::string& caption, int id) {
  WindowRecord& view = View();
  EndMotions();
  view.dwTopID = mode;
  PublishOpenWindows();
  UpdateLeftTopSurface(caption);
  view.Initialize(id);
  view.Draw();
  view.Show(nullptr, kShowAgain);
}

// ---- Categories and tiles

void CountVisit(const std::string& name, bool isPartner) {
  SaveMovieMaiDianData(4, 0, "", "", name.c_str(), CompanyName(isPartner), 0);
}

void ShowCategory(size_t n, bool asFirstPage) {
  // Only the partner library's lists carry a type name; for other lists it is emptied, so that no
  // earlier name lingers.
  if (!asFirstPage) szSMTypeName = IsPartnerChosen() ? home.categories[n].szName : "";
  ChooseCategory(n, asFirstPage);
}

void TapTab(size_t n) {
  if (n >= home.categories.size()) return;
  CountVisit(home.categories[n].szName, IsPartnerChosen());
  ShowCategory(n, home.categories[n].nIsFirstPage);
}

// Category 0 gives the caption because LoadFirstPage selects index 0.
void ShowFirstPage(const char* captionWithoutCategories) {
  SwitchMode(kMovieFirstPage, home.categories.empty() ? captionWithoutCategories : home.categories[0].szName,
             0);
}

// The module is taken by value on purpose: SwitchMode runs Initialize, which resets home.modules,
// and a reference into that list could dangle while its name and id are still in use.
void TapModule(MovieFirstPageModule module) {
  if (module.nType == MovieFirstPageModule::kFilm) return OpenMovieDetail(module.key, kFromFirstPage);
  if (module.nType != MovieFirstPageModule::kTopic)
    return DebugLog(kSource, __LINE__, "非电影单片模块，也非专题分类模块 nIsMovieSpecialType == %d\n",
                    module.nType);
  CountVisit(module.szName, false);
  home.topic = module.szName;
  home.background = module.szBGUrl;
  home.showsSearchBox = false;
  gnWayToMovieSpecTypeList_New = kFromThisPage;
  SwitchMode(kMovieTopicListPage, module.szName, module.key.nID);
}

void LogFilm(const char* list, const MovieListItem& film, size_t n) {
  DebugLog(kSource, __LINE__,
           "%s -> 电影详情 MovieName === %s nItem == %d nMovieID == %d selectedflag == %d\n", list,
           film.szName.c_str(), int(n), film.key.nID, int(film.key.nIsBelongtoSM));
}

// The tapped index is used as it comes, so it must belong to the list now loaded.
void TapTile(const WindowRecord& view) {
  const std::optional<size_t> n = TappedTile();
  if (!n) return;
  if (home.modules) return TapModule((*home.modules)[*n]);
  const bool isTopic = view.dwTopID == kMovieTopicListPage;
  LogFilm(isTopic ? "专题分类列表" : "普通分类列表", (*home.films)[*n], *n);
  OpenMovieDetail((*home.films)[*n].key, isTopic ? kFromTopic : kFromCategory);
}

void TapRecommended(size_t n) {
  CountButton("A100000056");
  // The places for recommended films are fixed in number, so a tap may fall on one that no film
  // fills.
  if (n >= home.recommended.size()) return;
  LogFilm("专题分类列表", home.recommended[n], n);
  OpenMovieDetail(home.recommended[n].key, kFromCategory);
}

// At the end the last column is brought wholly onto the screen.
void TurnPage(WindowRecord& view, bool onwards) {
  // Going back first aligns to a page start. With 12 tiles a page and tile 17 first, inside is 5,
  // so one step back goes to tile 12 and the next to tile 0. The page size must not be zero, since
  // the remainder is taken before any check.
  const int page = view.lPageSize, inside = Tiles().First() % page;
  if (view.lDBTotal <= page) return;
  EndMotions();
  Tiles().Scroll(onwards ? page : inside ? -inside : -page);
  if (onwards && Tiles().OnLastPage()) Tiles().Drag(Tiles().MaxOffset() - Tiles().Offset());
  view.Show();
}

// The tap is counted even if nothing changes. The new type is set and the categories are reloaded
// before the first page is shown, because its caption and background come from them.
void ChooseLibrary(WindowRecord& view, MovieType library) {
  CountButton(library == kOwnLibrary ? "A100000051" : "A100000052");
  if (library == getMovieType() || (library == kPartnerLibrary && home.categories.empty())) return;
  setMovieType(library);
  LoadCategories(view);
  ShowFirstPage("电影首页");
}

// The library's state is fetched again before it is judged: no library gives a message, one
// already bought only redraws the page, and otherwise the package is offered.
void BuyPackageHere(WindowRecord& view) {
  CountButton("A100000053");
  if (!gRoom.TakesOrders()) return;
  if (gnMovieAppState != kFilmAppBound) {
    KRDebugFunction(kSource, __LINE__, "gnMovieAppState 未绑定成功，无法购买电影");
    return KRMessageBox("绑定尚幕服务器失败\t无法购买电影!!", kFailure);
  }
  GetMovieLeftNaviData();  // it may have been bought since, at the room's other box too
  const auto library = PartnerLibrary();
  if (!library) return KRMessageBox(kNoPayState, kFailure);
  library->isbuy ? Refresh(view) : OfferPackage();
}

// ---- Search

void Search() {
  CountButton("A100000045");
  if (home.typed.empty()) return;
  // Recorded only when leaving an ordinary page, so a second search made from the results still
  // returns to where the first one began.
  if (!home.IsResult()) home.searchBeganOnFirstPage = View().dwTopID == kMovieFirstPage;
  // Moves the text into sought, which LoadList searches by, and leaves the input field empty for
  // the next search.
  home.sought = std::exchange(home.typed, {});
  home.showsSearchBox = false;
  SwitchMode(kMovieClassListPage, kResultCaption, 0);
}

void OpenKeyboard(WindowRecord& view) {
  constexpr int kLongestName = 60;
  home.showsSearchBox = true;
  Refresh(view);
  // The callbacks capture nothing and fetch the window through View(), so they don't depend on
  // this call's reference staying valid.
  OpenSpellingKeyboard(kTaxiSpellMenu, {.text = home.typed,
                                        .most = kLongestName,
                                        .changed =
                                            [](const char* text) {
                                              home.typed = text;
                                              Refresh(View(), kKeepShowing);
                                            },
                                        .confirmed =
                                            [](const char* text) {
                                              // The keyboard is closed before Search switches the
                                              // page. Confirming an empty text just closes it.
                                              home.typed = text;
                                              CloseSpellingKeyboard();
                                              if (!home.typed.empty()) Search();
                                            },
                                        .closed =
                                            [] {
                                              // The box stays on the page as long as it holds
                                              // text.
                                              home.showsSearchBox = !home.typed.empty();
                                              View().Draw();
                                            }});
}

// The sought text is cleared before the switch, since LoadList would search with it again while
// IsResult() holds.
void LeaveResult() {
  home.sought.clear();
  home.typed.clear();
  home.showsSearchBox = false;
  if (!Chosen()) return ShowFirstPage("电影首页");
  ShowCategory(size_t(gnMovieNaviSelected), home.searchBeganOnFirstPage);
}

// ---- Commands

void GoBack(const WindowRecord& view) {
  if (home.IsResult()) return LeaveResult();
  if (view.dwTopID == kMovieFirstPage) return OpenMainPage();
  const bool isTopic = view.dwTopID == kMovieTopicListPage;
  // The way in is read and zeroed in one step, so coming from outside sends the user to the main
  // page once; a later return goes to the first page unless the value is set anew.
  if ((isTopic ? gnWayToMovieSpecTypeList_New : gnWayToMovieCommTypeList_New).exchange(0) == kFromOutside)
    return OpenMainPage();
  ShowFirstPage(isTopic ? "电影首页" : "电影分类");
}

bool TurnsPage(const WindowRecord&, uint32_t command) {
  return GroupOf(command) == kPreviousGroup || GroupOf(command) == kNextGroup;
}

void RunSkinButton(WindowRecord& view, uint32_t group) {
  if (group == kPreviousGroup || group == kNextGroup) TurnPage(view, group == kNextGroup);
  if (group == kBackGroup) GoBack(view);
  if (group == kHomeGroup) OpenMainPage();
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog(kSource, __LINE__, "ViewMovieFirstPageAndTypeHandleLBtnUp dwID ============== 0x%x\n", command);
  switch (command) {
    case kTileCommand:
      TapTile(view);
      break;
    case kMoreTabs:
      CountButton("A100000054");
      OpenTopMenu(kMovieNavigationMenu);
      break;
    case kOwnLibraryButton:
    case kPartnerLibraryButton:
      ChooseLibrary(view, command == kOwnLibraryButton ? kOwnLibrary : kPartnerLibrary);
      break;
    case kSearchButton:
    case kSearchField:
      CountButton("A100000044");
      OpenKeyboard(view);
      break;
    case kDeleteSearch:
      home.typed.clear();
      OpenKeyboard(view);
      break;
    case kMagnifier:
      Search();
      break;
    case kBuyPackage:
      BuyPackageHere(view);
      break;
    default:
      // The subtraction is unsigned, so a command below kFirstRecommended wraps to a huge number
      // and fails the same test as one beyond the last place. kFirstRecommended + 3 gives index 3.
      if (IsTab(command))
        TapTab(command - kFirstTab);
      else if (command - kFirstRecommended < kMostRecommended)
        TapRecommended(command - kFirstRecommended);
      else
        RunSkinButton(view, GroupOf(command));
  }
  return 1;
}

// The tiles and layers are ended before the home state is emptied. The background restored last is
// the one saved on creation.
void Destroy(WindowRecord& view) {
  EndTiles();
  DropHomeLayers();
  home = {};
  view.pHotspot.reset();
  ForgetPage(view);
  RestoreBackground(&view);
}

}  // namespace

// The index must lie within home.categories; TapTab and LeaveResult check it beforehand.
void ChooseCategory(size_t n, bool asFirstPage) {
  const MovieTypeInfo category = home.categories[n];
  gnMovieNaviSelected = int(n);
  if (!asFirstPage) gnWayToMovieCommTypeList_New = kFromThisPage;
  SwitchMode(asFirstPage ? kMovieFirstPage : kMovieClassListPage, category.szName, category.nID);
}

// Brings the page back without Initialize, so the lists loaded earlier are shown again. Only the
// caption is worked out anew, from the topic, the search or the chosen category.
void ReturnToHome() {
  WindowRecord& view = View();
  gpCurClientView = &view;
  PublishOpenWindows();
  if (view.dwTopID == kMovieTopicListPage)
    UpdateLeftTopSurface(home.topic);
  else
    UpdateLeftTopSurface(home.IsResult() ? kResultCaption : Chosen() ? Chosen()->szName : "电影首页");
  view.Draw();
  view.Appear();
}

// Does nothing while another window is the current one. Otherwise the present mode and list id are
// loaded afresh.
void ReloadHome() {
  WindowRecord& view = View();
  if (gpCurClientView != &view) return;
  view.Initialize(home.listId);
  Refresh(view);
}

}  // namespace ktv::films

void ktv::ViewMovieFirstPageAndTypeCreate(WindowRecord& view) {
  using namespace films;
  // An unknown mode falls back to the first page, so later code meets only the three known ones.
  if (view.dwTopID != kMovieClassListPage && view.dwTopID != kMovieTopicListPage)
    view.dwTopID = kMovieFirstPage;
  // A topic opened this way hasn't passed through TapModule, so its name and background are taken
  // over here.
  if (view.dwTopID == kMovieTopicListPage) {
    home.background = gszMovieTopicBackground;
    home.topic = view.czNavigation;
  }
  SaveBackground(&view);
  view.pHotspot.reset();
  if (!LoadHotspots("Public.hst", view, 0))
    KRDebugFunction(kSource, __LINE__, "MovieFisrtPage Public.hst parse FAILED...");
  SetUpTilePage(view, {.Destroy = Destroy,
                       .Initialize = Initialize,
                       .HandleLBtnUp = HandleLBtnUp,
                       .Draw = ViewMovieFirstPageAndTypeDraw,
                       .Show = ViewMovieFirstPageAndTypeShow,
                       .IdlePro = ViewMovieFirstPageAndTypeIdlePro,
                       .Counts = TurnsPage});
  home.hasLibraries = IsHaveSMServer();
  MakeHomeLayers();
  // The type is settled before LoadCategories fills the tabs.
  setMovieType(home.hasLibraries ? kOwnLibrary : kNoPartnerLibrary);
  if (home.hasLibraries)
    GetMovieLeftNaviData();
  else
    KRDebugFunction(kSource, __LINE__, "gnHaveSMServer == 0 No SM Server !!!!!!");
  AddMovieTypeSelectHotspotToView(view);
  LoadCategories(view);
}
