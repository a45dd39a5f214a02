// The text box over the keyboards, for texts of up to 144 bytes on two lines.
//
// A keyboard opens it (gpGreetingTopPanel = &gGreetingTopPanel, then Initialize, Draw and Show with 56),
// edits its czNavigation at gnSearchNum, and after sending shows it with 67.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

constexpr int kLongestGreeting = 144;
constexpr int kShowGreetingSent = 67;

extern HDC ghGreetingMemDC;
extern int32_t gnGreetingBgWidth, gnGreetingBgHeight;
extern SharedInt gnSearchCursorArea;  // right end of the text in pixels
extern SharedInt gnSearchNum;         // the caret, a byte of the text
extern SharedInt gnSearLable;         // 1: a keyboard has moved the caret, the next draw keeps it
extern SharedInt NumLineOfPoint;      // row of the last tap

WindowRecord* GreetingTopPanelCreate();  // null: its picture is missing, and it can't be opened

}  // namespace ktv
