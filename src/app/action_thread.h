// Slow work that the windows ask for and do not wait for, and the room's state as the business server sees
// it.
#pragma once

namespace ktv {

void KRActionThread();         // starts the thread
void CheckRoomStateChanged();  // posts the message when the server disagrees with the box

}  // namespace ktv
