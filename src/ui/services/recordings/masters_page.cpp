// The masters page: a wall of cards with photo and name. A card leads to the master's works.

#include <string>
#include <utility>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/image.h"
#include "gfx3d/object.h"
#include "ktv/cloud/recordings.h"
#include "ktv/cloud/service_info.h"
#include "ui/bars/left_top_panel.h"
#include "ui/lists/band_pen.h"
#include "ui/lists/card_wall.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/navigation_bar.h"
#include "ui/lists/row_page.h"
#include "ui/services/recordings/community_tabs.h"
#include "ui/services/recordings/masters.h"
#include "ui/services/recordings/pages.h"
#include "ui/services/recordings/photo_album.h"
#include "ui/services/recordings/records.h"
#include "ui/services/recordings/row_commands.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/draw_proc.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "test/ViewSquare";
constexpr int kRows = 2, kColumns = 8;
constexpr int kWidth = 154, kHeight = 186, kPitchX = 164, kPitchY = 188, kLeft = 40, kTop = 163;
constexpr int kZoomSlot = 40, kZoomed = 186;
constexpr PhotoAlbum::Kind kPhotos = {"GetMasterPhoto_V2", 16, 150};

enum Kind : uint32_t {
  kPageBack = 0x01000,
  kPageForward = 0x02000,
  kBack = 0x03000,
  kDropSearch = 0x08000,
  kHome = 0x09000,
  kSearch = 0x46000,
};

SharedInt busy{0};

// A list with the photos that have come for it.
struct Masters {
  std::vector<MasterRecord> records;
  PhotoAlbum photos;

  static std::vector<std::string> FilesOf(const std::vector<MasterRecord>& records) {
    std::vector<std::string> files;
    for (const MasterRecord& master : records)
      files.push_back(PhotoFile(master.nMasterID, gbk::Field(master.szPhotoFile)));
    return files;
  }
  explicit Masters(std::vector<MasterRecord> list)
      : records(std::move(list)), photos(kPhotos, FilesOf(records)) {}
};
std::shared_ptr<Masters> lists[3];  // by gnMasterType; null: not asked yet
SharedList<Masters> shown;
int pressed = -1;

ColumnBand& Wall() {
  static ColumnBand band("masters", {.rows = kRows,
                                     .left = kLeft,
                                     .top = kTop,
                                     .width = kWidth,
                                     .height = kPitchY + kHeight,
                                     .pitch = kPitchX,
                                     .slot = 16,
                                     .places = 3 * kColumns,
                                     .before = kColumns,
                                     .fling = kCardsFling,
                                     .restAtEnd = 58});
  return band;
}

PageLoader& Photographer() {
  static PageLoader loader("masters' photos", busy, [] {
    for (auto list = shown.Get(); list && list->photos.FetchWanted(); list = shown.Get())
      ShowLatecomers(Wall());
  });
  return loader;
}

constexpr CardWall kCards = {.band = Wall, .columns = kColumns, .rowPitch = kPitchY};

// ---- Data

std::string Question() {
  const bool here = gnMasterTotalType == 3;
  CommandLine question(here ? "SearchLocalUserCommonInfo" : "SearchUserCommonInfo");
  question.Add("CurUser", 0).Add("UserType", int(gnMasterType)).Add("SongSearchString", gszMasterSearchWord);
  question.Add("RecordStart", 1).Add("RecordCount", 0).Add("RecordType", 1);
  if (here) question.Add(kVenueKey, VenueId());
  return question.End();
}

std::shared_ptr<Masters> ListOfTab() {
  std::shared_ptr<Masters>& list = lists[std::clamp<int>(gnMasterType, 0, 2)];
  if (list && gnMasterType != kMastersFound) return list;
  const auto answer = Query<MasterRecord>(Ask::kInternet, Question());
  auto asked = std::make_shared<Masters>(std::vector<MasterRecord>(answer.begin(), answer.end()));
  list = answer.empty() ? nullptr : asked;  // next time it is asked again
  return asked;
}

