// A narrow pop-up with five names on a page: the tastes of a drink, or the ways to call staff. It is in no
// registry; its opener brings the record, and says by dwTopID which list he wants.
#pragma once

namespace ktv {

struct WindowRecord;

// Initialize takes the group of tastes. The chosen taste is the record's text.
void NewDrinkTasteTopMenuCreate(WindowRecord& menu);

}  // namespace ktv
