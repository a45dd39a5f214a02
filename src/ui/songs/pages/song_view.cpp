/*
 * Builds a song page, fills it with its list and takes it down. The creators at the end share one
 * set of handlers, and KindOf(view) supplies what differs, such as question, server, keyboards and
 * module. CreatePage settles the module before the keyboard, as the one decides on the other.
 * Initialize then asks for the songs unless the list is kept, writes the navigation line and
 * starts the band with its furthest offset. Destroy stops the drawing thread before it gives up
 * band, module and records.
 */
#include "ui/songs/pages/song_view.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/lock.h"
#include "gfx3d/image.h"
#include "ktv/cloud/module_list.h"
#include "ktv/net/query.h"
#include "ktv/play_state.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/songs/online_module.h"
#include "ui/songs/order_song.h"
#include "ui/songs/page_song.h"
#include "ui/songs/pages/song_band.h"
#include "ui/songs/pages/song_kinds.h"
#include "ui/songs/pages/song_module.h"
#include "ui/songs/pages/song_page.h"
#include "ui/songs/singer_view.h"
#include "ui/window/background.h"
#include "ui/window/page_context.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/screens.h"
#include "widget/texts.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr intptr_t kHandedOver = 10, kKeepList = 1;
bool mayDropKeyboard;  // a module's whole list that turns out to fit on the screen needs none

// ---- What is asked

void Ask(WindowRecord& view, const PageStackRecord& filter, intptr_t data) {
  // The old list goes before the question is put, so a question that is empty or brings nothing
  // leaves an empty page instead of old songs.
  view.pData.reset();
  view.lDBTotal = 0;
  const SongKind& kind = KindOf(view);
  const std::string question = kind.question(filter, data);
  if (kind.server) {
    constexpr int kPort = 6100;
    void* records = nullptr;
    view.lDBTotal = GetMainDatabaseSql(question, &records, int(kind.form->size), kind.server, kPort);
    // The records come as a raw pointer and belong to the view from here on.
    view.pData.reset(records);
  } else {
    if (kind.IsSearched()) gnSearchID = SearchFlags(filter);
    if (!question.empty()) view.Take(Query<SongRecord>(Ask::kVenue, question));
  }
  // A negative count becomes an empty list; offsets and cells are worked out from this number.
  view.lDBTotal = std::max(view.lDBTotal, 0);
}

// What the list was searched for by hand, in the pop-up or on the page's keyboard; empty: nothing.
std::string Handwritten() {
  if (ModuleOf(gpCurTopMenu) == kHandwritingPopUp) return gpCurTopMenu->czNavigation;
  return GetCurrentShowType() == KEYBOARD_HANDWRITE ? gInputSpellView.czNavigation : "";
}

// Three lines compete, and the later one wins: way and filter, then the line of a handed-over
// search, then the handwritten text.
void Navigate(WindowRecord& view, PageStackRecord& filter, bool handedOver) {
  const SongKind& kind = KindOf(view);
  const std::string way = kind.wayHere ? kind.wayHere() : "";
  std::string line = way + FilterSummary(view, filter);
  if (handedOver && kind.foundLine) line = kind.foundLine();
  if (std::string text = Handwritten(); !text.empty()) {
    gbk::Copy(szHandWriteMsg, text);
    // LengthItem has to read the filter before DropForWritten changes it.
    line = way + FilterItem(144, text) + LengthItem(filter);
    filter.DropForWritten();
  }
  view.SetText(line);
  gNavigationView.Initialize(intptr_t(line.c_str()), 1);
}

// ---- Initialize

int MaxOffset(int songs) {
  if (songs <= 0) return 0;
  // Rounded up to whole columns: 13 songs need (13 + 3) / 4 = 4.
  const int columns = (songs + kSongRows - 1) / kSongRows, module = gnViewSongFirstPageModuleState ? 1 : 0;
  if (PageHasKeyboard()) {
    // With the keyboard open two columns, 8 songs, need no scrolling. 9 songs may move one pitch
    // and 20 more, exactly 12 just one pitch.
    if (songs <= kSongsOnPage - kSongRows) return 0;
    return songs == kSongsOnPage ? kColumnPitch : (columns - kSongColumns + 1) * kColumnPitch + 20;
  }
  // A module takes up one column, so scrolling begins at 8 songs instead of 12. Without one, 12
  // songs give 20 and 13 songs one pitch and 20.
  if (songs < kSongsOnPage - module * kSongRows) return 0;
  return (columns - kSongColumns + module) * kColumnPitch + 20;
}

