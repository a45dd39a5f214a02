// The pen on a page with a column band: buttons and items are pressed, the band is dragged and flung, and the
// page's keyboard gets what is its own.
#pragma once

#include "ui/lists/column_band.h"

namespace ktv {

struct BandPen {
  ColumnBand& (*band)();
  int top, bottom;                                    // between them, on the screen, the band can be dragged
  int itemsTop, itemsBottom;                          // buttons there move with the band; 0: none does
  int flingMessage;                                   // to the draw thread
  void (*beforePress)(WindowRecord& page) = nullptr;  // which buttons can be pressed now
  // A button that has just been pressed. Null: the page shows it.
  void (*press)(WindowRecord& page, Hotspot& button, int x, int y) = nullptr;
  // The pen has rested on a button, which then runs no command.
  void (*hold)(WindowRecord& page, Hotspot& button) = nullptr;
  int left = 0;          // up to here, on the screen, no drag begins and buttons stand still
  bool dragsOn = false;  // in the whole page, once a drag has begun
};

void BandLBtnDown(const BandPen& rules, WindowRecord& page, uint32_t tick, int x, int y);
void BandMouseMove(const BandPen& rules, WindowRecord& page, uint32_t tick, int x, int y);
void BandLBtnUp(const BandPen& rules, WindowRecord& page, uint32_t tick, int x, int y);

// The list that the band shows, for a button that moves with it; 0: another one.
uint64_t BandRecordOf(const BandPen& rules, const WindowRecord& page, const Hotspot& button);

// Gives the page's pen to its band.
template <const BandPen& rules>
void UseBandPen(WindowSlots& on) {
  on.LBtnDown = [](WindowRecord& page, uint32_t tick, int x, int y) {
    BandLBtnDown(rules, page, tick, x, y);
  };
  on.MouseMove = [](WindowRecord& page, uint32_t tick, int x, int y) {
    BandMouseMove(rules, page, tick, x, y);
  };
  on.LBtnUp = [](WindowRecord& page, uint32_t tick, int x, int y) { BandLBtnUp(rules, page, tick, x, y); };
  on.RecordOf = [](const WindowRecord& page, const Hotspot& button) {
    return BandRecordOf(rules, page, button);
  };
}

}  // namespace ktv
