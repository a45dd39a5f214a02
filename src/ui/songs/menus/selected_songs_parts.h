// What the files of the selected-songs pop-up share.
#pragma once

#include <cstdint>
#include <vector>

#include "ktv/queue/song_list.h"
#include "ui/lists/list_pages.h"
#include "ui/songs/menus/selected_songs.h"
#include "widget/window_ids.h"

namespace ktv {

// What a button is for: dwID & kGroupMask. Rows count from 1, in the last or the last but one digit.
constexpr uint32_t kGroupMask = 0xFF000;
enum SelectedGroup : uint32_t {
  kSungRow = 0x10000,
  kWaitingRow = 0x20000,
  kRowAction = 0x30000,  // last digit: RowAction
  kShuffle = 0x40000,
  kMoveRow = 0x46000,  // no button: a row was dragged to another place
  kWaitingTabButton = 0x80000,
  kSungTabButton = 0x90000,
  kVideoTabButton = 0xA0000,
  kWaitingDecoration = 0xB0000,
  kSungDecoration = 0xC0000,
  kVideoDecoration = 0xD0000,
  kHeaderDecoration = 0xE0000,
  kFavourite = 0xE1000,
};
enum RowAction : uint32_t { kToTop = 1, kDelete = 2 };
constexpr uint32_t GroupOf(const Hotspot& button) { return button.dwID & kGroupMask; }

// Where the rows stand, from the pop-up's top
struct RowLayout {
  int perPage, firstRow, height;
  int band;  // top of what moves with a page
};
constexpr RowLayout kWaitingRows = {5, 190, 87, 173}, kSungRows = {7, 93, 78, 76};
constexpr int kRowsEnd = 598;
inline const RowLayout& RowsOf(const WindowRecord& menu) {
  return menu.dwTopID == MODULE_TOPMENU_SELECTED ? kWaitingRows : kSungRows;
}
constexpr KRRect kVideoPlace = {93, 120, 673, 520};  // in the pop-up

struct ListedSong {
  SongEntry song;
  int downloading = 0, percent = 0;
};

std::vector<SongEntry> SungSongs();                       // each once, the latest first
std::vector<ListedSong> WaitingPage(WindowRecord& menu);  // the rows of page lCurData
bool IsSelectedSongsFree();                               // nothing lies over the pop-up

int SelectedTopmenuDrawWindow(WindowRecord& menu, int target);
void SelectedTopmenuShowWindow(WindowRecord& menu, Hotspot* button, int32_t code);
// Updates the count of rows, the page and the buttons. `rows` are those of the page.
void UpdateSelectedSongs(WindowRecord& menu, std::vector<ListedSong>& rows);
void NoteSeenSongs(const WindowRecord& menu, const std::vector<ListedSong>& rows);  // as they are drawn

constexpr int32_t kShowFlyingRow = 51;  // the row llUserData flies to the counter

// ---- From tab to tab with a slide; the pop-up's own tabs change at once
void DrawSongAndActorNameForChangingHeadTags(
    WindowRecord& menu);  // names into ghScrMemDC5, singers into ghScrMemDC6
// Above 0 the new page comes from the left, below 0 from the right; then the singers follow.
void KM_SELECTEDSINGEDMTVFORCHANGINGPAGE(HDC work, HDC oldPage, HDC newPage, const KRRect& area,
                                         int direction);

// ---- The moving parts
extern PagesPen gSelectedSongsPen;  // of the rows, or of the film's knob
void StartTune();                   // bars beside the playing song
void StopTune();
void SetTunePlaying(bool playing);
void StartFilmProgress();  // when it does not run yet
void StopFilmProgress();
void DrawFilmProgress(HDC to, const WindowRecord& menu);

}  // namespace ktv
