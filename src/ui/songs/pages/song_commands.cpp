// What the buttons and songs of a song page do, and the way back from it.

#include <algorithm>
#include <cstring>
#include <utility>

#include "device/log.h"
#include "ktv/engine/engine.h"
#include "ktv/live_camera.h"
#include "ktv/player/other_videos.h"
#include "ktv/queue/playlist.h"
#include "ktv/score_state.h"
#include "ui/bars/left_top_panel.h"
#include "ui/keyboards/keyboard_menus.h"
#include "ui/keyboards/page_keyboard.h"
#include "ui/lists/song_names.h"
#include "ui/songs/menus/preview.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/songs/order_song.h"
#include "ui/songs/pages/singer_songs.h"
#include "ui/songs/pages/song_band.h"
#include "ui/songs/pages/song_kinds.h"
#include "ui/songs/pages/song_module.h"
#include "ui/songs/pages/song_page.h"
#include "ui/songs/singer_view.h"
#include "ui/window/page_context.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

// Going to another view or opening a pop-up adds kShowWhole; a list that is merely asked for again
// on the same page does without it.
constexpr int32_t kShowAndPrepare = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);
constexpr int32_t kShowAgainAndPrepare = int32_t(SHOWNEXTANDPROCPAGE);

void Reload(WindowRecord& view, intptr_t mode = 0, intptr_t data = 0) {
  view.Initialize(mode, data);
  view.Draw(0);
  view.Show(nullptr, kShowAgainAndPrepare);
}

void TurnPage(WindowRecord& view, int direction) {
  SongBand().TurnPage(direction);
  view.Show(nullptr, 0);
}

// UnfoldSongModule has already painted the text anew when it says true, so the page need only be
// shown. After false nothing has changed and no frame is spent.
void Unfold(WindowRecord& view, bool unfold) {
  if (UnfoldSongModule(unfold)) view.Show(nullptr, 0);
}

void OpenSpelling() { OpenTopMenu(kDrinkSpellMenu, {.module = kSpellSongsPopUp}); }

// ---- The filter

void DropFilter(WindowRecord& view) {
  // The filter has to be empty before Reload, since the requests in song_kinds.cpp are built from
  // its fields.
  FilterOf(&view).Drop();
  szHandWriteMsg[0] = 0;
  if (PageHasKeyboard()) SetTypeBySearch();
  Reload(view);
}

// ---- A song

void ShowScores(int song) {
  const SongListPtr songs = SongsOfPage();
  const SongRecord* record = songs->Song(song);
  // Without a number, with another btFileKind or while gIsScoreThread is not set, the press has no
  // effect beyond the pop-up that RunCell closed.
  if (record && record->dwSongID && record->btFileKind == 1 && gIsScoreThread)
    OpenTopMenu(kScoreDetailsMenu, {.top = kSongRankingPopUp, .mode = song, .show = kShowAndPrepare});
}

// The press is measured from the cell's own corner, so one box of 69 by 39 pixels, edges included,
// serves all rows and columns.
bool OnSinger() {
  const KRPoint at = gCellPress.inside;
  return at.x >= 181 && at.x <= 249 && at.y >= 41 && at.y <= 79;
}

// The first match wins: the button for the whole name, then the page's own tap, then the singer,
// and last the queue.
void Tap(WindowRecord& view, CellPlace cell) {
  const SongListPtr songs = SongsOfPage();
  if (gCellPress.onWholeName) {
    OpenTopMenu(kSongNameMenu, {.mode = cell.song, .show = 0});
    return;
  }
  if (const auto tap = KindOf(view).tap) return tap(cell.song);
  // Songs that are not the venue's have no record here and go straight to OrderSong. For the
  // venue's, a press on the singer never queues the song, even when dwSongerID is 0.
  if (const SongRecord* record = songs->Song(cell.song)) {
    if (OnSinger()) {
      if (record->dwSongerID) OpenTopMenu(kSingerInfoMenu, {.mode = cell.song});
      return;
    }
    if (!record->dwSongID) return;
  }
  // The last row, 3, gives a top of 3 * 95 = 285 and a height of 95.
  OrderSong(view, SongBand(), {cell.column, cell.row * kSongRowHeight, kSongRowHeight},
            songs->Entry(cell.song));
}

int RunCell(WindowRecord& view, CellPlace cell, uint32_t action) {
  const SongListPtr songs = SongsOfPage();
  if (!songs || !songs->Has(cell.song)) return 0;
  // This comes before the actions because they may open a pop-up of their own, which would
  // otherwise be closed at once.
  CloseTopMenu();
  if (action == kPreviewSong && KindOf(view).hasPreview) OpenSongPreview(cell.song);
  if (action == kShowScores) ShowScores(cell.song);
  if (action == kTapSong) Tap(view, cell);
  return 1;
}

// From the preview pop-up, which has put the song's number into the page's word.
void QueuePreviewed(WindowRecord& view, bool singNext) {
  const SongListPtr songs = SongsOfPage();
  int song = int(view.llUserData);
  // The number may lie one round further on: among 20 songs, 23 means song 3. Only one round is
  // taken off, so 45 becomes 25, fails Has and queues nothing.
  if (songs && song >= songs->Size()) song -= songs->Size();
  if (!songs || !songs->Has(song)) return;
  singNext ? InsertSendSong(songs->Entry(song)) : AppendMedia(-1, songs->Entry(song));
  SongBand().RepaintAll();
  ShowQueueChanged(view);
}

}  // namespace

int LeaveSongPage(WindowRecord& view) {
  const SongKind& kind = KindOf(view);
  const PageStackRecord& filter = FilterOf(&view);
  szHandWriteMsg[0] = 0;
  // The word is cleared whichever way is taken, so a choice counts for one press of Back only.
  const bool hasChosen = std::exchange(view.llUserData, 0) != 0;
  // With bKeep set, the first press only drops the filter and stays on the page; once nothing is
  // left to drop, the next one leaves. A chosen song counts like a filter only where the module is
  // shown.
  if (filter.bKeep && (filter.HasFilter() || (hasChosen && kind.showsModule))) {
    DropFilter(view);
    return 1;
  }
  kind.leave ? kind.leave(view) : LeavePage({.show = kShowAndPrepare});
  return 1;
}

int NewSongViewHandleLBtnUp(WindowRecord& view, uint32_t command) {
  DebugLog("test/ViewSong", __LINE__, "dwID = 0x%x, iMaxPage = %d\n", command,
           (view.lDBTotal + kSongsOnPage - 1) / kSongsOnPage);
  // The low twelve bits of a cell's command are the action. A place that tests false means that
  // the command belongs to a button.
  if (CellPlace cell = CellOf(command)) return RunCell(view, cell, command & 0xfff);
  switch (command & kSongButtonClass) {
    case kPageBack:
      TurnPage(view, -1);
      break;
    case kPageForward:
      TurnPage(view, 1);
      break;
    case kBack:
      return LeaveSongPage(view);
    case kSpelling:
      OpenSpelling();
      break;
    case kUnfoldModule:
      Unfold(view, true);
      break;
    case kFoldModule:
      Unfold(view, false);
      break;
    case kDropFilter:
      DropFilter(view);
      break;
    case kHome:
      gLeftTopPanel.HandleLBtnUp(kBackButton);
      break;
    case kQueueChosenSong:
      QueuePreviewed(view, false);
      break;
    case kSingChosenSongNext:
      QueuePreviewed(view, true);
      break;
  }
  return 1;
}

}  // namespace ktv
