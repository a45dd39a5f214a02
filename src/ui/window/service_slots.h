// What pages and panels ask of services, whose modules lie above them: Tell(gServiceSlots.exitGame, &panel,
// command).
#pragma once

#include <cstdint>
#include <span>

#include "ktv/records.h"
#include "ktv/song_events.h"
#include "ui/window/window.h"

namespace ktv {

struct ServiceSlots {
  int (*exitGame)(WindowRecord* panel, uint32_t command);  // ExitGameModeMsg. 1: asks the guest first
  void (*gameClick)(int button, int value);                // PushScoreGameClicks
  int (*starSlapShown)();                                  // PaPaPaGameIsShowGameView
  int (*starSlapState)();               // PaPaPaGameGetState: 0 running, 1 stopped, 2 paused
  void (*pauseStarSlap)();              // PaPaPaGamePaus
  void (*resumeStarSlap)();             // PaPaPaGameResume
  void (*leaveStarSlap)(int x, int y);  // PaPaPaXButtonUp
  void (*offerStarSlap)(int offered);   // PaPaPaSetHaveModule
  void (*turnSmartDevices)();           // KM_ViewSmartDevicesUpdate: columns take their new places
  void (*turnSmartDeviceConfig)();      // KM_ViewSmartDeviceConfigUpdate
  std::span<const CloudSongRecord> (*songsOfUser)(int list);  // of the user page; CloudSongList
  void (*showSongsOfUser)(int list);                          // the page's panel follows the queue
  void (*drinksSpelled)();                                    // the drinks pages follow gczDrinkPinYin
  void (*forgetHotel)();                                      // frees the data of the hotel pages
  void (*readCards)();                                        // the card reader has its serial line again
};
extern ServiceSlots gServiceSlots;

}  // namespace ktv
