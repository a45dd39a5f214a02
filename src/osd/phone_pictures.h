// Pictures that a guest sends from a phone, one after the other over the whole TV.
#pragma once

#include "ktv/play_state.h"

namespace ktv {

void ShowPhonePictures(MobilePicMsg pictures);  // in place of those that are shown

}  // namespace ktv
