// The search results: songs whose name, singer or lyrics hold the words that a guest has typed, with the
// words in the venue's colour.
//
// Keyboards put the text into strSaveTopNavigation and open the page, or call Initialize, Draw(0) and
// Show(0x38) when it is open. Mode: 4, 5, 6 typed letters (any, Japanese, Korean songs), else words.
#pragma once

#include "ui/window/window.h"

namespace ktv {

void SearchResultViewCreate(WindowRecord& view);

}  // namespace ktv
