// How the first page opens and goes, and how the pen drags, flings and taps its strip of tiles.

#include "ui/home/first_page.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "device/box.h"
#include "device/clock.h"
#include "device/log.h"
#include "device/turn.h"
#include "gfx3d/display.h"
#include "gfx3d/image.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/cloud/service_info.h"
#include "ktv/draw_codes.h"
#include "ktv/net/http_services.h"
#include "ktv/net/servers.h"
#include "ktv/play_state.h"
#include "ktv/template.h"
#include "ui/bars/labels.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/panels.h"
#include "ui/home/change_skin.h"
#include "ui/home/first_page_tiles.h"
#include "ui/home/status_icons.h"
#include "ui/lists/strip_pen.h"
#include "ui/services/users/users.h"
#include "ui/songs/menus/selected_songs.h"
#include "ui/songs/theme_view.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/cover.h"
#include "ui/window/draw_proc.h"
#include "ui/window/errand.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/glide.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/registry.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

WindowRecord gKUserHomeView, gUserLoginNavigationView;
KRPoint gTapInTile = {};

namespace {

constexpr char kSource[] = "ui/first_page";
constexpr int kPageWidth = 1280;

bool HasPersonalSpace() { return gIsShowKuhome && gKUserHomeView.on.Create; }

// ---- Opening and leaving

void FreeContext(PicDcInfo& picture) {
  DeleteCompatibleDC(picture.hDC);
  picture.hDC = nullptr;
}

int ClientViewInitializeShell(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  gNavigationView.Initialize();
  if (HasPersonalSpace()) gKUserHomeView.Initialize();
  return 1;
}

void MainViewDestroy(WindowRecord& view) {
  KRDebugFunction(kSource, __LINE__, "KaraokViewDestroy start\n");
  StopDrawThread();
  EndTurningPictures();
  ResumeThreadLock();  // a touch that never ended holds nothing any more
  if (view.llUserData != kCommunityHomePage) {
    gnEffectState = 5;
    MainViewInitEffects();
    gnEffectState = 0;
  }
  KRDebugFunction(kSource, __LINE__, "KaraokViewDestroy end\n");
}

int MainViewDraw(WindowRecord& view, int) {
  if (DeviceHasScreen() || gpCurClientView != &view) return 1;
  if (HasPersonalSpace()) {
    gKUserHomeView.Draw();
  } else if (GetTovelServer() == 1) {
    DrawTovelRoomStateInMainView();
  }
  KR_DrawWeatherIcon();
  if (gBoxType == kMainBox) KR_DrawMessageCount();
  if (gnVerIsTamsel && gpApachePic[59]) KR_DrawDrinkingButton();
  return 1;
}

void SpringStrip(int end) {
  SpringBack(end - gnKaraokOffset, [](int step) {
    gnKaraokOffset += step;
    KR3D_ShowHotSoptPosition();
  });
}

void MainViewShow(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button || DeviceHasScreen()) return;  // tiles have no pressed picture
  AddModuleDataToChain();
  if (!view.bShow) return;
  switch (code & 0xFFFF) {
    case kShowSpringStart:
      if (gnKaraokOffset < 0) SpringStrip(0);
      break;
    case kShowSpringEnd:
      if (gnKaraokOffset > gnMaxOffset) SpringStrip(gnMaxOffset);
      break;
    case kShowWhole:
      KR3D_ShowHotSoptPosition();
      BeginTurningPictures();
      break;
    default:
      if (!gnIsLockScreen) KR3D_ShowHotSoptPosition();
  }
}

// ---- The pen

constexpr int kPageMode = 0;  // gnMainPageMoveStat

StripPen pen;
int offsetBefore = 0;  // of the strip, when the pen went down

bool HitsButton(const WindowRecord& view, const Hotspot& button, int x, int y) {
  const KRPoint point = {x - view.rcWindow.left, y - view.rcWindow.top};
  if (!IsTileButton(button.dwID)) return Hits(button, point);
  return KRPtInRect(&button.rcHotspot, {point.x + gnKaraokOffset, point.y});
}

Hotspot* ButtonUnder(WindowRecord& view, int x, int y) {
  for (Hotspot& button : view.Hotspots())
    if (button.wFlags & kLive && button.wState != kDisabled && HitsButton(view, button, x, y)) return &button;
  return nullptr;
}

KRPoint InTile(const WindowRecord& view, const Hotspot& tile, int x, int y) {
  return {x + gnKaraokOffset - tile.rcHotspot.left, y - view.rcWindow.top - tile.rcHotspot.top};
}

bool CountsAt(WindowRecord& view, int x, int y) {
  const Hotspot* button = ButtonUnder(view, x, y);
  return button && IsTileButton(button->dwID) && HitsArrow(button->dwID, InTile(view, *button, x, y));
}

Hotspot* FindPressed(WindowRecord& view) {
  for (Hotspot& button : view.Hotspots()) {
    if (button.wState == kPressed) return &button;
  }
  return nullptr;
}

