// Pages for the devices of the room's sound and light: smart devices and their schemes, the party room's
// effect processor, the light controller. Staff open them, after a login.
#pragma once

#include <cstdint>

#include "ui/window/window.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kSmartDevicesView = 52, kSmartDeviceConfigView = 53;
constexpr uint32_t kSmartDevicesPage = 0x92000000;
constexpr uint32_t kSmartDeviceConfigPage = 0x92100000;
// The schemes; the first two share their numbers with the lottery's payment
constexpr uint32_t kSchemeCityPopUp = 0x0f35000e;
constexpr uint32_t kSchemeRoomModelPopUp = 0x0f35000f;
constexpr uint32_t kSchemePopUp = 0x0f350010;
constexpr uint32_t kSchemeApplyPopUp = 0x0f350011;
constexpr uint32_t kSchemeDeletePopUp = 0x0f350012;
constexpr uint32_t kSchemeVenuesPopUp = 0x0f350013;

class Worker;

// Once, while the box starts: the player and the page flings find these pages.
void ConnectDevicePages();

void OpenEquipmentPages();  // those of the device that the room has
void OpenSmartDevices();    // or the first page, when their pictures can't be had

// Create leaves `on.Initialize` empty when the venue's pictures can't be had: the opener goes elsewhere then.
void ViewSmartDevicesCreate(WindowRecord& view);
void ViewSmartDeviceConfigCreate(
    WindowRecord& view);  // Initialize gets the device's place among LocalDevices()

// Bodies for StartJob: they open the page and switch the touch panel on again, whatever happens.
void ReverbMixThread(Worker& self);
void LightControlSysThread(Worker& self);

// Keeps the line to the effect processor, when the room has one (gnRevelnst).
void ReverbCtrlThread(Worker& self);

}  // namespace ktv
