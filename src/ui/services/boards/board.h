// What the tune board and the light board have in common: pop-ups over the playback bar whose keys stay from
// one opening to the next, and that everybody refreshes when something has changed.
#pragma once

#include <cstdint>
#include <string_view>

#include "ui/window/window.h"

namespace ktv {

// For their Create: the window rises, is drawn and closed as a board.
void SetUpBoard(WindowRecord& menu, const KRRect& place, int shadow, int bottomShadow);

// A key with its caption, for boards whose skin lacks it. The place is relative to the window.
Hotspot& AddKey(WindowRecord& menu, uint32_t command, const KRRect& place, std::string_view caption);
void WriteCaption(Hotspot& key, std::string_view caption);  // into the picture of the skin's own key

Picture MakeBody(int width, int height);  // of a pop-up that has no skin

// A key that is pressed at the moment stays so.
void SetKey(Hotspot& key, bool isLive, bool isHeld);

}  // namespace ktv
