// Where the decoded video is seen: two windows on the panel, two on the TV.
#pragma once

namespace ktv {

// The last two arguments of the panel's windows are passed to the board as they are; `shown` is 0 or 1.
// A width or height of 64 or less moves a panel window off the screen.
void SetMasterWindow(int x, int y, int w, int h, int shown, int second);  // panel, main decoder
void SetSlaveWindow(int x, int y, int w, int h, int shown, int second);   // panel, second decoder
// With a width or height of 0 the TV windows keep their place.
void SetFirstTVWindow(int x, int y, int w, int h, int shown, int order, int third);  // TV, the song
void SetSecondTVWindow(int x, int y, int w, int h, int shown, int order,
                       int third);  // TV, a small video over it
void SetSecondTVWindowInvisible();
void KM_InitWindowShow();

}  // namespace ktv
