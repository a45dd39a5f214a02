// How guests come to the drinks pages: what the venue offers, and which member of the staff orders for them.
#pragma once

#include <cstdint>

#include "device/box.h"
#include "ktv/cloud/business_settings.h"

namespace ktv {

extern SharedInt gnDrinkAccessType;  // 1: entered by the drinks section

extern char gszUserName[22], gszUserSerialNO[16];  // who is logged in, empty: nobody
extern SharedInt gnStaffPermissions;               // bit 0: may order
extern SharedInt giShowPassWord;                   // bit 0: drinks need a login
extern SharedInt gLoginFlag;                       // what the login pop-up was opened for

// The way back through the drinks pages
struct DrinkBackEntry {
  int32_t firstRecord;
  char caption[68];
};
extern DrinkBackEntry gDrinkToBackInfo[76];
extern SharedInt gDrinkViewNum;

void ForgetDrinksVisit();  // way back and login

}  // namespace ktv
