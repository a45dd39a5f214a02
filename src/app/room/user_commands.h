// Room commands about guests' accounts and their messages. Handlers of the message table; wParam is the text.
#pragma once

#include <cstdint>

namespace ktv {

void LogInFromPhone(intptr_t text, intptr_t);     // 43: at the community
void TakeNewestUser();                            // 76: a phone was bound to the room
void TakeMessageNotice(intptr_t text, intptr_t);  // 1003
void ReloadRoomUsers(intptr_t, intptr_t);         // 1004

}  // namespace ktv
