// How the films' home page looks: tabs along the top, the libraries at the left, the tiles, and below them
// the package's price and the page counter. All but tiles and counter is drawn into the pages' layer, of
// which the frames show some pieces.

#include <algorithm>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "gfx3d/object.h"
#include "ktv/cloud/film_service.h"
#include "ktv/draw_codes.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/picture_store.h"
#include "ui/services/films/home.h"
#include "ui/services/films/look.h"
#include "ui/services/films/tiles.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/window_ids.h"

namespace ktv::films {

namespace {

constexpr int kBarTop = 100, kTabsRight = 1210, kSheetRight = 1240;
constexpr KRPoint kDeletePlace = {775, kBarTop}, kMagnifierPlace = {810, kBarTop};
constexpr int kClassColumns = 4, kTopicColumns = 7, kTopicPosterHeight = 228;
constexpr uint32_t kPale = 0xFFE3E2E0, kPriceColour = 0xFFF66508;

const PicDcInfo& Pic(HomePicture n) { return gNewMovie_Pic[n]; }
int StripWidth() { return Pic(kOwnLibraryPicture).nWidth; }
int StripShift() { return home.hasLibraries ? StripWidth() + 10 : 0; }  // tiles make room for the libraries
bool IsTopic(const WindowRecord& view) { return view.dwTopID == kMovieTopicListPage; }
bool ShowsLibraries(const WindowRecord& view) {
  return home.hasLibraries && !IsTopic(view) && !home.IsResult();
}
bool ShowsPackage(const WindowRecord& view) {
  return ShowsLibraries(view) && getMovieType() == kPartnerLibrary;
}

// ---- Pieces of the layer

struct Piece {
  int slot;
  KMRect place;
  bool (*isSeen)(const WindowRecord& view);
};
bool Always(const WindowRecord&) { return true; }
bool ShowsRecommended(const WindowRecord&) { return home.FoundNothing(); }
constexpr Piece kPieces[] = {
    {230, {0, kBarTop, kPanelWidth, 60}, Always}, {231, {0, 540, 532, 70}, ShowsPackage},
    {232, {40, 160, 120, 380}, ShowsLibraries},   {233, {930, 160, 310, 380}, ShowsRecommended},
    {234, {313, 312, 420, 40}, ShowsRecommended}, {235, {532, 540, 748, 70}, Always}};
constexpr int kCounterSlot = 236;
constexpr KMRect kCounter = {584, 553, 111, 28};

// Under the frame's lock.
std::string shownCounter;
MemoryDC counterSheet;
unsigned seenPieces = 0;

void Upload(const WindowRecord& view, const KRRect& changed) {
  FrameLock frame;
  seenPieces = 0;
  for (const Piece& piece : kPieces) {
    const auto [x, y, w, h] = piece.place;
    if (!piece.isSeen(view) || !gh3DImage[piece.slot]) continue;
    seenPieces |= 1u << (&piece - kPieces);
    if (x < changed.right && changed.left < x + w && y < changed.bottom && changed.top < y + h)
      GFX3D_Image_Update(gh3DImage[piece.slot], ghScrWithOutBGMemDC, x, y, w, h);
  }
}

// A last film of its own page is already seen at the edge of the one before.
std::string CounterText(const WindowRecord& view) {
  const int films = view.lDBTotal, size = view.lPageSize;
  if (view.dwTopID == kMovieFirstPage || films < 1) return {};
  const int pages = std::max(1, (films + size - 1) / size - (films % size == 1));
  const bool isAtEnd = Tiles().OnLastPage() && Tiles().Offset() > 0;
  return CommandText("%d/%d", isAtEnd ? pages : std::min(Tiles().First() / size + 1, pages), pages);
}

void UpdateNewMovieListPageCountDraw(const WindowRecord& view) {
  const std::string text = CounterText(view);
  if (text.empty() || !counterSheet || !gh3DImage[kCounterSlot]) return;
  if (std::exchange(shownCounter, text) != text) {
    ClearArea(counterSheet.get(), {0, 0, kCounter.w, kCounter.h});
    Canvas(counterSheet.get()).WriteCentred(kCounter.w / 2, 0, text, {0, 20, 0xFF787878});
    GFX3D_Image_Update(gh3DImage[kCounterSlot], counterSheet.get(), 0, 0, kCounter.w, kCounter.h);
  }
  PutObject(kCounterSlot, kCounter.x, kCounter.y);
}

// ---- Tiles

void WriteName(HDC to, int width, int y, const std::string& name, size_t bytes) {
  constexpr TextStyle kStyle = {0, 18, 0xFFB2B2B2};
  Canvas canvas(to);
  canvas.WriteCentred(width / 2, y, canvas.Shortened(name, kStyle, int(bytes) * kStyle.size / 2), kStyle);
}

void UpdateMovieCommTypeListDraw(HDC to, const KMRect& box, const MovieListItem& film) {
  if (!DrawPoster(to, box, film, kMovieHomePage)) return;
  const PicDcInfo& band = Pic(kNameBandPicture);
  LayScaled(to, {0, box.h - band.nHeight, box.w, band.nHeight}, band.hDC);
  WriteName(to, box.w, 315, film.szName, 20);
}

void UpdateMovieSpecTypeListDraw(HDC to, const KMRect& box, const MovieListItem& film) {
  if (DrawPoster(to, {0, 0, box.w, kTopicPosterHeight}, film, kMovieHomePage))
    WriteName(to, box.w, 238, film.szName, 16);
}

void PaintModule(HDC to, const KMRect& box, const MovieFirstPageModule& module) {
  constexpr PictureLook kAsItIs = {.fit = Fitting::kOwnSize};
  if (DrawPicture(to, box, module.szPicUrl, {kMovieHomePage}, kAsItIs) == PictureState::kThere)
    DrawPicture(to, box, module.szLTLabelUrl, {kMovieHomePage}, kAsItIs);
}

void StartFirstPage(WindowRecord& view) {
  std::vector<KMRect> places;
  int right = 0;
  for (const MovieFirstPageModule& module : *home.modules) {
    places.push_back({module.nX + StripShift(), module.nY, module.nW, module.nH});
    right = std::max(right, places.back().x + module.nW);
  }
  StartTileSheet(
      view, std::move(places), right - kSheetRight,
      {.flingMessage = DRAWMSG_MOVIEFIRSTPAGEMOVE, .clipLeft = home.hasLibraries ? StripWidth() + 40 : 0},
      [modules = home.modules](HDC to, size_t n, const KMRect& box) { PaintModule(to, box, (*modules)[n]); });
}

// ---- The layer

void SetButton(const WindowRecord& view, Hotspot& button) {
  const uint32_t command = button.dwID;
  const bool showsTabs = !IsTopic(view) && !home.IsSearching();
  const auto heldIf = [](bool isChosen) { return isChosen ? kHeld : kNormal; };
  constexpr uint32_t kSkinPackagesGroup = 0xA;
  if (IsTab(command))
    return SetLiveIf(button, showsTabs, heldIf(int(command - kFirstTab) == gnMovieNaviSelected));
  if (command - kFirstRecommended < kMostRecommended) return SetLiveIf(button, home.FoundNothing());
  switch (command) {
    case kMoreTabs:
    case kSearchButton:
      return SetLiveIf(button, showsTabs);
    case kOwnLibraryButton:
      return SetLiveIf(button, ShowsLibraries(view), heldIf(getMovieType() == kOwnLibrary));
    case kPartnerLibraryButton:
      return SetLiveIf(button, ShowsLibraries(view), heldIf(getMovieType() == kPartnerLibrary));
    case kDeleteSearch:
    case kMagnifier:
    case kSearchField:
      return SetLiveIf(button, home.IsSearching());
    case kBuyPackage: {
      const auto library = PartnerLibrary();
      return SetLiveIf(button, ShowsPackage(view), library && library->isbuy ? kDisabled : kNormal);
    }
  }
  if (GroupOf(command) == kPreviousGroup || GroupOf(command) == kNextGroup)
    return SetLiveIf(button, view.dwTopID != kMovieFirstPage && view.lDBTotal > 0);
  SetLiveIf(button, GroupOf(command) != kSkinPackagesGroup);
}

void WritePackage(HDC to, const MovieLeftNaviData& library) {
  constexpr int kTop = 545, kRight = 532;
  Canvas canvas(to);
  int x = 200;
  const auto write = [&](std::string_view text, uint32_t colour) {
    if (x < kRight) x = canvas.Write(x, kTop, text, {0, 24, colour}, kRight);
  };
  if (!library.isbuy) {
    write(CommandText("%s元", library.szSMPrice.c_str()), kPriceColour);
    return write(Shorten(library.szSMBuyHint, 22), kPale);
  }
  const std::string hint = StrTrim_Movie(library.szSMBoughtHint);
  const size_t open = std::min(gbk::Find(hint, '<'), hint.size());
  const size_t close = std::min(gbk::Find(hint, '>', open), hint.size());
  write(hint.substr(0, open), kPale);
  if (open < close) write(hint.substr(open + 1, close - open - 1), kPriceColour);
  if (close < hint.size()) write(hint.substr(close + 1), kPale);
}

void DrawSearchBox(HDC to) {
  constexpr TextStyle kText = {0, 16, 0xFF000000}, kCaret = {0, 16, kOrange};
  const int left = StripWidth() + 50, x = left + 24, y = kBarTop + 8;
  LayAt(to, left, kBarTop, Pic(kFieldPicture).hDC);
  Canvas canvas(to);
  if (home.typed.empty())
    canvas.Write(canvas.Write(x, y - 1, "|", kCaret), y, "请输入电影名", kText);
  else
    canvas.Write(canvas.Write(x, y, home.typed, kText) + 3, y - 1, "|", kCaret);
  LayAt(to, kDeletePlace.x, kDeletePlace.y, Pic(kDeletePicture).hDC);
}

void DrawButton(const WindowRecord& view, const Hotspot& button) {
  const KRRect place = PlaceOf(view, button.rcHotspot);
  const int height = place.bottom - place.top;
  KRBitBlt(ghScrWithOutBGMemDC, place.left, place.top, place.right - place.left, height, button.hBitmap.get(),
           0, FrameOf(button, button.wState) * height);
}

void KR3D_UpdateMovieBGSurface() {
  const StoredPicture stored =
      PictureAt(home.background, {kPanelWidth, kPanelHeight}, {kMovieHomePage}, {.fit = Fitting::kOwnSize});
  LayBackground(stored.picture.get());
  if (stored.state != PictureState::kOnItsWay) home.background.clear();
}

void NoteLocation(const WindowRecord& view) {
  const bool isPartner = getMovieType() == kPartnerLibrary;
  if (home.IsResult()) return SaveMovieLastLoacation("电影搜索界面", home.sought);
  if (IsTopic(view)) return SaveMovieLastLoacation("岚沐专题分类", isPartner ? "" : home.topic);
  if (size_t(gnMovieNaviSelected) >= home.categories.size()) return;
  const std::string& name = home.categories[size_t(gnMovieNaviSelected)].szName;
  if (view.dwTopID == kMovieFirstPage)
    return SaveMovieLastLoacation(isPartner ? "尚幕首页" : "岚沐首页", name);
  SaveMovieLastLoacation(isPartner ? "尚幕分类" : "岚沐普通分类", name);
}

}  // namespace

// ---- Buttons

void AddMovieTypeSelectHotspotToView(WindowRecord& view) {
  if (!home.hasLibraries) return;
  AddButton(view, kOwnLibraryButton, {40, 160}, Pic(kOwnLibraryPicture), kWithHeldFrame);
  AddButton(view, kPartnerLibraryButton, {40, 339}, Pic(kPartnerLibraryPicture), kWithHeldFrame);
  AddButton(view, kBuyPackage, {40, 540}, Pic(kPackagePicture), kWithDisabledFrame);
  AddButton(view, kSearchButton, {40, 105}, Pic(kSearchPicture));
  for (const uint32_t button : {kOwnLibraryButton, kPartnerLibraryButton, kSearchButton})
    view.Find(button)->wFlags &= ~kLive;  // until the Draw that first shows it
  const PicDcInfo &field = Pic(kFieldPicture), &cross = Pic(kDeletePicture),
                  &magnifier = Pic(kMagnifierPicture);
  AddArea(view, kSearchField,
          {StripWidth() + 50, kBarTop, field.nWidth - cross.nWidth - magnifier.nWidth, field.nHeight});
  AddArea(view, kDeleteSearch, {kDeletePlace.x, kDeletePlace.y, cross.nWidth, cross.nHeight});
  AddButton(view, kMagnifier, kMagnifierPlace, magnifier);
  AppendRecommendNewMovieHotSpotForClientView(view, kFirstRecommended);
}

int TabHeight() {
  constexpr int kBandPicture = 21, kWithoutIt = 44;
  return gpPngPic[kBandPicture] ? gpPngPic[kBandPicture]->mHeight : kWithoutIt;
}

Picture TabPicture(const std::string& name, int width, bool isFirst) {
  constexpr std::pair<int, uint32_t> kFrames[] = {{20, 0xFFA0A0A0}, {18, 0xFFA0A0A0}, {20, kWhite}};
  const int height = TabHeight();
  HDC picture = CreateCompatibleDCEx(ghDC, width, 3 * height);
  if (!picture) return nullptr;
  ClearArea(picture, {0, 0, width, 3 * height});
  int top = isFirst ? -3 : 0;
  for (const auto& [size, colour] : kFrames) {
    Canvas(picture).Write((width - int(name.size()) * size / 2) / 2, top + (height - size) / 2,
                          gbk::Cut(name, 12), {LanguageFont(1), size, colour, isFirst}, width);
    top += height;
  }
  return OwnPicture(picture);
}

void AddMovieTypeNaviHotspotToView(WindowRecord& view) {
  view.Hotspots().remove_if(
      [](const Hotspot& button) { return IsTab(button.dwID) || button.dwID == kMoreTabs; });
  int left = home.hasLibraries ? Pic(kSearchPicture).nWidth + 69 : 20;
  for (home.tabs = 0; home.tabs < home.categories.size(); ++home.tabs) {
    const std::string& name = home.categories[home.tabs].szName;
    const int width = int(name.size()) * 10 + 40;
    if (left + width > kTabsRight) {
      AddButton(view, kMoreTabs, {kTabsRight, 110}, Pic(kMorePicture)).wFlags &= ~kLive;
      return;
    }
    Hotspot& tab = AddArea(view, kFirstTab + uint32_t(home.tabs), {left, kBarTop, width, TabHeight()});
    tab.wFlags = kWithHeldFrame;  // live from the Draw that first shows it
    tab.hBitmap = TabPicture(name, width, home.tabs == 0);
    left += width;
  }
}

// ---- The page

void StartHomeTiles(WindowRecord& view) {
  if (home.modules) return StartFirstPage(view);
  const auto paint = [films = home.films, isTopic = IsTopic(view)](HDC to, size_t n, const KMRect& box) {
    (isTopic ? UpdateMovieSpecTypeListDraw : UpdateMovieCommTypeListDraw)(to, box, (*films)[n]);
    // A poster that comes while the row moves is not seen before it stands: a fling must find them there.
    const size_t next = n + (isTopic ? kTopicColumns : kClassColumns);
    if (next < films->size())
      PictureAt((*films)[next].szPicUrl, {box.w, isTopic ? kTopicPosterHeight : box.h}, {kMovieHomePage});
  };
  if (IsTopic(view)) {
    return StartTileRow(view, {{40, 264, 152, 258}, 172, kTopicColumns, 156}, home.films->size(),
                        {.flingMessage = DRAWMSG_MOVIESPECTYPELISTMOVE, .stretch = 80}, paint);
  }
  const bool hasStrip = home.hasLibraries;
  StartTileRow(
      view, {{39 + StripShift(), 161, 241, 350}, 251, kClassColumns, hasStrip ? 106 : 46}, home.films->size(),
      {.flingMessage = DRAWMSG_MOVIECOMMTYPELISTMOVE, .clipLeft = hasStrip ? StripWidth() + 50 : 0}, paint);
}

void MakeHomeLayers() {
  FrameLock frame;
  for (const Piece& piece : kPieces) MakePictureSlot(piece.slot, piece.place.w, piece.place.h);
  MakePictureSlot(kCounterSlot, kCounter.w, kCounter.h);
  counterSheet.reset(CreateCompatibleDCEx(nullptr, kCounter.w, kCounter.h));
  shownCounter.clear();
  seenPieces = 0;
}

void DropHomeLayers() {
  FrameLock frame;
  for (const Piece& piece : kPieces) DropPictureSlot(piece.slot);
  DropPictureSlot(kCounterSlot);
  counterSheet.reset();
}

int ViewMovieFirstPageAndTypeDraw(WindowRecord& view, int target) {
  if (target == kButtonsOnly) return 0;
  NoteLocation(view);
  KR3D_UpdateMovieBGSurface();
  for (Hotspot& button : view.Hotspots()) SetButton(view, button);
  const HDC to = ghScrWithOutBGMemDC;
  ShowNoBGModuleHotspot(to, view);
  if (const auto library = PartnerLibrary(); library && ShowsPackage(view)) WritePackage(to, *library);
  if (home.IsSearching()) {
    DrawSearchBox(to);
    if (const Hotspot* magnifier = view.Find(kMagnifier); magnifier && magnifier->hBitmap)
      DrawButton(view, *magnifier);  // it lies on the box
  }
  if (home.FoundNothing()) {
    DrawRecommendNewMovieListViewForClientView(to, home.recommended, kMovieHomePage);
    Canvas(to).Write(313, 312, "抱歉,该电影暂未收录,请选择其他电影", {0, 24, kPale}, 733);
  }
  Upload(view, view.rcWindow);
  Tiles().RepaintAll();
  return 1;
}

void ViewMovieFirstPageAndTypeShow(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button) {
    if (!button->hBitmap) return;
    DrawButton(view, *button);
    Upload(view, PlaceOf(view, button->rcHotspot));
  }
  ShowTilePage(view, code);
}

void ViewMovieFirstPageAndTypeIdlePro(WindowRecord& view, int copy) {
  FrameLock frame;
  BeginListFrame();
  Tiles().Draw();
  for (const Piece& piece : kPieces) {
    if (seenPieces >> (&piece - kPieces) & 1)
      PutObject(piece.slot, float(piece.place.x), float(piece.place.y));
  }
  UpdateNewMovieListPageCountDraw(view);
  if (copy) GFX3D_GetDisplay();
}

}  // namespace ktv::films