// The list is kept, and neither asked for nor its filter settled, if a search has handed it over
// or the caller says so; both count on searched pages alone. On the others the songs are asked for
// whatever the arguments are.
int Initialize(WindowRecord& view, intptr_t mode, intptr_t data, intptr_t) {
  const SongKind& kind = KindOf(view);
  const bool handedOver = mode == kHandedOver && kind.IsSearched();
  const bool isKept = handedOver || (data == kKeepList && kind.IsSearched());
  PageStackRecord& filter = FilterOf(&view);
  if (!isKept) filter.Settle();
  if (PageHasKeyboard()) KeyBoardInit(handedOver ? kHandedOver : 0, isKept);
  if (!isKept) {
    Ask(view, filter, data);
    // The exchange uses the permission up with the first answer that has no filter, so a later
    // short list leaves the keyboard open. A filtered answer does not touch it.
    if (!filter.HasFilter() && std::exchange(mayDropKeyboard, false) && view.lDBTotal < kSongsOnPage)
      SetKeyBoardShowType(KEYBOARD_NONE);
  }
  Navigate(view, filter, handedOver);

  // Minus one column makes room for the module in front of song 0. This comes after the keyboard
  // may have been dropped, since MaxOffset asks for it.
  gnViewSongFirstPageCurDate = gnViewSongFirstPageModuleState ? -kSongRows : 0;
  StartSongBand(view, MaxOffset(view.lDBTotal));
  return 1;
}

// ---- Create and Destroy

void Destroy(WindowRecord& view) {
  if (!SongsOfPage()) return;  // gone already
  // The thread could still be drawing from the band, the module and the records that are given up
  // below.
  StopDrawThread();
  szHandWriteMsg[0] = 0;
  EndSongBand();
  DestroySongModule();
  gnModuleID = gnMasterType = 0;
  view.pData.reset();
  view.lCurData = view.lDBTotal = view.nEntryType = 0;
  view.bShow = 1;
  view.llUserData = 0;
  view.SetText("");
  WindowRecord& singers = gClientView[kSingerView];
  // The kept list of singers goes together with the songs, unless it is the current view itself.
  if (SingersAreKept() && gpCurClientView != &singers) singers.Destroy();
}

void CreatePage(WindowRecord& view) {
  view.on.Destroy = Destroy;
  view.on.Initialize = Initialize;
  view.on.Press = ClientViewPressShell;
  view.on.LBtnUp = NewSongViewLBtnUp;
  view.on.LBtnDown = NewSongViewLBtnDown;
  view.on.MouseMove = NewSongViewMouseMove;
  view.on.HandleLBtnUp = NewSongViewHandleLBtnUp;
  view.on.RecordOf = NewSongViewRecordOf;
  view.on.Counts = CountsAmong<kSongButtonClass, kPageBack, kPageForward>;
  view.on.Draw = NewSongViewDraw;
  view.on.Show = NewSongViewShow;
  view.on.IdlePro = NewSongViewIdlePro;
  view.on.SongAt = KindOf(view).songAt;
  view.on.Follow = FollowQueue;
  view.lPageSize = kSongsOnPage;
  view.lCurData = view.lCurObject = 0;
  view.pNavigation = &gNavigationView;

  PageStack = {};
  const SongKind& kind = KindOf(view);
  const bool online = kind.showsModule && IsOnlineModule();
  online ? ShowOnlineBackground() : KR3D_UpdateBGSurface();
  // Cleared before the module is created, because the line below reads afterwards whether there is
  // one.
  nInfoModuleState = gnViewSongFirstPageModuleState = 0;
  online ? CreateOnlineSongFirstPageModule() : CreateViewSongFirstPageModule();

  const bool without = online || gnViewSongFirstPageModuleState || !kind.keyboards;
  without ? SetKeyBoardShowType(KEYBOARD_NONE) : ShowPageKeyboard(kAllKeyboards);
  NarrowBy(view, kind.keyboards);
  // Holds for a module's song list that opened with a keyboard; Initialize takes the keyboard away
  // if the first answer is short.
  mayDropKeyboard = kind.showsModule && !without && gnCurSongModuleID > 0;
}

}  // namespace

void NewSongViewCreate(WindowRecord& view) { CreatePage(view); }
void ViewSongCreate(WindowRecord& view) { CreatePage(view); }
void TypeSongViewCreate(WindowRecord& view) { CreatePage(view); }
void ActorSongViewCreate(WindowRecord& view) { CreatePage(view); }
void MyLibSongViewCreate(WindowRecord& view) { CreatePage(view); }
void NewShowUserSongViewCreate(WindowRecord& view) { CreatePage(view); }

}  // namespace ktv
