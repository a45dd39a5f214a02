// Skins repeat their buttons: the cells of a page, the keys of several keyboards. Equal ones are one picture.
#pragma once

#include "ui/window/window.h"

namespace ktv {

Picture SharedPicture(const KRImage& file);  // of a PNG or JPEG file; null: it can't be decoded
HDC ToDrawInto(Picture& picture);            // a shared one is replaced by a copy first

}  // namespace ktv
