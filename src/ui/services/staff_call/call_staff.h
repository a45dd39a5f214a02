// Calling the staff, with the pop-ups in which the guest chooses whom, and hears how it went.
#pragma once

#include <cstdint>
#include <string>

#include "device/box.h"

namespace ktv {

// ---- Windows that nobody else opens
constexpr int kCallStaffMenu = 16;

struct StaffId;
struct WindowRecord;

// The call button: calls at once where the venue offers one kind of staff, else opens the choice, or closes
// it. 0 failed, 1 called or opened, 2 a message was closed, 3 a pop-up was.
int KRCallService();
// Tells how it went. False: refused, or nobody was there.
bool CallStaff(int type, bool lightsOnAnyBox = false, const StaffId* by = nullptr);

int KRCallService1();  // the call button for venues with plain kinds of calls only: no partner, no cancelling
void CallTovelService(const std::string& code, int count);  // of the partner's system; shows what it says

void TopmenuJustCallCreate(WindowRecord& menu);
extern SharedInt gnUseTovelService;  // 1: the partner's system takes the calls
extern SharedInt gnTovelServiceNum;  // how many of the chosen service

}  // namespace ktv
