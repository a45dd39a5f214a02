// What the player and the links ask of the service pages, which fill the table at their start.
#pragma once

#include <cstdint>

namespace ktv {

struct MedleyUser {
  char name[128];
  char id[64];
  int32_t gender;  // 0 unknown, 1 male, 2 female
};

struct RoomSlots {
  void (*confessionNames)(bool show);
  bool (*camera)(int on);
  void (*closeCamera)();
  void (*stopMusicMaker)(int mixerChannel);
  void (*medleyUser)(MedleyUser& out);
  char* (*recordingJson)(int value);  // heap text, the caller's
  void (*saveRecording)();            // RecordSongName is on the record server: the venue's lists take it up
  void (*levelWon)(int level);        // of the singing game
  void (*effectsBoxGone)();           // on the thread of its port
};
extern RoomSlots gRoomSlots;

}  // namespace ktv
