// A narrow pop-up with five names on a page: the tastes of a drink, or the ways to call staff. It is in no
// registry; its opener brings the record, and says by dwTopID which list he wants.
#pragma once

#include <cstdint>

namespace ktv {

struct WindowRecord;

constexpr uint32_t kTasteListPopUp = 0x0f180000, kCallTypeListPopUp = 0x0f180001;

// Initialize takes the group of tastes. The chosen taste is the record's text.
void NewDrinkTasteTopMenuCreate(WindowRecord& menu);

}  // namespace ktv
