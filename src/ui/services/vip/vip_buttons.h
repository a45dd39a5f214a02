// The buttons of the VIP pages that their common skin lacks.
#pragma once

#include "ui/window/window.h"

namespace ktv {

void InitVIPExpandHotspot(WindowRecord& selectView);  // also fills the hostess page's list

}  // namespace ktv
