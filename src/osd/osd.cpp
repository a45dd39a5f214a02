#include "osd/osd.h"

#include "ktv/song_events.h"
#include "osd/caption.h"
#include "osd/lyrics.h"

namespace ktv {

void ConnectOsdToPlayer() {
  gSongEvents.caption = SetOsdShowWord;
  gSongEvents.lyrics = KRSetLyricForSongNum;
  gSongEvents.loopPicture = KROsd_SetLoopPicNeedShow;
  gSongEvents.smallVideoStart = KROsd_ShowSmallVideoStart;
  gSongEvents.smallVideoEnd = [] { KROsd_ShowSmallVideoEnd(0); };
  gSongEvents.screenshot = CreateOsdScreenPostNode;
}

}  // namespace ktv
