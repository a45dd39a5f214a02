// The play screen of the star-slap game: a round from its start to the panel that ends it. It runs on the
// message thread, by the calls of a ticker; only the prize is drawn on a worker.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "device/clock.h"
#include "device/log.h"
#include "ktv/draw_codes.h"
#include "osd/phones/phone_overlays.h"
#include "ui/bars/panels.h"
#include "ui/lists/flat_page.h"
#include "ui/services/star_slap/game.h"
#include "ui/services/star_slap/scenes.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/surroundings.h"
#include "ui/window/ticker.h"
#include "widget/messages.h"

namespace ktv::star_slap {

namespace {

enum State { kRunning = 0, kStopped = 1, kPaused = 2 };  // gnPaPaPaGameState
constexpr int kFrameMs = 20, kMostLateMs = 250, kResumeMs = 300, kFarewellMs = 2000, kPrizeSeconds = 1800;
constexpr KRPoint kAttackerName = {125, 526};
constexpr KRRect kTopBars = {0, 0, 1280, 80}, kBelowTopBars = {0, 80, 1280, 720};

// From the start of a round until the guest has left its screen.
struct Play {
  // Refers into the list of the open page, so a Play must be dropped before the page's resources
  // are.
  const PaPaPaStar& star;
  Round round;
  // How far the round has been carried; Tick moves it on in steps of kPassMs.
  int64_t passedUntil;  // times are MonotonicMs
  std::optional<int64_t> resumesAt = {}, leavesAt = {};
  TvScene onTv = {};
  PanelScene onPanel = {};
  bool isOver = false;               // the result stands
  std::optional<GameOver> end = {};  // once the servers have answered
  MemoryDC endScreen = {};           // once the draw thread has put it together
};
std::optional<Play> play;
Ticker ticker;
// Raised at each start and when the party's data is cleared, so an answer bearing an older number
// is dropped.
unsigned roundNumber = 0;  // a prize belongs to the last round of this party only

int64_t SecondOf(int64_t milliseconds) { return milliseconds / 1000; }

MemoryDC CopyOfScreen() {
  MemoryDC copy(CreateCompatibleDCEx(ghDC, kScreen.right, kScreen.bottom));
  CopyArea(copy.get(), ghScrMemDC, kScreen);
  return copy;
}

void Darken(HDC picture) {
  // ghScrMemDC1 serves as scratch space here and loses what it held.
  ClearArea(ghScrMemDC1, kScreen, 0xcc000000);
  LayOver(picture, ghScrMemDC1, picture, kScreen);
}

void RefreshBar() {
  gBottomPanel.Initialize();
  RefreshPanel(gBottomPanel);
}

// What the guest had before him, darkened, and over it what never moves.
void LayStage() {
  WindowRecord& view = View();
  // The order matters: lights and the close button are laid on after the darkening and so stay
  // bright. They use screen coordinates, while the scenery is shifted by the view's place.
  const HDC to = ghScrMemBackgroundDC;
  CopyArea(to, ghScrMemDC, {0, 0, kScreen.right, view.rcWindow.bottom});
  Darken(to);
  for (const Hotspot& button : view.Hotspots()) {
    const Group group = GroupOf(button.dwID);
    if (group == kLight) LayAt(to, button.rcHotspot.left, 0, button.hBitmap.get());
    if (group == kClose) LayButton(to, button, {});
  }
  LayAt(to, kAttackerName.x, kAttackerName.y, gPage->resources.attackerName.get());
  for (Hotspot& button : view.Hotspots()) {
    const uint32_t group = GroupOf(button.dwID);
    const bool isScenery = group == 0x09 || group == 0x0a || group == 0x0d;
    // Clears a press left over from the star page; below, only scenery and the slap button stay
    // live.
    button.wState = kNormal;
    SetLiveIf(button, isScenery || group == kSlap);
    if (isScenery) LayButton(to, button, {view.rcWindow.left, view.rcWindow.top});
  }
  BackgroundChanged();
}

void ShowFrame() {
  DrawPlayScreen();
  ShowFlatArea(View().rcWindow);
}

// ---- How a round ends

void EndRun() {
  ticker.Stop();
  // Only the call that really stops the round notes the time, so further calls don't move
  // nStopTime.
  if (gnPaPaPaGameState.exchange(kStopped) != kStopped) papapagamedata.nStopTime = SecondOf(MonotonicMs());
}

void LeavePlayScreen(bool toFirstPage) {
  // The ticker must stop before `play` goes, because Tick reads it without a check. For the same
  // reason callers return at once after this.
  EndRun();
  play.reset();
  if (toFirstPage) {
    GoToFirstPage();
  } else {
    View().dwTopID = kStarSlapPage;
    RefreshFlatPage(View());
  }
  RefreshBar();
}

void TakeGameOver(unsigned ofRound, GameOver end) {
  if (ofRound != roundNumber) return KRDebugFunction("test/ViewPaPaPa", __LINE__, "PaPaPaGamestate is Stop");
  // Recorded before `play` is looked at, so a prize is kept even if the guest has left the screen
  // meanwhile.
  papapagamedata.prize = end.prize;
  papapagamedata.bIsWin = end.prize.has_value();
  if (!play) return;
  // With nothing to show, the screen is left; a guest who has won is led to the stars, not to the
  // first page.
  if (!end.panel) return LeavePlayScreen(gPage->leadsToFirstPage && !end.prize);
  play->end = std::move(end);
}

void AskForPrize() {
  const Round& round = play->round;
  // Makes the next ticks wait in AwaitGameOver, so the prize is asked for once a round.
  play->isOver = true;
  papapagamedata.nHitCount = round.hits();
  PushPaPaPaClicks(kRoundClick, round.hits());
  const Resources& all = gPage->resources;
  // Copies all the worker needs, so that it touches neither `play` nor the page.
  const RoundResult result = {play->star.id, round.hits(), round.isWon(), all.successSkin, all.failureSkin};
  const bool asks = StartJob("star-slap prize", [result, ofRound = roundNumber](Worker&) {
    // MakeGameOver runs on the worker, as the capture is made; just its result crosses to the
    // message thread.
    CallOnMessageThread([ofRound, end = MakeGameOver(result)] { TakeGameOver(ofRound, end); });
  });
  // If the job can't start, an empty result takes the same way and leaves the screen.
  if (!asks) CallOnMessageThread([ofRound = roundNumber] { TakeGameOver(ofRound, {}); });
}

// The draw thread is asked until it has drawn.
void AwaitGameOver() {
  // Ticking ends when the panel is ready and its second has come, whichever is later.
  if (play->endScreen && play->round.second() >= kEndSecond) return EndRun();
  if (play->end && !play->endScreen && !KM_HasDrawMessage())
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_PAPAPAGAMEOVER, 0, 0);
}

void TapGameOver(KRPoint pen) {
  if (!play->endScreen) return;
  const auto isOn = [pen](const KRRect& button) {
    // A button the skin lacks has an empty rectangle and must not catch a tap at the corner.
    return button.right > button.left && KRPtInRect(&button, pen);
  };
  if (isOn(play->end->close)) return LeavePlayScreen(gPage->leadsToFirstPage);
  if (!isOn(play->end->again)) return;
  PushPaPaPaClicks(papapagamedata.bIsWin ? kCheckPrizeClick : kGoClick);
  LeavePlayScreen(false);
}

// ---- The clock

bool IsCovered() { return gpCurTopMenu || DeviceHasScreen() || gpCurLButtonDownView == &gBottomPanel; }

// It also goes on when the press that paused it has opened nothing.
void FollowPause(int64_t now) {
  if (gpCurTopMenu) PaPaPaGamePaus();
  if (gnPaPaPaGameState != kPaused) return;
  // Moves along with the clock, so the round does not catch up on the time it was paused.
  play->passedUntil = now;
  // Any cover cancels the countdown; it starts afresh when the cover goes. Uncovered at 10000 ms,
  // the round runs again from 10300.
  if (IsCovered()) return play->resumesAt.reset();
  if (!play->resumesAt) PaPaPaGameResume();
  if (now >= *play->resumesAt) gnPaPaPaGameState = kRunning;
}

void PutOnTv(const TvScene& scene) {
  // Ticks come every 20 ms, but the TV is told only when the scene changes.
  if (std::exchange(play->onTv, scene) != scene) ShowOnTv(scene, play->star);
}

void Tick() {
  const int64_t now = MonotonicMs();
  // Another game ends the round after a farewell of two seconds, unless the result stands already.
  // This comes before the pause, so a covered screen can't hold it up.
  if (!play->isOver && !play->leavesAt && GetOtherGameisRuning()) play->leavesAt = now + kFarewellMs;
  if (play->leavesAt) {
    papapagamedata.nHitCount = play->round.hits();
    return now < *play->leavesAt ? PutOnTv(kFarewell) : LeavePlayScreen(gPage->leadsToFirstPage);
  }
  FollowPause(now);
  if (gnPaPaPaGameState != kRunning) return;
  Round& round = play->round;
  // After a stall of 900 ms the round makes up for 250 at most, rather than rushing through all of
  // it.
  play->passedUntil = std::max(play->passedUntil, now - kMostLateMs);
  // Whole steps only; what is left over stays in passedUntil for the next tick.
  for (; play->passedUntil + kPassMs <= now; play->passedUntil += kPassMs) round.Pass(SecondOf(now));
  PutOnTv(round.tv());
  if (play->onPanel != round.panel()) {
    play->onPanel = round.panel();
    if (!PageIsHidden()) ShowFrame();
  }
  if (round.second() >= kResultSecond) play->isOver ? AwaitGameOver() : AskForPrize();
}

}  // namespace

