// The pop-up that tells the guests how many minutes are left, or that their time is up.
#pragma once

namespace ktv {

// ---- Windows that nobody else opens
constexpr int TOPMENUVIEW_AWOKE = 20;

struct WindowRecord;

void TopMenuAwokeCreate(WindowRecord& menu);

// In place of the open pop-up. One that is open already stays.
void ShowMinutesLeft(int minutes);
void ShowTimeIsUp();       // the guests cannot close it
void ShowTimeIsUpAgain();  // if something else has taken its place meanwhile

}  // namespace ktv
