// What the framework does with every pop-up: who takes a touch, what a tap beside it closes.
#pragma once

#include <cstdint>

#include "ui/window/pop_ups/pop_up_frame.h"

namespace ktv {

void SetUpTopMenuDispatcher();
WindowSlots DefaultTopMenuSlots();
int TopMenuHandleLBtnUp(WindowRecord& menu, uint32_t command);  // the commands that many pop-ups share

bool StaysOpen(const WindowRecord* menu, Intruder against);  // null: there is none

inline bool PaymentIsOpen() { return StaysOpen(gpCurTopMenu, kOtherKey); }

}  // namespace ktv
