/*
 * Runs a pop-up with three tabs, for the waiting songs, the songs already sung and the video, all
 * in one window record whose dwTopID names the open tab. The rows are read from the queue anew for
 * every update, and the entry numbers of the drawn page are noted, because the queue may move on
 * between drawing and touch. A finger is tied to such an entry number when it comes down; from
 * there it taps, turns pages, or lifts a waiting row and carries it. Taps and drops both end as
 * command numbers in HandleLBtnUp, which changes the queue or the tab and draws again. Changes
 * from outside arrive through Follow, which redraws and puts a carried row back under the finger.
 */
#include "ui/songs/menus/selected_songs.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <memory>
#include <string>
#include <unordered_set>

#include "device/clock.h"
#include "device/command_line.h"
#include "device/log.h"
#include "ktv/cloud/film_service.h"
#include "ktv/engine/engine.h"
#include "ktv/message_codes.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ktv/net/stream.h"
#include "ktv/now_playing.h"
#include "ktv/play_state.h"
#include "ktv/queue/downloads.h"
#include "ktv/queue/playlist.h"
#include "ktv/room/notices.h"
#include "ktv/room/room_state.h"
#include "ktv/users.h"
#include "osd/caption.h"
#include "ui/bars/playback_bar.h"
#include "ui/lists/list_pages.h"
#include "ui/lists/row_page.h"
#include "ui/songs/menus/film_bar.h"
#include "ui/songs/menus/preview.h"
#include "ui/songs/menus/selected_songs_parts.h"
#include "ui/songs/order_song.h"
#include "ui/window/cover.h"
#include "ui/window/finger.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/page_effects.h"
#include "ui/window/page_context.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/pop_ups/pop_ups.h"
#include "ui/window/registry.h"
#include "ui/window/screen_state.h"
#include "ui/window/small_window.h"
#include "widget/decoder_windows.h"
#include "widget/fitting.h"
#include "widget/messages.h"
#include "widget/open_windows.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

// Taken with a try-lock by the commands and by ToggleSelectedSongs. If it is busy the tap is
// dropped, not queued, so the caller never waits for it.
CriticalSection gDrawDCMutexForMovieMsgBox = PTHREAD_MUTEX_INITIALIZER;
// The offset is in pixels along the film bar; the other two hold the time that SecondOfFilm makes
// of it. A jump time of 0 means that no jump is left over.
SharedInt gnMovieProgressBarOffset{0}, gnMovieMoveViewTime{0}, gnSMMovieJumpTime{0};
PagesPen gSelectedSongsPen;

namespace {

constexpr char kLog[] = "ui/selected_songs";
constexpr uint32_t kNotHere = 0xFFFFFFFF;  // id of a song that the venue doesn't have

uint32_t gLastTab = MODULE_TOPMENU_SELECTED;  // the pop-up comes back there

// Only the sung list is filtered by this. The waiting list shows whatever stands in the queue.
bool IsListed(const SongEntry& song) {
  return song.MvFlg != SONGPLAY_MOVIE && song.MvFlg != SONGPLAY_MEDLEY && song.MvFlg != SONGPLAY_GAME &&
         song.MvFlg != SONGPLAY_SMMOVIE;
}

}  // namespace

bool IsSelectedSongsFree() { return gpCurTopMenu == &gTopMenu[kSelectedSongsMenu] && !gpCurSecondaryTopMenu; }

// ---- The lists

std::vector<SongEntry> SungSongs() {
  // The count with the played entries less the count in the present mode: 12 and 5 leave the first
  // 7 as sung. When gbNeedPlayed is itself 1 both counts are the same and the list is empty.
  const int sung = GetSongListTotalCount(1) - GetSongListTotalCount(gbNeedPlayed);
  std::vector<SongEntry> songs;
  std::unordered_set<uint32_t> known;
  SongEntry song;
  for (int i = 0; i < sung; ++i) {
    // A song sung twice is kept once, at its first singing, and the reversal below puts the latest
    // first: A, B, A, C becomes C, B, A. The insertion comes last in the condition, so entries
    // that aren't listed don't mark an id as known.
    if (GetSongListAndMessage(i, 1, song) && IsListed(song) && known.insert(song.dwSongID).second)
      songs.push_back(std::move(song));
  }
  std::reverse(songs.begin(), songs.end());
  return songs;
}

std::vector<ListedSong> WaitingPage(WindowRecord& menu) {
  std::vector<ListedSong> rows;
  // Place 0 of the queue is the header's song, so the rows of page 0 begin at place 1. The total
  // in UpdateSelectedSongs is one less for the same reason.
  const int first = menu.lCurData * kWaitingRows.perPage + 1;
  for (int i = 0; i < kWaitingRows.perPage; ++i) {
    ListedSong row;
    // The queue may have become shorter since it was counted; the page then simply ends here.
    if (!GetSongList_DownLoadInfo(first + i, gbNeedPlayed, row.song, row.downloading, row.percent)) break;
    rows.push_back(std::move(row));
  }
  return rows;
}

