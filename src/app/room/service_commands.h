// Room commands that call the staff, raise the alarm or tell of a payment.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace ktv {

void TakeStaffCall(intptr_t, intptr_t);          // 18
void TakeMemberCard(intptr_t text, intptr_t);    // 30: the main box shows this member
void TakeFireAlarm(intptr_t, intptr_t);          // 34: how the alarm reaches a client box
void TakePayment(intptr_t isOfVenue, intptr_t);  // 54; gpAlipayOrderCurNo names the order
void PostPayment(std::string_view order, const std::string& text = {});  // any thread: TakePayment follows
void TakePayClose(intptr_t, intptr_t);  // 55: somebody pays elsewhere in the room

}  // namespace ktv
