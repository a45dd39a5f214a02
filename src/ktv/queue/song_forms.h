// A queue entry as it travels: the 672 bytes of the box link and the JSON object of lists and requests.
#pragma once

#include "device/json.h"
#include "ktv/queue/song_list.h"

namespace ktv {

SongWire ToWire(const SongEntry& song);
SongEntry FromWire(const SongWire& wire);

Json SongToJson(const SongEntry& song);
void AddSongTo(Json& object, const SongEntry& song);  // the same members behind others
SongEntry SongFromJson(JsonValue object);

void CutToFields(SongEntry& song);  // texts to the widths of SongWire

}  // namespace ktv
