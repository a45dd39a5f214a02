// What the venue has set for drinks, payments, calls, VIP rooms and the survey.
#pragma once

#include <string>

#include "device/box.h"

namespace ktv {

// ---- Of the business server

extern SharedInt gnIsNewVerSion;  // above 0: it tells its version, and knows members' prices
extern SharedInt gnIsNewVip, gnIsNewCall, gnIsNewSurvey;  // 1: it has the newer interface for these
extern SharedInt gnDrinkUiType;             // 0: no drinks section, 1: the compact one, 2: by channels
extern SharedInt gnPresentIsCostPrice;      // gifts show their price
extern SharedInt gnAutoPresentInPeiSong;    // automatic gifts take part in delivery
extern SharedInt gnBillIsCheck;             // only staff may see the bill
extern SharedInt gnPayMethodFlag;           // a bit for each way to pay
extern SharedInt gnSelfCustmerCardIsInUse;  // guests have cards to serve themselves
extern SharedInt gnRoomActivityIsOpen;      // an offer can be chosen when the room is opened
extern SharedInt gnStandCustmerTime;        // the first period that is billed

// Asks for all of them until they are known. `follow` runs after each answer: drinks may be offered from then
// on.
void GetNewDrinkSettingInfo(void (*follow)());

// Dotted numbers, of which the third does not count: -1 `a` is older or no version, 0 the same, 1 newer.
int VersionCompare(const char* a, const char* b);
enum NewInterface : int { kNewVip, kNewCall, kNewSurvey, kCompactDrinks };
int CheckNewInterface(const char* version, int interface);  // 0 and more: a server of that version has it

// ---- Of the venue's database

extern SharedInt gnVIPMode;      // 0: no VIP rooms
extern SharedInt gnVIPPassword;  // not 0: their pages need a staff login

// ---- Of the box

extern std::string gszStaffCardPassword;  // stands for the password of staff who show a card

}  // namespace ktv
