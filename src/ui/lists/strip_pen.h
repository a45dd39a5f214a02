// The pen on a page whose strip follows it sideways, can be pulled beyond its ends and springs back.
//
//   pen.Down(view, x, y);
//   if (pen.Move(view, offset, -kOverscroll, end + kOverscroll, x, y)) view.Show();
//   if (pen.drags) pen.LetGo(view, {offset, end});  // Show: SpringToEnd first; Fling: FlingAndSpringBack
#pragma once

#include "ui/lists/strip_flings.h"
#include "ui/window/window.h"

namespace ktv {

struct StripPen {
  bool isDown = false, drags = false;
  KRPoint down = {};
  int lastX = 0;
  int lastStep = 0;  // towards the strip's end

  void Down(const WindowRecord& view, int x, int y);  // stops a fling
  // True: the offset has changed. A move that would take it beyond the limits is ignored.
  bool Move(const WindowRecord& view, SharedInt& offset, int lowest, int highest, int x, int y);
  void LetGo(WindowRecord& view, const Strip& strip) const;  // flings it, or has it settle
};

// For Show's codes kShowSpringStart and kShowSpringEnd; other codes do nothing.
void SpringToEnd(const Strip& strip, int32_t code, void (*frame)());

}  // namespace ktv
