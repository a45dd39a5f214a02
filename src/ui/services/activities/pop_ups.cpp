// Two pop-ups about the chosen activity: its description with its time, and its winners, four to a page.

#include <algorithm>
#include <cstdio>

#include "device/gbk.h"
#include "device/log.h"
#include "ui/services/activities/activities.h"
#include "ui/services/activities/activity.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/window_ids.h"

namespace ktv {

// Runs both pop-ups through one set of callbacks, with the window's module id deciding which of
// the two is asked for and drawn. Opening it fetches the text into one shared list and puts the
// page number at zero. Drawing reads both, a page command changes the number and asks for a
// redraw, and closing empties the list. The list is one for the two, so they can't be open
// together with different text.
SkinFile gActivityPopUpSkin;

namespace {

constexpr KRRect kPlace = {328, 100, 1008, 512};
constexpr int kOnPage = 4, kLeft = kPlace.left + 42, kTop = kPlace.top;
enum Command : uint32_t { kClose = 0xf214000, kPageBack = 0xf400001, kPageForward = 0xf400002 };

ActivityLines lines;

bool ShowsWinners(const WindowRecord& menu) { return menu.dwModuleID == kActivityPrizePopUp; }
// Rounds up: 9 lines give (9 + 3) / 4 = 3 pages, and an empty list gives 0.
int Pages() { return (int(lines.size()) + kOnPage - 1) / kOnPage; }

void DrawWinners(Canvas& canvas, int page) {
  constexpr int kCounterLeft = kPlace.left + 539, kCounterTop = kTop + 358, kPitch = 68;
  const TextStyle style{LanguageFont(1), 16};
  char text[16];
  snprintf(text, sizeof text, "%4d", page + 1);
  const int end = canvas.Write(kCounterLeft, kCounterTop, text, style);
  snprintf(text, sizeof text, "/%-4d", Pages());
  canvas.Write(end, kCounterTop, text, {style.font, style.size, 0xff969a9c});
  for (int n = 0; n < kOnPage && size_t(page * kOnPage + n) < lines.size(); ++n)
    canvas.Write(kLeft, kTop + 105 + n * kPitch, lines[size_t(page * kOnPage + n)], style, kPlace.right);
}

// The last line holds the time and those before it the description, so the list must not be empty
// here.
void DrawDescription(Canvas& canvas) {
  constexpr int kPitch = 30;
  constexpr std::string_view kTimeLabel = "活动时间:";
  const TextStyle heading{LanguageFont(1), 20, 0xffffffff, true}, style{LanguageFont(1), 16};
  canvas.Write(kLeft, kTop + 94, "活动简介：", heading);
  for (size_t n = 0; n + 1 < lines.size(); ++n)
    canvas.Write(kLeft, kTop + 135 + int(n) * kPitch, lines[n], style, kPlace.right);
  std::string_view time = lines.back();
  // The heading below takes the label's place, so a line that brings its own loses that many
  // bytes; another is drawn whole.
  if (time.find(kTimeLabel) != time.npos) time.remove_prefix(gbk::Cut(time, kTimeLabel.size()).size());
  canvas.Write(kLeft, kTop + 270, "活动时间：", heading);
  canvas.Write(kLeft, kTop + 312, time, style, kPlace.right);
}

int TopMenuActivityInfoDrawWindow(WindowRecord& menu, int target) {
  ShowsWinners(menu) ? ShowOnly(menu, {kClose, kPageBack, kPageForward}) : ShowOnly(menu, {kClose});
  // The buttons' visibility is settled by now, so a call for the buttons alone ends before the
  // frame is painted.
  if (target == kButtonsOnly) return 1;
  Canvas canvas(BeginPopUp(menu));
  canvas.Write(kLeft, kTop + 22, ShowsWinners(menu) ? "获奖名单" : gszActivityViewNavigation,
               {LanguageFont(1), 24, 0xffffffff, true}, kPlace.right);
  // Without lines just the title appears; this test also guards the call of back() in
  // DrawDescription.
  if (!lines.empty()) ShowsWinners(menu) ? DrawWinners(canvas, menu.lCurData) : DrawDescription(canvas);
  return 1;
}

int TopMenuActivityInfoHandleLBtnUp(WindowRecord& menu, uint32_t command) {
  if (command == kClose) ClosePopUp(menu);
  if (command != kPageBack && command != kPageForward) return 1;
  const int page = menu.lCurData + (command == kPageForward ? 1 : -1);
  // Refuses -1 from the first page and the number past the last; with no lines both directions are
  // refused.
  if (page < 0 || page >= Pages()) return 1;
  menu.lCurData = page;
  RefreshPopUp(menu);
  return 1;
}

int TopMenuActivityInfoInitialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  lines = ShowsWinners(menu) ? AskPrizeWinners() : AskActivityInfo();
  // The total counts lines, while lCurData is a page.
  menu.lDBTotal = int32_t(lines.size());
  menu.lCurData = 0;
  return 1;
}

void TopMenuActivityInfoDestroy(WindowRecord& menu) {
  lines.clear();
  menu.pHotspot.reset();
  menu.hBGBitmap.reset();
}

}  // namespace

void TopMenuActivityInfoCreate(WindowRecord& menu) {
  SetUpPopUp(menu, {.place = kPlace},
             {.Destroy = TopMenuActivityInfoDestroy,
              .Initialize = TopMenuActivityInfoInitialize,
              .HandleLBtnUp = TopMenuActivityInfoHandleLBtnUp,
              .Draw = TopMenuActivityInfoDrawWindow,
              .Counts = CountsAmong<~0u, kPageBack, kPageForward>});
  const SkinFile& skin = gActivityPopUpSkin;
  // A missing or unreadable skin is just logged: the callbacks are already in place by then.
  if (!skin.bytes || !ParsePngHotspotFromHst(skin.bytes.get(), skin.size, menu, 1))
    KRDebugFunction("test/TopMenuActivityInfo", __LINE__, "Right Menu parse FAILED ......");
}

}  // namespace ktv
