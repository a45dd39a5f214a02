// What goes on in the room between two parties, beside being open or closed (device/box.h).
#pragma once

#include "device/box.h"

namespace ktv {

inline SharedInt gnIsInCleanRoom{0};  // 1: staff clean the room, and the pen passes the lock picture

// What was paid last, and can be shared. A room that was paid for offers that when it opens.
enum LastPaid : int { kDrinksPaid = 0, kRoomPaid = 3, kNothingPaid = 255 };
inline SharedInt gnBillShareType{kNothingPaid};

}  // namespace ktv
