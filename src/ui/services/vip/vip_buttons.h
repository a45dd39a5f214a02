// The buttons of the VIP pages that their common skin lacks.
#pragma once

#include <vector>

#include "ui/window/window.h"

namespace ktv {

void InitVIPExpandHotspot(WindowRecord& selectView);  // also fills the hostess page's list

// Outlines relative to the page, four corners each.
using Outline = std::vector<KRPoint>;
Outline VipCard(int n);         // 0 to 4 across the page and beyond its right edge, 5 beyond the left
Outline VipCardButton(int n);   // 0 to 5, below the cards
Outline VipFirstButton(int n);  // 0 to 3: two beyond the right edge, two beyond the left
Outline VipSecondButton(int n);

}  // namespace ktv
