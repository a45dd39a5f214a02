// Pictures that cover the panel of a closed room, one after the other.
#pragma once

#include "ui/window/cover.h"
#include "widget/image.h"

namespace ktv {

PicturePtr GetLockScreenBmp();           // the next one, null: the venue has none
void ShowLockPicture(KRImage& picture);  // on the panel
bool ShowLockPicture();                  // the next one; false: there is none
void TakeLockPictureAway();              // the interface is to be drawn again

}  // namespace ktv
