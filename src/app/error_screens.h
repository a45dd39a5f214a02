// Full-screen pictures that replace the whole interface: a start that failed, and the fire alarm.
#pragma once

#include <cstdint>

namespace ktv {

// Codes of the error picture.
enum StartError : int { kNoVenue = 1, kNoSkinRecord = 9, kNoTexts = 11, kNoSkin = 13, kNoAnnouncements = 15 };

void ShowError(int code);  // stays until the program ends; returns at once when its picture is missing
void FireAlarm(int on);    // 0 only closes the open pop-up
void KM_CleanOSDStart();   // empties the TV's plane and starts the on-screen display
void RaiseFireAlarm();     // any thread
void HandleFireAlarm(intptr_t, intptr_t);  // the venue raises the alarm: nothing is handled after it

}  // namespace ktv
