// Room commands for scene sounds and cheers, lights, sound effects and translated lyrics. Handlers of the
// message table; wParam is the text.
#pragma once

#include <cstdint>

namespace ktv {

void PlaySceneSound(intptr_t text, intptr_t);         // 22: or a cheer
void EndSceneSound(intptr_t byItself, intptr_t);      // kMsgSceneSoundEnded: the song goes on when it did
void ChangeLightOrSound(intptr_t text, intptr_t);     // 23
void SwitchTransliteration(intptr_t text, intptr_t);  // 56

void StartCheer(void (*show)());  // if nothing else sounds that it would cut off

}  // namespace ktv
