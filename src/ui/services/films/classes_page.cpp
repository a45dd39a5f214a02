// The classes of films on one strip: two wide tiles at the left, then up to twelve tall ones, each a class or
// a single film.

#include <algorithm>
#include <memory>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/draw_codes.h"
#include "ui/home/label_page.h"
#include "ui/lists/list_frame.h"
#include "ui/services/films/films.h"
#include "ui/services/films/purchase.h"
#include "ui/services/films/tiles.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"
#include "widget/window_ids.h"

namespace ktv::films {

namespace {

constexpr char kSource[] = "ui/films/classes_page";
constexpr size_t kWideTiles = 2, kMostTiles = 14;
constexpr int kPitch = 285, kTallOnScreen = 3;

struct [[gnu::packed]] MovieClassInfo {
  enum Kind : int32_t { kClass = 0, kFilm = 1 };
  int32_t nID, nType, SelectFlag, nMoviePayType;
  char szMovieClassName[32], pImage[128];
};
static_assert(sizeof(MovieClassInfo) == 176);

std::vector<MovieClassInfo> classes;

KMRect PlaceOfTile(size_t n) {
  if (n < kWideTiles) return {40, n == 0 ? 160 : 345, 327, 165};
  return {417 + int(n - kWideTiles) * kPitch, 165, 245, 375};
}

void PaintTile(HDC to, const KMRect& box, const MovieClassInfo& tile) {
  const bool isFilm = tile.nType == MovieClassInfo::kFilm;
  if (!DrawFilmTile(to, box, gbk::Field(tile.pImage), {kMovieClassPage}, isFilm ? tile.nMoviePayType : 0,
                    isFilm ? tile.SelectFlag : 0))
    KRDebugFunction(kSource, __LINE__, "Movie Class  KRInitDcWithPngPic fail!!!");
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  const auto found =
      Query<MovieClassInfo>(Ask::kCloudSongs, CommandText("GetKTVMovieClassInfo roomip:%s", m_szMyIP));
  if (found.empty()) KRDebugFunction(kSource, __LINE__, "MovieType Get Class data error or Data is null");
  classes.assign(found.begin(), found.begin() + std::min(found.size(), kMostTiles));
  std::vector<KMRect> places;
  for (size_t n = 0; n < classes.size(); ++n) places.push_back(PlaceOfTile(n));
  StartTileSheet(view, std::move(places), (int(classes.size()) - int(kWideTiles) - kTallOnScreen) * kPitch,
                 {.flingMessage = DRAWMSG_MOVMODTYPEMOVE,
                  .stretch = 240,
                  .top = view.rcWindow.top,
                  .bottom = view.rcWindow.bottom},
                 [tiles = classes](HDC to, size_t n, const KMRect& box) { PaintTile(to, box, tiles[n]); });
  return 1;
}

int Draw(WindowRecord& view, int target) {
  if (target == kButtonsOnly) return 0;
  ShowAllButtons(view);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  DrawPageCounter(0, 0);
  UploadEdge();
  Tiles().RepaintAll();
  return 1;
}

void IdlePro(WindowRecord&, int copy) {
  FrameLock frame;
  BeginListFrame();
  Tiles().Draw();
  PutEdge();
  if (copy) GFX3D_GetDisplay();
}

void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button) DrawEdgeButton(view, *button, button->wState);
  ShowTilePage(view, code);
}

void TapTile(size_t n) {
  const MovieClassInfo tile = classes[n];
  if (n < kWideTiles || tile.nType == MovieClassInfo::kClass) {
    gnIsMovieLabelFlag = gnMovieWayToMovListlFg = 1;
    gnMovieClassValue = int(tile.nID);
    SwitchView(kLabelView, {.show = kShowAgain, .caption = "电影列表"});
  } else if (tile.nType == MovieClassInfo::kFilm) {
    gnMovieWayToMovDetailFg = kFilmFromClasses;
    SwitchView(kLabelMovieView, {.userData = int32_t(tile.nID), .caption = "电影详情"});
  }
}

int HandleLBtnUp(WindowRecord&, uint32_t command) {
  if (command == kBackCommand) OpenMainPage();
  if (command == kHomeCommand) LeaveForFirstPage();
  if (command == kTileCommand && TappedTile()) TapTile(*TappedTile());
  return 1;
}

void Destroy(WindowRecord& view) {
  EndTiles();
  classes.clear();
  ForgetPage(view);
  KR3D_UpdateBGSurface();
}

}  // namespace

}  // namespace ktv::films

void ktv::ViewMovieModuleTypeCreate(WindowRecord& view) {
  using namespace films;
  AddBackAndHome(view);
  SetUpTilePage(view, {.Destroy = Destroy,
                       .Initialize = Initialize,
                       .HandleLBtnUp = HandleLBtnUp,
                       .Draw = Draw,
                       .Show = Show,
                       .IdlePro = IdlePro});
  KR3D_UpdateBGSurface();
  gLeftTopPanel.Draw();
}
