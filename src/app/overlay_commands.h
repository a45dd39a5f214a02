// Room commands whose texts, gifts and red packets are shown over the video. Handlers of the message table;
// wParam is the text.
#pragma once

#include <cstdint>

namespace ktv {

void ShowGreeting(intptr_t text, intptr_t);           // 46
void ShowGreetingAsCaption(intptr_t text, intptr_t);  // 47
void TakeUserInfo(intptr_t text, intptr_t);           // 76

void QueueComment(intptr_t text, intptr_t);      // 77
void QueueRanking(intptr_t text, intptr_t);      // 78
void QueueGiftText(intptr_t text, intptr_t);     // 79: a gift, or pictures of a user
void ShowScoreRanking(intptr_t text, intptr_t);  // 82: as a caption
void QueueGift(intptr_t text, intptr_t);         // 91
void ShowRedPacket(intptr_t text, intptr_t);     // 92

}  // namespace ktv
