// While a level is sung: the others help the singer or trouble him, and then have to rest.

#include <algorithm>
#include <cstdlib>

#include "device/clock.h"
#include "device/command_line.h"
#include "ktv/net/servers.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "osd/singing/game_tools.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/picture_store.h"
#include "ui/services/games/faces.h"
#include "ui/services/games/levels.h"
#include "ui/window/buttons.h"
#include "ui/window/cover.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"
#include "ui/window/ticker.h"
#include "widget/window_ids.h"

namespace ktv::level_game {

namespace {

// The 62 steps over 15000 ms last about 242 ms each. Redrawing every 200 ms is quicker than that,
// so no picture is skipped in a steady run.
constexpr int gnTimerCountTime = 15000, kLastTimerPicture = 62, kRedrawMs = 200;
constexpr PictureSize kLargestTimer = {480, 380};
constexpr PictureLook kTimerLook = {.fit = Fitting::kOwnSize};
// Does nothing when a picture arrives: while a tool rests the ticker redraws anyway and picks it
// up.
constexpr PictureWatcher kAtNextTick = {MODULE_GAME_TOOLS, [] {}};

struct Tool {
  uint32_t command;
  int picture;
  KRPoint place, timer;  // on the page, on the screen
  int (*use)();
  Click click;
  // A null text means that the guest is told nothing, as for a help that comes too late.
  const char *tooLate, *worksAlready;
  std::optional<int64_t> usedAt = {};  // while it rests, also when the guest is on another page
};
Tool tools[] = {{kHelp,
                 18,
                 {249, 152},
                 {291, 228},
                 KRSetGameHelpTool,
                 kHelpClick,
                 nullptr,
                 "已经帮助过TA了，请休息一会儿吧~"},
                {kTrouble,
                 19,
                 {707, 152},
                 {749, 228},
                 KRSetGameTroubleTool,
                 kTroubleClick,
                 "您来晚啦\t歌曲马上就要唱完了",
                 "TA遇到的麻烦已经够多了\t能让人安心唱会儿歌吗?"}};
Ticker ticker;

std::string TimerPicture(int64_t index) {
  return CommandText("http://%s/Game/qst/timer/%d.png", gKtvsvrip.Get().c_str(), int(index));
}

int Draw(WindowRecord& view, int) {
  const int64_t now = MonotonicMs();
  for (Tool& tool : tools) {
    // A rest ends here, in the drawing, and before the buttons get their states, so the tool is
    // enabled in the same pass.
    if (tool.usedAt && now - *tool.usedAt > gnTimerCountTime) tool.usedAt.reset();
  }
  for (Hotspot& button : view.Hotspots()) {
    // The way back is no tool and gives the end of the array, so isTool has to be tested before
    // tool is followed.
    const Tool* tool = std::ranges::find(tools, button.dwID, &Tool::command);
    const bool isTool = tool != std::end(tools);
    SetLiveIf(button, isTool || GroupOf(button.dwID) == kBack, isTool && tool->usedAt ? kDisabled : kNormal);
  }
  const HDC to = BeginFlatPage(view);
  for (const Tool& tool : tools) {
    if (!tool.usedAt) continue;
    DrawPicture(to, {tool.timer.x, tool.timer.y, kLargestTimer.width, kLargestTimer.height},
                TimerPicture((now - *tool.usedAt) * kLastTimerPicture / gnTimerCountTime), kAtNextTick,
                kTimerLook);
  }
  return 1;
}

void UpdateToolTime() {
  WindowRecord& view = gClientView[CLIENTVIEW_GAMEINFO];
  // Draws only while a tool rests and nothing covers the page. The tick that ends the last rest
  // still draws, because usedAt is cleared in Draw, after this test.
  if (PageIsCovered() ||
      std::ranges::none_of(tools, [](const Tool& tool) { return tool.usedAt.has_value(); }))
    return;
  view.Draw();
  ShowFlatArea(view.rcWindow);
}

void Use(WindowRecord& view, Tool& tool) {
  if (!NowPlays(SONGPLAY_GAME)) return KRMessageBox("休息中，请稍候~", kNotice);
  const int result = tool.use();
  // Counts each use during a game song, refused ones included. A tap while no such song plays has
  // returned above, uncounted.
  PushScoreGameClicks(tool.click, 1);
  if (result == kTooLate && tool.tooLate) KRMessageBox(tool.tooLate, kNotice);
  if (result == kWorksAlready) KRMessageBox(tool.worksAlready, kNotice);
  // Only a tool that really started has to rest; after a refusal it can be tried again at once.
  if (result != kStarted) return;
  tool.usedAt = MonotonicMs();
  RefreshFlatPage(view);
}

int RunCommand(WindowRecord& view, uint32_t command) {
  if (Tool* tool = std::ranges::find(tools, command, &Tool::command); tool != std::end(tools))
    Use(view, *tool);
  if (GroupOf(command) != kBack) return 1;
  // Put up before the switch, because building the map page waits for files and servers; keepPopUp
  // asks for it to stay meanwhile.
  KRMessageBox("正在加载资源，请稍候~", kNotice);
  PushScoreGameClicks(kToolBackClick, 1);
  SwitchView(CLIENTVIEW_GAMEINFO, {.module = MODULE_GAME_LEVEL, .keepPopUp = true});
  CloseTopMenu();
  return 1;
}

int Troubles() { return KRGetCurGameTool() & (kSkull | kOctopusOrWiper); }

}  // namespace

// Against one trouble what fits it, else any.
int KRSetGameHelpTool() {
  const int troubles = Troubles();
  // Skull alone gives BaoHuZhao, the other trouble alone YuShua; with both or neither a coin
  // decides.
  const bool shields = troubles == kSkull || (troubles != kOctopusOrWiper && rand() % 2 == 0);
  return shields ? KRSetGameToolBaoHuZhao() : KRSetGameToolYuShua();
}

// One that does not work yet.
int KRSetGameTroubleTool() {
  const int troubles = Troubles();
  if (troubles == (kSkull | kOctopusOrWiper)) return kWorksAlready;
  // If one trouble is running the other is chosen, and with none a coin decides. Both together
  // were turned away above.
  const bool isSkull = troubles == kOctopusOrWiper || (troubles != kSkull && rand() % 2 == 0);
  return isSkull ? KRSetGameToolKuLou() : KRSetGameToolZhangYu();
}

void CreateTools(WindowRecord& view) {
  // Stops the ticker with the page but leaves usedAt alone, so a rest goes on and is picked up
  // when the page opens again.
  const auto destroy = [](WindowRecord&) { ticker.Stop(); };
  if (SetUpFace(view, {.Destroy = destroy, .HandleLBtnUp = RunCommand, .Draw = Draw})) {
    for (const Tool& tool : tools)
      AddButton(view, tool.command, GamePicture(tool.picture), tool.place, kThreeFrames);
  }
  // Asks for all 63 pictures ahead, with the size and look that Draw uses, so the countdown need
  // not wait for each in turn.
  for (int index = 0; index <= kLastTimerPicture; ++index)
    PictureAt(TimerPicture(index), kLargestTimer, kAtNextTick, kTimerLook);
  ticker.Start("level game's tools", kRedrawMs, UpdateToolTime);
}

}  // namespace ktv::level_game
