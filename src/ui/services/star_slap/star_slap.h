// The star-slap game: a guest picks a star, pays for it if it has a fee, and slaps it as often as he can for
// sixteen seconds; a win draws a prize. With gDCMutex held, unless said otherwise.
#pragma once

#include <cstdint>

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kStarSlapPayMenu = 55, kStarSlapResultMenu = 56;

struct WindowRecord;

void ConnectStarSlap();          // fills its slots, at the start
int GetOtherGameisRuning();      // 1: the singing is scored, or the singing game plays; from any thread
bool StarSlapIsPlayed();         // a round runs or is paused
int PaPaPaGameIsShowGameView();  // 1: its end has the screen
void ClearPaPaPaGameDate();      // the room closes: prize and bought stars are forgotten

// ---- A panel that nobody touches invites to a round. The first two need no lock.

void UpdataPaPaPaGameJumpTime();  // the wait for that begins anew
bool IsTimeForStarSlap();         // asks the web server, the first time
bool StartStarSlapByItself();     // false: not over what the room is doing now

// ---- For the tables of windows and draw codes

void PaPaPaCreate(
    WindowRecord& view);  // Initialize: 1 when it can be played; its data is 1 for a round at once
void TopMenuPaPaPaPayCreate(WindowRecord& menu);
void TopMenuPaPaPaPayResultCreate(WindowRecord& menu);
void FlingStarStrip(intptr_t, intptr_t lastStep);
void PaPaPaShowGameOver(intptr_t, intptr_t);

}  // namespace ktv
