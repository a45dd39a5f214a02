#include "ui/home/label_page.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/draw_codes.h"
#include "ui/bars/labels.h"
#include "ui/home/modules.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/band_pen.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/picture_store.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv {

SharedInt gnMovieClassValue{0}, gnMovieWayToMovListlFg{0}, gnMovieWayToMovDetailFg{0};

namespace {

constexpr char kSource[] = "ui/label_page";
constexpr int kLeft = 40, kTop = 160, kWidth = 240, kHeight = 370, kPitch = 280;
constexpr int kPageTop = 80, kPageBottom = 610;
constexpr int kWholeTiles = 4, kOnScreen = 5;

// The tiles' buttons: six from the first on the screen, and the one before them.
constexpr uint32_t kFirstTile = 0x11304001;
constexpr int kTileButtons = 7;
constexpr int ColumnOf(int button) { return button == kTileButtons - 1 ? -1 : button; }

struct [[gnu::packed]] LabelMovieListRecord {
  int32_t nMovieID;
  int32_t selected;
  char poster[128];
  int32_t charge;
};
static_assert(sizeof(LabelMovieListRecord) == 140);

// What the row shows: one of the two. The top bar may load its sections anew meanwhile.
struct Tiles {
  std::vector<LabelModule> modules;
  std::vector<LabelMovieListRecord> films;
};
std::shared_ptr<const Tiles> shown;

ColumnBand& Row() {
  static ColumnBand band("section", {.rows = 1,
                                     .left = kLeft,
                                     .top = kTop,
                                     .width = kWidth,
                                     .height = kHeight,
                                     .pitch = kPitch,
                                     .slot = 180,
                                     .places = 3 * kWholeTiles,
                                     .before = kWholeTiles,
                                     .fling = {.cap = 60},
                                     .stretch = 240,
                                     .flingStopsAtEnd = true,
                                     .restAtEnd = 160});
  return band;
}

// ---- Painting a tile

void PaintModule(HDC to, const LabelModule& module) {
  if (module.hdc)
    KRBitBlt(to, 0, 0, std::min(module.width, kWidth), std::min(module.height, kHeight), module.hdc.get(), 0,
             0);
}

void PostersHaveCome() {
  Row().RepaintAll();
  gClientView[kLabelView].Show();
}

void PaintFilm(HDC to, const LabelMovieListRecord& film) {
  const KMRect box = {0, 0, kWidth, kHeight};
  if (!DrawFilmTile(to, box, gbk::Field(film.poster), {kLabelPage, PostersHaveCome}, film.charge,
                    film.selected))
    KRDebugFunction(kSource, __LINE__, "Label Movie  KRInitDcWithPngPic fail");
}

// ---- Data

std::vector<LabelMovieListRecord> AskFilms() {
  const auto films = Query<LabelMovieListRecord>(
      Ask::kCloudSongs,
      CommandText("GetKTVMovieListInfo_New roomip:%s classid:%d", m_szMyIP, int(gnMovieClassValue)));
  DebugLog(kSource, __LINE__, "label movie list nMovieTotal ================== %d", int(films.size()));
  if (films.empty()) KRDebugFunction(kSource, __LINE__, "Movie Get data error or Data is null");
  for (const LabelMovieListRecord& film : films) DebugLog(kSource, __LINE__, "film %d", film.nMovieID);
  return {films.begin(), films.end()};
}

std::vector<LabelModule> ModulesOf(intptr_t section) {
  const LabelList labels = ActiveLabels();
  if (!labels || size_t(section) >= labels->size()) return {};
  return (*labels)[size_t(section)].modules;
}

int Initialize(WindowRecord& view, intptr_t section, intptr_t, intptr_t) {
  EndMotions();
  shown = std::make_shared<const Tiles>(gnIsMovieLabelFlag ? Tiles{{}, AskFilms()}
                                                           : Tiles{ModulesOf(section), {}});
  view.lDBTotal = int(shown->modules.size() + shown->films.size());
  Row().Start(view,
              {.columns = view.lDBTotal, .onScreen = kOnScreen, .paint = [tiles = shown](HDC to, int n) {
                 tiles->films.empty() ? PaintModule(to, tiles->modules[size_t(n)])
                                      : PaintFilm(to, tiles->films[size_t(n)]);
               }});
  return 1;
}

// ---- Drawing

int Draw(WindowRecord& view, int target) {
  if (target == kButtonsOnly) return 0;
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  DrawPageCounter(0, 0);
  UploadEdge();
  Row().Paint(0, kOnScreen);
  Row().PaintAhead(kTowardsStart);
  Row().PaintAhead(kTowardsEnd);
  return 1;
}

void IdlePro(WindowRecord&, int copy) {
  FrameLock frame;
  BeginListFrame();
  Row().Draw();
  PutEdge();
  if (copy) GFX3D_GetDisplay();
}

void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button) {
    if (!button->hBitmap) return;  // a tile
    DrawEdgeButton(view, *button, button->wState);
  } else if (code == kShowSpringEnd || code == kShowSpringStart) {
    return Row().SpringBack();
  } else if ((code & 0xffff) == kKeepShowing) {
    return ShowUnderPopUp(view);
  }
  FrameLock frame;
  IdlePro(view, 0);
  ShowListFrame();
}

