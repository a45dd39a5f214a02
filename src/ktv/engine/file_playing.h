// Playing one file of the venue's server by hand, without the queue: for a box whose run mode is 0. The
// queue's own songs go through the engine.
#pragma once

#include "platform/board.h"

namespace ktv {

struct KRImage;

int KR_VideoPlayFileSection(const char* address, const KMRect* place, int value);  // 1: it plays
int KR_VideoPlayFile();                                                            // once more
int KR_VideoStop();
int KR_VideoPlay();   // pause, resume, or back to normal speed
int KR_VideoFFore();  // two steps faster
int KR_VideoFBack();
void KR_VideoSetOverCallBack(void (*function)(void*), void* parameter);
void doVideoOver();  // it has ended: tells the callback

extern KRImage* gpKtvLogoBmp;  // the room's logo
void SetLogoImage(KRImage* picture);

// What the board does by itself: these stand for callers that still ask.
inline int KR_VideoChangleScreenMode(int) { return 1; }
inline int KR_VideoCloseScreen() { return 1; }
inline int KR_VideoFullScreen() { return 1; }
inline int KR_VideoSetColorKey(int) { return 1; }
inline int KR_VideoColorKeyDisable() { return 1; }
inline int KR_VideoAlphaDisable() { return 1; }
inline int KR_VideoMoveTo(int, int) { return 1; }
inline int KR_VideoLoop(int) { return 1; }
inline int KR_AudioSwitchLRSound(int) { return 1; }
inline int KR_VideoChgFile(const char*) { return 1; }
inline int KR_VideoAlpha(int) { return 1; }
inline void KR_VideoDestroy() {}
inline void KR_SetAudioEffect(int) {}
inline void PovVideoOSDRefresh() {}
inline void PovVideoShowTime(int) {}
inline void AudioSetDaoChangSwitch(int) {}
inline int MpegDecoderGetAudioStreamNumber() { return -1; }

}  // namespace ktv