void MainViewLBtnDown(WindowRecord& view, uint32_t tick, int x, int y) {
  // The finger catches a strip that is flying by, and doesn't mean the tile below it. A page turns to its
  // end.
  const bool catchesStrip = GlideMayGoOn() && SomethingMoves();
  pen = {};
  if (catchesStrip && gnMainPageMoveStat == kPageMode) return;
  pen.Down(view, tick, x, y);
  offsetBefore = gnKaraokOffset;
  PauseThreadLock();
  if (catchesStrip || !pen.finger().IsDown()) return;
  if (Hotspot* button = ButtonUnder(view, x, y)) {
    button->wState = kPressed;
    view.Show(button, kShowPressed);
  }
}

void MainViewMouseMove(WindowRecord& view, uint32_t tick, int x, int y) {
  constexpr uint32_t kLongestTap = 500;
  const int lowest = HasPersonalSpace() ? -kPageWidth : -kOverscroll;
  if (pen.Move(view, gnKaraokOffset, lowest, gnMaxOffset + kOverscroll, tick, x, y)) return view.Show();
  if (pen.Drags() || tick - pen.finger().Since() <= kLongestTap) return;
  if (Hotspot* pressed = FindPressed(view)) pressed->wState = kNormal;
}

void SlideToPersonalSpace(WindowRecord& view) {
  const int step = (kPageWidth - gnKaraokOffset) / 15;
  for (; gnKaraokOffset - step >= -kPageWidth; view.Show()) gnKaraokOffset -= step;
  gnKaraokOffset = -kPageWidth;
  view.Show();
  gnKaraokOffset = 0;
  view.llUserData = kCommunityHomePage;
  view.Destroy();
  gpCurClientView = &gKUserHomeView;
  PublishOpenWindows();
  gKUserHomeView.Appear();
}

// Page by page the strip goes on to the next edge, or back when nobody has pushed it there; otherwise it
// flies on as fast as the pen was.
void LetStripGo(const Finger& lifted) {
  const int dragged = gnKaraokOffset - offsetBefore, push = lifted.Speed().x;
  GlideDirection direction = dragged > 0 || (dragged == 0 && push < 0) ? kTowardsEnd : kTowardsStart;
  int way = std::abs(lifted.LastMove().x);
  if (gnMainPageMoveStat == kPageMode && push == 0) {
    direction = dragged > 0 ? kTowardsStart : kTowardsEnd;
    way = std::abs(dragged);
  } else if (gnMainPageMoveStat == kPageMode) {
    const int page = gnMainPageMoveStep > 0 ? int(gnMainPageMoveStep) : kPageWidth;
    const int past = gnKaraokOffset % page;  // the last page need not be a whole one
    way = direction == kTowardsEnd || past == 0 ? page - past : past;
  }
  nPauseDrawThread = 1;
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_VIEWPAGEMOVE, direction, way);
}

void EndDrag(WindowRecord& view, const Finger& lifted) {
  if (gnKaraokOffset > 0 && gnKaraokOffset < gnMaxOffset) return LetStripGo(lifted);
  if (gnKaraokOffset >= 0)
    return view.Show(nullptr, gnKaraokOffset > gnMaxOffset ? kShowSpringEnd : kShowAgain);
  if (HasPersonalSpace() && lifted.Speed().x != 0) return SlideToPersonalSpace(view);
  view.Show(nullptr, kShowSpringStart);
}

void MainViewLBtnUp(WindowRecord& view, uint32_t, int x, int y) {
  const Finger lifted = pen.Lift({x, y}).finger();
  Hotspot* button = FindPressed(view);
  if (button) button->wState = kNormal;
  if (button && !lifted.Drags() && HitsButton(view, *button, x, y)) {
    const uint32_t command = button->dwID;
    gTapInTile = InTile(view, *button, x, y);
    view.Show(button, kShowReleased);
    view.HandleLBtnUp(command);  // may close the page
  } else if (lifted.Drags()) {
    EndDrag(view, lifted);
  }
  ResumeThreadLock();
}

// ---- What the web server did not give: the venue may be switched on after the box

constexpr int kPauseMs = 10'000;
constexpr int kPauseAfterLoadMs = 60'000;  // a load that fails has kept the guests waiting
Errand lateLook;
bool lacksPictures = false;

bool HasWebPictures() {
  return std::any_of(std::begin(gpApachePic), std::end(gpApachePic),
                     [](const KRImage* picture) { return picture; });
}

// Every look has this picture.
bool WebServerIsThere() {
  const std::string url = "http://" + gKtvsvrip.Get() + "/" + TemplateFolder() + "/DefaultMainPageBG.png";
  return GetPicFromApache(PicturePtr(KRImageCreate()).get(), url.c_str());
}

// What the start has asked the web server for in vain, but for what needs the 3-D display.
bool FetchLatePictures() {
  if (!WebServerIsThere()) return false;
  GreetingMsgPngPicLoad();
  ScoreMsgPngPicLoad();
  WeatherPngPicLoad();
  MikeMsgPngPicLoad();
  GetWeatherInfo();
  return true;
}