// ---- Commands

void GoBack() {
  if (gnCurLable == gnMovieLabelFlag && gnMovieWayToMovListlFg == 1 &&
      SwitchView(kMovieClassView, {.caption = "电影分类"}))
    return;
  gnCurLable = 0;
  SwitchView(kMainView);
}

void OpenFilm(int32_t id) {
  if (RefusedOnClientBox()) return;
  gnMovieWayToMovDetailFg = kFilmFromList;
  SwitchView(kLabelMovieView,
             {.caption = "电影详情", .afterCreate = [id](WindowRecord& page) { page.llUserData = id; }});
}

void TapTile(int n) {
  const std::shared_ptr<const Tiles> tiles = shown;  // the page goes meanwhile
  if (!tiles) return;
  if (size_t(n) < tiles->films.size()) return OpenFilm(tiles->films[size_t(n)].nMovieID);
  if (size_t(n) >= tiles->modules.size()) return;
  const LabelModule& module = tiles->modules[size_t(n)];
  DebugLog(kSource, __LINE__, "label module ID pQueanList[%d].nModuleNodeType === %d", n,
           int(module.nModuleNodeType));
  OpenModule(module);
}

int HandleLBtnUp(WindowRecord&, uint32_t command) {
  if (command == kBackCommand) GoBack();
  if (command == kHomeCommand) LeaveForFirstPage();
  if (command - kFirstTile < kTileButtons) TapTile(Row().First() + ColumnOf(int(command - kFirstTile)));
  return 1;
}

constexpr BandPen kPen = {.band = Row,
                          .top = kPageTop,
                          .bottom = kPageBottom,
                          .itemsTop = kTop - 1,
                          .itemsBottom = kTop + kHeight + 1,
                          .flingMessage = DRAWMSG_LABELMOVE};

void Destroy(WindowRecord& view) {
  StopDrawThread();
  Row().End();
  shown.reset();
  ForgetPage(view);
  KR3D_UpdateBGSurface();
}

}  // namespace

bool DrawFilmTile(HDC to, const KMRect& box, std::string_view poster, const PictureWatcher& watcher,
                  int charge, int selected) {
  constexpr int kFree = 2, kSelectedBadge = 5, kFreeBadge = 6;
  const PictureState state =
      DrawPicture(to, box, poster, watcher, {.fit = Fitting::kOwnSize, .corners = Rounding::kLarge});
  if (state == PictureState::kThere && (charge == kFree || selected == 1))
    LayAt(to, box.x, box.y, gLabelMovie_Detail_st[charge == kFree ? kFreeBadge : kSelectedBadge].hDC);
  return state != PictureState::kMissing;
}

void LabelViewCreate(WindowRecord& view) {
  view.on.Destroy = Destroy;
  view.on.Initialize = Initialize;
  UseBandPen<kPen>(view.on);
  view.on.HandleLBtnUp = HandleLBtnUp;
  view.on.Draw = Draw;
  view.on.Show = Show;
  view.on.IdlePro = IdlePro;
  view.lPageSize = kWholeTiles;
  view.pNavigation = &gNavigationView;
  ShowAllButtons(view);
  SetKeyBoardShowType(KEYBOARD_NONE);
  KR3D_UpdateBGSurface();
  gLeftTopPanel.Draw();
}

void InitViewLabelHotspot(WindowRecord& view) {
  for (int n = 0; n < kTileButtons; ++n) {
    const int left = kLeft + ColumnOf(n) * kPitch;
    Hotspot& tile = view.Hotspots().emplace_back();
    tile.dwID = kFirstTile + uint32_t(n);
    tile.wFlags = kLive | kStateFrame | kPressedFrame;
    tile.rcHotspot = {left, kTop - kPageTop, left + kWidth, kTop - kPageTop + kHeight};
  }
  AddBackAndHome(view);
}

}  // namespace ktv
