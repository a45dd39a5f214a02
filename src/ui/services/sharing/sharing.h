// Taking a recording home: the pop-up with its QR code.
#pragma once

#include "ui/window/window.h"

namespace ktv {

void MusicShareTopMenuCreate(WindowRecord& menu);  // of gMyKsongMusicShareName

}  // namespace ktv
