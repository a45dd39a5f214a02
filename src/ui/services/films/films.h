// Films: guests browse, search, buy and queue them. The pages are opened through the tables of windows.
#pragma once

#include "ui/window/window.h"

namespace ktv {

// dwTopID says what it shows first; for a category or topic Initialize takes the number.
void ViewMovieFirstPageAndTypeCreate(WindowRecord& view);
void ViewMovieDetailCreate(WindowRecord& view);  // llUserData: the film

// The older pages: classes, and one film of theirs (llUserData).
void ViewMovieModuleTypeCreate(WindowRecord& view);
void ViewLabelMovieCreate(WindowRecord& view);

void TopMenuMovieNaviMoreCreate(WindowRecord& menu);
void TopMenuStagePicScaleCreate(WindowRecord& menu);
void TopMenuMoviePayMethodCreate(WindowRecord& menu);
void TopMenuMoviePayResultCreate(WindowRecord& menu);
void TopMenuAlreadySelectedHintCreate(WindowRecord& menu);

}  // namespace ktv
