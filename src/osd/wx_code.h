// The room's WeChat code on the TV: it invites the guests to choose songs with their phones.
#pragma once

#include "device/box.h"

namespace ktv {

struct EventObject;

enum CodeMode : int { kCodePicture = 1, kUserBubble = 2 };

// The cloud user who has logged in last, for the bubble. Message thread.
struct OsdWxUserInfo {
  int nGrade = 0;
  char szText[256] = {}, szHeader[512] = {};  // his name, and the address of his picture
};
extern OsdWxUserInfo gOsdWxUserInfo;

// Types 1 to 4 are the venue's pictures "frog_TYPE_..."; 1 and 2 carry the room's code. It takes the place of
// a running display; ignored while the same one runs, and while the room is closed. The bubble shows
// gOsdWxUserInfo for five seconds, beside a picture if there is one.
void KRsetWxcodeShow(int mode, int type, int milliseconds);
void KRStopWxcodeShow();

extern SharedInt gnIsWxCodeRunning;
extern EventObject* gpCheckSelectEvent;  // the queue of chosen songs has changed
extern SharedInt gnSongCount;  // passes of the watcher of chosen songs; a phone's activity sets it to 0

void StartCodeThreads();

}  // namespace ktv
