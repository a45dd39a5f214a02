/*
 * Defines the shared offsets for the whole run of the program, so a position outlasts a single
 * drawing; they start at 0, and gnCurListView at -1.
 */
#include "ui/offsets.h"

namespace ktv {

SharedInt gnMoveOffset{0}, gnKaraokOffset{0}, gnNewsongOffset{0}, gnThemeOffset{0}, gnLabelOffset{0},
    gnActorMoveOffset{0}, gViewActivityMoveOffset{0}, gnSquareOffset{0}, gnDiscountOffset{0},
    gnViewLoginUserMoveOffset{0}, gnUpdateIndexOffset{0}, gnSpecTypeListOffset{0}, gnCommTypeListOffset{0},
    gnMovModTypeOffset{0};
SharedInt gnNetSportLiveOffset{0}, gnAreaRankingItemOffset{0}, gnRoomRankingItemOffset{0},
    gLotteryHistoryOffsetLength{0}, gLotterySelectedOffsetLength{0};
SharedInt gnCurListView{-1};

}  // namespace ktv