void PaintCards(Masters& list, int column, HDC to) {
  constexpr int kPhoto = 154, kEdgePicture = 27;
  const MemoryDC edge(gpPngPic[kEdgePicture] ? CreateCompatibleDCExFromImage(ghDC, gpPngPic[kEdgePicture])
                                             : nullptr);
  for (int row = 0; row < kRows; ++row) {
    const int master = column * kRows + row, y = row * kPitchY;
    if (size_t(master) >= list.records.size()) break;
    const Picture photo = list.photos.Get(master);
    const HDC source = photo ? photo.get() : ghMasterDefaultDC;
    if (source) {
      KRBitBltEx(to, 0, y, kPhoto, kPhoto, 17, source, 0, 0, WidthOf(source), HeightOf(source), to, 0, y,
                 kPhoto, kPhoto, 0, 255);
      if (photo && edge)  // a mask
        KRBitBltEx(to, 0, y, kPhoto, kPhoto, 33, to, 0, y, kPhoto, kPhoto, edge.get(), 0, 0, WidthOf(edge),
                   HeightOf(edge), 0, 0);
      if (photo) PhoneAppendMediaQRCircle(to, 0, y, kPhoto, kPhoto, 0);
    }
    const TextStyle style = {.size = 20, .colour = TextColourOnBackground()};
    Canvas canvas(to);
    const std::string_view name = gbk::Field(list.records[size_t(master)].szMasterName);
    canvas.Write(0, y + kPhoto + 10, canvas.Shortened(name, style, kPhoto), style, kWidth);
  }
  Photographer().Request();
}

void StartWall(WindowRecord& view, std::shared_ptr<Masters> list) {
  shown.Set(list);
  Wall().Start(view,
               {.columns = (view.lDBTotal + kRows - 1) / kRows,
                .onScreen = kColumns,
                .paint = [list](HDC to, int column) { PaintCards(*list, column, to); }},
               [] { DrawWallCounter(Wall()); });
}

void Navigate(WindowRecord& view, const std::string& way) {
  view.SetText(way);
  gNavigationView.Initialize(intptr_t(view.czNavigation), 1);
}

std::string NameOfList() {
  constexpr int kListNames = 328, kSearchedFor = 331;
  return gszMasterSearchWord[0] ? CommandText("%s %s", UserText(kSearchedFor), gszMasterSearchWord)
                                : UserText(kListNames + gnMasterType);
}

// The wall from its beginning, for what has been written by hand.
void StartOver(WindowRecord& view) {
  const auto list = shown.Get();
  if (!list || (gpCurTopMenu && gpCurTopMenu->dwModuleID != kHandwritingPopUp)) return;
  StartWall(view, list);
  const char* written = gpCurTopMenu ? gpCurTopMenu->czNavigation : "";
  if (!*written) return;
  view.SetText(list->records.empty()
                   ? written
                   : CommandText("%s>>%s>>%s:%s", UserText(0), UserText(4), UserText(144), written));
}

int Initialize(WindowRecord& view, intptr_t mode, intptr_t, intptr_t) {
  if (gszMasterSearchWord[0])
    gnMasterType = kMastersFound;
  else if (gnMasterType == kMastersFound)
    gnMasterType = gnMasterTotalType == 3 ? kMastersHere : kMastersEverywhere;
  const bool comesBack = mode == 1 || mode == 2;
  auto list = comesBack ? shown.Get() : nullptr;
  const bool isKept = list != nullptr;
  if (!list) list = ListOfTab();
  view.lDBTotal = int(list->records.size());
  if (mode != 2 || !isKept) StartWall(view, list);
  Navigate(view, comesBack ? NameOfList() : gszMasterSearchWord);
  return 1;
}

// ---- Drawing

