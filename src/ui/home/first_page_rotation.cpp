// Every few seconds one of the tiles with several pictures shows its next one, while the page is shown and
// nobody touches it.

#include <atomic>
#include <cstdlib>

#include "device/clock.h"
#include "device/lock.h"
#include "device/log.h"
#include "device/worker.h"
#include "gfx3d/display.h"
#include "ui/home/first_page_tiles.h"
#include "ui/window/background.h"
#include "ui/window/cover.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

Worker turner;
std::atomic<bool> pageIsShown = false;
std::atomic<int64_t> quietSince = 0;

bool IsOnScreen(const PictureSet& set) {
  constexpr int kPageWidth = 1280;
  for (const PictureSet::Place& tile : set.tiles) {
    const int x = tile.x - gnKaraokOffset;
    if (x > 0 && x < kPageWidth) return true;
  }
  return false;
}

// They take turns: nobody comes twice before all have come once.
PictureSet* WhoseTurn(TileLayout& layout) {
  for (int round = 0; round < 2; ++round) {
    bool someCame = false;
    for (PictureSet& set : layout.sets) {
      if (set.pictures.size() < 2 || !IsOnScreen(set)) continue;
      if (!set.hadItsTurn) return &set;
      someCame = true;
    }
    if (!someCame) return nullptr;
    for (PictureSet& set : layout.sets) set.hadItsTurn = false;
  }
  return nullptr;
}

bool IsCovered() { return gTopMenuID || gCurrentViewID != kMainPage || IsFullScreenVideo(); }

int NextInterval() { return rand() % 2 ? 3000 : 2000; }

void FirstPageEffectThrd(Worker& self) {
  int interval = 3000;
  while (self.Wait(pageIsShown ? 100 : -1)) {
    if (nFireAlarm) {
      KRDebugFunction("ui/first_page_rotation", __LINE__, "show fire error");
      gFireStatus = 1;
      break;
    }
    if (!pageIsShown || IsCovered()) RestartTurningPictures();
    if (MonotonicMs() - quietSince < interval) continue;
    LockGuard turning(gKaraokThreadMutex);
    if (!pageIsShown || gnKaraokThread || gnIsLockScreen || KM_HasDrawMessage()) continue;
    TryLockGuard drawing(gDrawDCMutex);
    if (!drawing) continue;
    if (!gnTouchState) {
      TurnNextPicture(TilesInUse());
      KR3D_ShowHotSoptPosition();
    }
    RestartTurningPictures();
    interval = NextInterval();
  }
  GFX3D_MakeCurrent_NO();
}

}  // namespace

bool TurnNextPicture(TileLayout& layout) {
  PictureSet* set = WhoseTurn(layout);
  if (!set) return false;
  set->hadItsTurn = true;
  set->Step(1);
  const TilePicture& shown = *set->Current();
  if (!shown.picture) return true;
  SaveModuleLoopData(1, 2, 1, shown.record.nSubModuleID, "");
  ShowCurrentPicture(*set);
  return true;
}

void RestartTurningPictures() { quietSince = MonotonicMs(); }

void BeginTurningPictures() {
  RestartTurningPictures();
  pageIsShown = true;
  if (!turner.Running() && !nFireAlarm) turner.Start("first page", FirstPageEffectThrd);
  turner.Wake();
}

void EndTurningPictures() {
  pageIsShown = false;
  LockGuard turnEnds(gKaraokThreadMutex);
}

void StopFirstPageEffects() { turner.Stop(); }

}  // namespace ktv
