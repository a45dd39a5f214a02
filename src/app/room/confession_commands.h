// A confession comes from a phone, takes the screen when it may, and is ended on any box of the room.
#pragma once

#include <cstdint>

namespace ktv {

// Handlers of the message table; wParam is the text.
void TakeConfession(intptr_t text, intptr_t);         // 94
void FollowEndOfConfession(intptr_t text, intptr_t);  // 1006

// On the idle thread, while one waits. False: the lock picture keeps it waiting.
bool OfferConfession();
void DropWaitingConfession();  // its guests have left or ended it

}  // namespace ktv
