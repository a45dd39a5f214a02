// Gestures of several fingers: short ways to what the bars offer.
#pragma once

#include <cstdint>

namespace ktv {

void SwipeToNextSong(intptr_t, intptr_t);       // five fingers to the right
void SwipeToReplay(intptr_t, intptr_t);         // to the left
void SwipeLastSongAhead(intptr_t, intptr_t);    // up
void SwipeToSelectedSongs(intptr_t, intptr_t);  // down
void GrabForFirstPage(intptr_t, intptr_t);      // closing in
void SwipeToOwnPage(intptr_t, intptr_t);        // two fingers to the right

}  // namespace ktv
