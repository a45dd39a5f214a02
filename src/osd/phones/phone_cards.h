// Single pictures that the overlays of phones consist of, and their threads.
#pragma once

#include "widget/dc.h"

namespace ktv {

// ---- Medleys, for the whole TV
MemoryDC CreateChuanShaoTVPic();          // the song of the part that begins
MemoryDC CreateChuanShaoTVPicUserInfo();  // who made the medley

// ---- Each starts its thread
void KRChuanShaoThread();         // medley cards
void KRRedPacketShowPicThread();  // red packets
void KRPaPaPaThread();            // the star-slap game
void ShowGiftThread();            // gifts

}  // namespace ktv
