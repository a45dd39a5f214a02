/*
 * Holds the handles of the drawing contexts and makes or frees those listed in one table.
 * MakeMemoryContexts creates the ones that are still null as compatible with ghDC, which therefore
 * has to exist first, and a later call fills the existing ones afresh. FreeMemoryContexts walks
 * the same table and sets the handles to null, so that they can be made again.
 */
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

namespace {

struct Context {
  HDC& context;
  int width, height;
  uint32_t fill;
};
// The handles are references, but the sizes are copied when the table is built: a later change of
// gnSquareSearchW doesn't reach it.
const Context kContexts[] = {
    {ghScrMemDC, 1280, 720, 0xFFFF0000},
    {ghScrMemDC1, 1280, 720, 0},
    {ghScrMemDC2, 1280, 720, 0},
    {ghScrMemDC3, 1280, 720, 0},
    {ghScrMemDC4, 1280, 720, 0},
    {ghScrMemDC5, 1280, 720, 0},
    {ghScrMemDC6, 1280, 720, 0},
    {ghScrMemDC7, 1280, 720, 0},
    {ghBlurDC, 1280, 720, 0},
    {ghClientBlurDC, 1280, 720, 0},
    {ghBlurDC2, 1280, 720, 0},
    {ghScrMemBackgroundDC, 1680, 720, 0xFF000000},
    {ghScrWithOutBGMemDC, 1680, 720, 0xFF000000},
    {ghMasterDefaultDC, 154, 154, 0},
    {ghMasterErrorDC, 150, 150, 0},
    {ghSquareSongDefaultDC, 100, 100, 0},
    {ghSquareSongErrorDC, 100, 100, 0},
    {ghSquareSearchDC, gnSquareSearchW, gnSquareSearchH, 0},
    {ghUserInfoMsgWordDC, 1800, 469, 0},
    {ghOsdYinXiaoDC, 103, 53, 0},
};

}  // namespace

void MakeMemoryContexts() {
  for (const Context& made : kContexts) {
    const bool isNew = !made.context;
    if (isNew) made.context = CreateCompatibleDCEx(ghDC, made.width, made.height);
    // Has to come before FillBox, which takes the thread's fill colour.
    SetBrushColor(made.context, made.fill);
    if (isNew && made.fill == 0) continue;  // it is transparent, and takes no memory until it is drawn into
    FillBox(made.context, 0, 0, made.width, made.height);
  }
}

void FreeMemoryContexts() {
  for (const Context& made : kContexts) {
    DeleteCompatibleDC(made.context);
    made.context = nullptr;
  }
}

}  // namespace ktv
