// Pictures that cover the panel of a closed room, one after the other.
#pragma once

#include "widget/image.h"

namespace ktv {

PicturePtr GetLockScreenBmp();  // the next one, null: the venue has none
bool ShowLockPicture();         // puts the next one on the panel and sets gnIsLockScreen

}  // namespace ktv
