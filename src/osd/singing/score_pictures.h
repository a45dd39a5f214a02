// Pictures of the scores and of the singing game over the video. The windows' loading fetches them; a picture
// that the venue lacks is null, or a record without context.
#pragma once

#include <atomic>

#include "device/box.h"
#include "widget/dc.h"
#include "widget/image.h"

namespace ktv {

struct PicDcInfo {
  HDC hDC = nullptr;  // null also where only the size is wanted
  int32_t nWidth = 0, nHeight = 0;
};
PicDcInfo OnTv(const KRImage& picture);  // a context of the plane over the video

extern SharedInt gIsScoreSwitchStatue;  // 0: the scores' digits are missing
extern std::atomic<KRImage*> gpScoreBgImage;
extern KRImage* gScoreFlyImage[45];
extern PicDcInfo gScorePicDcInfo_st[37];  // 1 to 10: digits
extern PicDcInfo gScoreFlyPicDcInfo_st[11], gScoreAniPicDcInfo_st[34];

extern KRImage* gpGameImage[52];  // fetched when a guest opens the game: all or none
extern PicDcInfo gGamePicDcInfo_st[52];
int loadGamePicForStart(int);  // contexts for a song of the game; 0: pictures are missing
void ReleaseGamePic();         // after the song, once nobody draws the game any more

}  // namespace ktv
