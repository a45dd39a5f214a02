/*
 * Holds the picture tables for scores and game, and turns the game's pictures into device contexts
 * for the length of a song. ReleaseGamePic empties every record, so it can be called again before
 * the next load.
 */
#include "osd/singing/score_pictures.h"

#include <iterator>

#include "osd/singing/game_tools.h"
#include "widget/krdc.h"
#include "widget/screens.h"

namespace ktv {

SharedInt gIsScoreSwitchStatue{1};
std::atomic<KRImage*> gpScoreBgImage{nullptr};
KRImage* gScoreFlyImage[45] = {};
PicDcInfo gScorePicDcInfo_st[37], gScoreFlyPicDcInfo_st[11], gScoreAniPicDcInfo_st[34];

KRImage* gpGameImage[52] = {};
PicDcInfo gGamePicDcInfo_st[52];

PicDcInfo OnTv(const KRImage& picture) {
  PicDcInfo made = {CreateCompatibleDCEx(ghOSDDC, picture.mWidth, picture.mHeight), picture.mWidth,
                    picture.mHeight};
  if (made.hDC) KRFillBoxWithPng(made.hDC, 0, 0, picture.mWidth, picture.mHeight, &picture);
  return made;
}

// What the game draws from contexts while a song plays.
static bool HasContext(int n) { return n <= 10 || n == 31; }

int loadGamePicForStart(int) {
  // Checked before anything is released: one missing picture leaves the existing contexts as they
  // are.
  for (const KRImage* picture : gpGameImage) {
    if (!picture) return 0;
  }
  ReleaseGamePic();
  for (int n = 0; n < int(std::size(gpGameImage)); ++n) {
    // The other records stay without context; their pictures remain reachable through gpGameImage.
    if (HasContext(n)) gGamePicDcInfo_st[n] = OnTv(*gpGameImage[n]);
  }
  KRSetGameToolDefaultPic();
  return 1;
}

void ReleaseGamePic() {
  for (PicDcInfo& picture : gGamePicDcInfo_st) {
    DeleteCompatibleDC(picture.hDC);
    picture = {};
  }
}

}  // namespace ktv
