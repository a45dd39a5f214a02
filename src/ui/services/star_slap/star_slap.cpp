// The star-slap game's page, which is either the stars or the play screen, and the ways into it.

#include "ui/services/star_slap/star_slap.h"

#include <algorithm>
#include <atomic>

#include "device/clock.h"
#include "gfx3d/display.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/score_state.h"
#include "osd/phones/phone_overlays.h"
#include "ui/bars/panels.h"
#include "ui/lists/flat_page.h"
#include "ui/services/star_slap/game.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/service_slots.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"

namespace ktv::star_slap {

PaPaPaGameData papapagamedata;
std::shared_ptr<OpenPage> gPage;

const PaPaPaStar* PaPaPaGameData::StarToPlay(const std::vector<PaPaPaStar>& stars,
                                             std::optional<int> chosen) const {
  if (chosen && size_t(*chosen) < stars.size() && MayPlay(stars[size_t(*chosen)]))
    return &stars[size_t(*chosen)];
  const auto free =
      std::find_if(stars.rbegin(), stars.rend(), [](const PaPaPaStar& star) { return star.fee == 0; });
  return free == stars.rend() ? nullptr : &*free;
}

WindowRecord& View() { return gClientView[kStarSlapView]; }

HDC SkinPicture(Group group, int index) {
  const Hotspot* button = View().Find(IdOf(group, index));
  return button ? button->hBitmap.get() : nullptr;
}

void papapaDrwaStrOnDC(HDC to, std::string_view text, KRPoint at, int size, uint32_t rgb, size_t bytes) {
  Canvas(to).Write(at.x, at.y, Shorten(text, bytes), {.size = size, .colour = 0xff000000 | rgb});
}

void GoToFirstPage() {
  gnCurLable = 0;
  LeavePage();
}

void PlayStar(int star) {
  if (GetOtherGameisRuning()) return KRMessageBox(kBusyText, kNotice);
  gPage->chosenStar = star;
  PaPaPaGamePlay();
}

namespace {

std::atomic<bool> iHaveModule{false};
std::atomic<int64_t> jumpTime{0};  // milliseconds

// ---- Handlers. Before Initialize has loaded the game there is nothing to show or to touch.

bool ShowsStars() { return gPage && !IsStarSlapGame(&View()); }

int PaPaPaInitialize(WindowRecord& view, intptr_t, intptr_t opensByItself, intptr_t) {
  if (gPage) return 1;
  auto page = std::make_shared<OpenPage>();
  if (GetPaPaPaGameInfo(page->resources, view, !opensByItself) != 0) return 0;
  page->leadsToFirstPage = opensByItself;
  gPage = std::move(page);
  papapagamedata.nStopTime = MonotonicMs() / 1000;
  SetUpStarPage();
  return 1;
}

int PaPaPaDraw(WindowRecord&, int) {
  StopDrawThread();
  ShowsStars() ? DrawStarPage() : DrawPlayScreen();
  return 1;
}

void PaPaPaIdlePro(WindowRecord& view, int repaint) {
  repaint&& IsStarSlapGame(&view) ? ComposePlayScreen() : FlatPageIdlePro(view, repaint);
}

void PaPaPaShow(WindowRecord& view, Hotspot*, int32_t) {
  if (!gPage) return;
  if (!IsStarSlapGame(&view)) return ShowFlatPage(view);
  ComposePlayScreen();
  ShowWithPopUps(kScreen);
  Set2DIsDisplay();
}

void PaPaPaLBtnDown(WindowRecord&, uint32_t tick, int x, int y) {
  ShowsStars() ? StarPagePenDown(tick, x, y) : PlayScreenPenDown(x, y);
}
void PaPaPaLBtnUp(WindowRecord&, uint32_t, int x, int y) {
  ShowsStars() ? StarPagePenUp(x, y) : PlayScreenPenUp(x, y);
}

void PaPaPaMouseMove(WindowRecord&, uint32_t tick, int x, int) {
  if (ShowsStars()) StarPagePenMove(tick, x);
}

int PaPaPaHandleLBtnUp(WindowRecord&, uint32_t id) {
  if (ShowsStars()) RunStarPageCommand(id);
  return 1;
}

void PaPaPaDestroy(WindowRecord& view) {
  PaPaPaGameStop();
  ForgetStarPage();
  gPage.reset();
  view.pHotspot.reset();
  view.hBGBitmap.reset();
  view.dwTopID = 0;
}

bool MayInterrupt() {
  constexpr uint32_t kPages[] = {
      0, kStarSlapPage, MODULE_GAME_SONGS, MODULE_GAME_LEVEL, MODULE_GAME_TOOLS, kSurveyPage};
  return !GetOtherGameisRuning() && !FilmPlays() &&
         std::ranges::count(kPages, ModuleOf(gpCurClientView)) == 0;
}

}  // namespace

}  // namespace ktv::star_slap

namespace ktv {

using namespace star_slap;

void PaPaPaCreate(WindowRecord& view) {
  SetUpFlatPage(view, {.background = PageBackground::kOwn},
                {.Destroy = PaPaPaDestroy,
                 .Initialize = PaPaPaInitialize,
                 .LBtnUp = PaPaPaLBtnUp,
                 .LBtnDown = PaPaPaLBtnDown,
                 .MouseMove = PaPaPaMouseMove,
                 .HandleLBtnUp = PaPaPaHandleLBtnUp,
                 .Draw = PaPaPaDraw,
                 .Show = PaPaPaShow,
                 .IdlePro = PaPaPaIdlePro,
                 .Counts = [](const WindowRecord& game, uint32_t) { return IsStarSlapGame(&game); }});
  if (IsStarSlapGame(&view)) return;
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  ShowFlatPage(view);
}

int GetOtherGameisRuning() { return gScoreThrdStat != 0 && (gIsScoreThread || NowPlays(SONGPLAY_GAME)); }

void UpdataPaPaPaGameJumpTime() { jumpTime = MonotonicMs(); }

bool IsTimeForStarSlap() {
  constexpr int64_t kMinuteMs = 60000;
  return iHaveModule && GetPaPaPaStartTime() > 0 &&
         MonotonicMs() - jumpTime >= kMinuteMs * GetPaPaPaStartTime();
}

bool StartStarSlapByItself() {
  if (!MayInterrupt()) return false;
  gpCurClientView->IdlePro(1);  // it becomes the stage
  SwitchView(
      kStarSlapView,
      {.top = kStarSlapInPlayPage, .data = 1, .show = kShowAgain, .afterInitialize = [](WindowRecord&) {
         if (!gPage || !PaPaPaGamePlay()) GoToFirstPage();
       }});
  GFX3D_MakeCurrent_NO();
  UpdataPaPaPaGameJumpTime();
  return true;
}

void ConnectStarSlap() {
  gServiceSlots.starSlapShown = PaPaPaGameIsShowGameView;
  gServiceSlots.starSlapState = [] { return gnPaPaPaGameState.load(); };
  gServiceSlots.pauseStarSlap = PaPaPaGamePaus;
  gServiceSlots.resumeStarSlap = PaPaPaGameResume;
  gServiceSlots.leaveStarSlap = PaPaPaXButtonUp;
  gServiceSlots.offerStarSlap = [](int offered) { iHaveModule = offered != 0; };
}

}  // namespace ktv
