// Guests who have paid for a film are told now and then that it ends with the room's time.
#pragma once

namespace ktv {

int KRNewMovieGetCloseRoomHintInfo();      // at the start: text and interval. How many the cloud has, -1 no
                                           // answer
void NewMovieCreateCloseRoomHintThread();  // from now on, until the box is switched off

}  // namespace ktv
