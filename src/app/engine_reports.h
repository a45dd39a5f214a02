// What the player and the links tell the windows, as messages.
#pragma once

namespace ktv {

void ConnectEngine();  // fills their slots

void KRKTVCallback(void* userData);  // after each song change

}  // namespace ktv
