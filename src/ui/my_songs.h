// Recording the room's own singing, as the recording pages and the room commands ask for it.
#pragma once

namespace ktv {

int MyKSongStart();  // 1 a recording runs
int MyKSongStop();
int MyKSongPlayBackPlay(const char* json);
int MyKSongPlayBackStop(int next);                 // next: the next song follows
int MyKSongPlayBackPlaySUCCESS(const char* json);  // client box: the main box plays it
void setRecordPlayBackPreper(int on);
int MyKSongViewBGLoad();  // the background that a talent show gives the page of recordings

}  // namespace ktv
