/*
 * Holds the one definition of the shared scroll positions and their limits. All begin at zero:
 * nothing is scrolled, and no strip has an end beyond its start, until other values are stored.
 */
#include "ui/window/offsets.h"

namespace ktv {

SharedInt gnMoveOffset{0}, gnKaraokOffset{0}, gnNewsongOffset{0}, gnThemeOffset{0}, gnLabelOffset{0},
    gnActorMoveOffset{0}, gViewActivityMoveOffset{0}, gnSquareOffset{0}, gnDiscountOffset{0},
    gnViewLoginUserMoveOffset{0}, gnUpdateIndexOffset{0}, gnSpecTypeListOffset{0}, gnCommTypeListOffset{0},
    gnMovModTypeOffset{0};
SharedInt gnNetSportLiveOffset{0};

SharedInt gnMaxThemeOff{0}, gViewActivityMaxOffset{0}, gnViewLoginUserMaxOffser{0};
SharedInt gnSmartDevicesOffset{0}, gnSmartDevicesMaxOffset{0}, gnSmartDevicesMoveOffset{0};
SharedInt gnSmartDeviceConfigOffset{0}, gnSmartDeviceConfigMaxOffset{0}, gnSmartDeviceConfigMoveOffset{0};

}  // namespace ktv