namespace {

// Changes kLive alone among the flags but overwrites the state, so a pressed button loses its
// press. UpdateSelectedSongs puts that back.
void SetButton(Hotspot& button, bool live, HotspotState state = kNormal) {
  button.wFlags = live ? button.wFlags | kLive : button.wFlags & ~kLive;
  button.wState = state;
}

bool IsOfRow(const Hotspot& button) {
  const uint32_t group = GroupOf(button);
  return group == kSungRow || group == kWaitingRow || group == kRowAction || group == kFavourite;
}

// The last two hex digits of an id carry the row, counted from 1. Song rows have it in the last
// digit; row actions and favourites have it in the one before, and for row actions the last digit
// is the action. An action ending in 0x32 is action 2 of row 3.
void UpdateButton(const WindowRecord& menu, const std::vector<ListedSong>& rows, Hotspot& button) {
  const uint32_t tab = menu.dwTopID, low = button.dwID & 0xF, middle = button.dwID >> 4 & 0xF;
  // In any other box the sung and video tabs are disabled and only the waiting tab can be used.
  const bool isMain = gBoxType == kMainBox;
  auto isShown = [&](uint32_t row) { return row >= 1 && row <= rows.size(); };
  auto tabButton = [&](uint32_t own) {
    SetButton(button, isMain, !isMain ? kDisabled : tab == own ? kHeld : kNormal);
  };
  auto decoration = [&](uint32_t own) {
    SetButton(button, isMain && tab == own, isMain ? kNormal : kDisabled);
  };
  switch (GroupOf(button)) {
    case kSungRow:
      return SetButton(button, tab == kSungSongsPopUp && isShown(low));
    case kWaitingRow:
      return SetButton(button, tab == MODULE_TOPMENU_SELECTED && isShown(low));
    case kRowAction: {
      // The first row of the first page is already at the top, so it can't be moved there; nor can
      // a song that is still downloading. Other actions on the row aren't held back by this.
      const bool isFirst = menu.lCurData == 0 && middle == 1;
      // isShown has to stand before the access to rows: for row 0 or one past the page the index
      // would be outside the vector.
      const bool canMove = low != kToTop || (!isFirst && isShown(middle) && !rows[middle - 1].downloading);
      return SetButton(button, tab == MODULE_TOPMENU_SELECTED && isShown(middle) && canMove);
    }
    case kShuffle:
      return SetButton(button, isMain && tab == MODULE_TOPMENU_SELECTED && menu.lDBTotal >= 2);
    case kWaitingTabButton:
      return SetButton(button, true, tab == MODULE_TOPMENU_SELECTED ? kHeld : kNormal);
    case kSungTabButton:
      return tabButton(kSungSongsPopUp);
    case kVideoTabButton:
      return tabButton(kSelectedVideoPopUp);
    case kWaitingDecoration:
      return SetButton(button, tab == MODULE_TOPMENU_SELECTED);
    case kSungDecoration:
      return decoration(kSungSongsPopUp);
    case kVideoDecoration:
      return decoration(kSelectedVideoPopUp);
    case kHeaderDecoration:
      // Asks for the whole count, not lDBTotal: a song in the header with nothing waiting behind
      // it still needs its decoration.
      return SetButton(button, tab == MODULE_TOPMENU_SELECTED && GetSongListTotalCount(gbNeedPlayed) > 0);
    case kFavourite:
      return SetButton(button, tab == kSungSongsPopUp && isShown(middle));
    default:
      button.wState = kNormal;
  }
}

// The queue goes on before the list is drawn again, with a late server long before: a tap means what stood
// there. A thrown list draws its pages on the draw thread.
struct DrawnPage {
  uint32_t tab = 0;
  int32_t page = 0;
  std::vector<int32_t> entries;  // their numbers
};
// Replaced as a whole, never changed in place, so the pen's side reads one complete page while the
// draw thread notes the next.
SharedList<DrawnPage> gDrawn;

}  // namespace

// Has to get the very rows that are drawn, in their order: a finger's row number is later looked
// up by position in this list.
void NoteSeenSongs(const WindowRecord& menu, const std::vector<ListedSong>& rows) {
  const auto drawn = std::make_shared<DrawnPage>(DrawnPage{menu.dwTopID, menu.lCurData, {}});
  for (const ListedSong& row : rows) drawn->entries.push_back(row.song.entryNo);
  gDrawn.Set(drawn);
}

void UpdateSelectedSongs(WindowRecord& menu, std::vector<ListedSong>& rows) {
  rows.clear();
  if (menu.dwTopID == MODULE_TOPMENU_SELECTED) {
    // The song in the header is not counted among the waiting ones.
    TakeCount(menu, GetSongListTotalCount(gbNeedPlayed) - 1);
    if (menu.lDBTotal > 0) rows = WaitingPage(menu);
  } else if (menu.dwTopID == kSungSongsPopUp) {
    std::vector<SongEntry> songs = SungSongs();
    TakeCount(menu, int(songs.size()));
    // If the list has shrunk so far that the page begins past its end, the loop doesn't run and
    // the page is empty.
    const size_t first = size_t(menu.lCurData) * menu.lPageSize;
    for (size_t i = first; i < std::min(songs.size(), first + menu.lPageSize); ++i)
      rows.push_back({std::move(songs[i])});
  } else {
    menu.lDBTotal = 0;
  }
  for (Hotspot& button : menu.Hotspots()) {
    // A press on a button outside the rows survives the update as long as the button is still live
    // and normal. Row buttons are left out because another song may stand there now; for them
    // IsPressed relies on gUnder.
    const bool isPressed = button.wState == kPressed && !IsOfRow(button);
    UpdateButton(menu, rows, button);
    if (isPressed && button.wFlags & kLive && button.wState == kNormal) button.wState = kPressed;
  }
}