// Under the idle video and the lock picture too: the page is there when they go.
void TakeLateLook() {
  const Turn patient(Turn::kForTheEvening);
  PngPicLoadFromApache();
  SelectedTopmenuInitHst(gTopMenu[kSelectedSongsMenu]);
  if (!OneKeyChangeSkinLoadData()) return;
  lacksPictures = false;
  if (HasPersonalSpace()) gKUserHomeView.Create();
  gpMainFrame->Initialize();
  gpMainFrame->Draw();
  if (!PageIsCovered()) gpMainFrame->Show();
}

// Again and again while the page stands there; one that was left asks when it opens. A pop-up keeps its
// backdrop, and the idle screen closes those that nobody needs.
void FetchLateLook(int delayMs) {
  lateLook.Start(
      "first page's pictures", FetchLatePictures,
      [](bool isThere) {
        if (!lacksPictures || ModuleOf(gpCurClientView) != kMainPage) return;
        const bool isInUse = gpCurTopMenu || gnTouchState || DeviceHasScreen();
        if (isThere && !isInUse) TakeLateLook();
        if (lacksPictures) FetchLateLook(isThere && !isInUse ? kPauseAfterLoadMs : kPauseMs);
      },
      delayMs);
}

}  // namespace

void MainViewCreate(WindowRecord& view) {
  if (lacksPictures && !lateLook.IsUnderWay()) FetchLateLook(0);
  KRDebugFunction(kSource, __LINE__, "MainViewCreate\n");
  view.on.Destroy = MainViewDestroy;
  view.on.Initialize = ClientViewInitializeShell;
  view.on.Press = ClientViewPressShell;
  view.on.LBtnUp = MainViewLBtnUp;
  view.on.LBtnDown = MainViewLBtnDown;
  view.on.MouseMove = MainViewMouseMove;
  view.on.HandleLBtnUp = MainViewHandleLBtnUp;
  view.on.Draw = MainViewDraw;
  view.on.Show = MainViewShow;
  view.on.IdlePro = MainViewIdlePro;
  view.on.Proc = ViewWindowProcNormal;
  view.on.CountsAt = CountsAt;
  view.on.Fling = [](WindowRecord&, int direction, int speed) {
    FlingFirstPage({gnKaraokOffset, gnMaxOffset}, direction, speed);
  };
  view.llUserData = 0;
  view.lDBTotal = 6;
  view.bShow = 1;

  gnLabelViewFlag = gnCurModuleID = gnBGIndex = gnCurSongModuleID = gnCurLable = gnNewModuleType =
      gnISCustomPageID = 0;
  gnSecondViewBGIndex = -1;
  gnSearchID = gnCurrentModuleID = gnClickModuleType = 0;
  gszModuleName[0] = 0;
  ForgetUserPage();
  UpdateLeftTopSurface("");
  KR3D_UpdateBGSurface();
  gRightTopPanel.Draw();
  // Made again when they are needed.
  for (PicDcInfo& picture : gVipPicDc_st) FreeContext(picture);
  FreeContext(gTopMenuShdow);
  if (HasPersonalSpace()) gKUserHomeView.Create();
}

void InitMainView(int rebuild) {
  StopDrawThread();
  FirstPageHold hold;
  LoadUniqueNumbers();
  TilesInUse() = FetchTiles();
  if (gnIsAddMemForMajor.exchange(0)) return;
  const BackgroundSet& backgrounds = gnThemeSelectID > 0 ? gTemplateBackgrounds : gDefaultBackgrounds;
  lacksPictures = !FetchTilePictures(TilesInUse()) || !backgrounds.mainPage || !HasWebPictures();
  if (lacksPictures) FetchLateLook(kPauseMs);
  BuildFirstPage(!rebuild);
}

void BuildFirstPage(bool isFirst) {
  BuildStrip(isFirst);
  InitThemeHotSpot(gClientView[CLIENTVIEW_Theme]);
  gUserLoginNavigationView.Initialize();
}

void FreeTemplateData() {
  gTemplateTiles = {};
  DropTemplateLabels();
  gTemplateBackgrounds = {};
}

void DrawTovelRoomStateInMainView() {
  constexpr int kSlot = 266, kWidth = 400, kHeight = 30;
  const std::string room = GetTovelRoomNo();
  if (room.empty() || !gh3DImage[kSlot]) return;
  MemoryDC hdc(CreateCompatibleDCEx(ghDC, kWidth, kHeight));
  if (!hdc) return;
  Canvas(hdc.get()).WriteIn({0, 0, kWidth, kHeight}, "房号:" + room + "  " + GetTovelRoomState(),
                            {.font = 2, .size = 20});
  GFX3D_Image_Update(gh3DImage[kSlot], hdc.get(), 0, 0, kWidth, kHeight);
  GFX3D_MakeCurrent_NO();
}

}  // namespace ktv
