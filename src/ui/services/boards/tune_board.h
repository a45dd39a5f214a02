// The tune board: music, microphones and key, sound effects, and sounds for the mood in the room.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

void TopmenuTuneCreate(WindowRecord& menu);
void TopMenuInitHotspotWord(WindowRecord& menu);  // once, when its skin is there: captions and missing keys
int TopmenuTuneHandleLBtnUp(WindowRecord& menu, uint32_t command);

}  // namespace ktv
