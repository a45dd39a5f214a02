// The typefaces and the input method's dictionaries, which the box fetches from the venue at every start.
#pragma once

namespace ktv {

int LoadTrueTypeFont(int ignored);  // always 1. The fonts, the largest files of the start, go on coming
void WaitForFonts();                // before the first text; a missing font only leaves its face empty

}  // namespace ktv
