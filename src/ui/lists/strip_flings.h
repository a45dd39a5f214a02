// Draw messages: pages whose strip flies on when the pen has let go of it.
#pragma once

#include <cstdint>

namespace ktv {

// DRAWMSG_VIEWPAGEMOVE. The first page, when it goes page by page, gets the way to the next one in place of a
// speed.
void FlingView(intptr_t direction, intptr_t speed);

}  // namespace ktv
