// Names of songs and singers in the cells of lists.
#pragma once

#include <span>

#include "ktv/records.h"
#include "widget/krdc.h"

namespace ktv {

// Cuts a name to about `bytes`, whole characters only; fonts other than 0 and 2 get the character at the
// border too.
void ModifySongLength(KRString* name, int bytes, int fontIndex);

// 1: the name needs a second line, so the page offers the whole name in a pop-up.
int GetSongNameLongStatus(std::span<const SongRecord> songs, int index);

}  // namespace ktv
