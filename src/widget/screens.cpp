#include "widget/screens.h"

namespace ktv {

HDC ghWindowDC, ghDC, ghOSDDC;
HDC ghScrMemDC, ghScrMemDC1, ghScrMemDC2, ghScrMemDC3, ghScrMemDC4, ghScrMemDC5, ghScrMemDC6, ghScrMemDC7;
HDC ghBlurDC, ghBlurDC2, ghClientBlurDC;
HDC ghScrMemBackgroundDC, ghScrWithOutBGMemDC;
HDC ghMasterDefaultDC, ghMasterErrorDC, ghSquareSongDefaultDC, ghSquareSongErrorDC;
HDC ghSquareSearchDC, ghUserInfoMsgWordDC, ghScrDownBodyMemDC;
int32_t gnSquareSearchW = 280, gnSquareSearchH = 50, gnDownBodyWidth = 0, gnDownBodyHeight = 0;
HDC ghOsdYinXiaoDC;

pthread_mutex_t gDCMutex = PTHREAD_MUTEX_INITIALIZER;
pthread_mutex_t gDrawDCMutex = PTHREAD_MUTEX_INITIALIZER;
pthread_mutex_t gKaraokThreadMutex = PTHREAD_MUTEX_INITIALIZER;
pthread_mutex_t gsViewIdleMutex = PTHREAD_MUTEX_INITIALIZER;

}  // namespace ktv
