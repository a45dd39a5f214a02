// The first page's three small signs (bill, waiting messages, weather), and the film service's tip on its
// background.
#pragma once

#include "device/lock.h"
#include "widget/image.h"

namespace ktv {

// Each draws into its 3-D picture.
void KR_DrawDrinkingButton();
void KR_DrawMessageCount();
void KR_DrawWeatherIcon();  // at most every two hours

extern CriticalSection gPushTipsLock;
extern PicturePtr gpPushToTipsImg;  // null: none; under the lock
void GetPushTipsImage_Movie();      // asks for a new one, at most every half hour

}  // namespace ktv
