// The band of song columns that slides over a song page. Fifteen painted columns stand on a ring: those on
// the screen and two pages to each side. Moving the band only moves them; when a whole column has passed, the
// ring turns, and what comes into reach is painted ahead.
#pragma once

#include "ui/song_cells.h"
#include "ui/song_view.h"

namespace ktv {

constexpr int kColumnPitch = 410;  // pixels from column to column
constexpr int kSongColumns = 3;    // on the screen
constexpr int kSongsOnPage = kSongRows * kSongColumns;

extern SharedInt gnSongOffset;                // scrolled by; 0: the first page at rest
extern SharedInt gnSongMaxOffset;             // the last page at rest
extern SharedInt gnUpdateOffset;              // the part of it since something was painted ahead
extern SharedInt gnViewSongFirstPageCurDate;  // first record of the first page: -4 behind a recommendation

// The record's words lCurData (first record on the screen) and lCurObject (the ring's place that shows it)
// belong to the band from StartSongBand to EndSongBand.
void StartSongBand(WindowRecord& view);  // its records are there; the first page shows
void EndSongBand();                      // nothing is painted ahead any more; frees the columns
SongListPtr SongsOfPage();               // null: no song page is open

int FirstSongOnScreen();
int SongsOnScreen();  // the keyboard covers the third column
bool OnFirstSongPage();
bool OnLastSongPage();

void TurnSongBand(int direction);                // by a column: GlideDirection
void KR3D_UpdateSongObjectIndex(int direction);  // the same, and the page counter follows
bool DragSongBand(int distance);                 // positive: towards the end. False: it can't go that far
void ScrollSongBand(int columns);                // by whole columns, at rest
void SpringSongBandBack();                       // from beyond an end, showing it

// Columns count from the first one on the screen: paints those that the ring does not hold yet.
bool PaintSongColumns(int from, int to);
void RepaintSongColumn(int column);
void RepaintSongs();               // those on the screen at once, the others ahead
int SlotOfSongColumn(int column);  // of gh3DImage
void PaintSongsAhead(int direction);

void ShowSongFrame(const Hotspot* highlighted);  // ViewSongDefaultShow
void DrawSongFrame(const Hotspot* highlighted);  // without showing it
void DrawViewPageCount();

}  // namespace ktv
