#include "ui/services/recordings/community_tabs.h"

#include "device/gbk.h"
#include "gfx3d/image.h"
#include "gfx3d/object.h"
#include "ui/keyboards/spelling_keyboard.h"
#include "ui/lists/list_frame.h"
#include "ui/lists/navigation_bar.h"
#include "ui/lists/row_page.h"
#include "ui/services/recordings/contest_songs.h"
#include "ui/services/recordings/masters.h"
#include "ui/services/recordings/pages.h"
#include "ui/services/recordings/row_commands.h"
#include "ui/window/canvas.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr const char* kTabs[] = {"本场最热", "本场最新", "本场达人", "全国达人"};
constexpr int kTop = 110, kRight = 1239, kSlot = 135;
constexpr int kLeftPiece = 20, kMiddlePiece = 21, kRightPiece = 22, kChosen = 3, kLinePiece = 26;

int tabsLeft = kRight;
int staying = 0;

int TabHeight() { return gpPngPic[kMiddlePiece] ? gpPngPic[kMiddlePiece]->mHeight : 50; }
KRRect TabsPlace() { return {tabsLeft, kTop, kPanelWidth, kTop + TabHeight()}; }

// ---- Their pictures: normal, pressed and chosen, one below the other

void Put(HDC to, int x, int y, int width, int piece) {
  const KRImage* image = gpPngPic[piece];
  if (!image || width < 1) return;
  MemoryDC picture(CreateCompatibleDCExFromImage(ghDC, image));
  for (int done = 0; picture && done < width; done += image->mWidth)
    KRBitBlt(to, x + done, y, std::min(image->mWidth, width - done), image->mHeight, picture.get(), 0, 0);
}

int WidthOf(int piece) { return gpPngPic[piece] ? gpPngPic[piece]->mWidth : 0; }

Picture TabPicture(int tab, int width, int height) {
  constexpr struct {
    uint32_t colour;
    int size, pieces;
  } kFrames[] = {{0xff787878, 16, 0}, {0xff787878, 19, 0}, {0xffffffff, 16, kChosen}};
  HDC frames = CreateCompatibleDCEx(ghDC, width, 3 * height);
  if (!frames) return nullptr;
  const int left = tab == 0 ? WidthOf(kLeftPiece) : 0;
  const int right = WidthOf(tab == 3 ? kRightPiece : kLinePiece);
  const int font = LanguageFont(1);
  for (int n = 0; n < 3; ++n) {
    const auto& [colour, size, pieces] = kFrames[n];
    const int y = n * height;
    if (tab == 0) Put(frames, 0, y, left, kLeftPiece + pieces);
    Put(frames, left, y, width - left - right, kMiddlePiece + pieces);
    Put(frames, width - right, y, right, tab == 3 ? kRightPiece + pieces : kLinePiece);
    Canvas(frames).WriteCentred(width / 2, y + (height - size) / 2 + 1, kTabs[tab], {font, size, colour});
  }
  return OwnPicture(frames);
}

constexpr uint32_t kFirstTab = 0x10221001, kFirstActivityTab = 0x10231001;

int TabWidth(int tab) {
  const bool isFirst = tab == 0, isLast = tab == 3;
  return int(strlen(kTabs[tab])) * 8 + (isFirst || isLast ? 58 : 56) + (isLast ? 0 : WidthOf(kLinePiece));
}

Hotspot Tab(uint32_t command, const KRRect& place, Picture picture) {
  Hotspot button;
  button.dwID = command;
  button.byAttribute = 1;
  button.wFlags = kLive | kStateFrame;
  button.rcHotspot = place;
  button.hBitmap = std::move(picture);
  return button;
}

}  // namespace

void InitSquareSongHotSpot(WindowRecord& view) {
  constexpr int kLeft = 637, kActivityLeft = 947, kGap = 30, kY = 20, kActivityHeight = 42;
  view.hBGBitmap = BorrowedPicture(ghScrMemBackgroundDC);
  for (int tab = 0; tab < 4; ++tab) {
    const int width = TabWidth(tab), x = kLeft + tab * width;
    view.Hotspots().push_front(Tab(kFirstTab + uint32_t(tab), {x, kY, x + width, kY + TabHeight()},
                                   TabPicture(tab, width, TabHeight())));
  }
  uint32_t command = kFirstActivityTab;
  for (int x = kActivityLeft; std::string_view name : {"TOP榜", "最新参赛"}) {
    const int width = int(name.size()) * 17 + 15;
    view.Hotspots().push_front(Tab(command++, {x, kY, x + width, kY + kActivityHeight},
                                   OwnPicture(CreateCompatibleDCEx(ghDC, width, kActivityHeight))));
    x += width + kGap;
  }
}

