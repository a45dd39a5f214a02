// The bar across the top: the venue's logo or the way back, the caption of the page, and one tab for each
// section.
#pragma once

#include <cstdint>
#include <string_view>

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

enum LeftTopButton : uint32_t {
  kBackButton = 0x91000091,
  kHomeButton = 0x91000098,
  kLogoButton = 0x91000099,
  kFirstTab = 0x91000101,  // further tabs count on
};

extern SharedInt gnCurLable;          // section of the current page, from 1; 0: none
extern SharedInt gnSaveOldLabel;      // section to go back to when a staff login is closed, -1 none
extern SharedInt gnIsMovieLabelFlag;  // the section page shows films
extern SharedInt gnLabelViewEffect;   // a section was entered over a blurred page
extern SharedInt gnPushToMovieX;      // middle of the film tab, -1 none
extern SharedInt gnMovieLabelFlag;    // number of the film section, 0 none
extern SharedInt gnIsChangeLogo;      // the venue's own logo is shown

void LeftTopPanelCreate();
void InitLeftLableHotSpot(WindowRecord& panel);  // skin, sections and logo anew
void UpdateLeftTopPanelLogo();
void ShowSectionsWithVideoInput();  // the input was found after the bar had been built without them

// The caption of the current page; pages call it from their Create or Initialize.
void UpdateLeftTopSurface(std::string_view caption);
void UpdateLeftTopSurface();  // as it stands

int LeftTopPanelHandleLBtnUp(WindowRecord& panel, uint32_t command);

// True on pages that show the logo in place of the way back.
bool IsTopLevelPage(const WindowRecord& view);

}  // namespace ktv
