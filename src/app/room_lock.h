// A closed room shows a lock picture in place of the interface, until the business server lets its guests
// order.
#pragma once

namespace ktv {

bool IsLocked();             // the lock picture is up, and nobody cleans the room
void UnlockRoom(int light);  // gives the interface back. With gDCMutex held

}  // namespace ktv
