// Inside the song queue. Everything here is used with gSongListCrtSec held, or on a list that nobody else
// knows.
#pragma once

#include <list>

#include "ktv/queue/song_list.h"

namespace ktv {

// Entries keep their node for life: a move cannot lose or double one.
using SongQueue = std::list<SongEntry>;
using Place = SongQueue::iterator;
extern SongQueue gSongs;

Place EntryAt(SongQueue& queue, int position, int countAll);  // end() when there is none
Place PlayingEntry();
Place FirstWaiting();

// The database numbers the waiting songs: from 1 for callers that count what was not sung, from 0 for those
// that count everything. -1: it does not know the entry.
int DatabaseNumber(Place at, int countAll);

// Links the single entry of `entry` before number `position` of those that were not sung, 0: to be sung next.
// 0: no such number, it went to the end.
int LinkEntry(SongQueue& queue, SongQueue& entry, int position, bool append);
void AddSong(SongQueue& entry);  // at the end of the queue; takes the lock itself

inline bool IsFilm(const SongEntry& song) {  // has a player of its own
  return song.MvFlg == SONGPLAY_MOVIE || song.MvFlg == SONGPLAY_URLMOVIE || song.MvFlg == SONGPLAY_DAMSONG ||
         song.MvFlg == SONGPLAY_SMMOVIE;
}

// The venue's database keeps the waiting songs, and knows no medleys.
inline bool IsKnownToDatabase(const SongEntry& song) { return song.MvFlg != SONGPLAY_MEDLEY; }
// The first entry was sung when the box stopped. It waits to be sung again, and in the database it still
// plays.
extern bool gFirstIsSungAgain;

// The medley's title stands in MvUrl.
inline bool HasTitle(const SongEntry& song) { return song.MvFlg == SONGPLAY_MEDLEY && !song.MvUrl.empty(); }

void RestartRecordStatus();  // the recorder begins anew with each song; not with the list's lock held

}  // namespace ktv