// ---- The pen

namespace {

// What the finger has pressed. The queue may change under it: it means the entry that stood there, also when
// it lifts that and carries it to another place.
struct RowUnderFinger {
  // 0 stands for no entry, so a finger beside the songs can't lift anything.
  int32_t entryNo = 0;
  int row = 0;           // where it stood: there ghScrMemDC6 keeps the picture of a lifted one
  uint32_t command = 0;  // of the row's button; 0: none, or it is not meant any more
  KRPoint pen = {};
};
// Emptied at each pen down, and the entry number then stays the same until the next one; only the
// command and the pen's position change on the way.
RowUnderFinger gUnder;

int64_t gRowsBack = 0;  // moment: when they went back to their places because a carrying finger was lost

// The same digits as in UpdateButton: an action ending in 0x32 belongs to row 3, a song row ending
// in 3 does too.
int RowOf(const Hotspot& button) {
  const uint32_t group = GroupOf(button);
  const bool isInRow = group == kRowAction || group == kFavourite;
  return int(button.dwID >> (isInRow ? 4 : 0) & 0xF);
}

// Counts from the header at place 0, so row 1 of page 0 is place 1.
int PlaceOfRow(const WindowRecord& menu, int row) { return menu.lCurData * kWaitingRows.perPage + row; }

// What stands in the row at this moment, while SeenEntry gives what was drawn there. Comparing the
// two shows whether the queue has moved under the finger. The sung tab builds its whole list for
// this.
int32_t EntryInRow(const WindowRecord& menu, int row) {
  if (menu.dwTopID == MODULE_TOPMENU_SELECTED) return EntryNoAt(PlaceOfRow(menu, row), gbNeedPlayed);
  const std::vector<SongEntry> sung = SungSongs();
  const size_t at = size_t(menu.lCurData * menu.lPageSize + row - 1);
  return at < sung.size() ? sung[at].entryNo : 0;
}

std::vector<int32_t> SeenEntries(const WindowRecord& menu) {
  const auto drawn = gDrawn.Get();
  // Numbers noted for another tab or page say nothing about this one. Nothing at all is better
  // than a wrong song: the tap then has no entry.
  if (!drawn || drawn->tab != menu.dwTopID || drawn->page != menu.lCurData) return {};
  return drawn->entries;
}

int32_t SeenEntry(const WindowRecord& menu, int row) {
  const auto seen = SeenEntries(menu);
  return row >= 1 && size_t(row) <= seen.size() ? seen[size_t(row) - 1] : 0;
}

// Names the record behind a row button by its drawn entry number; other buttons have none and give
// 0.
uint64_t RecordOf(const WindowRecord& menu, const Hotspot& button) {
  return IsOfRow(button) ? uint64_t(SeenEntry(menu, RowOf(button))) : 0;
}

// A row button counts as pressed only if the same entry still stands in its row. If the queue has
// moved on, the tap is lost rather than used on the neighbour.
bool IsPressed(const WindowRecord& menu, const Hotspot& button) {
  if (!(button.wFlags & kLive)) return false;
  if (!IsOfRow(button)) return button.wState == kPressed;
  return button.dwID == gUnder.command && EntryInRow(menu, RowOf(button)) == gUnder.entryNo;
}

bool IsOwnTab(const WindowRecord& menu, const Hotspot& button) {
  const uint32_t group = GroupOf(button);
  return (group == kWaitingTabButton && menu.dwTopID == MODULE_TOPMENU_SELECTED) ||
         (group == kSungTabButton && menu.dwTopID == kSungSongsPopUp) ||
         (group == kVideoTabButton && menu.dwTopID == kSelectedVideoPopUp);
}
// Relies on the group numbers of the three tabs being consecutive, as IsDecoration does for its
// own; a new group must not be put in between.
bool IsTab(const Hotspot& button) {
  return GroupOf(button) >= kWaitingTabButton && GroupOf(button) <= kVideoTabButton;
}

bool IsDecoration(const Hotspot& button) {
  return GroupOf(button) >= kWaitingDecoration && GroupOf(button) <= kHeaderDecoration;
}

// Also below a decoration, which may cover the whole list.
Hotspot* WaitingRowAt(WindowRecord& menu, int x, int y) {
  // Hotspots are placed relative to the window, the pen relative to the screen.
  const KRPoint point = {x - menu.rcWindow.left, y - menu.rcWindow.top};
  for (Hotspot& button : menu.Hotspots())
    if (GroupOf(button) == kWaitingRow && button.wFlags & kLive && Hits(button, point)) return &button;
  return nullptr;
}

// A finger that rests on a row lifts it.
void HoldRow(WindowRecord& menu, uint32_t sinceDown, int x, int y) {
  constexpr uint32_t kLongPress = 500;
  if (sinceDown <= kLongPress || menu.dwTopID != MODULE_TOPMENU_SELECTED) return;
  // The row is looked for where the finger came down, not where it has drifted to in the meantime.
  const KRPoint down = gSelectedSongsPen.Pressed();
  Hotspot* button = WaitingRowAt(menu, down.x, down.y);
  if (!button || !gUnder.entryNo || EntryInRow(menu, RowOf(*button)) != gUnder.entryNo)
    return;  // another one is there now
  button->wState = kNormal;
  // Once the row is lifted the tap is off: without this, the release could still run the row's
  // button.
  gUnder.command = 0;
  // Ending the advertisement can move the queue, which does no harm to the carry: gUnder holds the
  // entry's number, not its place.
  if (IntervalAdPlays()) KRKtvNext();
  gSelectedSongsPen.state = kPenDragsRow;
  gUnder.pen = {x, y};
  menu.Show(button, kShowPressed);
}

// As it has been drawn: the queue may be further. Above the first row or below the last one: its place is on
// another page by now.
int RowOfLifted(const WindowRecord& menu) {
  const auto seen = SeenEntries(menu);
  // Gives 1 to perPage for a row on the drawn page, 0 for one above it and perPage + 1 for one
  // below.
  const auto lifted = std::ranges::find(seen, gUnder.entryNo);
  if (lifted != seen.end()) return int(lifted - seen.begin()) + 1;
  const bool isAbove = PositionOfEntry(gUnder.entryNo, gbNeedPlayed) < PlaceOfRow(menu, 1);
  return isAbove ? 0 : kWaitingRows.perPage + 1;
}

void CarryRow(WindowRecord& menu, int x, int y) {
  // Noted even when nothing is drawn below, because CarryOn later draws the row at the last known
  // point.
  gUnder.pen = {x, y};
  // Place 0 is the header and a negative one means that the entry is gone: in both cases there is
  // no waiting row left to carry.
  if (gRoom.TakesOrders() && PositionOfEntry(gUnder.entryNo, gbNeedPlayed) > 0)
    KRDragMediaForSelectedView({x, y}, RowOfLifted(menu), gUnder.row);
}

// The list has been shown anew, without it. A message may have taken the finger.
void CarryOn(WindowRecord& menu) {
  const bool isHeld = GetCurLButtonDownView() == gpTotalTopMenu && gSelectedSongsPen.state == kPenDragsRow;
  if (isHeld && !IsFullScreenVideo()) CarryRow(menu, gUnder.pen.x, gUnder.pen.y);
}

void LetGoOfRows(WindowRecord& menu) {
  // A finger that starts to move the page no longer means the button, so the release must not run
  // it.
  gUnder.command = 0;
  for (Hotspot& button : menu.Hotspots()) {
    if (GroupOf(button) != kSungRow || !(button.wFlags & kLive) || button.wState != kPressed) continue;
    button.wState = kNormal;
    menu.Show(&button, 0);
  }
}

ListPenRules PenRules(const WindowRecord& menu) {
  // The rows begin at different heights on the tabs, so the rules are made anew from the open one
  // for each touch.
  const RowLayout& rows = RowsOf(menu);
  ListPenRules rules = {.grip = PlaceOf(menu, {112, rows.firstRow, 527, kRowsEnd}),
                        .band = PlaceOf(menu, {1, rows.band, 662, kRowsEnd}),
                        .lowest = menu.rcWindow.top + kRowsEnd,
                        .beforeDrag = LetGoOfRows,
                        .hold = HoldRow,
                        .dragRow = CarryRow};
  // While a film plays, the finger takes hold of the video itself, which is how MouseMove and
  // ReleaseInVideo come to see a drag along the film.
  if (menu.dwTopID == kSelectedVideoPopUp && FilmPlays()) rules.grip = PlaceOf(menu, kVideoPlace);
  return rules;
}

bool InVideo(const WindowRecord& menu, int x, int y) {
  const KRRect video = PlaceOf(menu, kVideoPlace);
  return menu.dwTopID == kSelectedVideoPopUp && x > video.left && x < video.right && y > video.top &&
         y < video.bottom;
}

void LButtonDown(WindowRecord& menu, uint32_t tick, int x, int y) {
  DebugLog(kLog, __LINE__, "SelectedTopmenuLButtonDown (%d,%d)\n", x, y);
  // Emptied before the pen may refuse the press, so that no entry of an earlier finger is left.
  gUnder = {};
  if (!gSelectedSongsPen.Press(PenRules(menu), tick, x, y)) return;
  Hotspot* button = ButtonAt(menu, x, y);
  const Hotspot* row = button && IsOfRow(*button) ? button : WaitingRowAt(menu, x, y);
  // A press no later than that moment was aimed at rows that have since moved back, so it is
  // ignored.
  if (row && MomentOf(tick) <= gRowsBack) return;
  // The command is set only if the row's own button was hit. A row found beneath something else
  // gets 0: it can be lifted, but a tap on it does nothing.
  if (row) gUnder = {SeenEntry(menu, RowOf(*row)), RowOf(*row), row == button ? button->dwID : 0};
  if (!button || IsDecoration(*button)) return;
  const bool isOwnTab = IsOwnTab(menu, *button);
  button->wState = kPressed;
  // The shift binds tighter than the mask: this asks whether the button has a picture for the
  // pressed state. Sung rows are shown pressed in any case, and the tab that is already open isn't
  // redrawn.
  if (!isOwnTab && (GroupOf(*button) == kSungRow || button->wFlags & kStateFrame >> kPressed))
    menu.Show(button, GroupOf(*button) == kSungRow ? 1 : FrameOf(*button, kPressed));
}

int SecondOfFilm() {
  // The share of the bar times the length of the film: halfway along the bar of a film of 3600
  // gives 1800.
  return int(float(gnMovieProgressBarOffset) / kFilmBarWidth * float(gnMovieTotalTimeLength));
}

void MouseMove(WindowRecord& menu, uint32_t tick, int x, int y) {
  // On the video tab the pages don't move. The finger only shifts the knob and the time shown with
  // it; the film jumps when it is released.
  if (menu.dwTopID != kSelectedVideoPopUp)
    gSelectedSongsPen.Move(menu, PenRules(menu), tick, x, y);
  else if (FilmPlays() && InVideo(menu, x, y)) {
    DragFilmKnob(gSelectedSongsPen, x, gnMovieProgressBarOffset);
    gnMovieMoveViewTime = SecondOfFilm();
  }
}

void ReleaseInVideo(WindowRecord& menu) {
  for (Hotspot& button : menu.Hotspots())  // a finger that began on a tab means the video now
    if (button.wState == kPressed) button.wState = IsOwnTab(menu, button) ? kHeld : kNormal;
  // Without a drag, or with no film to wind, the release is a tap and opens the full screen.
  if (gSelectedSongsPen.state != kPenDragsPage || !FilmPlays()) {
    gSelectedSongsPen.Reset();
    SetSmallWindowToFullScreen(1);
    return;
  }
  if (NowPlays(SONGPLAY_MOVIE)) {
    KRKtvJump(FilmPosition(gnMovieProgressBarOffset, gnMovieLength));
    RestartPlaybackBar();  // a paused film goes on
  } else {
    // Set before the attempt and cleared only when the jump is accepted, so a refused one stays
    // noted here.
    gnSMMovieJumpTime = SecondOfFilm();
    if (StbSMMovieJumpByTime(gnSMMovieJumpTime)) {
      gnSMMovieJumpTime = 0;
      RestartPlaybackBar();
    }
  }
  gSelectedSongsPen.state = kPenJumped;
}

// True: a command has run.
bool ReleaseButton(WindowRecord& menu, int x, int y) {
  const std::shared_ptr<HotspotList> buttons = menu.pHotspot;  // lives through the command
  if (!buttons) return false;
  auto pressed = std::find_if(buttons->begin(), buttons->end(),
                              [&menu](const Hotspot& button) { return IsPressed(menu, button); });
  // Cleared only after the search, since IsPressed compares with it.
  gUnder.command = 0;
  if (pressed == buttons->end()) return false;
  Hotspot& button = *pressed;
  const bool isOwnTab = IsOwnTab(menu, button),
             isIn = Hits(button, {x - menu.rcWindow.left, y - menu.rcWindow.top});
  button.wState = isOwnTab ? kHeld : kNormal;
  const ListPenState state = gSelectedSongsPen.state;
  // A finger that slid off the button or turned into a drag runs nothing. False lets LButtonUp go
  // on and finish the drag.
  if (!isIn || (state != kPenIdle && state != kPenDown)) {
    if (!IsTab(button)) menu.Show(&button, 0);
    return false;
  }
  nPauseDrawThread = 0;
  // The state was copied above because it is still needed below. The pen is idle before the
  // command runs, which may redraw or change the tab.
  gSelectedSongsPen.Reset();
  if (isOwnTab) return true;
  if (menu.dwTopID == MODULE_TOPMENU_SELECTED && state == kPenDown) {
    menu.Show();  // a tap on a waiting song does nothing
    return true;
  }
  menu.Show(&button, 0);
  menu.HandleLBtnUp(button.dwID);
  return true;
}

void DropRow(WindowRecord& menu, int x, int y) {
  const KRRect& window = menu.rcWindow;
  const int height = kWaitingRows.height, top = window.top + kWaitingRows.firstRow;
  // A point above or below the list is pulled to its edge, then whole row heights are counted:
  // half a row below the top gives row 1, one and a half give row 2.
  const int target = (std::clamp(y, top, window.top + 712) - top) / height + 1;
  // Packed like the ids of row buttons, the old row in the second-last digit and the target in the
  // last, so a target must stay below 16. If the finger was lost nothing is moved, and the drawing
  // below puts the row back.
  if (!IsTaken({x, y})) menu.HandleLBtnUp(kMoveRow | uint32_t(gUnder.row) << 4 | uint32_t(target));
  gSelectedSongsPen.Reset();
  menu.Draw();
  menu.Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
}

void LButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  DebugLog(kLog, __LINE__, "SelectedTopmenuLButtonUp (%d,%d)\n", x, y);
  // The order matters: a release over the video belongs to the video wherever the finger began,
  // then comes a pressed button, and only what is left ends a carried row or a moved page.
  if (InVideo(menu, x, y)) return ReleaseInVideo(menu);
  if (ReleaseButton(menu, x, y)) return;
  // Noted first, because dropping and releasing both change the pen's state.
  const bool drags = gSelectedSongsPen.state == kPenDragsRow || gSelectedSongsPen.state == kPenDragsPage;
  if (gSelectedSongsPen.state == kPenDragsRow)
    DropRow(menu, x, y);
  else
    gSelectedSongsPen.Release(menu, PenRules(menu), x, y);
  // The end of a finger that was lost comes with the next one, which has not seen the rows in their places.
  if (drags && IsTaken({x, y})) gRowsBack = MonotonicMs();
}

