// The staff whom guests choose on the VIP pages: called to the room, put on duty there and taken off it.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ui/window/window.h"

namespace ktv {

// Records of the VIP selection page. The pop-up's llUserData is the row that it was opened for.
struct [[gnu::packed]] TechnicianRecord {
  int32_t id;
  char unused1[60];
  char serial[10];
  char state[110];  // "Free", "Selected", "TestWork", "Working"
};
static_assert(sizeof(TechnicianRecord) == 184);

struct [[gnu::packed]] OldTechnicianRecord {
  char serial[10];
  char state[110];
};
static_assert(sizeof(OldTechnicianRecord) == 120);

enum VipPower : int32_t { kMayPutOnDuty = 0x2000, kMayTakeOffDuty = 0x4000 };
extern SharedInt gnVipPower;  // of the member of staff who is logged in
extern char szVipStaffNo[20];  // his number, where the VIP pages need a login

void CallTechnician(WindowRecord& menu, uint32_t);
void CallTechnicianOfOldList(WindowRecord& menu, uint32_t);
void PutTechnicianOnDuty(WindowRecord& menu, uint32_t);
void TakeTechnicianOffDuty(WindowRecord& menu, uint32_t);

}  // namespace ktv
