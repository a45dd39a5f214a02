// The panel over the survey in which a guest adds words of his own and his phone number.
#pragma once

#include <string>

#include "ui/window/window.h"

namespace ktv {

extern std::string gSurVeyOpinionInfo, gSurVeyOpinionNum;  // as confirmed

void OpenOpinionPanel();
void DrawOpinionPanel(HDC to);  // when it is open: it is a part of the survey's picture

}  // namespace ktv