// ---- Commands

void Redraw(WindowRecord& menu, int32_t show = int32_t(SHOWNEXTANDPROCPAGE)) {
  // The page size belongs to the tab and is set by Initialize, so it has to come before the
  // drawing.
  menu.Initialize();
  menu.Draw();
  menu.Show(nullptr, show);
}

// Where an entry stands when the advertisement has ended, which may move the queue on. -1: it is gone.
int AfterAdvert(int entry) {
  // The number is taken before the advertisement ends, as the place may then shift: an entry at
  // place 3 is found at 2 if the queue moves on by one.
  const int number = EntryNoAt(entry, gbNeedPlayed);
  EndIntervalAd();
  return number ? PositionOfEntry(number, gbNeedPlayed) : entry;
}

void EditRow(WindowRecord& menu, int row, uint32_t action) {
  const int entry = AfterAdvert(PlaceOfRow(menu, row));
  if (action == kToTop) InsertMedia(entry, 0, gbNeedPlayed);
  if (action == kDelete) DeleteMedia(entry, gbNeedPlayed);
  // Has to be done before Draw: the animation below runs from the old page to the new one and
  // needs both pictures.
  CopyArea(ghScrMemDC3, ghScrMemDC2, menu.rcWindow);  // the page before
  menu.Initialize();
  menu.Draw();
  const int64_t begins = MonotonicMs();
  if (gRoom.TakesOrders()) {
    // The edited row's top inside the window: row 1 is at firstRow, row 3 two row heights further
    // down.
    const int y = kWaitingRows.firstRow + kWaitingRows.height * (row - 1);
    if (action == kToTop) SongSelectedViewSinglePageInsertShow(ghScrMemDC3, ghScrMemDC1, y);
    if (action == kDelete) SongSelectedViewSinglePageDelShow(ghScrMemDC2, ghScrMemDC3, ghScrMemDC1, y);
  }
  menu.Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
  RefreshPlaybackBar();
  // Measures only the movement and the showing, not the change of the queue or the drawing before
  // it.
  gMovedInMs = int(MonotonicMs() - begins);
}

