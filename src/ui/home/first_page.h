// The first page: a strip of tiles that the venue lays out, each of which opens a page, a pop-up or a
// service. Guests drag, fling and tap it; tiles with several pictures turn them over by themselves.
#pragma once

#include <cstdint>

#include "ktv/cloud/statistics.h"
#include "ui/window/window.h"

namespace ktv {

// ---- What the venue sends

struct [[gnu::packed]] MainPageModule {
  uint32_t unused1;
  int32_t nModuleID;
  char szModuleName[24];            // GBK
  char szModulePic[80];             // in the template's folder
  int32_t nBGIndex;                 // background of the page that the tile opens
  int32_t nX, nY, nWidth, nHeight;  // on the strip; y on the screen
  int32_t nHasSubModule;
  int32_t nModuleType;  // what a tap does
  int32_t unused2;
  uint32_t unused3;
};
static_assert(sizeof(MainPageModule) == 148);

struct [[gnu::packed]] SubModule {
  int32_t nModuleID, nSubModuleID;
  char szSubModuleName[24];
  char szSubModulePic[80];
  int32_t nBGIndex;
  int32_t nX, nY, nWidth, nHeight;
  int32_t nModuleNodeType;  // as nModuleType
  uint32_t unused;
};
static_assert(sizeof(SubModule) == 140);

// ---- Loading the tiles

void InitMainView(int rebuild);       // 0 at the start, 1 after the layout or the template changed
void KRSetMainModuleInfo();           // the default template's tiles, when another one is shown
void UpdateOnlineModuleListInfo();    // takes over the newer list of on-line modules; takes their lock itself
void FreeTemplateData();              // of the chosen template
extern SharedInt gnIsAddMemForMajor;  // the next InitMainView loads the default tiles without showing them

// ---- The strip

extern SharedInt gnKaraokOffset, gnMaxOffset;  // scrolled by, in pixels; its last page at rest
void KR3D_ShowHotSoptPosition();               // draws and presents a frame of the first page
void DrawFirstPageBeside();  // into the frame of the personal space, which it follows on the right
void MainViewEffect(float opacity, float depth);

// ---- The page

void MainViewCreate(WindowRecord& view);
void DrawTovelRoomStateInMainView();  // the partner system's room number and state
void StopFirstPageEffects();          // ends the thread that turns the tiles' pictures

// The guest's personal space lies to the left of the first page. Without a Create there is none.
extern WindowRecord gKUserHomeView;
extern WindowRecord gUserLoginNavigationView;  // the heads of the guests who are logged in

}  // namespace ktv
