// Full-screen pictures that replace the whole interface: a start that failed, and the fire alarm.
#pragma once

#include <cstdint>
#include <functional>

namespace ktv {

// Codes of the error picture.
enum StartError : int { kNoVenue = 1, kNoSkinRecord = 9, kNoTexts = 11, kNoSkin = 13, kNoAnnouncements = 15 };

// Shows the picture of a start that can't go on, and tries again behind it until it can. False: the program
// ends.
bool TryBehindError(int code, const std::function<bool()>& succeeds);
void FireAlarm(int on);                    // 0 only closes the open pop-up
void KM_CleanOSDStart();                   // empties the TV's plane and starts the on-screen display
void RaiseFireAlarm();                     // any thread
void HandleFireAlarm(intptr_t, intptr_t);  // the venue raises the alarm: nothing is handled after it

}  // namespace ktv
