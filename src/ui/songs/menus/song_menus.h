// Small pop-ups around a song: the guest's favourites, its singer, its scores, its whole name.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

struct CloudSongRecord;
struct SongEntry;

// ---- Favourites, and what the guest may like. dwTopID chooses the list.
void TopMenuMoreGuessILikeOrMyLoveSongCreate(WindowRecord& menu);
SongEntry EntryOf(const CloudSongRecord& song);                // what a tap puts into the queue
void SettleCloudSongs(intptr_t direction, intptr_t distance);  // draw message DRAWMSG_GUESSILIKEMOVE

// ---- The singer of a song of the current page; Initialize gets the song's index
void SingerInfoTopMenuCreate(WindowRecord& menu);

// ---- Rankings. dwTopID chooses one; Initialize gets the song's index
void ScoreDetailsTopMenuCreate(WindowRecord& menu);

// ---- A balloon with the whole name beside a song whose name was cut
struct SongNamePlace {
  int32_t left = 0, top = 0;
  int32_t arrowOnTop = 0;  // the balloon lies below the song
  int32_t arrowOffset = 0;
};
extern SongNamePlace gSongNameTopMenuInfo;  // set before it opens; Initialize gets the song's index
void SongNameTopMenuCreate(WindowRecord& menu);

}  // namespace ktv