void Shuffle(WindowRecord& menu) {
  constexpr int kListChanged = 1;
  // Ended first, so that the queue is mixed after any step that the end of the advertisement
  // causes.
  EndIntervalAd();
  ReInitSongListByRandom();
  Redraw(menu);
  STBSendInfo(kListChanged, 0);
}

// The lifted one, wherever it stands by now. It may have begun or be gone.
void MoveRow(WindowRecord& menu, int to) {
  const int from = PositionOfEntry(gUnder.entryNo, gbNeedPlayed), place = PlaceOfRow(menu, to);
  // Below 1 it is playing or gone and can't be moved; at its own place there is nothing to do.
  // DropRow draws the page again either way.
  if (from < 1 || from == place) return;
  InsertMedia(AfterAdvert(from), place, gbNeedPlayed);
  Redraw(menu, kShowAgain);
}

void OpenTab(WindowRecord& menu, uint32_t tab) {
  // The open tab is only refreshed: its page stays and the video is left alone.
  if (menu.dwTopID == tab) {
    Redraw(menu, kShowAgain);
    return;
  }
  StopFilmProgress();
  SetTunePlaying(false);
  // The video tab is the only one that wants the picture elsewhere; for the others it is set back
  // to the whole 1280 by 720.
  if (tab != kSelectedVideoPopUp) SetMasterWindow(0, 0, 1280, 720, 0, 1);
  PlaceConfessionVideo();
  // Keeps a picture of the old tab while it is still there; Redraw below replaces it.
  CopyArea(ghScrMemDC4, ghScrMemDC2, menu.rcWindow);
  menu.dwTopID = gLastTab = tab;
  // A page number of one tab means nothing on another, whose list may be shorter.
  menu.lCurData = 0;
  Redraw(menu);
}

