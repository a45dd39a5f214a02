// A tapped song: it flies from its column to the selected songs and is queued, or sung next.
#pragma once

#include "ktv/queue/song_list.h"
#include "ui/lists/column_band.h"

namespace ktv {

struct SongPlace {  // in the column, counted from the first one on the screen
  int column, y, height;
};
void OrderSong(WindowRecord& page, ColumnBand& band, const SongPlace& from, SongEntry song,
               bool singNext = false);
void ShowQueueChanged(WindowRecord& page);  // the page, and the number in the playback bar
void FollowQueue(WindowRecord& page, uint32_t changes);  // songs of the queue look different on its band

}  // namespace ktv
