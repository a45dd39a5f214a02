// Taking a recording home: the pop-up with its QR code.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr uint32_t kMusicSharePopUp = 0x0f280001;

void MusicShareTopMenuCreate(WindowRecord& menu);  // of gMyKsongMusicShareName

}  // namespace ktv
