// The song with a certain index in a page's list. Pages hold different records.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "ui/window/window.h"

namespace ktv {

struct PageSong {
  uint32_t id = 0, singerId = 0;
  uint8_t group = 0, mediaType = 0;
  uint8_t fileKind = 0;  // 2, 3, 4: only sound
  std::string serial, name, singer;
  std::string url;  // set where the venue's database doesn't know the song
};

std::optional<PageSong> SongOfPage(const WindowRecord* view, int64_t index);

// For a page's SongAt, by the records that it holds.
std::optional<PageSong> SongAmongSongs(const WindowRecord& view, int64_t index);      // SongRecord
std::optional<PageSong> SongAmongRanked(const WindowRecord& view, int64_t index);     // MediaRecord92
std::optional<PageSong> SongAmongFound(const WindowRecord& view, int64_t index);      // SearchRecord
std::optional<PageSong> SongAmongUserShows(const WindowRecord& view, int64_t index);  // ShowUserSongRecord

}  // namespace ktv
