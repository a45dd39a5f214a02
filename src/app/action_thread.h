// Slow work that the windows ask for and do not wait for, and the room's state as the business server sees
// it.
#pragma once

namespace ktv {

void KRActionThread();  // starts the thread

// Opens or closes the room when the business server disagrees with the box: the venue's word may have come
// while the box was being started, or the main server.
void CheckRoomStateChanged();

}  // namespace ktv
