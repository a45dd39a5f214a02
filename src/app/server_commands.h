// What the venue's server asks by name over its link, and a client box over the box link. Most of it becomes
// messages; only what needs no window is done at once.
#pragma once

#include <string>
#include <string_view>

#include "device/box.h"

namespace ktv {

extern SharedInt gnProcessRoom;  // a request waits: 1 to clean the room, 2 to change it

void KRKTVCommandCallback(void* userData, std::string_view name, const std::string& text);

}  // namespace ktv
