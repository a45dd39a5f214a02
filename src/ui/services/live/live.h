// What the room can watch beside songs: the venue's films and TV channels, live sport, and its own camera.
#pragma once

#include <cstdint>

#include "device/box.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kSportConfirmMenu = 52;
constexpr uint32_t kLiveSportPage = 0x9c000000;
constexpr uint32_t kLiveSportTablePage = 0x9e000000;  // with its odds
constexpr uint32_t kSportConfirmPopUp = 0x0f36000e;

struct WindowRecord;

void ConnectCamera();  // fills the player's slots, at the start

void FollowEndOfRelay();  // by a phone or another box: its page previews the guest's choice again

// ---- For the table of messages

void RefreshLiveSharing(intptr_t, intptr_t);         // and that of the camera
void SportRelayHasEnded(intptr_t reason, intptr_t);  // by the engine; a text for the guests, or 0

// ---- For the tables of windows

void MovieAndBroadcastViewCreate(WindowRecord& view);
void ViewLiveBroadcastCreate(WindowRecord& view);
void ViewNetSportsEventsLiveCreate(WindowRecord& view);
void TopMenuNetSportLiveNowAffirmCreate(WindowRecord& menu);

}  // namespace ktv
