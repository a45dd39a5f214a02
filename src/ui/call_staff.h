// Calling the staff, with the pop-ups in which the guest chooses whom, and hears how it went.
#pragma once

namespace ktv {

void KRCallService();

}  // namespace ktv
