// The light board: the room's light scenes.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

constexpr uint32_t kFirstLightKey = 0xf1508000;  // + n: scene n from 1; 0: the light follows the song

void TopmenuLightEffectCreate(WindowRecord& menu);
void AddLightHotSpotNode(WindowRecord& menu);  // once, when its skin is there: a key for each scene
// Chooses a light. The board need not be open.
int TopmenuLightEffectHandleLBtnUp(WindowRecord& menu, uint32_t command);

}  // namespace ktv