void AddTabs(HotspotList& buttons) {
  const int height = TabHeight();
  tabsLeft = kRight;
  for (int tab = 3; tab >= 0; --tab) {
    const int width = TabWidth(tab);
    buttons.push_back(Tab(kFirstTab + uint32_t(tab),
                          {tabsLeft - width, kTop - 80, tabsLeft, kTop - 80 + height},
                          TabPicture(tab, width, height)));
    buttons.back().wFlags |= kPressedFrame | kStateFrame >> kHeld;
    tabsLeft -= width;
  }
}

bool IsChosenTab(uint32_t command) { return int(command & 15) == gnMasterTotalType; }

void DrawTabs() {
  const KRRect place = TabsPlace();
  if (!gh3DObject[kSlot]) MakePictureSlot(kSlot, place.right - place.left, place.bottom - place.top);
  UploadPart(kSlot, place);
}

void PutTabs(float shift, float opacity, float depth) {
  PutObject(kSlot, float(tabsLeft) + shift, kTop, opacity, depth);
}

void DrawAroundCommunity(WindowRecord&) {
  DrawTabs();
  UploadEdge();
  gNavigationView.Draw();
}

void DrawCommunityButton(const WindowRecord& view, const Hotspot& button, int state) {
  if (KindOf(button.dwID) != kTabKind) return DrawEdgeButton(view, button, state);
  const KRRect place = PlaceOf(view, button.rcHotspot);
  const int height = place.bottom - place.top;
  KRBitBlt(ghScrWithOutBGMemDC, place.left, place.top, place.right - place.left, height, button.hBitmap.get(),
           0, FrameOf(button, state) * height);
  DrawTabs();
}

// ---- The search

void ListAgain(WindowRecord& view) {
  view.Initialize();
  view.Draw(1);
  view.Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
}

void PlaceSearchCross(WindowRecord& view) {
  constexpr uint32_t kCross = 0x08000;
  for (Hotspot& button : view.Hotspots()) {
    if (KindOf(button.dwID) != kCross) continue;
    button.rcHotspot.left = gnViewNavigationLength + 160;
    button.rcHotspot.right = gnViewNavigationLength + 202;
  }
}

static void ShowSearchWord(const char* word) {
  ClearArea(ghSquareSearchDC, {0, 0, gnSquareSearchW, gnSquareSearchH});
  Canvas(ghSquareSearchDC).Write(0, 6, word, {LanguageFont(1), 20, 0xffd2d2d2}, gnSquareSearchW);
  UpdateNavigationSquareSearchWord();
  NavigationViewShowSquareSearchWord();
}

static void Search(const char* word) {
  gbk::Copy(ModuleOf(gpCurClientView) == kMastersPage ? gszMasterSearchWord : gszSquareSongSearchWord, word);
  CloseSpellingKeyboard();
  ListAgain(*gpCurClientView);
}

void OpenCommunitySearch() {
  // A word that was not confirmed leaves the page's line again.
  OpenSpellingKeyboard(kMasterSpellMenu, {.changed = ShowSearchWord, .confirmed = Search, .closed = [] {
                                            gpCurClientView->Draw();
                                          }});
}

// ---- From page to page

StayInCommunity::StayInCommunity() { ++staying; }
StayInCommunity::~StayInCommunity() { --staying; }

void LeaveCommunity() {
  if (staying) return;
  if (MastersAreKept()) gClientView[kMastersView].Destroy();
  ForgetContestSongs();
}

void ReturnToMasters() {
  StayInCommunity stay;
  WindowRecord& masters = gClientView[kMastersView];
  if (!MastersAreKept()) {
    SwitchView(kMastersView, {.draw = 1, .show = int32_t(SHOWNEXTANDPROCPAGE), .effect = 2});
    return;
  }
  StopDrawThread();
  CloseTopMenu();
  gpCurClientView->Destroy();
  gpCurClientView = &masters;
  PublishOpenWindows();
  masters.Draw(4);
  masters.Appear();
}

void OpenTab(int tab) {
  if (tab < 1 || tab > 4 || tab == gnMasterTotalType) return;
  StayInCommunity stay;
  const bool toSongs = tab < 3;
  const int page = toSongs ? kContestSongsView : kMastersView;
  const int list = tab == 3 ? kMastersHere : kMastersEverywhere;
  const bool sameMasters = gnMasterType == list;
  gnMasterTotalType = tab;
  if (toSongs) {
    gnSquareSongType = tab;
    gszSquareSongSearchWord[0] = 0;
  } else {
    gnMasterType = list;
    gszMasterSearchWord[0] = 0;
    // None may only mean that they could not be had: they are asked for again.
    const bool hasMasters = MastersAreKept() && gClientView[page].lDBTotal > 0;
    if (gpCurClientView != &gClientView[page] && sameMasters && hasMasters) return ReturnToMasters();
  }
  if (gpCurClientView == &gClientView[page]) return ListAgain(*gpCurClientView);
  SwitchView(page, {.draw = toSongs ? 0 : 1,
                    .show = int32_t(SHOWNEXTANDPROCPAGE),
                    .effect = 2,
                    .keepPage = gpCurClientView == &gClientView[kMastersView]});
}

}  // namespace ktv
