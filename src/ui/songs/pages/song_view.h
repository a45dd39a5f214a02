// The song pages: new songs, all songs, songs of a theme, of a singer, of the guest's library, of the user
// show, of the partner's box and of the game. One band of columns serves them all: four songs a column, three
// columns on the screen, dragged and flung sideways. A tap queues a song.
//
// Openers set ui/window/page_context.h and switch with show code 0xFFFF0038; those of a singer's songs call
// OpenSongsOfSinger (singer_songs.h). Initialize asks for the list, but on pages that are searched
//   mode 10    the handwriting search has put its results into pData and lDBTotal
//   data 1     the list stays
// Game songs have the level as the page's llUserData; data: name of its song file as const char*.
#pragma once

#include "ktv/records.h"
#include "ui/window/window.h"

namespace ktv {

void NewSongViewCreate(WindowRecord& view);
void ViewSongCreate(WindowRecord& view);
void TypeSongViewCreate(WindowRecord& view);
void ActorSongViewCreate(WindowRecord& view);
void MyLibSongViewCreate(WindowRecord& view);
void NewShowUserSongViewCreate(WindowRecord& view);  // user show, partner's box, game songs

// The cells' buttons behind those of "ViewSong.hst", once: all song pages share that list.
void InitViewSongHotspot(WindowRecord& view);

// Commands of the preview pop-up to the page; they mean the song llUserData.
constexpr uint32_t kQueueChosenSong = 0xfa000, kSingChosenSongNext = 0xfb000;

extern SharedInt
    gnTreathIsInUpdata;  // 1 while a page's pictures are exchanged: only back and home can be pressed

}  // namespace ktv