// The song in a row of the sung tab, which becomes the chosen one.
bool ChooseSung(WindowRecord& menu, int row, SongEntry& song) {
  std::vector<SongEntry> songs = SungSongs();
  // Counted anew before the check, since songs may have been sung after the page was drawn.
  TakeCount(menu, int(songs.size()));
  DebugLog(kLog, __LINE__, "nPlayedSongCount==%d\n", menu.lDBTotal);
  // With 6 rows to a page, row 2 of page 1 is index 6 + 2 - 1 = 7. Row 0 is refused below, as on
  // page 0 it would give -1.
  const int at = menu.lCurData * menu.lPageSize + row - 1;
  if (menu.dwTopID != kSungSongsPopUp || row < 1 || at >= menu.lDBTotal) return false;
  menu.llUserData = row - 1;
  song = std::move(songs[at]);
  return true;
}

void SingAgain(WindowRecord& menu, int row) {
  SongEntry sung;
  if (!ChooseSung(menu, row, sung)) return;
  if (sung.dwSongID == kNotHere) return KRSecondaryMessageBox("本地无此歌曲，不能点歌!", kFailure);
  // A fresh entry that takes over only what describes the song. Its old entry number and whatever
  // else belonged to the earlier singing stay behind.
  SongEntry song;
  song.dwSongID = sung.dwSongID;
  song.szMediaSerialNo = sung.szMediaSerialNo;
  song.szSongName = sung.szSongName;
  song.btMediaType = sung.btMediaType;
  song.btMediaGroup = sung.btMediaGroup;
  song.nLang = sung.nLang;
  song.ActorNm = sung.ActorNm;
  // Has to come before AppendMedia, to which the entry is moved.
  ChosenByCurrentUser(song);
  AppendMedia(-1, std::move(song));
  menu.Draw();
  menu.Show(nullptr, kShowFlyingRow);
  RefreshPlaybackBar();
}

