// Contest songs: works that guests of this venue have sent in.
#pragma once

#include "device/box.h"

namespace ktv {

void LoadSquareSongs();  // what is missing of a list that came in part

extern SharedInt
    gnSquareSongType;  // the list that is shown: 0 what was searched for, 1 the hottest, 2 the newest

}  // namespace ktv
