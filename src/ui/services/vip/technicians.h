// The staff whom guests choose on the VIP pages: called to the room, put on duty there and taken off it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "device/box.h"
#include "ktv/cloud/business.h"
#include "ui/window/window.h"

namespace ktv {

// Records of the VIP selection page, which converts those of an old server.
struct [[gnu::packed]] TechnicianRecord {
  int32_t id;
  char szCardText[20], szDetailText[20], szSpareText[20];
  char szSerialNo[10];
  char szState[10];  // "Free", "Selected", "Working", "TestWork", "GoOut", "Goout"
  char szLongText[100];
};
static_assert(sizeof(TechnicianRecord) == 184);

// Records of the page of the room's hostesses, likewise.
struct RoomHostessRecordOld {
  char szSerialNo[10], szName[14], szGroup[14], szKind[14], szPhotoName[100];
};
static_assert(sizeof(RoomHostessRecordOld) == 152);
struct RoomHostessRecord : RoomHostessRecordOld {
  char szState[10];
};
static_assert(sizeof(RoomHostessRecord) == 162);

struct StageWorkReply {
  char Status[50], SerialoNo[20], leftFee[40], StageCash[40];
};
static_assert(sizeof(StageWorkReply) == 150);
std::string StageWorkText(const StageWorkReply& reply);  // in the lines of a message box

enum VipPower : int32_t { kMayPutOnDuty = 0x2000, kMayTakeOffDuty = 0x4000 };
extern SharedInt gnVipPower;   // of the member of staff who is logged in
extern char szVipStaffNo[20];  // his number, where the VIP pages need a login

TechnicianRecord* TechnicianAt(int64_t row);      // of the selection page; null: it has no such row
const RoomHostessRecord* HostessAt(int64_t row);  // of the room's page, likewise
std::string PhotoOf(const TechnicianRecord& technician);
void ReloadPage(WindowRecord& view, int kind = 0);  // Initialize, Draw and Show

struct TechnicianSearch {
  std::string serial = {}, name = {}, telephone = {};  // all empty: everybody
};
Answer<TechnicianRecord> SearchTechnicians(const TechnicianSearch& search);
void Call(TechnicianRecord& technician, Ask whom);  // her state follows the answer
ActResult EndWork(int32_t id);

// Commands of the pop-up with her details. Its llUserData is the row that it was opened for.
void CallTechnician(WindowRecord& menu, uint32_t);
void CallTechnicianAtDatabase(WindowRecord& menu, uint32_t);
void PutTechnicianOnDuty(WindowRecord& menu, uint32_t);
void TakeTechnicianOffDuty(WindowRecord& menu, uint32_t);

constexpr int32_t kShowChosenCard = 819;  // to the selection page, when that pop-up has closed

}  // namespace ktv
