// The charts: rankings of a first-page module or of the whole venue, the songs of a theme with its sorts, and
// the songs that can be scored. dwModuleID, set by the opener, chooses; tabs above the list choose further.
#pragma once

#include "ui/window/window.h"

namespace ktv {

void TopLibViewCreate(WindowRecord& view);
void TopLibInitEffects();                         // glides in or fades, as gnEffectState says
void SubTypeSongViewInitHst(WindowRecord& view);  // with the skin: the button that drops a filter

void SetTopLibDrawType();  // with or without scores

}  // namespace ktv
