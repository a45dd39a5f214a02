// What the page of live sport draws of a match: its row in the list, its pictures, its odds.
#pragma once

#include "ui/services/live/matches.h"
#include "widget/dc.h"

namespace ktv {

// Places in gNetSportEventLive_Pic.
enum SportPicture : int {
  kIntroButton,
  kPreviewButton,
  kWatchCloseButton,
  kWatchNowButton,
  kSportDot,
  kSportChosenDot,
  kTableFrame,
  kLeftArrow,
  kRightArrow,
  kOuterGlow,
  kSportThumb,
  kCaptionStrip,
  kPlayingFlag,
  kChosenRow,
  kPlainRow
};
constexpr KRPoint kLeftArrowPlace = {45, 273}, kRightArrowPlace = {697, 273};

enum class MatchState { kPlain, kChosen, kRelayed };
void DrawMatchRow(HDC to, const NetSportEventLiveInfo& match, int item, MatchState state);
void DrawMatchPicture(HDC to, const NetSportEventLiveInfo& match, int picture);
void DrawMatchTable(HDC to, const NetSportEventLiveInfo& match);

}  // namespace ktv