void KeepAsFavourite(WindowRecord& menu, int row) {
  if (menu.dwTopID != kSungSongsPopUp) return;
  // Without a library number there is nobody to keep the song for, so the hint comes before the
  // row is even looked up.
  if (!szMyLibNO[0])
    return KRSecondaryMessageBox("     点击屏幕上方[服务]\t选择收藏，登录后即可收藏", kSuccess);
  SongEntry song;
  if (!ChooseSung(menu, row, song)) return;
  if (song.dwSongID == kNotHere) return KRSecondaryMessageBox("本地无此歌曲，不能收藏!", kFailure);
  QueryStatus(Ask::kVenue, CommandText("Append_MyLibMedia Mobile_NO:%s Media_ID:%d\r\n\r\n", szMyLibNO,
                                       int(song.dwSongID)));
}

int HandleLBtnUp(WindowRecord& menu, uint32_t command) {
  DebugLog(kLog, __LINE__, "SelectedTopmenuHandleLBtnUp dwID = 0x%x\n", command);
  // Held until the command is done. The caller gets 0 when it isn't free, and 1 otherwise, even
  // for a command that isn't known here.
  TryLockGuard held(gDrawDCMutexForMovieMsgBox);
  if (!held) {
    DebugLog(kLog, __LINE__, "333 === selectedhandlereturn trylock fail -- gDrawDCMutexForMovieMsgBox\n");
    return 0;
  }
  // Both digits are read before the group is known, and each case takes the one that holds its
  // row: in 0x23, low is 3 and middle is 2.
  const int low = int(command & 0xF), middle = int(command >> 4 & 0xF);
  switch (command & kGroupMask) {
    case kSungRow:
      SingAgain(menu, low);
      break;
    case kRowAction:
      EditRow(menu, middle, uint32_t(low));
      break;
    case kShuffle:
      Shuffle(menu);
      break;
    case kMoveRow:
      MoveRow(menu, low);
      break;
    case kWaitingTabButton:
      OpenTab(menu, MODULE_TOPMENU_SELECTED);
      break;
    case kSungTabButton:
      OpenTab(menu, kSungSongsPopUp);
      break;
    case kVideoTabButton:
      OpenTab(menu, kSelectedVideoPopUp);
      break;
    case kFavourite:
      KeepAsFavourite(menu, middle);
      break;
    default:
      break;
  }
  return 1;
}

// ---- Its life

int Initialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  // The video tab has no rows, so the page size of the tab before is left as it is.
  if (menu.dwTopID != kSelectedVideoPopUp) menu.lPageSize = RowsOf(menu).perPage;
  return 1;
}

void Destroy(WindowRecord&) {
  // Undoes what the tabs and the creation have set up: the film's progress, the tune, the pen, the
  // size of the picture and the broadcast video, which SelectedTopmenuCreate put aside.
  StopFilmProgress();
  StopTune();
  gSelectedSongsPen.Reset();
  SetMasterWindow(0, 0, 1280, 720, 0, 1);
  PlaceBroadcastVideo(true);
  PlaceConfessionVideo();
  if (gpCurClientView && gpCurClientView->on.SongAt) gpCurClientView->Draw();  // its marks follow the queue
}

// The first row has become the header.
void ShowNextSong(WindowRecord& menu) {
  // There are no rows to move here. Only the top band changes, and not even that is shown while
  // the video fills the screen.
  if (menu.dwTopID == kSelectedVideoPopUp) {
    menu.Draw();
    if (!IsFullScreenVideo()) menu.Show(nullptr, kShowTopBand);
    return;
  }
  // Kept from before Draw, which counts anew: if the last waiting song has just moved to the
  // header, 1 is still needed here for its row to slide away.
  const int rows = menu.lDBTotal;
  const bool waits = menu.dwTopID == MODULE_TOPMENU_SELECTED;
  if (waits) {
    // When the played entries are listed too, the page follows the song that plays.
    if (gbNeedPlayed) menu.lCurData = GetPlayingPage(menu.lPageSize);
    CopyArea(ghScrMemDC3, ghScrMemDC2, menu.rcWindow);
  }
  menu.Draw();
  // Only page 0 loses its first row to the header, and only if it had one; otherwise the new page
  // appears without the movement.
  if (waits && menu.lCurData == 0 && rows > 0 && !NowPlays(SONGPLAY_MEDLEY))
    SongSelectedViewSinglePageDelShow(ghScrMemDC2, ghScrMemDC3, ghScrMemDC1, kWaitingRows.firstRow);
  menu.Show(nullptr, int32_t(SHOWNEXTANDPROCPAGE));
  CarryOn(menu);
}

