// Calling the staff, as far as no window is needed.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "device/box.h"

namespace ktv {

struct [[gnu::packed]] CallType {
  int32_t id;
  char name[64];  // GBK
  int32_t extra;
};
static_assert(sizeof(CallType) == 72);

extern SharedInt gnIsNewCall;        // the business server offers staff by type
extern SharedInt gnShowCallService;  // 1: the TV is to show that staff is coming

std::vector<CallType> StaffCallTypes();  // empty: none, or no answer

enum class CallOutcome { kTaken, kRefused, kNoAnswer, kOther };
struct CallResult {
  CallOutcome outcome = CallOutcome::kNoAnswer;
  std::string reason;  // of a refusal; may be empty
};
// Sends the call. When it is taken, lights, phones, the room's boxes and the TV are told.
CallResult SendStaffCall(int type, bool lightsOnAnyBox = false);
bool CancelStaffCall();  // false: nobody has answered

}  // namespace ktv
