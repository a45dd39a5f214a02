/*
 * Holds what an opener leaves for the next page, as shared globals that begin at zero or empty.
 */
#include "ui/window/page_context.h"

#include "ui/window/background.h"

namespace ktv {

SharedInt gnModuleID{0}, gnModuleType{0}, gnCurModuleID{0}, gnCurSongModuleID{0}, gnOnlineSubModuleIndex{0},
    gnCurThemeSongType{0};
SharedInt gnMasterType{0}, gnActorTypeIndex{0}, gnISCustomPageID{0}, gnActivityID{0};
char gszThemeNavigationName[256], szMyLibNO[32];

char strSaveTopNavigation[256];
SharedInt m_nSearchType{0}, bIsSearch{0};

SharedInt gnMasterTotalType{0}, gnBarleyTypeIndex{0}, gnHomeDrinkFlag{0}, gnMovieNaviSelected{0};
SharedInt gnWayToMovieCommTypeList_New{0}, gnWayToMovieSpecTypeList_New{0}, gnWayToMovieDetail_New{0};
char gszSquareSongSearchWord[128], gszMasterSearchWord[128], gszMovieTopicBackground[256];
SharedInt gnClickModuleType{0};
char gszModuleName[24] = {};

// Clears the visited module and its song list together, so that none of them outlives the others.
// gnCurModuleID, the theme and the search words keep their values.
void ForgetModule() {
  gnModuleID = gnModuleType = gnCurSongModuleID = gnOnlineSubModuleIndex = gnNewModuleType = 0;
}

}  // namespace ktv
