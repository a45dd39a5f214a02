// Pages for the devices of the room's sound and light: smart devices and their schemes, the party room's
// effect processor, the light controller. Staff open them, after a login.
#pragma once

#include "ui/window/window.h"

namespace ktv {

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