// ---- Start, stop, pause

bool PaPaPaGamePlay() {
  PaPaPaGameData& data = papapagamedata;
  const PaPaPaStar* star = data.StarToPlay(gPage->resources.stars, gPage->chosenStar);
  if (play || !star) return false;
  // Done before LayStage, which copies what is on the screen as its background.
  CloseTopMenu();
  EndMotions();
  PushPaPaPaClicks(kStartClick);
  const int64_t now = MonotonicMs();
  // A prize is kept for half an hour after the last round: one that ended at second 1000 still
  // counts at 2800, not at 2801.
  if (SecondOf(now) - data.nStopTime > kPrizeSeconds) data.prize.reset(), data.bIsWin = false;
  data.nHitCount = 0;
  ++roundNumber;
  play.emplace(*star, Round(gPage->resources.props, star->hitsToBeat, SecondOf(now), rand), now);
  gnPaPaPaGameState = kRunning;
  ShowOnTv({}, *star);
  View().dwTopID = kStarSlapInPlayPage;
  LayStage();
  RefreshFlatPage(View());
  RefreshBar();
  // Last, because Tick relies on `play`, the state and the stage.
  ticker.Start("star-slap round", kFrameMs, Tick);
  return true;
}

void PaPaPaGameStop() {
  // Must come before EndRun, which changes the state. A round broken off loses its hits; one whose
  // result stands keeps them.
  if (gnPaPaPaGameState != kStopped && !(play && play->isOver)) papapagamedata.nHitCount = 0;
  EndRun();
  play.reset();
}

