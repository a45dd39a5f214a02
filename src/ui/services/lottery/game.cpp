/*
 * Helpers shared by the games: they shape the list of past draws, split balls into rows, drop bets
 * of another manner and centre a line of the rule.
 */
#include "ui/services/lottery/game.h"

namespace ktv::lottery {

PixelListShape HistoryShape(int top, int rows, int pitch, int barWidth) {
  constexpr int kRight = 230, kBarRight = 236;
  const int bottom = top + rows * pitch;
  return {.pane = {0, top, kRight, bottom},
          .pitch = pitch,
          .track = {kBarRight - barWidth, top, kBarRight, bottom},
          .glide = nullptr,
          .guide = {234, 80, 235, 605}};
}

void AddRowsOfBalls(BetList& list, const Numbers& numbers, const BallStyle& style, const BallRow& row) {
  // A row is painted after this call has returned, so its painter keeps copies of the numbers,
  // style and layout, and starts at its own first ball.
  for (size_t first = 0; first < numbers.size(); first += row.most)
    list.rows.push_back({[=](HDC to) { DrawBalls(to, std::span(numbers).subspan(first), style, row); }});
}

void DropBetsUnless(int manner) {
  if (gLotteryPlayData.manner != manner) gLotteryPlayData = {};
}

KRRect WriteRule(HDC to, std::string_view line, int y) {
  constexpr TextStyle kStyle;
  const int width = WidthOf(line, kStyle.size), x = kRuleLeft + (kRuleRight - kRuleLeft - width) / 2;
  Canvas(to).Write(x, y, line, kStyle);
  return {x, y, x + width, y + kStyle.size};
}

}  // namespace ktv::lottery
