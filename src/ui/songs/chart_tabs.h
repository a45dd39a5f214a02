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
constexpr uint32_t kSoundTab = 0xf1921400;  // kinds of sound count from the left
// Buttons for as many as there is room for, the first one leftmost. Returns how many.
int AddChartTabs(WindowRecord& view, const std::vector<ChartTab>& tabs);
int ChartTabOf(uint32_t command, int shown);  // its place among the tabs; -1: another button
void RemoveChartTabs(WindowRecord& view);

}  // namespace ktv
