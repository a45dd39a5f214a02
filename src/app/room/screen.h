// The venue takes the panel from the guests, whatever they are doing. Message thread.
#pragma once

namespace ktv {

void TakeWholeScreen();   // ends motions, the attract screen, a hint and the touch that is under way
void CloseDeviceViews();  // the pages of the effect processor and the light controller
void BackToFirstPage();   // without pop-ups

void SwitchScreens(bool on);  // the panel's and the TV's; any thread

}  // namespace ktv
