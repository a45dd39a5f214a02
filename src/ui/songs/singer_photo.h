// A singer's portrait from the venue's database.
#pragma once

#include <string>

#include "widget/image.h"

namespace ktv {

// Waits for the server; null: it has none. Fits `PictureLook::fetch`.
PicturePtr FetchSingerPhoto(const std::string& singerId);

}  // namespace ktv
