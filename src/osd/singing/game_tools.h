// The singing game: a submarine whose oil lasts as long as the singing is good, and what guests do to one
// another meanwhile.
#pragma once

#include "device/box.h"

namespace ktv {

extern SharedInt gnGameCurLevel;  // the level that is sung
extern SharedInt gnGameCurScore;  // a sentence with less costs oil

int KRGetGameOil();  // below 1: the level is lost
void KRGameOilDecrease(int amount);
void KRGameShowResult();  // the song is over: a level that was won is stored

// ---- Tools. 0: it works now, 2: it did already.

void KRSetGameToolDefaultPic();  // none works, as a song begins
int KRSetGameToolKuLou();        // skull: a miss in the next sentence costs double. 1: there is none left
int KRSetGameToolZhangYu();      // octopus: hides the game for five seconds
int KRSetGameToolBaoHuZhao();    // shield: misses cost nothing for three seconds
int KRSetGameToolYuShua();       // wiper: drives the octopus away

enum GameTool : int { kSkull = 1, kOctopusOrWiper = 2, kShield = 4 };
int KRGetCurGameTool();  // GameTool bits of those that work

}  // namespace ktv
