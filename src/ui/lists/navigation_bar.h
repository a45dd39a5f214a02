// The line that tells on list pages where the guest is. Pages hand it their text and have it drawn.
#pragma once

#include <cstdint>
#include <string_view>

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

int NavigationViewLoadNew();  // once, at the start; 1

// What pages call from Initialize and Draw: gNavigationView.Initialize(intptr_t(text), measure) and Draw().
extern SharedInt gnViewNavigationLength;  // width of the measured text: what follows it begins there

KRRect NavigationStrip();  // on the screen: what picture 151 shows of the current page

void NavigationViewShowSquareSearchWord();  // the typed search word onto the screen
void UpdateNavigationSquareSearchWord();    // and into the page's pictures

}  // namespace ktv
