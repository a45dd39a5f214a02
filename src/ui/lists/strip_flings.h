// How a page's strip flies on when the pen has let go of it. A page names its way in its Fling slot.
#pragma once

#include <cstdint>
#include <functional>

#include "device/box.h"

namespace ktv {

struct Strip {
  SharedInt& offset;
  const SharedInt& end;
  std::function<void()> turn = {};  // after each step of few objects that take turns
};

void FlingFirstPage(const Strip& strip, int direction,
                    int speed);                                  // page by page or freely, as the look has it
void FlingThemes(const Strip& strip, int direction, int speed);  // stops at the ends
void FlingAndSpringBack(const Strip& strip, int direction, int speed);  // beyond an end, and back
void FlingColumns(const Strip& strip, int direction, int speed);  // a strip of few objects that take turns

// The draw message of every page's fling: to the page's Fling, or to its column band.
void FlingPage(intptr_t direction, intptr_t speed);

}  // namespace ktv
