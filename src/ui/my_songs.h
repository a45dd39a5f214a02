// Recording the room's own singing, as the recording pages and the room commands ask for it.
#pragma once

#include "device/box.h"

namespace ktv {

int MyKSongStart();  // 1 a recording runs
int MyKSongStop();
int MyKSongPlayBackPlay(const char* json);
int MyKSongPlayBackStop(int next);                 // next: the next song follows
int MyKSongPlayBackPlaySUCCESS(const char* json);  // client box: the main box plays it
void setRecordPlayBackPreper(int on);
int MyKSongViewBGLoad();  // the background that a talent show gives the page of recordings

// ---- What the pages of recordings share. Items count from 0 in a page's records, -1: none plays.
extern SharedInt iRecordIsPlaying;      // of the room's recordings
extern SharedInt iRecordSongIsPlaying;  // of the guest's works
extern SharedInt iSquareSongIsPlaying;  // of the songs of the square and of activities
extern SharedInt gnSquareSongIsPlayingID;
extern SharedInt iTopLibObjectNum;  // 3-D objects on the ring of pages
extern SharedInt iFirstEnterMyKSong, giFirstEnterSquareSong;
void UpdateMyKWorkDraw(int mode, int page, int object);  // mode 6: goes to that page
void UpdateSquareSongDraw(int mode, int page, int object);
void SquareSongUpdateHotspot();

}  // namespace ktv
