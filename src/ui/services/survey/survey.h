// The survey in which guests rate the venue.
#pragma once

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

inline SharedInt gnNeedShowCustSurvey{0};        // 1: the venue has asked for it; it opens at a quiet moment
inline WindowRecord* gpPreClientView = nullptr;  // the page that it replaced

}  // namespace ktv
