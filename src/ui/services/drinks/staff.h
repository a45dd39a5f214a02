// What members of staff log in for, and what follows when they may.
#pragma once

#include <cstdint>
#include <string>

#include "ktv/cloud/business.h"

namespace ktv {

struct WindowRecord;

struct LoginPurpose {
  uint32_t id;
  int right;                       // one of these bits
  void (*follow)(const StaffId&);  // null: the opener says
};
const LoginPurpose& PurposeOf(uint32_t id);

// The staff member's rights; 0: unknown, a wrong password, or no answer.
int CheckStaff(const StaffId& staff, const std::string& password);

// A card's number alone logs its holder in, so the room reads only its end.
std::string ShownNumber(const StaffId& staff);

void RunFurtherCommand(WindowRecord& login, uint32_t command);  // keys that a skin may add to the login

}  // namespace ktv
