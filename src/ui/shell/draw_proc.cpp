/*
 * Runs the draw messages: throws and glides of lists and pages, and the redraws that workers ask
 * for. WndDrawProc finds the code in one sorted table, lets MayRun decide from the state of the
 * draw thread, and calls the row's handler with both parameters as they came. The isRedraw mark of
 * a row decides whether a touch may cancel it and whether it counts as motion. SomethingMoves
 * builds on that mark, and the main frame asks it before it chooses who gets a pen-down.
 */
#include "ui/window/draw_proc.h"

#include <algorithm>
#include <atomic>
#include <iterator>

#include "device/box.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/player/playback.h"
#include "ktv/room/notices.h"
#include "ui/home/change_skin.h"
#include "ui/lists/list_pages.h"
#include "ui/lists/pixel_list.h"
#include "ui/lists/strip_flings.h"
#include "ui/services/activities/activities.h"
#include "ui/services/recordings/pages.h"
#include "ui/services/star_slap/star_slap.h"
#include "ui/services/users/users.h"
#include "ui/songs/menus/preview.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/refresh.h"
#include "ui/window/screen_state.h"
#include "ui/window/window.h"
#include "widget/input.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// ---- Single redraws

void RedrawPage(intptr_t page, intptr_t) {
  BothLocks locks;
  // The message names the page it was meant for. If another page has become current by the time it
  // runs, the ids differ and nothing is drawn.
  if (!gpCurClientView || gpCurClientView->dwModuleID != uint32_t(page)) return;
  gpCurClientView->Initialize();
  gpCurClientView->Draw();
  if (PageIsHidden()) return;
  gpCurClientView->Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE | kShowWhole));
  // Shown after the page, which would otherwise lie over it.
  if (gpCurTopMenu) gpCurTopMenu->Show();
}

// A short tap may be over before the cross is drawn, and the room open.
void ShowLockMark(intptr_t x, intptr_t y) {
  if (!gnIsLockScreen || !gnTouchState) return;
  LockScreenShowX(int(x), int(y));
  if (gnIsLockScreen && !gnTouchState) TakeLockMarkAway();
}

// The tune counts from 1 to 4, the flag from 0 to 3. Tune 3 sets the flag to 2; the main box then
// sends light 16 and shows 3, another box sends notice 23 with 9 + 3 - 1 = 11.
void ApplyDefaultTune(intptr_t, intptr_t) {
  constexpr int kLights[] = {15, 14, 16, 17}, kTuneNotice = 23, kFirstTuneValue = 9;
  // One read serves the range check and the index, so a change in between can't lead past the four
  // lights.
  const int tune = gnDefaultTune;
  if (tune < 1 || tune > 4) return;
  giTuneYinXiaoFlags = tune - 1;
  if (gBoxType == kMainBox) {
    SendLight(kLights[tune - 1]);
    PovShowYinXiao(tune);
  } else {
    STBSendInfo(kTuneNotice, kFirstTuneValue + tune - 1);
  }
  if (!gTopMenuID) return;
  BothLocks locks;
  Announce(kTuneChanged);
}

// ---- The table

struct DrawRow {
  int32_t code;
  void (&handle)(intptr_t wParam, intptr_t lParam);
  bool isRedraw = false;  // asked for by a worker; the others are motions of a window, and go with it
};
constexpr bool kRedraw = true;

