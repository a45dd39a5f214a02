// The first page's three small signs (bill, waiting messages, weather).
#pragma once

#include "ui/window/surroundings.h"

namespace ktv {

// Each draws into its 3-D picture.
void KR_DrawDrinkingButton();
void KR_DrawMessageCount();
void UpdateMessageCount();  // on the first page, and in the message centre
void KR_DrawWeatherIcon();  // at most every two hours
void ShowLateWeather();     // it has come after the first page was drawn

}  // namespace ktv
