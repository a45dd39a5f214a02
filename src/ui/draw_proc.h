// What the draw thread does with each draw message.
#pragma once

#include <cstdint>

namespace ktv {

int WndDrawProc(void* hwnd, int code, intptr_t wParam, intptr_t lParam);

}  // namespace ktv