constexpr DrawRow kDrawRows[] = {
    {DRAWMSG_SELECTMOVE, ThrowList},
    {DrawMSG_SELECTTRUEPAGE, SettleList},
    {DRAWMSG_SELECTRESUME, ResumeList},
    {DRAWMSG_VIEWPAGEMOVE, FlingPage},
    {DRAWMSG_SONGMOVE, FlingPage},
    {DRAWMSG_TOPLIBMOVE, FlingPage},
    {DRAWMSG_SEARCHRESULTMOVE, FlingPage},
    {DRAWMSG_DISCOUNTMOVE, FlingPage},
    {DRAWMSG_VIPMOVE, FlingPage},
    {DRAWMSG_MyKSongMOVE, FlingPage},
    {DRAWMSG_MYSONGKLIB_DRAWANDSHOW, ShowUploadProgress, kRedraw},
    {DRAWMSG_MYSONGKLIB_DRAWANDSHOW2, ShowUploadEnd, kRedraw},
    {DRAWMSG_MYSONGKLIB_DRAWANDSHOW3, ReloadRecordings, kRedraw},
    {DRAWMSG_ACTIVITYSONGMOVE, FlingPage},
    {DRAWMSG_LABELMOVE, FlingPage},
    {DRAWMSG_PREVIEWLYRICMOVE, FlingLyrics},
    {DRAWMSG_SCOREMOVE, FlingPage},
    {DRAWMSG_RANKINGMOVE, GlidePixelList},
    {DRAWMSG_GUESSILIKEMOVE, SettleCloudSongs},
    {DRAWMSG_REFLUSH, RefreshLevelPage, kRedraw},
    {DRAWMSG_THEYFLASHEDYOUMOVE, SettleFlashedYou},
    {DRAWMSG_LOCKSCREENSHOW, ShowLockMark, kRedraw},
    {DRAWMSG_MOVMODTYPEMOVE, FlingPage},
    {DRAWMSG_CHANGESKINMOVE, GlideChangeSkinPage},
    {DRAWMSG_DEFAULTTUNE, ApplyDefaultTune, kRedraw},
    {DRAWMSG_MOVIEFIRSTPAGEMOVE, FlingPage},
    {DRAWMSG_MOVIECOMMTYPELISTMOVE, FlingPage},
    {DRAWMSG_MOVIESPECTYPELISTMOVE, FlingPage},
    {DRAWMSG_NETSPORTLIVEMOVE, FlingPage},
    {DRAWMSG_CHUANSHAOMOVE, FlingPage},
    {DRAWMSG_PAPAPAAUTOMOVE, FlingStarStrip},
    {DRAWMSG_PAPAPAGAMEOVER, PaPaPaShowGameOver, kRedraw},
    {DRAWMSG_GAMEVIEWREDRAW, RedrawPage, kRedraw},
};
// A new row goes where its code belongs, not at the end, because FindRow searches by halves. Two
// rows with equal codes would pass this check, and the second would not be found.
static_assert(std::is_sorted(std::begin(kDrawRows), std::end(kDrawRows),
                             [](const DrawRow& a, const DrawRow& b) { return a.code < b.code; }));

const DrawRow* FindRow(int code) {
  const DrawRow* row = std::lower_bound(std::begin(kDrawRows), std::end(kDrawRows), code,
                                        [](const DrawRow& r, int wanted) { return r.code < wanted; });
  // The search gives the first row whose code is not below the wanted one. That may be a higher
  // code or the end of the table, hence both tests.
  return row != std::end(kDrawRows) && row->code == code ? row : nullptr;
}

std::atomic<bool> motionRuns{false};

// A touch stops what moves. What a worker has asked for is still due: nobody would ask again.
bool MayRun(const DrawRow& row) {
  if (nPauseDrawThread < 0 || gbKTVError != 0) return false;  // fire alarm, error picture
  // Above zero everything runs. At zero a motion is dropped, except DRAWMSG_SELECTRESUME, which
  // passes although its row counts as a motion.
  return nPauseDrawThread > 0 || row.isRedraw || row.code == DRAWMSG_SELECTRESUME;
}

}  // namespace

int WndDrawProc(void*, int code, intptr_t wParam, intptr_t lParam) {
  const DrawRow* row = FindRow(code);
  if (!row) return 0;
  if (!MayRun(*row)) {
    // Left set, it would make the main frame ignore pen-downs for as long as something moves.
    if (!row->isRedraw) gnISSelectViewEffect = 0;  // a throw that never runs is over
    return 0;
  }
  motionRuns = !row->isRedraw;
  row->handle(wParam, lParam);
  motionRuns = false;
  return 0;
}

bool SomethingMoves() { return motionRuns || KM_HasDrawMessage(IsMotion); }

// A code without a row counts as no motion.
bool IsMotion(int code) {
  const DrawRow* row = FindRow(code);
  return row && !row->isRedraw;
}

}  // namespace ktv
