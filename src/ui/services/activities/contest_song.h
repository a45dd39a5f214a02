// A song of a score contest or of a level, as the community's server sends it.
#pragma once

#include <cstdint>

#include "device/gbk.h"
#include "ktv/queue/song_list.h"

namespace ktv {

struct [[gnu::packed]] ContestSongRecord {
  uint32_t id;
  char serial[10];
  uint8_t mediaType, mediaGroup;
  char name[32];
  int32_t language;
  char singer[36];
};
static_assert(sizeof(ContestSongRecord) == 88);

inline SongEntry EntryOf(const ContestSongRecord& song) {
  SongEntry entry;
  entry.dwSongID = song.id;
  entry.szMediaSerialNo = gbk::Field(song.serial);
  entry.szSongName = {gbk::Field(song.name), song.mediaType};
  entry.btMediaType = song.mediaType;
  entry.btMediaGroup = song.mediaGroup;
  entry.nLang = song.language;
  entry.ActorNm = gbk::Field(song.singer);
  return entry;
}

}  // namespace ktv
