// What the program's start and the player want of the on-screen display.
#pragma once

#include "device/lock.h"
#include "widget/image.h"

namespace ktv {

// Fills the display's slots of SongEvents, before any thread runs.
void ConnectOsdToPlayer();

// ---- Pictures around the song

// A frame around the small video window. Mode 0 writes a waiting text into the window, 1 leaves it empty.
void KROsd_ShowSmallVideoStart(int mode);
int KROsd_ShowSmallVideoEnd(int value);  // gives its argument back

// Advertising pictures while the song is paused.
void KROsd_SetLoopPicNeedShow(int show);
void StartLoopPictures();

// Guests' photos over their song, the next song's name between two songs, the talent show's invitation.
void StartSongPictures();
extern CriticalSection gVLNPictureLock;
extern PicturePtr gpPngVLNPic;  // behind the next song's name; filled by the skin's loading, under the lock

// Plays the cheers that guests ask for.
void StartCheers();

// Sends the venue a small picture of the TV as proof that an advertisement was shown. Returns at once.
void CreateOsdScreenPostNode(int advertisement);

// ---- Advertisements over the song, on the main box: each starts its thread

void KRShowTVADThread();          // pictures and animations
void KRShowTVADWordInfoThread();  // captions at the song's start and near its end

// ---- Songs fade in when the setting "bDanRuAudio" is on: main decoder, second decoder

void DanRuThread();
void DanRu2Thread();

}  // namespace ktv
