// Calling the staff, as far as no window is needed.
#pragma once

#include <cstdint>
#include <vector>

#include "device/box.h"
#include "ktv/cloud/business.h"

namespace ktv {

struct [[gnu::packed]] CallType {
  int32_t id;
  char name[64];  // GBK
  int32_t extra;
};
static_assert(sizeof(CallType) == 72);

extern SharedInt gnShowCallService;  // 1: the TV is to show that staff is coming

std::vector<CallType> StaffCallTypes();  // empty: none, or no answer
std::vector<CallType> PlainCallTypes();  // as older servers have them: none needs staff

// Sends the call, for the member of staff who has logged in where its kind needs one. When it is taken,
// lights, phones, the room's boxes and the TV are told.
ActResult SendStaffCall(int type, bool lightsOnAnyBox = false, const StaffId* by = nullptr);
void ShowStaffIsComing();                      // caption and badge on the TV
bool CancelStaffCall(const char* staff = "");  // false: nobody has answered

}  // namespace ktv
