// The tabs above a chart: its rankings, a theme's sorts, or kinds of sound.
#pragma once

#include <string>
#include <vector>

#include "ui/window/window.h"

namespace ktv {

struct ChartTab {
  std::string name;
  int type = 0, subtype = 0;  // what the venue is asked with
};

std::vector<ChartTab> AskChartTabs(uint32_t page);  // empty: the list stands alone

constexpr uint32_t kChartTab = 0xf1620031;  // the command of the rightmost one; others count on
// Buttons for as many as there is room for, the first one leftmost. Returns how many.
int AddChartTabs(WindowRecord& view, const std::vector<ChartTab>& tabs);
void RemoveChartTabs(WindowRecord& view);

}  // namespace ktv
