// The room's recordings, and the community that venues share: its masters, their works, and contest songs.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kContestSongsView = 36;

void MyKSongViewCreate(WindowRecord& view);  // recordings
void SquareViewCreate(
    WindowRecord& view);  // masters. Initialize(0): the list of gnMasterTotalType; 1, 2: as it was
void SquareSongViewCreate(WindowRecord& view);  // contest songs
void MyKWorkViewCreate(WindowRecord& view);     // works. Initialize(user, text that names him)

void ConnectRecordings();  // fills the room's slot, at the start

// With the skins of the pages
int MyKSongViewHstLoad();                    // always 1
void InitMasterHotSpot(WindowRecord& view);  // tabs and cards, which the skin doesn't have

// Draw messages: the list of recordings has changed on another thread.
void ShowUploadProgress(intptr_t, intptr_t);
void ShowUploadEnd(intptr_t, intptr_t result);  // -1 it failed; 0 a new song plays
void ReloadRecordings(intptr_t, intptr_t);

}  // namespace ktv
