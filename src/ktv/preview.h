// Previews, play progress, and the light program that belongs to a song.
#pragma once

#include <cstdint>

namespace ktv {

int GetLightByMediaId(uint32_t mediaId);  // keeps the panel's code in ComComm_bak; 0: the song has none
int SetLightByMediaId(uint32_t mediaId);  // and sends it
void SetDefaultTune();                    // the draw thread applies the room's tune

}  // namespace ktv
