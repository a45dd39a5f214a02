/*
 * Storage behind IsWindowOpen; the ids start at 0, none open.
 */
#include "widget/open_windows.h"

namespace ktv {

std::atomic<uint32_t> gCurrentViewID{0}, gTopMenuID{0}, gSecondaryTopMenuID{0};

}  // namespace ktv