void DrawFrame(float shift, float opacity, float depth, bool present) {
  FrameLock frame;
  BeginListFrame();
  Wall().Draw(shift, opacity, depth);
  if (const KRPoint card = PlaceOfCard(kCards, pressed); pressed >= 0)
    PutObject(kZoomSlot, float(card.x - 16), float(card.y - 16));
  PutTabs(shift, opacity, depth);
  PutEdge(shift, opacity, depth);
  if (present) ShowListFrame();
}
void ShowFrame() { DrawFrame(0, 1, 0, true); }
void ShowMoved(float shift, float opacity, float depth) { DrawFrame(shift, opacity, depth, true); }

ButtonLook LookOf(const WindowRecord& view, uint32_t command) {
  switch (KindOf(command)) {
    case kPageBack:
    case kPageForward:
      return ShownIf(view.lDBTotal > 0);
    case kBack:
    case kHome:
    case kSearch:
      return kShown;
    case kDropSearch:
      return ShownIf(gszMasterSearchWord[0] != 0);
    case kTabKind:
      return {true, IsChosenTab(command) ? kHeld : kNormal};
  }
  return ShownIf(CardAt(kCards, view, command) >= 0);
}

void UpdateButtons(WindowRecord& view) {
  PlaceSearchCross(view);
  for (Hotspot& button : view.Hotspots()) {
    const ButtonLook look = LookOf(view, button.dwID);
    button.wFlags = look.live ? button.wFlags | kLive : button.wFlags & ~kLive;
    button.wState = look.state;
  }
}

int Draw(WindowRecord& view, int mode) {
  constexpr int kWritten = 3, kAsItWas = 4;
  if (mode == kWritten) StartOver(view);
  if (mode == kWritten || mode == kAsItWas) Navigate(view, view.czNavigation);
  UpdateButtons(view);
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowNoBGModuleHotspot(ghScrWithOutBGMemDC, view);
  DrawAroundCommunity(view);
  PaintWall(kCards);
  return 1;
}

// The pressed card, larger, out of the picture of its column.
void ZoomCard(int master) {
  constexpr int kPhoto = 154;
  MemoryDC card(CreateCompatibleDCEx(nullptr, kPhoto, kPhoto)),
      zoomed(CreateCompatibleDCEx(nullptr, kZoomed, kZoomed));
  GFX3D_Image* column = gh3DImage[Wall().SlotOf(master / kRows - Wall().First())];
  if (!card || !zoomed || !column || !gh3DImage[kZoomSlot]) return;
  GFX3D_Image_Update_New(column, 0, master % kRows * kPitchY, card.get(), 0, 0, kPhoto, kPhoto, 1);
  KRBitBltEx(zoomed.get(), 0, 0, kZoomed, kZoomed, 17, card.get(), 0, 0, kPhoto, kPhoto, zoomed.get(), 0, 0,
             kZoomed, kZoomed, 0, 255);
  GFX3D_Image_Update(gh3DImage[kZoomSlot], zoomed.get(), 0, 0, kZoomed, kZoomed);
}

void ShowButton(WindowRecord& view, const Hotspot& button, int32_t code) {
  const bool isDown = (code & 0xff00) == kShowPressed;
  const int state = isDown ? int(kPressed) : int(button.wState);
  pressed = isDown ? CardAt(kCards, view, button.dwID) : -1;
  pressed >= 0 ? ZoomCard(pressed) : DrawCommunityButton(view, button, state);
  ShowFrame();
}

void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button) return ShowButton(view, *button, code);
  pressed = -1;
  switch (code & 0xffff) {
    case kShowSpringEnd:
    case kShowSpringStart:
      return Wall().SpringBack();
    case kKeepShowing:
      return ShowUnderPopUp(view);
    case kShowWhole:
      return ClientViewInitEffects(ShowMoved, ShowFrame);
  }
  ShowFrame();
}

// ---- Commands

