// Numbered commands of phones and of the room's other boxes: from their receivers to the message thread.
#pragma once

#include <string>

namespace ktv {

// The number stands in the first `digits` characters, on a client box behind "STBCMD:". False: the start goes
// on.
bool TakeRoomCommand(std::string text, int digits);

}  // namespace ktv
