// Pictures that cover the panel of a closed room, one after the other.
#pragma once

#include "widget/image.h"

namespace ktv {

PicturePtr GetLockScreenBmp();           // the next one, null: the venue has none
void ShowLockPicture(KRImage& picture);  // on the panel; sets gnIsLockScreen
bool ShowLockPicture();                  // the next one; false: there is none

}  // namespace ktv
