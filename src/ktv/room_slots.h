// What the player and the links ask of the service pages, which fill the table at their start, and what they
// tell the windows.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "ktv/service_slot.h"

namespace ktv {

struct MedleyUser {
  char name[128];
  char id[128];
  int32_t gender;  // 0 unknown, 1 male, 2 female
};

// Each tells somebody of a recording, also when another piece is current by then, and is called again until
// it gives true: he has answered. Empty: there is no file. The list is told nothing once the party has gone.
struct RecordingPublisher {
  std::function<bool(const std::function<bool()>& isHere)> toList;
  std::function<bool()> toCloud;
};

struct RoomSlots {
  ServiceSlot<void(bool show)> confessionNames;
  ServiceSlot<bool(int on)> camera;
  ServiceSlot<void()> closeCamera;
  ServiceSlot<void(int mixerChannel)> stopMusicMaker;
  ServiceSlot<void(MedleyUser& out)> medleyUser;
  ServiceSlot<char*(int value)> recordingJson;             // heap text, the caller's
  ServiceSlot<RecordingPublisher()> publisherOfRecording;  // of the current piece
  ServiceSlot<void(int level)> levelWon;                   // of the singing game
  ServiceSlot<void()> effectsBoxGone;                      // on the thread of its port

  // News, on any thread and often with the engine's lock held: who takes them only posts messages.
  ServiceSlot<bool(std::string text, int digits)>
      roomCommand;  // its number has so many digits; false: not now
  ServiceSlot<void()> alarmIsRaised;
  ServiceSlot<void()> venueIsLinked;  // again, after which it tells nothing of what it said meanwhile
  ServiceSlot<void(std::string why)> relayHasEnded;  // of a match; for the guests
  ServiceSlot<void()> broadcastHasChanged;
  ServiceSlot<void()> queueHasChanged, mainBoxHasClosed,
      mainBoxTimeIsUp;  // a client box hears it over the box link
};
extern RoomSlots gRoomSlots;

}  // namespace ktv
