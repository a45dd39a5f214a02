// The band of song columns on a song page (ui/lists/column_band.h), behind the module's recommendation if
// there is one.
#pragma once

#include "ui/lists/column_band.h"
#include "ui/songs/pages/song_cells.h"
#include "ui/songs/pages/song_view.h"

namespace ktv {

constexpr int kColumnPitch = 410;  // pixels from column to column
constexpr int kSongColumns = 3;    // on the screen
constexpr int kSongsOnPage = kSongRows * kSongColumns;

extern SharedInt gnViewSongFirstPageCurDate;  // first record of the first page: -4 behind a recommendation

// The record's words lCurData (first record on the screen) and lCurObject (the ring's place that shows it)
// belong to the band from StartSongBand to EndSongBand.
void StartSongBand(WindowRecord& view, int end);  // its records are there; the last page rests at `end`
void EndSongBand();                               // nothing is painted ahead any more; frees the columns
SongListPtr SongsOfPage();                        // null: no song page is open

int FirstSongOnScreen();
int SongsOnScreen();  // the keyboard covers the third column
ColumnBand& SongBand();

void ShowSongFrame(const Hotspot* highlighted);
void DrawSongFrame(const Hotspot* highlighted);  // without showing it
void DrawViewPageCount();

}  // namespace ktv
