// What the loading learns of the room and other modules read.
#pragma once

#include <string>
#include <vector>

#include "device/box.h"

namespace ktv {

extern char MACAddr[13];  // 12 hexadecimal digits, empty without eth0
extern SharedInt bShowCursor;
extern SharedInt gnIsShiShiCaiHaveRight, gUseADEnable;
extern std::vector<int32_t> pMikeChannelInfo;

// While the box loads: waits until the venue's database answers. False: the alarm or the end of the program
// came first.
bool AwaitDatabaseAtStart(bool (*answers)());
int GetDefRoomSkinID();  // 0, or the number of the error screen for a room without a skin
void GetMacAddr();
// The boot server of a kernel command line ("ip=...::SERVER:..."); -1 when it names none.
int GetDhcpServerIP(const char* path, std::string& address);

}  // namespace ktv
