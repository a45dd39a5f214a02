// The songs of which a medley can be made. Knows no window; what asks a server waits for it.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "ktv/queue/song_list.h"
#include "ktv/records.h"
#include "ui/keyboards/song_filter.h"
#include "ui/services/medley/user_strip.h"

namespace ktv {

constexpr size_t kClimaxPoints = 5;

struct [[gnu::packed]] ChuanShaoSong {
  uint32_t id;
  char serial[10];
  uint8_t mediaType, group;
  char name[63];
  uint8_t language;
  uint8_t reserved[4];
  char singer[16], secondSinger[16];
  int32_t singerId;
  float climax[kClimaxPoints];  // the first is nStartLocation, the last nEndLocation
};
static_assert(sizeof(ChuanShaoSong) == 140);
using MedleySongs = std::vector<ChuanShaoSong>;

MedleySongs AskMedleySongs(const PageStackRecord& filter);

// The favourites first, and never more songs than before. `lookUp` makes one that the list lacks.
using FavouriteLookUp = std::function<std::optional<ChuanShaoSong>(const CloudSongRecord&)>;
MedleySongs WithFavouritesFirst(MedleySongs songs, std::span<const CloudSongRecord> favourites,
                                const FavouriteLookUp& lookUp);
MedleySongs GetChuanShaoTopData(MedleySongs songs, const ChuanShaoUser& owner);

bool VideoIsMissing(const ChuanShaoSong& song);  // on the servers of its group
SongEntry AsWholeSong(const ChuanShaoSong& song);
SongEntry AsMedleyPart(const ChuanShaoSong& song);

}  // namespace ktv
