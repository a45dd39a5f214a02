// What the start fetches of the room's skin and venue: the texts that the guests read, the welcome picture,
// and the pictures that the on-screen display reads from the box's disk.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace ktv {

void LoadWelcomPic();
int LoadWordInformation(int skinId);  // 1, or 0 when the texts are missing
void CompleteLightAndTuneNames();     // where the venue names none, with those of the text table
void GetKTVLOGOFromSkinpackage(int ignored);
void GetMaxFileFromSkinpackage(int ignored);

// Splits the text file into gczInfo. Entry 0 is its start, 1 to 357 the lines behind each line end.
void UseTextTable(std::string_view text);

}  // namespace ktv
