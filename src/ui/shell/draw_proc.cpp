#include "ui/window/draw_proc.h"

#include <algorithm>
#include <atomic>
#include <iterator>

#include "device/box.h"
#include "device/log.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/devices/RoomSerialTable.h"
#include "ktv/room/notices.h"
#include "ktv/player/playback.h"
#include "ui/home/change_skin.h"
#include "ui/lists/column_band.h"
#include "ui/window/hotspots.h"
#include "ui/lists/list_pages.h"
#include "ui/songs/menus/preview.h"
#include "ui/services/recordings/pages.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/lists/strip_flings.h"
#include "ui/window/window.h"
#include "widget/input.h"
#include "widget/messages.h"
#include "widget/open_windows.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/draw_proc";

// ---- Single redraws

// A score has come for the song that the level page waits for.
void RefreshLevelPage(intptr_t, intptr_t) {
  constexpr uint32_t kLevelPageInPlay = 0x7d200002;
  BothLocks locks;
  if (ModuleOf(gpCurClientView) != kLevelPageInPlay) return;
  gpCurClientView->Initialize();
  gpCurClientView->Draw();
  if (!gpCurTopMenu) gpCurClientView->Show();
}

void RedrawPage(intptr_t page, intptr_t) {
  BothLocks locks;
  if (!gpCurClientView || gpCurClientView->dwModuleID != uint32_t(page)) return;
  gpCurClientView->Initialize();
  gpCurClientView->Draw();
  if (gnDouble == 3) return;  // the video covers it
  gpCurClientView->Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE | kShowWhole));
  if (gpCurTopMenu) gpCurTopMenu->Show();
}

void ShowLockMark(intptr_t x, intptr_t y) { LockScreenShowX(int(x), int(y)); }

void ApplyDefaultTune(intptr_t, intptr_t) {
  constexpr uint32_t kTuneBoard = 0xf0e0000;
  constexpr int kLights[] = {15, 14, 16, 17}, kTuneNotice = 23, kFirstTuneValue = 9;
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
  if (TopOf(gpCurTopMenu) != kTuneBoard) return;
  gpCurTopMenu->Draw();
  gpCurTopMenu->Show();
}

// ---- The table

struct DrawRow {
  int32_t code;
  void (*handle)(intptr_t wParam, intptr_t lParam);  // null: nobody draws it yet
  bool isRedraw = false;  // asked for by a worker; the others are motions of a window, and go with it
};
constexpr bool kRedraw = true;

constexpr DrawRow kDrawRows[] = {
    {DRAWMSG_SELECTMOVE, ThrowList},
    {DrawMSG_SELECTTRUEPAGE, SettleList},
    {DRAWMSG_SELECTRESUME, ResumeList},
    {DRAWMSG_VIEWPAGEMOVE, FlingView},
    {DRAWMSG_SONGMOVE, FlingBandOfPage},
    {DRAWMSG_TOPLIBMOVE, FlingBandOfPage},
    {DRAWMSG_SEARCHRESULTMOVE, FlingBandOfPage},
    {DRAWMSG_DISCOUNTMOVE, nullptr},
    {DRAWMSG_VIPMOVE, nullptr},
    {DRAWMSG_MyKSongMOVE, FlingBandOfPage},
    {DRAWMSG_MYSONGKLIB_DRAWANDSHOW, ShowUploadProgress, kRedraw},
    {DRAWMSG_MYSONGKLIB_DRAWANDSHOW2, ShowUploadEnd, kRedraw},
    {DRAWMSG_MYSONGKLIB_DRAWANDSHOW3, ReloadRecordings, kRedraw},
    {DRAWMSG_ACTIVITYSONGMOVE, nullptr},
    {DRAWMSG_LABELMOVE, nullptr},
    {DRAWMSG_PREVIEWLYRICMOVE, FlingLyrics},
    {DRAWMSG_SCOREMOVE, nullptr},
    {DRAWMSG_RANKINGMOVE, nullptr},
    {DRAWMSG_GUESSILIKEMOVE, SettleCloudSongs},
    {DRAWMSG_REFLUSH, RefreshLevelPage, kRedraw},
    {DRAWMSG_THEYFLASHEDYOUMOVE, nullptr},
    {DRAWMSG_LOCKSCREENSHOW, ShowLockMark, kRedraw},
    {DRAWMSG_MOVMODTYPEMOVE, nullptr},
    {DRAWMSG_CHANGESKINMOVE, GlideChangeSkinPage},
    {DRAWMSG_DEFAULTTUNE, ApplyDefaultTune, kRedraw},
    {DRAWMSG_MOVIEFIRSTPAGEMOVE, nullptr},
    {DRAWMSG_MOVIECOMMTYPELISTMOVE, nullptr},
    {DRAWMSG_MOVIESPECTYPELISTMOVE, nullptr},
    {DRAWMSG_NETSPORTLIVEMOVE, nullptr},
    {DRAWMSG_CHUANSHAOMOVE, nullptr},
    {DRAWMSG_PAPAPAAUTOMOVE, nullptr},
    {DRAWMSG_PAPAPAGAMEOVER, nullptr, kRedraw},
    {DRAWMSG_GAMEVIEWREDRAW, RedrawPage, kRedraw},
};
static_assert(std::is_sorted(std::begin(kDrawRows), std::end(kDrawRows),
                             [](const DrawRow& a, const DrawRow& b) { return a.code < b.code; }));

const DrawRow* FindRow(int code) {
  const DrawRow* row = std::lower_bound(std::begin(kDrawRows), std::end(kDrawRows), code,
                                        [](const DrawRow& r, int wanted) { return r.code < wanted; });
  return row != std::end(kDrawRows) && row->code == code ? row : nullptr;
}

std::atomic<bool> motionRuns{false};

bool MayRun(int code) {
  if (nPauseDrawThread < 0 || gbKTVError != 0) return false;  // fire alarm, error picture
  return nPauseDrawThread > 0 || code == DRAWMSG_SELECTRESUME;
}

}  // namespace

int WndDrawProc(void*, int code, intptr_t wParam, intptr_t lParam) {
  const DrawRow* row = FindRow(code);
  if (!row) return 0;
  if (!MayRun(code)) return 0;
  if (row->handle) {
    motionRuns = !row->isRedraw;
    row->handle(wParam, lParam);
    motionRuns = false;
  } else {
    DebugLog(kSource, __LINE__, "draw code %d is still to come", code);
  }
  return 0;
}

bool SomethingMoves() { return motionRuns || KM_HasDrawMessage(IsMotion); }

bool IsMotion(int code) {
  const DrawRow* row = FindRow(code);
  return row && !row->isRedraw;
}

}  // namespace ktv