void PaPaPaGamePaus() {
  // Also guards `play` below: it is filled before the state turns to running, and dropped after it
  // turns to stopped.
  if (gnPaPaPaGameState == kStopped) return;
  gnPaPaPaGameState = kPaused;
  play->resumesAt.reset();
}

void PaPaPaGameResume() {
  if (gnPaPaPaGameState == kPaused) play->resumesAt = MonotonicMs() + kResumeMs;
}

// The button lies over the top bar, which hands its taps on.
void PaPaPaXButtonUp(int x, int y) {
  if (!play || play->isOver) return;
  const HotspotList& buttons = View().Hotspots();
  const bool isOnIt = std::ranges::any_of(buttons, [&](const Hotspot& button) {
    const KRRect& at = button.rcHotspot;
    return GroupOf(button.dwID) == kClose && x > at.left && x < at.right && y > at.top && y < at.bottom;
  });
  if (!isOnIt) return;
  // Counted first, since PaPaPaGameStop drops the round and its hits.
  PushPaPaPaClicks(kRoundClick, play->round.hits());
  PaPaPaGameStop();
  PushPaPaPaClicks(kCloseClick);
  LeavePlayScreen(gPage->leadsToFirstPage);
}

// ---- Drawing and the pen

void DrawPlayScreen() {
  if (play) PaPaPaVODDrewPlayDC(ghScrWithOutBGMemDC, play->onPanel);
}

// The top bars are part of the darkened stage.
void ComposePlayScreen() {
  // The finished picture covers the whole screen, top bars included.
  if (play && play->endScreen) return CopyArea(ghScrMemDC, play->endScreen.get(), kScreen);
  CopyArea(ghScrMemDC, ghScrMemBackgroundDC, kTopBars);
  LayOver(ghScrMemDC, ghScrWithOutBGMemDC, ghScrMemBackgroundDC, kBelowTopBars);
}

void PlayScreenPenDown(int x, int y) {
  Hotspot* slap = View().Find(IdOf(kSlap));
  if (!play || play->isOver || !slap || ButtonAt(View(), x, y) != slap) return;
  slap->wState = kPressed;
  ShowFrame();
}

void PlayScreenPenUp(int x, int y) {
  if (!play) return;
  if (play->isOver) return TapGameOver({x, y});
  Hotspot* slap = View().Find(IdOf(kSlap));
  if (!slap) return;
  // A slap counts when the pen is lifted on the button, not when it goes down, and not during a
  // pause.
  if (gnPaPaPaGameState == kRunning && ButtonAt(View(), x, y) == slap)
    play->round.Slap(SecondOf(MonotonicMs()));
  // Releases the button wherever the pen was lifted, and redraws only if it was pressed.
  if (std::exchange(slap->wState, kNormal) == kPressed) ShowFrame();
}

}  // namespace ktv::star_slap

namespace ktv {

using namespace star_slap;

bool StarSlapIsPlayed() { return gnPaPaPaGameState != kStopped; }
int PaPaPaGameIsShowGameView() { return play && play->isOver; }

void PaPaPaShowGameOver(intptr_t, intptr_t) {
  BothLocks locks;
  // The message may come after the guest has left, or twice.
  if (!play || !play->end || play->endScreen) return;
  // endScreen is still null, so this composes the ordinary stage for the panel to lie on; the copy
  // taken afterwards is what later redraws use.
  ComposePlayScreen();
  Darken(ghScrMemDC);
  LayAt(ghScrMemDC, play->end->place.left, play->end->place.top, play->end->panel.get());
  play->endScreen = CopyOfScreen();
  if (!PageIsHidden()) View().Show();
}

void ClearPaPaPaGameDate() {
  // Raised first, so a draw still under way can't put its prize into the cleared data.
  ++roundNumber;
  PaPaPaGameStop();
  papapagamedata = {};
}

}  // namespace ktv
