// The corner at the top right: search, transliterated lyrics, and the jump to the song's climax.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ui/window/surroundings.h"
#include "ui/window/window.h"

namespace ktv {

enum RightTopButton : uint32_t {
  kStartRecordCommand = 0x9000000f,
  kStopRecordCommand = 0x90000010,  // has no button here: other windows call it
  kLyricsOnButton = 0x90000011,
  kLyricsOffButton = 0x90000012,
  kClimaxButton = 0x90000021,
  kSearchButton = 0x92000001,
};

struct [[gnu::packed]] ClimaxReply {
  int32_t songId;
  float fClimaxPointTime[5];  // per cent of the song
};
static_assert(sizeof(ClimaxReply) == 24);

extern SharedInt
    SONGCLIMAXBT_Status;  // of the climax button: 0 usable, 3 not; a client box has it from the main box

void RightTopPanelCreate();  // also loads the skin anew
void RefreshTopPanel();      // not over the survey
int RightTopPanelHandleLBtnUp(WindowRecord& panel, uint32_t command);
bool ClimaxKeyIsOld();           // what plays has changed since the panel was drawn
int RightTopPanel_SongClimax();  // 1: the song has jumped

}  // namespace ktv
