// Pop-ups that no button opens: whoever wants one gives its Create to a record of his own.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

// ---- The highlight colours by their names
void TopMenuSettingCreate(WindowRecord& menu);
void TopMenuSettingShowWindow(WindowRecord& menu, Hotspot* button, int32_t code);  // with buttons that shrink

// ---- The first letters of albums, behind a shutter
extern uint64_t gdwi64AlbumCanSelectLetter;  // bit n: letter n leads to some
void TopMenuAlbumAtoZCreate(WindowRecord& menu);
void TopMenuShutter(const KRRect& area, bool opens);  // of the open pop-up

}  // namespace ktv
