// What guests write by hand on the keyboards: the strokes of each character, and the characters that they may
// mean.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "device/lock.h"

namespace ktv {

struct HandWritePoint {
  int16_t x, y;  // in the pop-up; -1, 0 ends a stroke
};
struct HandWriteTable {
  int32_t nHandWriteTablet;  // 0 free, 1 or 2: the pad on which it was written
  int32_t nPointNum;
  int32_t unused;
  int32_t nSendFlag;     // 1: sent to the recogniser
  int32_t nPrePareFlag;  // 1: no stroke follows
  HandWritePoint points[5120];
};
struct StandbyWord {
  char candidates[28];  // GBK
  int32_t index;        // the one that the guest chose, -1 none
};

constexpr int kHandwrittenCharacters = 100;
extern HandWriteTable gHandWriteTable[kHandwrittenCharacters];
extern StandbyWord gStandbyArray[kHandwrittenCharacters];
extern SharedInt gHandWriteBufferLen;  // characters that the open keyboard takes

// Indexes of characters, -1 none: the one being written, the last one, the one that is being corrected
extern SharedInt gnHandWriteTable, gnHandWriteChar, gnCurHandWriteChar;
extern SharedInt gnHandWriteCharIsEditing;  // 1 while a written character is being corrected
extern SharedInt gnCannotModifyStatus;      // 1 from a character's first stroke until its result is there
extern SharedInt gnPageHasChanged;          // a late result is of no use

extern CriticalSection gMemSongInfoMutex;  // held while a search writes what the song pages show

// Asks the venue's recogniser. Kind 0: a new character, 2: a written one again.
int GetTabletData(int kind, int character, int search);
int KRGetHandWriteSongInfo();  // the last search's results become the current page's

}  // namespace ktv