void Follow(WindowRecord& menu, uint32_t changes) {
  // Goes first because it redraws the tab as well; a queue change that came along with it needs
  // nothing more.
  if (changes & kSongChanged) return ShowNextSong(menu);
  if (!(changes & kQueueChanged)) return;
  const bool showsHint = gnMultiPointPicShowFlag != 0, showsVideo = menu.dwTopID == kSelectedVideoPopUp;
  const int32_t around = showsHint ? kShowFullScreen : kShowAgain;
  // The lists always show their new page, around it either the full screen or themselves again,
  // depending on the hint. The video tab shows just its top band, unless the hint calls for the
  // full screen.
  Redraw(menu, !showsVideo ? int32_t(SHOWNEXTANDPROCPAGE) | around : showsHint ? around : kShowTopBand);
  CarryOn(menu);
}

}  // namespace

void SelectedTopmenuCreate(WindowRecord& menu) {
  // An id outside the range of the three tabs means that none was asked for. This relies on the
  // sung tab's id lying between the other two.
  if (menu.dwTopID < MODULE_TOPMENU_SELECTED || menu.dwTopID > kSelectedVideoPopUp) menu.dwTopID = gLastTab;
  SetUpPopUp(menu,
             {.place = {578, 0, 1280, 693},
              .shadows = {82, 10, 20, 75},
              .pageAgain = PageAgain::kAsItNeeds,
              .staysAgainst = AtAnyStage<kAttractScreen>},
             {.Destroy = Destroy,
              .Initialize = Initialize,
              .LBtnUp = LButtonUp,
              .LBtnDown = LButtonDown,
              .MouseMove = MouseMove,
              .HandleLBtnUp = HandleLBtnUp,
              .Draw = SelectedTopmenuDrawWindow,
              .Show = SelectedTopmenuShowWindow,
              .Follow = Follow,
              .RecordOf = RecordOf});
  // The counterpart of the call in Destroy: each opening sets the broadcast video aside, each
  // closing brings it back.
  PlaceBroadcastVideo(false);
  DebugLog(kLog, __LINE__, "SelectedTopmenuCreate end");
}

void SelectedTopmenuInitHst(WindowRecord& menu) {
  constexpr uint32_t kButton = 0x11340000;
  // The button is added only once. If its picture can't be loaded nothing is added, so a later
  // call tries again.
  if (menu.Find(kButton)) return;
  HDC picture = nullptr;
  int32_t width = 0, height = 0;
  const std::string url = "http://" + gKtvsvrip.Get() + "/STBPic/selectrandom.png";
  if (!KRInitDcWithPngPic(url.c_str(), &picture, &width, &height)) {
    DebugLog(kLog, __LINE__, "ERROR:Get %s \n", url.c_str());
    return;
  }
  Hotspot button;
  button.dwID = kButton;
  button.byAttribute = 1;
  // The second frame flag is the one LButtonDown tests, and it makes the button show its pressed
  // picture.
  button.wFlags = kLive | kStateFrame | kStateFrame >> kPressed;
  button.hBitmap = OwnPicture(picture);
  // The picture holds two frames, one above the other, so the button is half as high: a picture 80
  // high gives an area from 33 to 73.
  button.rcHotspot = {112, 33, 112 + width, 33 + height / 2};
  menu.Hotspots().push_front(std::move(button));
}

// ---- For the rest of the system

void ForgetSelectedTab() { gLastTab = MODULE_TOPMENU_SELECTED; }

void ToggleSelectedSongs() {
  TryLockGuard held(gDrawDCMutexForMovieMsgBox);
  if (!held) return;
  CloseSecondaryTopMenu();
  if (PaymentIsOpen()) return;
  // Asked before CloseTopMenu, after which the current menu no longer tells. A menu that was open
  // is thereby closed and not opened again, while any other one is replaced.
  const bool wasOpen = gpCurTopMenu == &gTopMenu[kSelectedSongsMenu];
  CloseTopMenu();
  if (wasOpen) return;
  OpenTopMenu(kSelectedSongsMenu, {.text = {}, .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole)});
}

void ShowVideoThroughPopUp() {
  // Also keeps the line below from using gpCurTopMenu when another menu is on top.
  if (TopOf(gpCurTopMenu) != kSelectedVideoPopUp) return;
  const KRRect place = PlaceOf(*gpCurTopMenu, kVideoPlace);
  const int x = place.left, y = place.top, w = place.right - x, h = place.bottom - y;
  KRBitBltEx(ghDC, x, y, w, h, 1, ghDC, x, y, w, h, ghDC, x, y, w, h, 0, 0);
}

}  // namespace ktv
