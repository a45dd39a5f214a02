// What the venue recommends beside a list of songs: a panel with a text and pictures, in the place of the
// band's first column. Its text can be unfolded over the picture.
#pragma once

#include <string>

#include "device/box.h"

namespace ktv {

struct [[gnu::packed]] RecommendModule {
  uint32_t nModuleID;
  char unused[8];
  char szTitle[24];
  char szDescribed[400];
  char szBGPic[64], szSmallPic[64];
  int32_t nHasPicGroup;  // the large picture changes every three seconds
  char szPic[76];
};
static_assert(sizeof(RecommendModule) == 644);

struct [[gnu::packed]] PicGroupRecord {
  char unused[32];
  char szPicName[76];
};
static_assert(sizeof(PicGroupRecord) == 108);

extern SharedInt gnViewSongFirstPageModuleState;  // not 0: there is a panel
extern SharedInt nInfoModuleState;                // 1: its text is unfolded

void CreateViewSongFirstPageModule();    // by gnModuleID and gnModuleType
void CreateOnlineSongFirstPageModule();  // by gnOnlineSubModuleIndex
const std::string& OnlineSongsFile();    // where the on-line module's songs are listed
void DestroySongModule();

bool UnfoldSongModule(bool unfold);  // false: it is so already, or there is no text
void DrawSongModule(int x, int y);   // into the frame that is being drawn
void RotateSongModulePictures();     // while the page is looked at

}  // namespace ktv
