// The program's drawing contexts and the locks of the interface. The start-up makes the contexts.
#pragma once

#include <pthread.h>

#include "widget/dc.h"

namespace ktv {

extern HDC ghWindowDC;  // the screen device
extern HDC ghDC;        // the window on the panel
extern HDC ghOSDDC;     // the plane over the TV's video
extern HDC ghScrMemDC, ghScrMemDC1, ghScrMemDC2, ghScrMemDC3, ghScrMemDC4, ghScrMemDC5, ghScrMemDC6,
    ghScrMemDC7;
extern HDC ghBlurDC, ghBlurDC2, ghClientBlurDC;
extern HDC ghScrMemBackgroundDC, ghScrWithOutBGMemDC;  // 1680 x 720
extern HDC ghMasterDefaultDC, ghMasterErrorDC;         // photos that are still on their way, or can't be had
extern HDC ghSquareSongDefaultDC, ghSquareSongErrorDC;
extern HDC ghSquareSearchDC;                       // the word that the square pages search for
extern int32_t gnSquareSearchW, gnSquareSearchH;   // its size
extern HDC ghScrDownBodyMemDC;                     // what lies over a pressed word
extern int32_t gnDownBodyWidth, gnDownBodyHeight;  // its size
extern HDC ghUserInfoMsgWordDC;                    // long texts about a user
extern HDC ghOsdYinXiaoDC;                         // text of the sound-effect badge

void MakeMemoryContexts();  // all but the first three
void FreeMemoryContexts();

// Order: gDCMutex, then gDrawDCMutex or gKaraokThreadMutex, then any other lock. Workers only try these three, and
// nothing that holds one of the latter two ever waits for gDCMutex.
extern pthread_mutex_t gDCMutex;      // held by the message thread for each message
extern pthread_mutex_t gDrawDCMutex;  // held by the draw thread for each pass
extern pthread_mutex_t gKaraokThreadMutex;

extern int32_t ghTVWindowSurface;  // the TV's display plane

}  // namespace ktv
