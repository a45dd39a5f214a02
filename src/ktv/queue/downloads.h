// Songs that are being fetched from the cloud.
#pragma once

#include <cstdint>
#include <string>

#include "device/clock.h"
#include "ktv/queue/song_list.h"

namespace ktv {

// From then on the cloud is asked, and is told an order again that it has not answered.
int InsertDownLoadingSongList(uint32_t id, const char* serial, const std::string& unansweredOrder = {});
// Asks the cloud how far they are, at most each 5 seconds. 1: some percent changed.
int GetDownLoadingPrecent(int64_t now = MonotonicMs() / 1000);
void DelDownLoadListNode();  // forgets the finished ones

int GetFirstSelectSong_DownLoadInfoAndOrder();  // finished downloads of the queue become ordinary songs
// As GetSongList, downloads at position 0 too. `downloading` 1: below 100 percent.
int GetSongList_DownLoadInfo(int position, int countAll, SongEntry& song, int& downloading, int& percent);

}  // namespace ktv
