// The search pop-up: a guest types a song's name in one of six ways, with suggestions above the keys, and
// gets the page of results.
#pragma once

#include "ui/window/window.h"

namespace ktv {

enum SearchTab : uint32_t {  // dwTopID
  SEARCHTAB_INITIALS = 0x0def0001,
  SEARCHTAB_PINYIN = 0x0def0002,
  SEARCHTAB_JAPANESE = 0x0def0003,
  SEARCHTAB_KOREAN = 0x0def0004,
  SEARCHTAB_ENGLISH = 0x0def0005,
  SEARCHTAB_HANDWRITE = 0x0def0006,
};

void TopMeuSearchInitHotspot(WindowRecord& menu);  // its own buttons before those of the skin, once
void SearchTopMenuCreate(WindowRecord& menu);

// Letters, digits and signs written full width, as the recogniser may give them, in their usual form.
std::string fullToHalf(std::string_view text);

}  // namespace ktv
