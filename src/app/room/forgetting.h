// What the box and its services forget when a party comes or goes. Each has its rows in forgetting.cpp.
#pragma once

namespace ktv {

enum RoomEvent : unsigned {
  kRoomOpens = 1,       // for the next party; one whose time is extended keeps everything
  kRoomCloses = 2,      // the party has left
  kSongsDeleted = 4,    // the venue empties the room, which stays open
  kRoomIsCleaned = 8,   // staff come to clean it
  kRoomIsCleared = 16,  // for the next guests, without being closed
};

// On the message thread, on every box. Where the event leads to the first page, pop-ups and the old page have
// gone by then, and the first page is drawn again afterwards.
void ForgetAt(RoomEvent event);

}  // namespace ktv
