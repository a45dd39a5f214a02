// The room's scoring switch on a page of its own, and the way to the songs that are scored.
#include "ui/services/activities/switch_page.h"

#include "device/event.h"
#include "device/log.h"
#include "gfx3d/display.h"
#include "ktv/camera_state.h"
#include "ktv/engine/engine.h"
#include "ktv/engine/score_switch.h"
#include "ktv/play_state.h"
#include "ktv/score_state.h"
#include "ui/bars/panels.h"
#include "ui/bars/scoring_switch.h"
#include "ui/lists/flat_page.h"
#include "ui/services/activities/activities.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/skin_files.h"

namespace ktv {

namespace {

enum Command : uint32_t {
  kScoredSongs = 0x60000005,
  kSwitchOn = 0x60000006,
  kSwitchOff = 0x60000007,
  kFirstPicture = 0x69000006,
  kSecondPicture = 0x69000007,
};

// The key for the state that scoring is in already goes dead: while gIsScoreThread is set, that is
// kSwitchOn. It is worked out anew at each drawing, so after a switch a refresh of the page is
// enough to swap the two keys.
int ScoreSwitchViewDraw(WindowRecord& view, int) {
  const uint32_t needless = gIsScoreThread ? kSwitchOn : kSwitchOff;
  for (Hotspot& button : view.Hotspots()) SetLiveIf(button, button.dwID != needless);
  BeginFlatPage(view);
  return 1;
}

// The pictures are drawn already, and let the pen through.
void ScoreSwitchViewLBtnDown(WindowRecord& view, uint32_t, int x, int y) {
  // This has to come before PressButtonAt, or a picture could take the press meant for a button
  // beneath it.
  for (Hotspot& button : view.Hotspots())
    if (button.dwID == kFirstPicture || button.dwID == kSecondPicture) SetHidden(button);
  PressButtonAt(view, x, y);
}

// A song that is scored is sung whole.
void EndClimaxOnly() {
  // With scoring on already this does nothing, so kSwitchOn has to call it before it switches
  // scoring on.
  if (gIsScoreThread || !KRGetSongClimaxStatus()) return;
  KRSetSongClimaxStatus(0);
  RefreshPanel(gRightTopPanel);
}

void ShowSwitch(WindowRecord& view) {
  gBottomPanel.Draw();  // it has one too
  RefreshFlatPage(view);
}

int ScoreSwitchViewHandleLBtnUp(WindowRecord& view, uint32_t command) {
  switch (command) {
    case kScoredSongs:
      SwitchView(kScoreView, {.show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole), .caption = "打分歌曲"});
      return 1;
    case kSwitchOn:
      EndClimaxOnly();
      // After a refusal nothing has changed and the message box is up, so the page and the bottom
      // panel are refreshed only on success.
      if (SwitchScoringOnFromPage(true)) ShowSwitch(view);
      return 1;
    case kSwitchOff:
      SwitchScoringOff();
      SetEvent(gScoreSwitchEvent);
      ShowSwitch(view);
      return 1;
  }
  return RunBackOrHome(view, command);
}

void LayOwnBackground() {
  constexpr char kFile[] = "ScoreSwitch.png";
  // Without the picture the background stays as it was, and BackgroundChanged is not called.
  const MemoryDC picture = FetchSkinPicture(kFile);
  if (!picture) return DebugLog("test/ViewScore", __LINE__, "ERROR: PngPicLoad \"%s\" Error.", kFile);
  // Opaque black goes down first, so that nothing of the previous page shows where the picture is
  // transparent or falls short of the panel.
  ClearArea(ghScrMemBackgroundDC, {0, 0, kPanelWidth, kPanelHeight}, 0xff000000);
  LayAt(ghScrMemBackgroundDC, 0, 0, picture.get());
  BackgroundChanged();
}

}  // namespace

// Scoring that is on already counts as success and skips the checks. Otherwise the first reason
// that applies is the one shown: a box that isn't the main box reads about its type even during a
// live event. SwitchScoringOn runs only when no reason applies, and its own result is passed on.
bool SwitchScoringOnFromPage(bool tellsTv) {
  if (gIsScoreThread) return true;
  const char* refusal = gBoxType != kMainBox           ? "从机顶盒不支持此功能"
                        : KRGetNetSportEventLiveStatus() ? "赛事转播中,\t不能开启打分功能!"
                        : gnUSBCameraEncoder           ? "当前正在录像\t不能开启打分功能!"
                                                       : nullptr;
  if (!refusal) return SwitchScoringOn(tellsTv);
  KRMessageBox(refusal, kFailure);
  return false;
}

void ScoreSwitchViewCreate(WindowRecord& view) {
  SetUpFlatPage(view, {.background = PageBackground::kOwn},
                {.LBtnDown = ScoreSwitchViewLBtnDown,
                 .HandleLBtnUp = ScoreSwitchViewHandleLBtnUp,
                 .Draw = ScoreSwitchViewDraw});
  view.pNavigation = &gNavigationView;
  LayOwnBackground();
}

}  // namespace ktv
