// How far the pages' contents are scrolled, in pixels: a page writes its own while it is dragged or glides,
// the hit tests of ui/window/hotspots.h read it.
#pragma once

#include "device/box.h"

namespace ktv {

// To the left
extern SharedInt gnMoveOffset, gnKaraokOffset, gnNewsongOffset, gnThemeOffset, gnLabelOffset,
    gnActorMoveOffset, gViewActivityMoveOffset, gnSquareOffset, gnDiscountOffset, gnViewLoginUserMoveOffset,
    gnUpdateIndexOffset, gnSpecTypeListOffset, gnCommTypeListOffset, gnMovModTypeOffset;

// Where strips end: what gnThemeOffset and its like reach at most
extern SharedInt gnMaxThemeOff, gViewActivityMaxOffset, gnViewLoginUserMaxOffser;
// Strips of few objects: scrolled by, its end, and the same as their objects stand
extern SharedInt gnSmartDevicesOffset, gnSmartDevicesMaxOffset, gnSmartDevicesMoveOffset;
extern SharedInt gnSmartDeviceConfigOffset, gnSmartDeviceConfigMaxOffset, gnSmartDeviceConfigMoveOffset;

// Upwards
extern SharedInt gnNetSportLiveOffset;

}  // namespace ktv
