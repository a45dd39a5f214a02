// What the framework does with every pop-up: who takes a touch, what a tap beside it closes.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

void SetUpTopMenuDispatcher();
WindowSlots DefaultTopMenuSlots();
int TopMenuHandleLBtnUp(WindowRecord& menu, uint32_t command);  // the commands that many pop-ups share

// Pop-ups that the guest must finish, mostly because he is paying. Each of these would otherwise close them.
enum Intruder : uint8_t {
  kTapOutside = 1,
  kMessage = 2,        // a message box in their place
  kOtherPage = 4,      // confession and survey, which open by themselves
  kAttractScreen = 8,  // after a minute without touches
};
bool StaysOpen(const WindowRecord* menu, Intruder against);

}  // namespace ktv
