// Cards of staff, members and hostesses, from the room's readers or by room command.
#pragma once

#include <cstdint>
#include <string_view>

namespace ktv {

void TakeCard(intptr_t text, intptr_t hasWaited);  // WM_CARDID

// Asks what kind of card it is and hands it to the service of that kind. A staff card's number alone logs
// staff in: no number goes into the log.
void TransactCardID(std::string_view number);

}  // namespace ktv
