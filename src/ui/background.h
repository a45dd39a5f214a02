// What lies behind the pages and the pop-ups, and the hold on the first page's animation.
#pragma once

#include <cstdint>

#include "device/box.h"

namespace ktv {

extern SharedInt gnBGIndex;  // background of the current page among the skin's module backgrounds
extern SharedInt gnThemeSelectID,
    gnNewModuleType;  // above 0: a chosen template; non-zero: the default set even then
extern SharedInt gnLabelViewFlag;
void KR3D_UpdateBGSurface();     // lays the current page's background
void KR3D_UpdateClientBgBlut();  // the screen, blurred and darkened: what a pop-up opens over
int InitNormalPageObject();      // the 3-D objects that all list pages share
void DrawNormalPageObject();

// While a window works over the first page, its tiles stand still. Leaving the first page ends the hold.
void PauseThreadLock();
void ResumeThreadLock();
struct FirstPageHold {
  FirstPageHold() { PauseThreadLock(); }
  ~FirstPageHold() { ResumeThreadLock(); }
  FirstPageHold(const FirstPageHold&) = delete;
  FirstPageHold& operator=(const FirstPageHold&) = delete;
};

}  // namespace ktv
