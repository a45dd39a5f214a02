#include "ui/services/drinks/drinks_entry.h"

#include <algorithm>
#include <iterator>

namespace ktv {

SharedInt gnDrinkAccessType{0};
char gszUserName[22] = {}, gszUserSerialNO[16] = {};
SharedInt gnStaffPermissions{0}, giShowPassWord{0}, gLoginFlag{0};
DrinkBackEntry gDrinkToBackInfo[76] = {};
SharedInt gDrinkViewNum{0};

void ForgetDrinksVisit() {
  std::fill(std::begin(gDrinkToBackInfo), std::end(gDrinkToBackInfo), DrinkBackEntry());
  gDrinkViewNum = 0;
  std::fill(std::begin(gszUserName), std::end(gszUserName), 0);
  std::fill(std::begin(gszUserSerialNO), std::end(gszUserSerialNO), 0);
}

}  // namespace ktv
