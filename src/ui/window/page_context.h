// What the opener of a page tells it: which of the venue's modules the page shows.
#pragma once

#include "device/box.h"

namespace ktv {

extern SharedInt gnModuleID, gnModuleType;  // whose recommendation leads the page
extern SharedInt gnCurModuleID;             // module of the charts
extern SharedInt gnCurSongModuleID;         // song module whose list is shown, 0: the venue's songs
extern SharedInt gnOnlineSubModuleIndex;    // from 1: entry of the on-line modules, 0 none
void ForgetModule();  // the next page does not show what was opened before
extern SharedInt gnMasterType;
extern SharedInt gnActorTypeIndex;    // kind of singers that the singer page begins with
extern SharedInt gnISCustomPageID;    // the theme page was opened since the first page: lists lead back to it
extern SharedInt gnActivityID;        // singing activity whose pages are open
extern SharedInt gnCurThemeSongType;  // theme whose songs are shown
extern char gszThemeNavigationName[256];  // of the theme whose songs are shown
extern char szMyLibNO[32];                // phone number of the guest's own library, empty: not logged in

// The module that the guest visits, for the statistics
extern SharedInt gnClickModuleType;
extern char gszModuleName[24];

// Search: what the guest looks for, and how the result page asks for it
extern char strSaveTopNavigation[256];
extern SharedInt m_nSearchType;  // 0 for all that keyboards start
extern SharedInt bIsSearch;      // 1: the spelling keyboard opened the results

// Community
extern SharedInt gnMasterTotalType;
extern char gszSquareSongSearchWord[128], gszMasterSearchWord[128];

// Offers, drinks, films
extern SharedInt gnBarleyTypeIndex;  // kind of shows that the tickets page begins with
extern SharedInt gnHomeDrinkFlag;    // how the bill was opened: 0 from the first page
extern SharedInt gnMovieNaviSelected;
extern SharedInt gnWayToMovieCommTypeList_New, gnWayToMovieSpecTypeList_New,
    gnWayToMovieDetail_New;                // way back
extern char gszMovieTopicBackground[256];  // URL of a topic's own background, empty: none

}  // namespace ktv
