// What the configuration page of a smart device and its pop-ups share: the device, its schemes, and the
// pictures. Message thread only.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "ktv/devices/smart_devices.h"
#include "ui/services/devices/pictures.h"

namespace ktv {

enum ConfigPicture {
  kPanelPicture,
  kRoomPicture,
  kHistoryPicture,
  kSchemePicture,
  kRoomSchemePicture,  // frames: normal, pressed
  kRecommended,
  kRecommendedSmall,
  kPublished,
  kLocation,
  kCityKey,  // frames: normal, pressed
  kRoomModelKey,
  kCityButton,
  kRoomModelButton,
  kReturnKey,  // the same side by side
  kProgress,
  kProgressGround,
  kScrollBar
};
extern PagePictures gpSmartDeviceConfigDC;

extern std::optional<SmartDeviceInfo> gpCurDevice;  // whose page is open
extern std::vector<SchemeInfo> gpSchemeData;
extern std::vector<LocalSchemeInfo> gpLocalSchemeData;
constexpr int kRedrawSchemes = 72;  // show code of the page: other schemes than before

// ---- Cards of schemes

std::string DateOf(const LocalSchemeInfo& scheme);  // empty: the record has none
void drawPublicSchemeItem(HDC to, int y, const SchemeInfo& scheme, const std::vector<Picture>& pictures);
void drawLocalSchemeItem(HDC to, int x, int y, const LocalSchemeInfo& scheme, bool isPressed,
                         const std::vector<Picture>& pictures);

// ---- Pop-ups

void ForgetSchemeChoices();  // city and room model
void OpenCityMenu();
void OpenRoomModelMenu();
void OpenSchemeMenu(const SchemeInfo& scheme);
void OpenSchemeMenu(const LocalSchemeInfo& scheme);

}  // namespace ktv
