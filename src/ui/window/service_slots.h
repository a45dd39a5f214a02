// What pages and panels ask of services, whose modules lie above them.
#pragma once

#include <cstdint>
#include <span>

#include "ktv/records.h"
#include "ktv/service_slot.h"
#include "ui/window/window.h"

namespace ktv {

struct ServiceSlots {
  ServiceSlot<int(WindowRecord* panel, uint32_t command)>
      exitGame;                                        // ExitGameModeMsg. 1: asks the guest first
  ServiceSlot<void(int button, int value)> gameClick;  // PushScoreGameClicks
  ServiceSlot<int()> starSlapShown;                    // PaPaPaGameIsShowGameView
  ServiceSlot<int()> starSlapState;                    // 0 running, 1 stopped, 2 paused
  ServiceSlot<void()> pauseStarSlap;                   // PaPaPaGamePaus
  ServiceSlot<void()> resumeStarSlap;                  // PaPaPaGameResume
  ServiceSlot<void(int x, int y)> leaveStarSlap;       // PaPaPaXButtonUp
  ServiceSlot<void(int offered)> offerStarSlap;
  ServiceSlot<std::span<const CloudSongRecord>(int list)>
      songsOfUser;                              // of the user page; list: the id of its pop-up
  ServiceSlot<void(int list)> showSongsOfUser;  // the page's panel follows the queue
  ServiceSlot<void()> drinksSpelled;            // the drinks pages follow gczDrinkPinYin
};
extern ServiceSlots gServiceSlots;

}  // namespace ktv
