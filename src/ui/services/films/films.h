// Films: guests browse, search, buy and queue them. The pages are opened through the tables of windows.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kMoviePayMethodMenu = 39, TOPMENUVIEW_MOVIEPAYRESULT = 40, kStagePictureMenu = 48,
              kMovieAddedMenu = 49, kMovieNavigationMenu = 50;
constexpr uint32_t kMovieClassPage = 0x80000000;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAYMETHOD = 0x0f35000b;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAY_FILM = 0x0f35200b;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAY_SMROOM = 0x0f35500b;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAYRESULT = 0x0f35000c;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAY_PAID = 0x0f35000d;
constexpr uint32_t MODULE_TOPMENU_MOVIEPAY_PLAYASK = 0x0f35100d;
constexpr uint32_t MODULE_TOPMENU_MOVIEHINT = 0x0f360008;
constexpr uint32_t MODULE_TOPMENU_MOVIE_ADDED = 0x0f360009;
constexpr uint32_t MODULE_TOPMENU_MOVIE_PAYDONE = 0x0f36000a;
constexpr uint32_t kMovieNavigationPopUp = 0x0f36000b;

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