void TurnPage(WindowRecord& view, int direction) {
  Wall().TurnToPageStart(direction);
  // The last column stands half outside.
  if (direction > 0 && Wall().OnLastPage()) Wall().Drag(Wall().MaxOffset() - Wall().Offset());
  view.Show();
}

void OpenWorks(int master) {
  const auto list = shown.Get();
  if (!list || size_t(master) >= list->records.size()) return;
  const MasterRecord record = list->records[size_t(master)];
  const std::string name = std::string(gbk::Field(record.szMasterName)) + (gszMasterSearchWord[0] ? "" : " ");
  StayInCommunity stay;
  SwitchView(kMyWorksView, {.mode = record.nMasterID,
                            .data = intptr_t(name.c_str()),
                            .show = int32_t(SHOWNEXTANDPROCPAGE),
                            .effect = 2,
                            .keepPage = true});
  if (!gnConnectInternet) KRSecondaryMessageBox("网络繁忙或连接错误!请检查网络!", kFailure);
}

void GoBack(WindowRecord& view) {
  if (!gszMasterSearchWord[0]) {
    SwitchView(kMainView);
    return;
  }
  gszMasterSearchWord[0] = 0;
  ListAgain(view);
}

int HandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog(kSource, __LINE__, "SquareViewHandleLBtnUp dwID = 0x%x\n", command);
  switch (KindOf(command)) {
    case kPageBack:
      TurnPage(view, -1);
      break;
    case kPageForward:
      TurnPage(view, 1);
      break;
    case kBack:
    case kDropSearch:
      GoBack(view);
      break;
    case kHome:
      gLeftTopPanel.HandleLBtnUp(kBackButton);
      break;
    case kTabKind:
      OpenTab(int(command & 15));
      break;
    case kSearch:
      OpenCommunitySearch();
      break;
    default:
      if (const int master = CardAt(kCards, view, command); master >= 0) OpenWorks(master);
  }
  return 1;
}

constexpr BandPen kPen = {.band = Wall,
                          .top = 160,
                          .bottom = 545,
                          .itemsTop = 160,
                          .itemsBottom = 545,
                          .flingMessage = DRAWMSG_VIEWPAGEMOVE,
                          .beforePress = UpdateButtons};

// ---- The page's life

void Destroy(WindowRecord& view) {
  StopDrawThread();
  if (gnEffectState == 5) ClientViewInitEffects(ShowMoved, ShowFrame);
  shown.Set(nullptr);
  Wall().End();
  DropPictureSlot(kZoomSlot);
  for (auto& list : lists) list.reset();
  ForgetContestSongs();
  ForgetPage(view);
}

}  // namespace

bool MastersAreKept() { return Wall().IsOn(&gClientView[kMastersView]); }

void InitMasterHotSpot(WindowRecord& view) {
  HotspotList& buttons = view.Hotspots();
  AddCardButtons(kCards, buttons);
  AddTabs(buttons);
}

void SquareViewCreate(WindowRecord& view) {
  if (gnMasterTotalType == 0) gnMasterTotalType = 4;
  view.on.Destroy = Destroy;
  view.on.Initialize = Initialize;
  view.on.Press = ClientViewPressShell;
  UseBandPen<kPen>(view.on);
  view.on.HandleLBtnUp = HandleLBtnUp;
  view.on.Counts = CountsAmong<0xff000, kPageBack, kPageForward>;
  view.on.Draw = Draw;
  view.on.Show = Show;
  view.on.IdlePro = [](WindowRecord&, int copy) {
    DrawFrame(0, 1, 0, false);
    if (copy) GFX3D_GetDisplay();
  };
  view.lPageSize = kRows * kColumns;
  view.pNavigation = &gNavigationView;
  pressed = -1;
  MakePictureSlot(kZoomSlot, kZoomed, kZoomed);
  KR3D_UpdateBGSurface();
}

}  // namespace ktv
