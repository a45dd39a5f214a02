#include "ui/handwriting.h"

namespace ktv {

HandWriteTable gHandWriteTable[kHandwrittenCharacters] = {};
StandbyWord gStandbyArray[kHandwrittenCharacters] = {};
SharedInt gHandWriteBufferLen{0};
SharedInt gnHandWriteTable{-1}, gnHandWriteChar{-1}, gnCurHandWriteChar{-1};
SharedInt gnHandWriteCharIsEditing{0}, gnCannotModifyStatus{0}, gnPageHasChanged{0};
CriticalSection gMemSongInfoMutex = PTHREAD_MUTEX_INITIALIZER;

}  // namespace ktv
