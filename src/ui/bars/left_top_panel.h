// The bar across the top: the venue's logo or the way back, the caption of the page, and one tab for each
// section.
#pragma once

#include <cstdint>
#include <string_view>

#include "device/box.h"
#include "ui/window/surroundings.h"
#include "ui/window/window.h"

namespace ktv {

enum LeftTopButton : uint32_t {
  kBackButton = 0x91000091,
  kHomeButton = 0x91000098,
  kLogoButton = 0x91000099,
  kFirstTab = 0x91000101,  // further tabs count on
};

extern SharedInt gnIsChangeLogo;  // the venue's own logo is shown

void LeftTopPanelCreate();
void InitLeftLableHotSpot(WindowRecord& panel);  // skin, sections and logo anew
void UpdateLeftTopPanelLogo();
void ShowSectionsAgain();  // asks for them anew, once there is a bar
void ShowLateSections();   // when a server has said later what the box offers

int LeftTopPanelHandleLBtnUp(WindowRecord& panel, uint32_t command);
void GoHome();         // to the beginning of the first page, without filters
void ForgetFilters();  // of songs, singers and search results

// True on pages that show the logo in place of the way back.
bool IsTopLevelPage(const WindowRecord& view);

}  // namespace ktv
