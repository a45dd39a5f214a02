/*
 * Defines the shared page numbers and two texts, all zero or empty at start.
 */
#include "ui/page_context.h"

namespace ktv {

SharedInt gnModuleID{0}, gnModuleType{0}, gnCurModuleID{0}, gnCurSongModuleID{0}, gnOnlineSubModuleIndex{0};
SharedInt gnMasterType{0}, gnActorTypeIndex{0}, gnISCustomPageID{0};
char gszThemeNavigationName[256], szMyLibNO[32];

}  // namespace ktv
