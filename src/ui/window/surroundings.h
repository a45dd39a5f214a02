// What any window knows of the bars around it and of the backgrounds behind it. The bars and the first page
// define it.
#pragma once

#include <string_view>

#include "device/box.h"
#include "device/lock.h"
#include "widget/image.h"

namespace ktv {

extern SharedInt gnCurLable;          // section of the current page, from 1; 0: none
extern SharedInt gnSaveOldLabel;      // section to go back to when a staff login is closed, -1 none
extern SharedInt gnIsMovieLabelFlag;  // the section page shows films
extern SharedInt gnLabelViewEffect;   // a section was entered over a blurred page
extern SharedInt gnPushToMovieX;      // middle of the film tab, -1 none
extern SharedInt gnMovieLabelFlag;    // number of the film section, 0 none
extern SharedInt gnSearchCursorPos;   // x of the last tap on this panel or in the greeting box

// The caption of the current page; pages call it from their Create or Initialize.
void UpdateLeftTopSurface(std::string_view caption);
void UpdateLeftTopSurface();  // as it stands

// The film service's tip on the first page's background.
extern CriticalSection gPushTipsLock;
extern PicturePtr gpPushToTipsImg;  // null: none; under the lock
void GetPushTipsImage_Movie();      // asks for a new one, at most every half hour

int MyKSongViewBGLoad();  // the background that a talent show gives the page of recordings

}  // namespace ktv
