/*
 * Fills the callback slots of gSongEvents, and one of gRoomSlots, with functions of the display,
 * the recorder and the scoring. Whoever raises a song event then reaches them through these slots.
 * The slots are plain assignments without a lock, so the call has to come before the threads that
 * read them start.
 */
#include "osd/osd.h"

#include "ktv/room_slots.h"
#include "ktv/song_events.h"
#include "osd/caption.h"
#include "osd/lyrics.h"
#include "osd/phones/phone_overlays.h"
#include "osd/singing/game_tools.h"
#include "osd/singing/recorder.h"
#include "osd/singing/scoring.h"

namespace ktv {

void ConnectOsdToPlayer() {
  gSongEvents.caption = SetOsdShowWord;
  gSongEvents.lyrics = KRSetLyricForSongNum;
  gSongEvents.loopPicture = KROsd_SetLoopPicNeedShow;
  gSongEvents.smallVideoStart = KROsd_ShowSmallVideoStart;
  // The lambda takes no argument, so it supplies the 0 itself and drops the value that comes back.
  gSongEvents.smallVideoEnd = [] { KROsd_ShowSmallVideoEnd(0); };
  gSongEvents.screenshot = CreateOsdScreenPostNode;
  gSongEvents.startRecorder = [](int mode) { SPKTV_RecorderStart(mode); };
  gSongEvents.startScoreCapture = KRGetAudioRecordBufThrd1;
  gSongEvents.waitForScore = WaitForScoreThreadExit;
  gSongEvents.gameOil = KRGetGameOil;
  gSongEvents.startPlayback = [](const char* name) { SPKTV_AudioMixStart(name); };
  gSongEvents.waitForRecorder = WaitForRecordOrPlayThreadExit;
  gSongEvents.stopSceneSound = StopSceneSound;
  gSongEvents.stopVoiceChat = StopVoiceMessage;
  gRoomSlots.confessionNames = [](bool show) { show ? KRUpDateConfessOSDNode() : KRClearConfessOSDNode(); };
}

}  // namespace ktv
