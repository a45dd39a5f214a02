// Room commands with videos and films from guests' phones. Handlers of the message table; wParam is the text.
#pragma once

#include <cstdint>

namespace ktv {

void ShowPhoneFiles(intptr_t text, intptr_t);   // 84: videos in place of the song, or pictures
void QueuePhoneMV(intptr_t text, intptr_t);     // 85: a song with the guest's own pictures
void OrderFilm(intptr_t text, intptr_t);        // 90: by its number
void RefuseFilm();                              // of a room without guests
void TakeFilmRequest(intptr_t text, intptr_t);  // 1001: as the phone's or client box's page knows it
void TakeMedley(intptr_t text, intptr_t);       // 1002: put together on a phone or client box

void MakeRoomForSecondVideo(intptr_t netVideoType, intptr_t video);  // a phone's has opened

}  // namespace ktv
