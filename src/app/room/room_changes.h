// The venue opens the room for a party, closes it, has it cleaned, or moves a party in. The main box hears it
// from the venue's server and tells its client boxes.
#pragma once

#include <cstdint>

namespace ktv {

void OpenRoom(intptr_t isContinued, intptr_t);
void CloseRoom(intptr_t onlySongs, intptr_t);
void CleanRoom(intptr_t, intptr_t);  // until staff have logged in and the room is closed again
void ChangeRoom(intptr_t, intptr_t);

// The main box has been started: what a client box shows may be older. It hears this as it registers.
void TellFirstState();

// ---- Room commands

void FollowCleaning(intptr_t, intptr_t);  // 27
void FollowOpening(intptr_t, intptr_t);   // 48
void FollowClosing(intptr_t, intptr_t);   // 32
void ClearRoom(intptr_t, intptr_t);       // 51: emptied for the next guests, and takes no songs
void EndClearing(intptr_t, intptr_t);     // 40: it takes them again

}  // namespace ktv
