// Pictures that the windows share. They are loaded once, while the box starts, and never change again: read
// them without a lock. A picture that the venue lacks is null, or a record without context: nothing to draw.
// Those of the web server may come later: their functions fetch only what is missing.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "gfx3d/object.h"
#include "osd/shared_pictures.h"
#include "osd/singing/score_pictures.h"
#include "widget/dc.h"
#include "widget/image.h"

namespace ktv {

// ---- Pictures of the room's skin: gpPngPic

extern PicDcInfo gScrollBarDcInfo_st[4], gSelectPng_st[4], gTopMenuShdow, gActivityInfoPic_st[3],
    gMovieAndBroadCast[2], gDrinkDigitInfo_st[3], gClearInfoBtnDcInfo_st[1], gVipPicDc_st[6],
    gSongNameDcInfo_st[4], gVipNewPngDcInfo_st[2], gLabelMovie_MTV_st[4], gLabelMovie_Detail_st[7],
    gLabelMovie_BG, gLightScrollBarDCInfo[2], gMessageCenterShadow, gMessageCenterScrollbar,
    gNewMovie_Pic[13], gNewMovieDetail_Pic[9], gNewMovieDetailBG_Pic[2], gNewMovieMoreNavi_Pic[3],
    gNetSportEventLiveBG_Pic, gNetSportEventLive_Pic[15], gChuanShao_Pic[5], gRedPacketCircle[4],
    gConfess_Pic[9], gBarleyNetInfo[8];
extern HDC ghScrollbarDC;
extern HDC gCircularBeadDC[4], gSongPicCircularBeadDC[4];  // corners of 12 and 4 pixels: 0 top left, 1 bottom
                                                           // left, 2 top right, 3 bottom right

// Hints at gestures: pictures 74 to 79
struct GestureHint {
  int32_t x, y, width, height;
  int32_t shows;  // still to come
};
extern GestureHint gMultiPointDCInfo[6];

int PngPicLoad();

// ---- Pictures of the web server: gpApachePic

extern SharedInt gIsShowKuhome;  // the first page has an entry to the community
extern HDC ghLoginUserMidLineDC, ghLoginUserLightningDC, ghLoginUserLevelDC, ghLoginUserOxHornDC[3],
    ghLoginUserRedEnvelopesDC, ghLoginUserFlashDC, ghLoginUserRound90DC, ghLoginUSerInsertDC;
extern PicDcInfo gPersonSpaceDC[5], gPersonalSpacePicDcInfo_st[15];

int PngPicLoadFromApache();

// ---- Pictures of single features

extern PicDcInfo gSongInfoPic[12];   // song cells
extern PicDcInfo gSingerInfoPic[4];  // singer cards
int SongPngPicLoad();
int SingerPngPicLoad();

extern KRImage* KRPImageWxCodePicDcInfo;
extern PicDcInfo gWxCodePicDcInfo_st;
int WxIfoPngPicLoad();

int GreetingMsgPngPicLoad();  // gpImageGreetingMsgPic, gpImageUserMsgPic

int ScoreMsgPngPicLoad();
int ScoreMsgBmpPicLoad();

extern std::atomic<KRImage*> gpImageWeatherPic[14];  // digits 0 to 9, degree, minus, line, background
int WeatherPngPicLoad();

int MikeMsgPngPicLoad();  // fills gpMikeImage (osd/status.h)

extern PicDcInfo gBookingRoomsDcInfo_st[4];
int KRInitBookingRoomsPicturetoDc();

// ---- The singing game: fetched when a guest opens it, all or nothing

int downloadScoreGamePic();  // 1: all are there
void DeleteGamePicFromMem();

// ---- Helpers

// An empty 3-D picture of at least this size and its rectangle, both in slot `slot`, in place of older ones.
GFX3D_Object* MakePictureSlot(int slot, int width, int height, int textureWidth = 0);  // 0: the width

void DropPictureSlot(int slot);

constexpr int kFirstPosterSlot = 936, kLastPosterSlot = 999;  // of a user's page; the themes end below

}  // namespace ktv
