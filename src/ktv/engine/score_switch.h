// Switching the scoring of songs on and off while one plays.
#pragma once

#include "device/box.h"

namespace ktv {

struct EventObject;

extern SharedInt nScoreDrawBgExit;      // 0 while the scores' picture is being drawn over the song
extern EventObject* gScoreSwitchEvent;  // the room's switch gIsScoreThread has been used
extern SharedInt gScoringRests;         // a guest's pictures cover the TV: a song that begins is not scored
int KRTryGetJsonAndTxt();               // 1: the venue can score the song that plays

}  // namespace ktv
