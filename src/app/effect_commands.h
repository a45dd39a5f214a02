// Room commands for scene sounds and cheers, lights, sound effects and translated lyrics. Handlers of the
// message table; wParam is the text.
#pragma once

#include <cstdint>

namespace ktv {

void PlaySceneSound(intptr_t text, intptr_t);         // 22: or a cheer
void ChangeLightOrSound(intptr_t text, intptr_t);     // 23
void SwitchTransliteration(intptr_t text, intptr_t);  // 56

}  // namespace ktv
