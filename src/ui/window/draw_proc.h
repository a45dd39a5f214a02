// What the draw thread does with each draw message: motions of many frames, and redraws that worker threads
// ask for.
//
// A module has its messages handled by putting its function into the row of the code in ui/shell/draw_proc.cpp.
// Handlers run with gDrawDCMutex held; frame loops end when nPauseDrawThread leaves 1.
#pragma once

#include <cstdint>

#include "ktv/draw_codes.h"

namespace ktv {

int WndDrawProc(void* hwnd, int code, intptr_t wParam, intptr_t lParam);
bool IsMotion(int code);  // of a window, which it ends with
// A motion runs or is about to. Workers' redraws, like the one at each song's start, last a moment: no touch
// is lost for them.
bool SomethingMoves();

}  // namespace ktv
