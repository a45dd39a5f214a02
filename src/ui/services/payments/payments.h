// Paying for the room, for drinks and for performances.
#pragma once

#include <string>

namespace ktv {

bool PaymentTakesCard(const std::string& card);  // a member's. False: no payment is open

}  // namespace ktv
